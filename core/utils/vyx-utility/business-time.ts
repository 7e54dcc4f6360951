/**
 * Between the machine's clock and the business's. A business counts its days by an offset from UTC such as "+05:30", while
 * this code runs on machines anywhere. Offsets are minutes of UTC minus local time: -330 for "+05:30".
 *
 * Every shift goes by what a clock shows, not by an offset added to the local clock, so it also holds where the machine's
 * clock changes in summer. A timezone that can't be read means the machine's own clock.
 */
import { getDaysInMonth } from './calendar'
import { type DateLike, oneDayInMS, timeOf, wholeNumber } from './date-values'
import { getObjectValueByKey } from './record-paths'

type Timezone = string | null | undefined

const minute = 60_000
const signedOffset = /^([+-])([01]?\d|2[0-3]):?([0-5]\d)$/

/** The offset in minutes; the machine's own for an empty text, the fallback for one that is no offset. */
export function timezoneToOffset<Fallback = undefined>(timezone: Timezone, fallback?: Fallback): number | Fallback {
  if (!timezone) return new Date(1970, 0, 1).getTimezoneOffset()
  return readOffset(timezone) ?? (fallback as Fallback)
}

/** The instant at which the business clock shows what the local clock shows at `date`. `snap` sets `date` to local midnight first. */
export function setDateToBusinessTimezone(date: Date, timezone: Timezone, snap?: boolean): Date {
  if (snap === true) date.setHours(0, 0, 0, 0)
  const offset = readOffset(timezone)
  return new Date(offset === undefined ? date : localReading(date) + offset * minute)
}

/** The instant at which the local clock shows what the business clock shows at `date`. `snap` sets `date` to local midnight first. */
export function setDateToLocalTimezone(date: Date, timezone: Timezone, snap?: boolean): Date {
  if (snap === true) date.setHours(0, 0, 0, 0)
  return translateDateToBusinessTimezone(date, timezone)
}

/** A date whose local year, month, day and time are those of the business clock at `date`. `snap` sets the result to midnight. */
export function translateDateToBusinessTimezone(date: Date, timezone: Timezone, snap?: boolean): Date {
  const offset = readOffset(timezone)
  const translated = offset === undefined ? new Date(date) : dateShowing(date.getTime() - offset * minute)
  if (snap === true) translated.setHours(0, 0, 0, 0)
  return translated
}

/** The instant at which the first day of the month begins for the business. */
export function getFirstDateOfMonth(month: number | string, year: number | string, timezone: Timezone): Date {
  return businessMidnight(wholeNumber(year), wholeNumber(month), 1, timezone)
}

/** The instant at which the last day of the month begins for the business. */
export function getLastDateOfMonth(month: number | string, year: number | string, timezone: Timezone): Date {
  return businessMidnight(wholeNumber(year), wholeNumber(month), getDaysInMonth(month, year), timezone)
}

/** Begin and end of the business day with the local calendar date of `date`, which is itself set to local midnight. */
export function getDayBoundary(date: DateLike, timezone: Timezone): { start: Date; end: Date } {
  const day = date instanceof Date ? date : new Date(date)
  day.setHours(0, 0, 0, 0)
  const start = businessMidnight(day.getFullYear(), day.getMonth() + 1, day.getDate(), timezone)
  return { start, end: new Date(start.getTime() + oneDayInMS) }
}

/** The whole years from `date` that are completed on the first of the month: an age, or years of service. */
export function getNumberOfYears(date: DateLike, month: number | string, year: number | string, timezone: Timezone): number {
  const from = calendarDay(date, timezone)
  const to = { year: wholeNumber(year), month: wholeNumber(month), day: 1 }
  const completed = to.month > from.month || (to.month === from.month && to.day >= from.day)
  return to.year - from.year - (completed ? 0 : 1)
}

/**
 * Years, months and days from date1 to date2, every month counting 30 days. A missing date is 1 January 1970. Expressions
 * pass their record last: its business's clock then decides the days.
 */
export function getDiffYear(
  date1: DateLike | null | undefined,
  date2: DateLike | null | undefined,
  row?: unknown,
): { day: number; month: number; year: number } {
  const timezone = getObjectValueByKey<string>(row, 'env.employee.timezone')
  const from = calendarDay(date1, timezone)
  const to = calendarDay(date2, timezone)
  const difference = { day: to.day - from.day, month: to.month - from.month, year: to.year - from.year }
  if (difference.day < 0) {
    difference.month--
    difference.day += 30
  }
  if (difference.month < 0) {
    difference.year--
    difference.month += 12
  }
  return difference
}

function readOffset(timezone: unknown): number | undefined {
  if (typeof timezone !== 'string') return undefined
  if (timezone === 'Z' || timezone === 'UTC' || timezone === 'GMT') return 0
  const parts = signedOffset.exec(timezone)
  if (!parts) return undefined
  const minutes = Number(parts[2]) * 60 + Number(parts[3])
  return parts[1] === '+' ? 0 - minutes : minutes
}

/** What the local clock shows at `date`, as the instant at which a clock in UTC shows the same. */
function localReading(date: Date): number {
  return date.getTime() - date.getTimezoneOffset() * minute
}

/** The reverse: the instant at which the local clock shows what a clock in UTC shows at `reading`. */
function dateShowing(reading: number): Date {
  const clock = new Date(reading)
  const date = new Date(0)
  date.setFullYear(clock.getUTCFullYear(), clock.getUTCMonth(), clock.getUTCDate())
  date.setHours(clock.getUTCHours(), clock.getUTCMinutes(), clock.getUTCSeconds(), clock.getUTCMilliseconds())
  return date
}

function businessMidnight(year: number, month: number, day: number, timezone: Timezone): Date {
  const offset = readOffset(timezone)
  return offset === undefined ? new Date(year, month - 1, day) : new Date(Date.UTC(year, month - 1, day) + offset * minute)
}

function calendarDay(date: DateLike | null | undefined, timezone: Timezone): { year: number; month: number; day: number } {
  if (date === null || date === undefined) return { year: 1970, month: 1, day: 1 }
  const shown = translateDateToBusinessTimezone(new Date(timeOf(date)), timezone)
  return { year: shown.getFullYear(), month: shown.getMonth() + 1, day: shown.getDate() }
}
