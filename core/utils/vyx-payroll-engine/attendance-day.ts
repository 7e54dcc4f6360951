/** One day of a month sheet: what calendar, allocation, leaves and attendance make of it. */
import { holdsDay } from './allocation-period'
import { getShiftItem } from './customer-shifts'
import {
  choosePolicy,
  defaultAttendanceType,
  defaultPolicyFlags,
  getWeeklyRestPolicy,
  isInPeriod,
  type PolicyFlags,
  weeklyRestPolicyMap,
} from './policies'
import type { AllocationPeriodRecord, AttendanceDay, ContractDay, DayType, Holidays, RecordId, Select, StoredRow } from './records'
import { fieldsOf, getObjectValue, roundToHundredths } from './stored-values'
import { getHrsFromTimeSlot } from './time-slots'

/** Everything that is the same on all days of one allocation row. */
export interface SheetSources {
  alcRecId?: RecordId
  locationCode: string
  employeeRow?: StoredRow
  customerRow?: StoredRow | null
  contractAttendancePolicy?: Select
  businessPolicies: PolicyFlags
  customerPolicies: PolicyFlags
  holidays?: Holidays | null
  /** The runs, and the first and last instant on which they count. */
  runs: AllocationPeriodRecord[]
  firstDay: number
  lastDay: number
  leaveRows: StoredRow[]
  /** By the instant of their day. */
  attRows: Map<number, StoredRow>
}

type Times = { inTime: string | null; outTime: string | null }
type Hours = Pick<AttendanceDay, 'workingHrs' | 'overtimeHrs' | 'workingDays' | 'overtimeDays'>

const noTimes: Times = { inTime: null, outTime: null }

/** The first run that covers the day. */
export function runOfDay({ runs, firstDay, lastDay }: SheetSources, { dt }: ContractDay): AllocationPeriodRecord | undefined {
  const day = dt.getTime()
  return day >= firstDay && day <= lastDay ? runs.find((run) => holdsDay(run, day)) : undefined
}

/** Fills the record of the day step by step, each step reading what the ones before it found. */
export function getDailyAttendance(sources: SheetSources, contractDay: ContractDay): AttendanceDay {
  const day = freeDay(sources, contractDay)
  const run = runOfDay(sources, contractDay)
  if (!run) return day

  Object.assign(day, allocationOf(run, sources))
  Object.assign(day, calendarCode(day, sources.holidays))
  Object.assign(day, recordsOf(day, sources))
  Object.assign(day, workedTimes(day, sources))
  return Object.assign(day, workedHours(day))
}

function freeDay(sources: SheetSources, { dt, dtString, dtbz, dow }: ContractDay): AttendanceDay {
  const { businessPolicies, customerPolicies, employeeRow, contractAttendancePolicy } = sources
  return {
    dt,
    dtString,
    dtbz,
    dtbzMonth: dtbz.getMonth() + 1,
    dtbzYear: dtbz.getFullYear(),
    dow,
    dayType: 'workday',
    attType: null,
    attRecId: null,
    alcRecId: null,
    workingHrs: 0,
    overtimeHrs: 0,
    workingDays: 0,
    overtimeDays: 0,
    contractHrs: 0,
    allocationHrs: 0,
    ...noTimes,
    weeklyRestPolicy: choosePolicy(
      getWeeklyRestPolicy(employeeRow, (period) => isInPeriod(dt, period)),
      customerPolicies.weeklyRestPolicy,
      businessPolicies.weeklyRestPolicy,
      defaultPolicyFlags.weeklyRestPolicy,
    ),
    attendancePolicy: choosePolicy(contractAttendancePolicy, businessPolicies.attendancePolicy, defaultPolicyFlags.attendancePolicy),
  }
}

function allocationOf(run: AllocationPeriodRecord, sources: SheetSources): Partial<AttendanceDay> {
  const alcShiftType = getObjectValue(run.shiftType)
  const alcShiftCode = run.shiftCode ?? null
  const shiftTimes = timesOfShift(sources, alcShiftCode) ?? noTimes
  const alcTimes = run.inTime && run.outTime ? timesOf(run) : shiftTimes
  return {
    alcRecId: sources.alcRecId ?? null,
    alcShiftType,
    alcShiftCode,
    shiftInTime: shiftTimes.inTime,
    shiftOutTime: shiftTimes.outTime,
    contractHrs: getHrsFromTimeSlot(shiftTimes.inTime, shiftTimes.outTime),
    alcInTime: alcTimes.inTime,
    alcOutTime: alcTimes.outTime,
    allocationHrs: getHrsFromTimeSlot(alcTimes.inTime, alcTimes.outTime),
    shiftType: alcShiftType,
    shiftCode: alcShiftCode,
    leaveRecId: null,
  }
}

function timesOf({ inTime, outTime }: { inTime?: Select; outTime?: Select }): Times {
  return { inTime: getObjectValue(inTime) || null, outTime: getObjectValue(outTime) || null }
}

function timesOfShift({ customerRow, locationCode }: SheetSources, shiftCode: string | null): Times | null {
  const shift = shiftCode ? getShiftItem(customerRow, locationCode, shiftCode) : null
  return shift && timesOf(shift)
}

/** A holiday on the rest weekday is a holiday. */
function calendarCode(day: AttendanceDay, holidays: Holidays | null | undefined): Partial<AttendanceDay> {
  const code = (dayType: DayType, attType: string | null) => ({ dayType, attType, projectedAttType: attType })
  if (holidays?.[day.dtString] != null) return code('holiday', 'H')
  if (weeklyRestPolicyMap[day.weeklyRestPolicy ?? ''] === day.dow) return code('rest', 'R')
  return code('workday', codeByPolicy(day))
}

/** The code of a workday about which nothing was recorded. */
export function codeByPolicy({ attendancePolicy }: AttendanceDay): string | null {
  return defaultAttendanceType[attendancePolicy ?? ''] ?? null
}

/** A leave wins over the attendance of the same day. */
function recordsOf(day: AttendanceDay, { leaveRows, attRows }: SheetSources): Partial<AttendanceDay> {
  const leaveRow = leaveRows.find((row) => {
    const { leavePeriod } = fieldsOf<'leaves'>(row)
    return leavePeriod && isInPeriod(day.dt, leavePeriod)
  })
  if (leaveRow) return { leaveRecId: leaveRow.id ?? null, attType: getObjectValue(fieldsOf<'leaves'>(leaveRow).leaveType) }

  const attRow = attRows.get(day.dt.getTime())
  if (!attRow) return {}
  const attendance = fieldsOf<'attendance'>(attRow)
  const attType = getObjectValue(attendance.attendanceType)
  return {
    ...timesOf(attendance),
    attRecId: attRow.id ?? null,
    shiftType: getObjectValue(attendance.shiftType) || day.alcShiftType,
    shiftCode: attendance.shiftCode ?? null,
    attType,
    dayType: attType === 'R' ? 'rest' : attType === 'H' ? 'holiday' : 'workday',
  }
}

/** A present day without its own times has those of the allocation, or of the other shift that was worked. */
function workedTimes(day: AttendanceDay, sources: SheetSources): Times {
  const { inTime, outTime, shiftCode, alcInTime = null, alcOutTime = null } = day
  if (day.attType !== 'P') return noTimes
  if (!shiftCode || (inTime && outTime)) return { inTime, outTime }
  if (shiftCode === day.alcShiftCode) return { inTime: alcInTime, outTime: alcOutTime }
  return timesOfShift(sources, shiftCode) ?? { inTime, outTime }
}

/** Hours beyond those of the contract are overtime, on an overtime shift all of them. */
function workedHours({
  inTime,
  outTime,
  shiftType,
  contractHrs,
}: Pick<AttendanceDay, 'inTime' | 'outTime' | 'shiftType' | 'contractHrs'>): Hours {
  const hours = getHrsFromTimeSlot(inTime, outTime)
  const working = shiftType === 'regular' ? Math.min(hours, contractHrs) : 0
  return withDays(working, roundToHundredths(hours - working), contractHrs)
}

/** The hours of who does what he is allocated for. */
export const allocatedHours = ({ alcInTime = null, alcOutTime = null, alcShiftType, contractHrs }: AttendanceDay): Hours =>
  workedHours({ inTime: alcInTime, outTime: alcOutTime, shiftType: alcShiftType, contractHrs })

/** Days are the share of the contract's hours, none where the contract has no hours. */
function withDays(workingHrs: number, overtimeHrs: number, contractHrs: number): Hours {
  const share = (hours: number) => (contractHrs ? roundToHundredths(hours / contractHrs) : 0)
  return { workingHrs, overtimeHrs, workingDays: share(workingHrs), overtimeDays: share(overtimeHrs) }
}

/** A rest day beyond those of the month is worked as the attendance policy says. Its times and its projected code stay. */
export function turnRestIntoWorkday(day: AttendanceDay): void {
  const attType = codeByPolicy(day)
  const hours = attType === 'P' ? day.allocationHrs : 0
  const isOvertime = day.shiftType === 'overtime'
  const worked = withDays(isOvertime ? 0 : hours, isOvertime ? hours : 0, day.contractHrs)
  Object.assign(day, worked, { dayType: 'workday', attType })
}
