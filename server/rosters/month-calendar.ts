/** The days of a month by their positions: the first is 0, those before it are negative. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import type { PayMonth } from 'server/payroll'
import { startOfDay } from 'server/records/dates'

export type MonthCalendar = ReturnType<typeof calendarOf>

export function calendarOf({ month, year }: PayMonth, timezone: string) {
  const first = vyxUtility.getFirstDateOfMonth(month, year, timezone).getTime()
  const last = vyxUtility.getLastDateOfMonth(month, year, timezone).getTime()
  const dayOf = (date: unknown) => Math.round((Date.parse(startOfDay(date, timezone) ?? '') - first) / oneDayInMS)
  return {
    /** When each day begins. */
    days: Array.from({ length: Math.round((last - first) / oneDayInMS) + 1 }, (_, day) => new Date(first + day * oneDayInMS)),
    /** First and last day. What has no end never ends, and what has no beginning has always been. */
    spanOf: ({ min, max }: { min?: unknown; max?: unknown } = {}): [first: number, last: number] => [
      min ? dayOf(min) : Number.NEGATIVE_INFINITY,
      max ? dayOf(max) : Number.POSITIVE_INFINITY,
    ],
  }
}
