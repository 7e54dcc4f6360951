/** What the payroll engine reads from stored records, and the month sheets it makes from them. */
import type { DateRange } from 'core/utils/vyx-utility/date-values'

/** A stored select value: the option itself, or its id alone. */
export type Select = string | { id?: string; label?: string } | null

export type RecordId = number | string

/** A row of any folder. Its own fields lie in `attributes.customFields`. */
export type StoredRow = {
  id?: RecordId
  name?: string | null
  attributes?: { customFields?: Record<string, unknown> | null } | null
  [key: string]: unknown
}

export type Shift = {
  shiftCode?: string | null
  shiftType?: Select
  /** Empty times stand for the times of the customer's shift. */
  inTime?: Select
  outTime?: Select
  shiftTime?: unknown
}

/** A run of allocated days on one shift: `min` and `max` are the business midnights of its first and last day. */
export type AllocationPeriodRecord = DateRange & Shift

/** One allocated day. */
export type AllocationDate = Shift & { dt: Date; dtString: string }

/** Holidays of the whole business by the ISO text of their business midnight. */
export type Holidays = Record<string, unknown>

export interface ContractDay {
  /** The business midnight that begins the day. */
  dt: Date
  dtString: string
  /** The same day on the clock of the device: year, month, day and weekday are read from its local fields. */
  dtbz: Date
  /** 0 is Sunday. */
  dow: number
  isContractDay: boolean
}

export interface ContractMonth {
  month: number
  year: number
  monthName?: string
  /** Days of the contract within the month. */
  daysInMonth: number
  timezone: string
  firstDate: Date
  lastDate: Date
  contractFirstDate: Date
  contractLastDate: Date
  /** Every day of the calendar month. */
  daysList: ContractDay[]
  contractDays: number
  invoiceDays: number
}

export interface AttendanceSheetParams {
  month: number | string
  year: number | string
  /** Offset of the business, such as "+05:30". */
  timezone: string
  /** The business profile as a row. */
  businessRow: StoredRow
  contractRow?: StoredRow | null
  customerRow?: StoredRow | null
  alcRows?: StoredRow[] | null
  attRows?: StoredRow[] | null
  /** Only leaves that count. */
  leaveRows?: StoredRow[] | Record<string, StoredRow> | null
  holidays?: Holidays | null
  /** Without a contract the regular employee, else rows that stand in for those in the allocations. */
  employeeRow?: StoredRow | StoredRow[] | null
  /** Written by the engine: the month that the sheets were made for. */
  contractMonth?: ContractMonth
}

export type DayType = 'workday' | 'rest' | 'holiday'

/** One day of a month sheet. The second half stands on allocated days only. */
export interface AttendanceDay {
  dt: Date
  dtString: string
  dtbz: Date
  dtbzMonth: number
  dtbzYear: number
  dow: number
  dayType: DayType
  /** "P", "A", "R", "H" or the code of a leave. */
  attType: string | null
  attRecId: RecordId | null
  alcRecId: RecordId | null
  workingHrs: number
  overtimeHrs: number
  workingDays: number
  overtimeDays: number
  contractHrs: number
  allocationHrs: number
  inTime: string | null
  outTime: string | null
  weeklyRestPolicy: string | null
  attendancePolicy: string | null

  alcShiftType?: string | null
  alcShiftCode?: string | null
  shiftInTime?: string | null
  shiftOutTime?: string | null
  alcInTime?: string | null
  alcOutTime?: string | null
  shiftType?: string | null
  shiftCode?: string | null
  /** The code by calendar and attendance policy alone. */
  projectedAttType?: string | null
  leaveRecId?: RecordId | null
}

export type AttendanceCounter = 'present' | 'absent' | 'rest' | 'holiday' | 'leave'

/** One month of one allocation row. */
export interface AttendanceSheet extends Record<AttendanceCounter, number> {
  payrollDaysPolicy: string | null
  flatPayrollDays?: number | null
  contractId: RecordId | null
  month: number | string
  year: number | string
  timezone: string
  contractHrs: number
  daysInMonth: number
  workingHrs: number
  overtimeHrs: number
  workingDays: number
  overtimeDays: number
  employeeId: RecordId
  employeeRow?: StoredRow
  locationCode?: string
  designation: RecordId
  /** Nothing for a policy that nobody knows. */
  payrollDays?: number | null
  /** Every day of the calendar month by its `dtString`. */
  days: Record<string, AttendanceDay>
}
