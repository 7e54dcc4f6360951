/** Dates and intervals in texts. Months, years and times of day follow the clock of the record's business. */

import { spendText } from 'core/utils/vyx-utility/budget'
import { timezoneToOffset } from 'core/utils/vyx-utility/business-time'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { toText } from '../values'

/** Milliseconds, or calendar months on the business clock. */
export type Interval = number | { months: number; timezone?: string } | undefined

const minute = 60_000

const unitLengths: Record<string, number> = {
  millisecond: 1,
  second: 1000,
  minute,
  hour: 60 * minute,
  day: 24 * 60 * minute,
  week: 7 * 24 * 60 * minute,
}

const unitMonths: Record<string, number> = { month: 1, quarter: 3, year: 12, decade: 120, century: 1200 }

/** A day and a time without a zone. */
const wallClockTime = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d(\.\d+)?)?$/

/** `date(...)`. A missing value is 1970, a day alone is midnight in UTC. */
export function makeDateTime(value: unknown, record?: unknown): Date {
  if (value instanceof Date) return value
  if (value === null || value === undefined) return new Date(0)
  if (typeof value === 'number') return new Date(value)
  const text = toText(value)
  const offset = wallClockTime.test(text) ? offsetOf(timezoneOf(record)) : undefined
  return offset === undefined ? new Date(text) : new Date(Date.parse(`${text.replace(' ', 'T')}Z`) + offset)
}

/** `interval(...)`: a count, one blank and a unit. An unknown unit gives no interval. */
export function getIntervalTimestamp(text: string, record?: unknown): Interval {
  spendText(text.length)
  const [count, unit] = text.split(' ') as [string, string]
  const name = unit.toLowerCase().replace('centuries', 'century').replace(/s$/, '')
  if (Object.hasOwn(unitLengths, name)) return Number(count) * unitLengths[name]!
  if (Object.hasOwn(unitMonths, name)) return { months: Number(count) * unitMonths[name]!, timezone: timezoneOf(record) }
  return undefined
}

export function addIntervalToDate(date: Date, interval: Interval): Date {
  return shift(date, interval, 1)
}

export function subtractIntervalFromDate(date: Date, interval: Interval): Date {
  return shift(date, interval, -1)
}

export function areTimestampsEqual(left: Date, right: Date): boolean {
  return left.getTime() === right.getTime()
}

export function areTimestampsNotEqual(left: Date, right: Date): boolean {
  return !areTimestampsEqual(left, right)
}

function shift(date: Date, interval: Interval, direction: 1 | -1): Date {
  if (typeof interval === 'object') return shiftMonths(date, direction * interval.months, offsetOf(interval.timezone))
  return new Date(date.getTime() + direction * (interval ?? Number.NaN))
}

/** The same time of day; the last day where the month is too short. Without an offset the machine's clock counts. */
function shiftMonths(date: Date, months: number, offset: number | undefined): Date {
  const shown = offset === undefined ? new Date(date.getTime() - date.getTimezoneOffset() * minute) : new Date(date.getTime() - offset)
  const day = shown.getUTCDate()
  shown.setUTCMonth(shown.getUTCMonth() + months)
  if (shown.getUTCDate() !== day) shown.setUTCDate(0)
  if (offset !== undefined) return new Date(shown.getTime() + offset)
  const moved = new Date(date)
  moved.setFullYear(shown.getUTCFullYear(), shown.getUTCMonth(), shown.getUTCDate())
  return moved
}

/** Milliseconds of UTC minus the business clock. */
function offsetOf(timezone: string | undefined): number | undefined {
  const offset = timezone ? timezoneToOffset(timezone) : undefined
  return offset === undefined ? undefined : offset * minute
}

function timezoneOf(record: unknown): string | undefined {
  return getObjectValueByKey<string>(record, 'env.employee.timezone') ?? undefined
}
