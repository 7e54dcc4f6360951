/** Dates as the clock of a business shows them, wherever the machine stands. */
import { vyxUtility } from 'core/utils/vyx-utility'

const calendarDate = /^(\d{4})-(\d\d)-(\d\d)$/

/** A date whose local fields show the business clock; null where there is no date. Without a time zone the machine's clock counts. */
export function toBusinessClock(value: unknown, timezone?: string | null): Date | null {
  if (value === null || value === undefined || value === '') return null
  const day = typeof value === 'string' ? calendarDate.exec(value) : null
  if (day) return new Date(Number(day[1]), Number(day[2]) - 1, Number(day[3]))
  const date = new Date(value as string)
  if (Number.isNaN(date.getTime())) return null
  return timezone ? vyxUtility.translateDateToBusinessTimezone(date, timezone) : date
}

/** No date gives an empty text. */
export function formatBusinessDate(value: unknown, format: string | undefined, timezone?: string | null): string {
  const shown = toBusinessClock(value, timezone)
  return shown ? vyxUtility.formatDate(shown, format) : ''
}
