/** Days, months, quarters and years as calendars count them, read on the machine's own clock. */
import { assertListable, type DateLike, oneDayInMS, timeOf, wholeNumber } from './date-values'

export interface DayEntry {
  dt: Date
  /** The ISO text of `dt`, by which days are keyed. */
  dtString: string
}

export interface MonthEntry {
  /** 1 to 12 */
  month: number
  year: number
  monthName: string
  firstDate: Date
  lastDate: Date
  /** The days from `firstDate` to `lastDate`, both counted. */
  daysInMonth: number
}

const monthNames = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
]

const monthsInQuarter: Record<number, number[]> = { 1: [1, 2, 3], 2: [4, 5, 6], 3: [7, 8, 9], 4: [10, 11, 12] }
/** Half-years of the financial year, which begins in April. */
const monthsInSemester: Record<number, number[]> = { 1: [4, 5, 6, 7, 8, 9], 2: [10, 11, 12, 1, 2, 3] }

/** A date from an ISO text or milliseconds. A date and an empty value pass unchanged. */
export function makeDate(value: DateLike): Date
export function makeDate(value: DateLike | null | undefined): Date | null | undefined
export function makeDate(value: DateLike | null | undefined): Date | null | undefined {
  return value === null || value === undefined || value instanceof Date ? value : new Date(value)
}

export function isDateEqual(d1: DateLike | null | undefined, d2: DateLike | null | undefined): boolean {
  return dayNumber(d1) === dayNumber(d2)
}

/** The calendar days from d1 to d2, both counted; a negative distance where d2 lies before d1. */
export function getDateDiffInDays(d1: DateLike, d2: DateLike): number {
  const distance = dayNumber(d2) - dayNumber(d1)
  return distance >= 0 ? distance + 1 : distance
}

/** One entry for each 24 hours from the first to the last date, both included. */
export function getDatesFromDateRange(first: DateLike, last: DateLike): DayEntry[] {
  const end = timeOf(last)
  const days: DayEntry[] = []
  assertListable((end - timeOf(first)) / oneDayInMS)
  for (let time = timeOf(first); time <= end; time += oneDayInMS) {
    const dt = new Date(time)
    days.push({ dt, dtString: dt.toISOString() })
  }
  return days
}

/** One entry for each calendar month that the range touches, cut to the range. */
export function getMonthsFromDateRange(first: DateLike, last: DateLike): MonthEntry[] {
  const start = new Date(first)
  const end = new Date(last)
  const months: MonthEntry[] = []
  const days = getDateDiffInDays(start, end)
  if (!(days > 0)) return months
  assertListable(days)
  let opening = new Date(start.getFullYear(), start.getMonth(), 1)
  while (opening <= end) {
    const closing = new Date(opening.getFullYear(), opening.getMonth() + 1, 0)
    const firstDate = start > opening ? new Date(start) : opening
    const lastDate = end < closing ? new Date(end) : closing
    months.push({
      month: opening.getMonth() + 1,
      year: opening.getFullYear(),
      monthName: monthNames[opening.getMonth()],
      firstDate,
      lastDate,
      daysInMonth: getDateDiffInDays(firstDate, lastDate),
    })
    opening = new Date(opening.getFullYear(), opening.getMonth() + 1, 1)
  }
  return months
}

export function getDaysInMonth(month: number | string, year: number | string): number {
  return new Date(Date.UTC(wholeNumber(year), wholeNumber(month), 0)).getUTCDate()
}

export function addMonthsToMonthYear(
  month: number | string,
  year: number | string,
  months: number | string,
): { year: number; month: number } {
  const moved = new Date(Date.UTC(wholeNumber(year), wholeNumber(month) - 1 + wholeNumber(months), 1))
  return { year: moved.getUTCFullYear(), month: moved.getUTCMonth() + 1 }
}

/** Two digits: "04" for 4. */
export function normalizeMonth(month: number | string): string {
  return String(month).padStart(2, '0')
}

export function normalizeYear(year: number | string): string {
  return String(year)
}

export function getMonthName(month: number | string): string | undefined {
  return monthNames[wholeNumber(month) - 1]
}

/** The year in which the financial year of the month began. It begins in April. */
export function getBaseYear(month: number | string, year: number | string): number {
  const startsBefore = monthsInQuarter[1].includes(wholeNumber(month))
  return startsBefore ? wholeNumber(year) - 1 : wholeNumber(year)
}

export function getQuarter(month: number | string): number | null | undefined {
  const number = wholeNumber(month)
  if (Number.isNaN(number)) return null
  return number > 12 ? undefined : Math.max(1, Math.ceil(number / 3))
}

export function getSemester(month: number | string): number | null {
  const number = wholeNumber(month)
  if (Number.isNaN(number) || number > 12) return null
  return monthsInSemester[1].includes(number) ? 1 : 2
}

export function getMonthsInQuarter(quarter: unknown): number[] | null | undefined {
  return monthsOf(monthsInQuarter, quarter)
}

export function getMonthsInSemester(semester: unknown): number[] | null | undefined {
  return monthsOf(monthsInSemester, semester)
}

function monthsOf(table: Record<number, number[]>, part: unknown): number[] | null | undefined {
  if (Number.isNaN(Number(part))) return null
  return typeof part === 'number' ? table[part]?.slice() : undefined
}

/** Counts calendar days, so that the time of day and changes of the clock do not matter. */
function dayNumber(value: DateLike | null | undefined): number {
  const date = new Date(timeOf(value))
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / oneDayInMS
}
