/**
 * The payroll engine: month sheets, contract summaries, allocations and pay rates, the same in app and server.
 * Stored expressions call its members as `payrollUtils`, with the record as one more argument, so none has an optional last one.
 */
import {
  addDateToAllocationPeriod,
  allocationPeriodToDates,
  datesToAllocationPeriod,
  deleteDateFromAllocationPeriod,
  isAllocationChanged,
  isAttendanceChanged,
} from './allocation-period'
import { getAttendanceSheet } from './attendance-sheet'
import { getContractAttendanceSummary } from './attendance-summary'
import { getMonthsListFromAllocationPeriod, getMonthsListFromContractPeriod } from './contract-months'
import { getShiftItem } from './customer-shifts'
import { getPayRate } from './pay-rate'
import { fixInfiniteDateRange, isHoliday, isWeeklyRestday } from './policies'
import { getProjectedAllocationShift } from './projected-shift'
import { fixAttributesBag, fixLocationCode, isObjectValueEquals } from './stored-values'
import {
  getDatesWithMinsListFromRange,
  getHrsFromTimeSlot,
  getInAndOutTimeForShift,
  getMinsListFromTimeSlot,
  isAllocationInShiftTime,
  maxTimeSlot,
  minsToHrs,
  normalizeShiftTime,
  timeSlotInterval,
} from './time-slots'
import { getUnavailabilityHrs, getUnavailabilityHrsDueToLeaves, getUnavailabilityHrsDueToOtherReasons } from './unavailability'

export type { ContractAttendanceSummary, ContractItemSummary } from './attendance-summary'
export type * from './records'

export const vyxPayrollEngine = {
  getMonthsListFromContractPeriod,
  getMonthsListFromAllocationPeriod,
  getAttendanceSheet,
  getContractAttendanceSummary,
  deleteDateFromAllocationPeriod,
  addDateToAllocationPeriod,
  datesToAllocationPeriod,
  allocationPeriodToDates,
  isAllocationChanged,
  isAllocationInShiftTime,
  getProjectedAllocationShift,
  isAttendanceChanged,
  getInAndOutTimeForShift,
  getHrsFromTimeSlot,
  getMinsListFromTimeSlot,
  getDatesWithMinsListFromRange,
  getShiftItem,
  timeSlotInterval,
  maxTimeSlot,
  getPayRate,
  getUnavailabilityHrs,
  getUnavailabilityHrsDueToLeaves,
  getUnavailabilityHrsDueToOtherReasons,
  fixAttributesBag,
  fixInfiniteDateRange,
  isObjectValueEquals,
  fixLocationCode,
  isWeeklyRestday,
  isHoliday,
  minsToHrs,
  normalizeShiftTime,
}
