/** Compares what a contract promises for a month with what its allocations deliver. */
import type { LineOf } from 'core/brxl/records'
import { wholeNumber } from 'core/utils/vyx-utility/date-values'
import { idOf } from 'core/utils/vyx-utility/record-values'
import { getAttendanceSheet } from './attendance-sheet'
import { getMonthsListFromContractPeriod } from './contract-months'
import { shiftItemsOf } from './customer-shifts'
import { isHoliday, isWeeklyRestday } from './policies'
import type { AttendanceDay, AttendanceSheet, AttendanceSheetParams, ContractDay, DayType, RecordId, Select } from './records'
import { fieldsOf, getObjectValue, isSet, roundToHundredths } from './stored-values'
import { getHrsFromTimeSlot } from './time-slots'

/**
 * One line of a contract: a quantity of people for a site, shift and designation.
 */
type ContractItem = LineOf<'contracts', 'contractItems'>

/**
 * Used at two scales: for a contract item the days and hours cover the month, for a daily entry
 * they cover that one day.
 */
interface Promised {
  promisedQty: number
  promisedDays: number
  promisedHrs: number
}

/**
 * Like Promised this serves items and single days alike, so addWork can add to either.
 */
interface Allocated {
  allocatedQty: number
  allocatedHrs: number
  allocatedDays: number
  allocatedWorkingHrs: number
  allocatedWorkingDays: number
  allocatedOvertimeHrs: number
  allocatedOvertimeDays: number
}

export interface ContractItemSummary extends Promised, Allocated {
  designation: number
  workingHrs: number
  contractDays: number
  [key: string]: unknown
}

/**
 * One calendar day with the sums of the contract items that were asked for.
 */
interface DaySummary extends Promised, Allocated, ContractDay {
  dayType: DayType
}

export interface ContractAttendanceSummary {
  contractItemWiseSummary: ContractItemSummary[]
  dailySummary: Record<string, DaySummary>
}

interface SummaryParams extends Omit<AttendanceSheetParams, 'month' | 'year'> {
  month?: number | string
  year?: number | string
  /** Sheets that were made before. With them the month may be left out, the first of the contract is taken then. */
  attSheets?: AttendanceSheet[] | null
  /** Keep only the contract items of this site or designation. */
  locationCode?: Select
  designation?: RecordId | null
}

/**
 * Zeros to start from. They are spread into new objects and never added to directly, otherwise one
 * summary would leak into the next.
 */
const nothingAllocated: Allocated = {
  allocatedQty: 0,
  allocatedHrs: 0,
  allocatedDays: 0,
  allocatedWorkingHrs: 0,
  allocatedWorkingDays: 0,
  allocatedOvertimeHrs: 0,
  allocatedOvertimeDays: 0,
}

export function getContractAttendanceSummary(params: SummaryParams): ContractAttendanceSummary {
  const summary: ContractAttendanceSummary = { contractItemWiseSummary: [], dailySummary: {} }
  // Only the first month is summarised. A contract without a period, or one that does not touch
  // the month asked for, gives an empty summary.
  const [month] = getMonthsListFromContractPeriod(params)
  if (!month) return summary

  // An empty list of sheets is kept as given; only null or undefined makes new sheets.
  const sheets = params.attSheets ?? getAttendanceSheet(params as AttendanceSheetParams)
  // The days must exist before the items are read, because addPromise walks through them and
  // compareWithSheets looks them up by `dtString`.
  for (const day of month.daysList) summary.dailySummary[day.dtString] = emptyDay(day, params)

  const items = fieldsOf<'contracts'>(params.contractRow).contractItems ?? []
  for (const item of items.filter((entry) => isAskedFor(entry, params))) {
    const promised = promise(item, month.contractDays, params)
    for (const day of Object.values(summary.dailySummary)) addPromise(day, promised)
    summary.contractItemWiseSummary.push(compareWithSheets(promised, item, sheets, summary.dailySummary))
  }
  return summary
}

/** Here the rest weekday comes before the holiday. */
function emptyDay(day: ContractDay, { businessRow, customerRow, holidays }: SummaryParams): DaySummary {
  // The rest day is read from `dtbz`, whose local fields show the business date, the holiday from
  // the instant `dt`, which is looked up by its ISO text. No employee is passed, so only customer,
  // business and default policy decide.
  const dayType = isWeeklyRestday(day.dtbz, null, businessRow, customerRow) ? 'rest' : isHoliday(day.dt, holidays) ? 'holiday' : 'workday'
  return { ...day, dayType, promisedQty: 0, promisedDays: 0, promisedHrs: 0, ...nothingAllocated }
}

function isAskedFor(item: ContractItem, { locationCode, designation }: SummaryParams): boolean {
  // A filter that is not set lets every item through. Designations are compared as texts, so 7 and
  // '7' are the same.
  const isSite = !isSet(locationCode) || getObjectValue(item.locationCode) === getObjectValue(locationCode)
  return isSite && (!designation || String(idOf(item.designation)) === String(designation))
}

function promise(item: ContractItem, contractDays: number, { customerRow }: SummaryParams): ContractItemSummary {
  const [shift] = shiftItemsOf(customerRow, getObjectValue(item.locationCode), getObjectValue(item.shiftCode))
  const workingHrs = getHrsFromTimeSlot(getObjectValue(shift?.inTime), getObjectValue(shift?.outTime))
  // A missing or unreadable quantity counts as 0, which keeps NaN out of the sums. With 2 people,
  // 22 contract days and a shift of 8 hours the item promises 44 days and 352 hours.
  const promisedQty = Number(item.qty) || 0
  const promisedDays = contractDays * promisedQty
  // The stored fields come first so that the computed ones replace those of the same name.
  return {
    ...item,
    designation: wholeNumber(idOf(item.designation)),
    workingHrs,
    contractDays,
    promisedQty,
    promisedDays,
    promisedHrs: promisedDays * workingHrs,
    ...nothingAllocated,
  }
}

/** Every day of the month promises the full quantity, also rest days and days outside the contract. */
function addPromise(day: DaySummary, { promisedQty, workingHrs }: ContractItemSummary): void {
  day.promisedQty += promisedQty
  day.promisedDays += promisedQty
  day.promisedHrs += promisedQty * workingHrs
}

/** Counts every sheet of the item's site and designation, but hours and days only of the item's shift. */
function compareWithSheets(
  promised: ContractItemSummary,
  item: ContractItem,
  sheets: AttendanceSheet[],
  dailySummary: ContractAttendanceSummary['dailySummary'],
): ContractItemSummary {
  // Works on a copy of the item's summary, while the entries of `dailySummary` are changed in
  // place and gather the sums of several items.
  const summary = { ...promised }
  const site = getObjectValue(item.locationCode)
  const shiftCode = getObjectValue(item.shiftCode)
  for (const sheet of sheets) {
    if (sheet.locationCode !== site || wholeNumber(sheet.designation) !== summary.designation) continue
    summary.allocatedQty += 1
    for (const day of Object.values(sheet.days)) {
      // An item without a shift code still counts its sheets, but gets no hours or days.
      if (!shiftCode || day.shiftCode !== shiftCode) continue
      addWork(summary, day)
      // A sheet day outside the summarised month has no daily entry. It counts for the item only.
      const ofDay = dailySummary[day.dtString]
      if (!ofDay) continue
      ofDay.allocatedQty += 1
      addWork(ofDay, day)
    }
  }
  // Rounded once after the last sheet, so rounding errors do not add up. The hours and the daily
  // sums stay as they were added.
  summary.allocatedDays = roundToHundredths(summary.allocatedDays)
  summary.allocatedWorkingDays = roundToHundredths(summary.allocatedWorkingDays)
  summary.allocatedOvertimeDays = roundToHundredths(summary.allocatedOvertimeDays)
  return summary
}

/**
 * Work of 8 hours with 2 hours of overtime adds 10 to the total, 8 to the working hours and 2 to
 * the overtime.
 */
function addWork(sums: Allocated, { workingHrs, workingDays, overtimeHrs, overtimeDays }: AttendanceDay): void {
  sums.allocatedHrs += workingHrs + overtimeHrs
  sums.allocatedDays += workingDays + overtimeDays
  sums.allocatedWorkingHrs += workingHrs
  sums.allocatedWorkingDays += workingDays
  sums.allocatedOvertimeHrs += overtimeHrs
  sums.allocatedOvertimeDays += overtimeDays
}
