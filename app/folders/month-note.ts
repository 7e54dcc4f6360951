import { translateDateToBusinessTimezone } from 'core/utils/vyx-utility/business-time'
import { getMonthName } from 'core/utils/vyx-utility/calendar'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'

/** The month in which the business is, as fields hold it. */
export function monthAt(timezone: string | undefined, now = new Date()): { month: string; year: string } {
  const today = translateDateToBusinessTimezone(now, timezone)
  return { month: String(today.getMonth() + 1).padStart(2, '0'), year: String(today.getFullYear()) }
}

/** What a run does with a month that is not over, by the calendar of the business. Nothing about a past one. */
export function monthNote(month: unknown, year: unknown, timezone: string | undefined, now = new Date()): string | undefined {
  const [number, inYear] = [Number(month), Number(year)]
  if (!number || !inYear) return undefined
  const today = translateDateToBusinessTimezone(now, timezone)
  const first = Date.UTC(inYear, number - 1, 1)
  const next = Date.UTC(inYear, number, 1)
  const tomorrow = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + 1)
  const toCome = (next - Math.max(first, tomorrow)) / oneDayInMS
  if (toCome <= 0) return undefined
  return `${getMonthName(number)} ${inYear} is not over. ${toCome === 1 ? '1 day to come counts' : `${toCome} days to come count`} as worked.`
}
