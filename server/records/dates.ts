/** Dates as records hold them: ISO texts in UTC, of days and months as the business counts them. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { isPlainObject } from 'core/utils/vyx-utility/members'

/** The start of the business day at that moment, or of the written day. Nothing for what is no date. */
export function startOfDay(value: unknown, timezone: string): string | undefined {
  const written = writtenDay(value)
  const shown = written ?? shownAt(value, timezone)
  return shown && vyxUtility.getDayBoundary(shown, timezone).start.toISOString()
}

export function endOfDay(value: unknown, timezone: string): string | undefined {
  const start = startOfDay(value, timezone)
  return start && lastMoment(new Date(start))
}

/** A moment; a day without a time is its start. */
export function toInstant(value: unknown, timezone: string): string | undefined {
  return writtenDay(value) ? startOfDay(value, timezone) : momentOf(value)?.toISOString()
}

export function startOfMonth(month: unknown, year: unknown, timezone: string): string | undefined {
  const first = monthOf(month, year)
  return first && vyxUtility.getFirstDateOfMonth(first.month, first.year, timezone).toISOString()
}

export function endOfMonth(month: unknown, year: unknown, timezone: string): string | undefined {
  const last = monthOf(month, year)
  return last && lastMoment(vyxUtility.getLastDateOfMonth(last.month, last.year, timezone))
}

/** Of the day that begins there. */
const lastMoment = (start: Date) => new Date(start.getTime() + oneDayInMS - 1).toISOString()

function monthOf(month: unknown, year: unknown): { month: number; year: number } | undefined {
  const found = { month: Number(idOf(month)), year: Number(idOf(year)) }
  return Number.isInteger(found.month) && found.month >= 1 && found.month <= 12 && found.year > 0 && found.year < 10_000 ? found : undefined
}

/** Months and years may be chosen options. */
const idOf = (value: unknown) => (isPlainObject(value) ? value.id : value)

/** "2024-01-31" names a day, and no moment in UTC. */
function writtenDay(value: unknown): Date | undefined {
  const [, year, month, day] = (typeof value === 'string' && momentOf(value) && /^(\d{4})-(\d\d)-(\d\d)$/.exec(value)) || []
  return year === undefined ? undefined : new Date(Number(year), Number(month) - 1, Number(day))
}

function shownAt(value: unknown, timezone: string): Date | undefined {
  const moment = momentOf(value)
  return moment && vyxUtility.translateDateToBusinessTimezone(moment, timezone)
}

/** Earlier dates are half typed. East of Greenwich the year 1900 begins a little sooner. */
const firstMoment = Date.UTC(1899, 11, 31)

/** Years of more than four digits would sort wrongly as texts. */
function momentOf(value: unknown): Date | undefined {
  if (!(typeof value === 'string' || typeof value === 'number' || value instanceof Date)) return undefined
  const moment = new Date(value)
  return moment.getTime() >= firstMoment && moment.getUTCFullYear() < 9999 && !isOffCalendar(value) ? moment : undefined
}

/** The engine takes 30 February for a day in March. */
function isOffCalendar(value: unknown): boolean {
  const [day] = (typeof value === 'string' && /^\d{4}-\d\d-\d\d/.exec(value)) || []
  return day !== undefined && !new Date(`${day}T00:00Z`).toISOString().startsWith(day)
}
