/** Between the ISO texts of a record and what the browser's date boxes show: the clock of the business. */
import { formatBusinessDate } from 'core/utils/vyx-template'
import { toBusinessClock } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { writeDay, writePeriod } from 'core/utils/vyx-utility/written-days'

const formats: Record<string, string> = {
  date: 'yyyy-MM-dd',
  'datetime-local': 'yyyy-MM-ddTHH:mm',
  time: 'HH:mm',
  month: 'yyyy-MM',
}

/** The instant as a box of the type shows it; empty for no date. */
export function toBox(type: string, value: unknown, timezone?: string): string {
  if (type !== 'week') return withFullYear(formatBusinessDate(value, formats[type] ?? formats.date!, timezone))
  const week = formatBusinessDate(value, 'ww', timezone)
  return week && withFullYear(`${isoWeekYear(value, timezone)}-W${week}`)
}

/** While a year is typed it is 2, 20 and 202. A box that is given less than four digits empties itself. */
const withFullYear = (text: string) => text.replace(/^\d+(?=-)/, (year) => year.padStart(4, '0'))

/** Years have four digits, so that after the last one the cursor goes on to the time. */
export const lastDay = (type: string) => ({ date: '9999-12-31', 'datetime-local': '9999-12-31T23:59' })[type]

/**
 * "04 Mar 2027" for a box with a day, "04 Mar – 08 Mar 2027" for two: by the browser's language, 03/04 can be two days. Nothing
 * while a year is being typed.
 */
export function daysInWords(type: string, [min, max]: unknown[], timezone?: string): string {
  const isTyped = [min, max].some((value) => toBox(type, value, timezone).startsWith('0'))
  if ((type !== 'date' && type !== 'datetime-local') || isTyped) return ''
  const [from, to] = [min, max].map((value) => toBusinessClock(value, timezone))
  return max === undefined ? writeDay(from) : writePeriod({ min: from, max: to })
}

/** The instant at which the business clock shows what the box shows. Null for an empty box. */
export function fromBox(type: string, text: string, timezone?: string): string | null {
  const reading = readingOf(type, text)
  if (Number.isNaN(reading)) return null
  const offset = vyxUtility.timezoneToOffset(timezone, new Date(reading).getTimezoneOffset())
  return new Date(reading + offset * 60_000).toISOString()
}

/** As if the box showed UTC. */
function readingOf(type: string, text: string): number {
  if (!text) return Number.NaN
  if (type === 'time') return Date.parse(`1970-01-01T${text.padEnd(8, ':00')}Z`)
  if (type === 'datetime-local') return Date.parse(`${text}Z`)
  if (type !== 'week') return Date.parse(text)
  const [year, week] = text.split('-W') as [string, string]
  const fourth = new Date(`${year}-01-04`)
  return fourth.setUTCDate(4 - ((fourth.getUTCDay() + 6) % 7) + (Number(week) - 1) * 7)
}

/** The year of the week's Thursday. */
function isoWeekYear(value: unknown, timezone?: string): string {
  const day = new Date(toBox('date', value, timezone))
  day.setUTCDate(day.getUTCDate() + 3 - ((day.getUTCDay() + 6) % 7))
  return String(day.getUTCFullYear())
}

const hour = 3_600_000

/** How long a time range lasts by the clock, whatever dates its ends carry. One that ends no later than it begins ends on the next day. */
export function timeSpan(range: unknown, timezone?: string): { hours: number; isNextDay: boolean } | undefined {
  const { min, max } = (range ?? {}) as { min?: unknown; max?: unknown }
  const [from, to] = [min, max].map((end) => readingOf('time', toBox('time', end, timezone))) as [number, number]
  if (Number.isNaN(from) || Number.isNaN(to)) return undefined
  const isNextDay = from >= to
  return { hours: (to - from) / hour + (isNextDay ? 24 : 0), isNextDay }
}
