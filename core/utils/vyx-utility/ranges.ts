/** Lists of whole numbers or days as ranges and back, and whether a date lies in a range. */
import { makeDate } from './calendar'
import { assertListable, type DateLike, type DateRange, oneDayInMS, timeOf, wholeNumber } from './date-values'

export interface IntegerRange {
  min: number
  max: number
}

/** [1, 2, 3, 5] gives 1 to 3 and 5 to 5. A repeated number ends a range. */
export function integersToRanges(numbers: readonly (number | string)[], interval: number): IntegerRange[] {
  requireInterval(interval)
  const sorted = numbers.map(wholeNumber).sort((a, b) => a - b)
  const ranges: IntegerRange[] = []
  let start: number | null = null
  for (const [at, number] of sorted.entries()) {
    start ??= number
    if (sorted[at + 1] === number + interval) continue
    ranges.push({ min: start, max: number })
    start = null
  }
  return ranges
}

/** The numbers of all ranges, sorted; one that two ranges cover is listed twice. */
export function rangesToIntegers(ranges: readonly IntegerRange[], interval: number): number[] {
  requireInterval(interval)
  if (interval <= 0) throw new Error('interval must be positive')
  const numbers: number[] = []
  for (const { min, max } of ranges) {
    assertListable(numbers.length + (Number(max) - Number(min)) / interval)
    for (let each = Number(min); each <= Number(max); each += interval) numbers.push(wholeNumber(each))
  }
  return numbers.sort((a, b) => a - b)
}

/** Runs of dates exactly one day apart become one range. */
export function datesToRanges(dates: readonly DateLike[]): { min: Date; max: Date }[] {
  return integersToRanges(dates.map(timeOf), oneDayInMS).map(({ min, max }) => ({ min: new Date(min), max: new Date(max) }))
}

/** Every date from each range's min to its max, one day apart. A range with an open end has none. */
export function rangesToDates(ranges: readonly DateRange[]): Date[] {
  const closed = ranges.map(({ min, max }) => ({ min: timeOf(min), max: timeOf(max) }))
  return rangesToIntegers(closed, oneDayInMS).map((time) => new Date(time))
}

export function getMinAndMaxForDateRanges(ranges: readonly DateRange[]): { min: Date | null; max: Date | null } {
  const days = ranges.map(({ min, max }) => ({ min: timeOf(min), max: timeOf(max) })).filter(({ min, max }) => min <= max)
  if (days.length === 0) return { min: null, max: null }
  // The last day of a range lies whole days after its first.
  const lastDays = days.map(({ min, max }) => max - ((max - min) % oneDayInMS))
  return { min: new Date(Math.min(...days.map(({ min }) => min))), max: new Date(Math.max(...lastDays)) }
}

export function getMinAndMaxForIntegerRanges(ranges: readonly IntegerRange[]): { min: number | null; max: number | null } {
  const covered = ranges.map(({ min, max }) => ({ min: Math.ceil(min), max: Math.floor(max) })).filter(({ min, max }) => min <= max)
  if (covered.length === 0) return { min: null, max: null }
  return { min: Math.min(...covered.map(({ min }) => min)), max: Math.max(...covered.map(({ max }) => max)) }
}

/** Both ends belong to a range, an empty end is open. */
export function checkDateInDateRanges(
  date: DateLike | null | undefined,
  ranges: readonly DateRange[] | DateRange | null | undefined,
): boolean {
  const time = timeOf(date)
  if (Number.isNaN(time)) return false
  return listOf(ranges).some(({ min, max }) => (isOpen(min) || time >= timeOf(min)) && (isOpen(max) || time <= timeOf(max)))
}

/** True when one of the ranges contains the whole range. Open ranges contain nothing. Turns the ends of all ranges into dates. */
export function checkDateRangeInDateRanges(
  range: DateRange | null | undefined,
  ranges: readonly DateRange[] | DateRange | null | undefined,
): boolean {
  const known = listOf(ranges)
  for (const each of [...listOf(range), ...known]) {
    if (!isOpen(each.min)) each.min = makeDate(each.min)
    if (!isOpen(each.max)) each.max = makeDate(each.max)
  }
  return known.some(({ min, max }) => timeOf(range?.min) >= timeOf(min) && timeOf(range?.max) <= timeOf(max))
}

function listOf(ranges: readonly DateRange[] | DateRange | null | undefined): readonly DateRange[] {
  if (!ranges) return []
  return Array.isArray(ranges) ? ranges : [ranges as DateRange]
}

function isOpen(end: unknown): end is null | undefined {
  return end === null || end === undefined || end === ''
}

function requireInterval(interval: number | null | undefined): void {
  if (interval === null || interval === undefined) throw new Error('interval can not be null')
}
