/** Cuts the period of a contract, or the days of an allocation, into calendar months of the business. */
import type { ValuesOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { assertListable, oneDayInMS, wholeNumber } from 'core/utils/vyx-utility/date-values'
import { allocationPeriodToDates } from './allocation-period'
import { businessDate, clockAhead } from './business-clock'
import { fixInfiniteDateRange } from './policies'
import type { ContractDay, ContractMonth, StoredRow } from './records'
import { fieldsOf, getObjectValue, isSet } from './stored-values'

interface ContractPeriodParams {
  contractRow?: StoredRow | null
  timezone: string
  /** Only this month; needs `year`. */
  month?: number | string | null
  /**
   * Given alone it asks for all twelve months, of which those inside the contract remain.
   */
  year?: number | string | null
}

/**
 * Holds only the allocated days, so `firstDate` and `lastDate` are the first and last of these and
 * not the ends of the calendar month.
 */
interface AllocationMonth {
  month: number
  year: number
  daysList: Omit<ContractDay, 'isContractDay'>[]
  firstDate: Date
  lastDate: Date
  timezone: string
}

/** A contract without a start begins with the month or year asked for. */
export function getMonthsListFromContractPeriod({ contractRow, timezone, month, year }: ContractPeriodParams): ContractMonth[] {
  const contract = fieldsOf<'contracts'>(contractRow)
  // From here on the period has an end, since an open one was closed; its start may still be
  // missing.
  const period = fixInfiniteDateRange(contract.contractPeriod, timezone)
  if (!period) return []

  const ahead = clockAhead(timezone)
  const [firstAsked, lastAsked] = monthsAsked(month, year)
  const startsOn = period.min ? businessDate(period.min, ahead) : firstDayOf(firstAsked)
  const endsOn = businessDate(period.max, ahead)

  const months: ContractMonth[] = []
  // Without a year the asked bounds are infinite and the contract alone decides. If the start is
  // missing too, `first` becomes NaN and the loop does not run.
  const first = Math.max(monthOf(startsOn), firstAsked)
  const last = Math.min(monthOf(endsOn), lastAsked)
  // Checked before any list is built, with 31 days a month as an upper estimate.
  assertListable((last - first) * 31)
  for (let at = first; at <= last; at++) {
    months.push(contractMonth(at, { startsOn, endsOn, ahead, timezone, workingDays: workingDaysOf(contract, at) }))
  }
  return months
}

/** Months are counted through: twelve times the year plus 0 to 11. */
function monthsAsked(month: unknown, year: unknown): [number, number] {
  if (!year) return [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  const january = wholeNumber(year) * 12
  if (!month) return [january, january + 11]
  // March 2017 is 2017 * 12 + 3 - 1 = 24206. Back again, 24206 % 12 + 1 is 3 and 24206 / 12
  // rounded down is 2017.
  const asked = january + wholeNumber(month) - 1
  return [asked, asked]
}

function monthOf(date: number): number {
  const day = new Date(date)
  return day.getUTCFullYear() * 12 + day.getUTCMonth()
}

/**
 * Takes a counted month, so the one after December is January of the next year without a special
 * case.
 */
function firstDayOf(month: number): number {
  return Date.UTC(Math.floor(month / 12), month % 12, 1)
}

/**
 * `startsOn` and `endsOn` are business dates held as UTC midnights; `ahead` turns them back into
 * instants.
 */
interface MonthSetting {
  startsOn: number
  endsOn: number
  ahead: number
  timezone: string
  workingDays?: number
}

function contractMonth(at: number, { startsOn, endsOn, ahead, timezone, workingDays }: MonthSetting): ContractMonth {
  const month = (at % 12) + 1
  const first = firstDayOf(at)
  // The day before the first of the next month, which gives the right length in leap years as
  // well.
  const last = firstDayOf(at + 1) - oneDayInMS
  const contractFirst = Math.max(first, startsOn)
  const contractLast = Math.min(last, endsOn)
  const daysInMonth = countDays(contractFirst, contractLast)

  const daysList: ContractDay[] = []
  // The steps go from one UTC midnight to the next. These are exactly a day apart, so a change of
  // the clock can neither skip nor repeat a date.
  for (let date = first; date <= last; date += oneDayInMS) {
    daysList.push({ ...dayEntry(date, ahead, timezone), isContractDay: date >= contractFirst && date <= contractLast })
  }
  return {
    month,
    year: Math.floor(at / 12),
    monthName: vyxUtility.getMonthName(month),
    daysInMonth,
    timezone,
    firstDate: new Date(first - ahead),
    lastDate: new Date(last - ahead),
    contractFirstDate: new Date(contractFirst - ahead),
    contractLastDate: new Date(contractLast - ahead),
    daysList,
    contractDays: workingDays ?? daysInMonth,
    invoiceDays: workingDays ?? daysList.length,
  }
}

/**
 * Both ends count: 10 to 31 March are 21 days apart and make 22.
 */
function countDays(first: number, last: number): number {
  return (last - first) / oneDayInMS + 1
}

/**
 * The weekday is read from the UTC date and does not depend on the device. `dt` is the instant of
 * the business midnight, and `dtbz` shows the same day in local fields.
 */
function dayEntry(date: number, ahead: number, timezone: string): Omit<ContractDay, 'isContractDay'> {
  const dt = new Date(date - ahead)
  return {
    dt,
    dtString: dt.toISOString(),
    dtbz: vyxUtility.translateDateToBusinessTimezone(dt, timezone),
    dow: new Date(date).getUTCDay(),
  }
}

/** The working days that the contract agrees for a month. Of several entries the last one counts. */
function workingDaysOf({ workingDaysItems }: ValuesOf<'contracts'>, at: number): number | undefined {
  const agreed = (workingDaysItems ?? []).findLast((item) => {
    // Month and year may be select values or plain ones; the plain value is the fallback.
    const month = wholeNumber(getObjectValue(item.month) ?? item.month)
    const year = wholeNumber(getObjectValue(item.year) ?? item.year)
    return year * 12 + month - 1 === at && isSet(item.workingDays)
  })
  // Undefined when no entry fits, which lets contractMonth fall back to the days it counted.
  return agreed && Number(agreed.workingDays)
}

/** The allocated days by year and month. A day covered by two runs is listed twice. */
export function getMonthsListFromAllocationPeriod({
  alcRow,
  timezone,
}: {
  alcRow: StoredRow
  timezone: string
}): Record<number, Record<number, AllocationMonth>> {
  const ahead = clockAhead(timezone)
  const dates = allocationPeriodToDates(fieldsOf<'allocation'>(alcRow).allocationPeriod)
  const years: Record<number, Record<number, AllocationMonth>> = {}
  // The order matters: the first day of a month sets `firstDate`, and each later one moves
  // `lastDate`.
  for (const { dt } of dates.sort((a, b) => a.dt.getTime() - b.dt.getTime())) {
    // Moved to the business date before year and month are read, because a midnight of 1 April
    // ahead of UTC is still 31 March in UTC.
    const date = businessDate(dt, ahead)
    const year = new Date(date).getUTCFullYear()
    const month = new Date(date).getUTCMonth() + 1
    years[year] ??= {}
    years[year][month] ??= { month, year, daysList: [], firstDate: dt, lastDate: dt, timezone }
    years[year][month].daysList.push(dayEntry(date, ahead, timezone))
    years[year][month].lastDate = dt
  }
  return years
}
