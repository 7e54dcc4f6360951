/**
 * Days and months of the business, the same on every machine: instants are moved by the offset of the business and read
 * in UTC fields. A business date is held as the UTC midnight of that date.
 */
import { vyxUtility } from 'core/utils/vyx-utility'
import { type DateLike, oneDayInMS, timeOf } from 'core/utils/vyx-utility/date-values'

/** Milliseconds by which the business clock is ahead of UTC. */
export function clockAhead(timezone: string): number {
  return -vyxUtility.timezoneToOffset(timezone, new Date().getTimezoneOffset()) * 60_000
}

export function businessDate(instant: DateLike, ahead: number): number {
  return Math.floor((timeOf(instant) + ahead) / oneDayInMS) * oneDayInMS
}

/** A business midnight lies at most half a day from the UTC midnight of its date, so no time zone is needed to find that date. */
export function dateOfMidnight(midnight: DateLike): number {
  return Math.round(timeOf(midnight) / oneDayInMS) * oneDayInMS
}

/** Where things without an end are closed: the business midnight of the last day of the sixth month after the current one. */
export function openEnd(ahead: number): Date {
  const today = new Date(Date.now() + ahead)
  return new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + 7, 0) - ahead)
}
