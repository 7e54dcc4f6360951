/** What the date functions share: which values stand for a date, and how numbers arrive. */

import { spend } from './budget'

/** A date, an ISO text or milliseconds. */
export type DateLike = Date | string | number

/** Both ends belong to the range; a missing end is open. */
export interface DateRange {
  min?: DateLike | null
  max?: DateLike | null
}

export const oneDayInMS = 86_400_000

const mostEntries = 1_000_000
const stepsOfEntry = 20

/** Stands before every list that is made from a range: one mistyped year must not use up the memory. */
export function assertListable(entries: number): void {
  if (entries > mostEntries) throw new Error('this range is too long')
  spend(entries * stepsOfEntry)
}

/** Milliseconds since the epoch; NaN where there is no date. */
export function timeOf(value: DateLike | null | undefined): number {
  return value === null || value === undefined ? Number.NaN : new Date(value).getTime()
}

/** The whole number at the start of a text, or a number without its fraction. */
export function wholeNumber(value: unknown): number {
  return typeof value === 'number' ? Math.trunc(value) : Number.parseInt(String(value), 10)
}
