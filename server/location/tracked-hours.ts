import { timezoneToOffset } from 'core/utils/vyx-utility/business-time'
import { type DateLike, type DateRange, oneDayInMS, timeOf } from 'core/utils/vyx-utility/date-values'
import type { DailyHours } from 'core/utils/vyx-utility/team-answers'

/** The hours of a person's groups on the clock of the business. Null means all day. */
export function dailyHours(ranges: DateRange[] | null, timezone: string): DailyHours[] | null {
  const hours = (ranges ?? []).map(({ min, max }): DailyHours => {
    const [start, end] = [min, max].map((time) => timeOfDay(time, timezone))
    return [start || 0, (end || 0) > (start || 0) ? end : (end || 0) + oneDayInMS]
  })
  return hours.length && hours.every(([start, end]) => end - start < oneDayInMS) ? hours : null
}

export function isWithin(hours: DailyHours[] | null, time: number, timezone: string): boolean {
  const now = timeOfDay(time, timezone)
  return !hours || hours.some(([start, end]) => [now, now + oneDayInMS].some((moment) => start <= moment && moment < end))
}

function timeOfDay(time: DateLike | null | undefined, timezone: string): number {
  const local = timeOf(time) - timezoneToOffset(timezone, 0) * 60_000
  return ((local % oneDayInMS) + oneDayInMS) % oneDayInMS
}
