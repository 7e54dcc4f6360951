/** Which attendance, rest and payroll days policy holds for a day or a month, and what the policies say. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { type DateLike, type DateRange, timeOf } from 'core/utils/vyx-utility/date-values'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { clockAhead, dateOfMidnight, openEnd } from './business-clock'
import type { Holidays, Select, StoredRow } from './records'
import { fieldsOf, getObjectValue, isSet } from './stored-values'

/** Weekday of rest, 0 is Sunday. */
export const weeklyRestPolicyMap: Record<string, number> = {
  none: -1,
  everySunday: 0,
  everyMonday: 1,
  everyTuesday: 2,
  everyWednesday: 3,
  everyThursday: 4,
  everyFriday: 5,
  everySaturday: 6,
}

/** Policies of a business that sets none. */
export const defaultPolicyFlags = {
  attendancePolicy: 'presentUnlessMarkedAbsent',
  weeklyRestPolicy: 'everySunday',
  payrollDaysPolicy: 'daysOfMonthExceptFourRestDaysAndHolidays',
}

/** Code of an allocated workday without leave and attendance. */
export const defaultAttendanceType: Record<string, string> = {
  presentUnlessMarkedAbsent: 'P',
  absentUnlessMarkedPresent: 'A',
}

export interface PolicyFlags {
  attendancePolicy?: Select
  weeklyRestPolicy?: Select
  payrollDaysPolicy?: Select
  payrollDays: number
}

interface PayrollMonth {
  daysInMonth: number
  rest: number
  holiday: number
  flatPayrollDays?: number | null
}

const restDaysAllowed = 4

/** Payroll days by policy. Under the "FourRestDays" policies the 4 stands for the rest days of the month. */
const payrollDaysByPolicy: Record<string, (month: PayrollMonth) => number | null | undefined> = {
  daysOfMonthExceptFourRestDaysAndHolidays: ({ daysInMonth, holiday }) => daysInMonth - restDaysAllowed - holiday,
  daysOfMonthExceptWeeklyRestDaysAndHolidays: ({ daysInMonth, rest, holiday }) => daysInMonth - rest - holiday,
  daysOfMonthExceptFourRestDays: ({ daysInMonth }) => daysInMonth - restDaysAllowed,
  daysOfMonthExceptWeeklyRestDays: ({ daysInMonth, rest }) => daysInMonth - rest,
  daysOfMonth: ({ daysInMonth }) => daysInMonth,
  flatNumberOfPayrollDaysEveryMonth: ({ flatPayrollDays }) => flatPayrollDays,
}

export function getPayrollDays(policy: string | null, month: PayrollMonth): number | null | undefined {
  return payrollDaysByPolicy[policy ?? '']?.(month)
}

/** True when `rest` days were already given and the policy turns further ones into workdays. */
export function isRestUsedUp(policy: string | null, rest: number): boolean {
  return rest >= restDaysAllowed && (policy ?? '').startsWith('daysOfMonthExceptFourRestDays')
}

/** A customer, or the profile of the business, which has the same fields. */
export function getBusinessPolicyFlags(row: StoredRow | null | undefined): PolicyFlags {
  const { attendancePolicy, weeklyRestPolicy, payrollDaysPolicy, payrollDays } = fieldsOf<'partners'>(row)
  return { attendancePolicy, weeklyRestPolicy, payrollDaysPolicy, payrollDays: payrollDays || 0 }
}

/** The id of the first policy that is set. */
export function choosePolicy(...policies: (Select | undefined)[]): string | null {
  return getObjectValue(policies.find(isSet))
}

/** The policy of the employee's first entry that has no period or whose period holds the day. */
export function getWeeklyRestPolicy(
  employeeRow: StoredRow | null | undefined,
  holdsDay: (period: DateRange) => boolean,
): Select | undefined {
  const items = fieldsOf<'employees'>(employeeRow).weeklyRestPolicyItems ?? []
  const item = items.find((entry) => {
    const period = entry?.employmentPeriod
    return entry && ((!period?.min && !period?.max) || holdsDay(period))
  })
  return item?.weeklyRestPolicy
}

/** `dt` shows the day in its local fields, as `translateDateToBusinessTimezone` gives it. */
export function isWeeklyRestday(
  dt: DateLike,
  employeeRow: StoredRow | null | undefined,
  businessRow: StoredRow | null | undefined,
  customerRow: StoredRow | null | undefined,
): boolean {
  const day = new Date(dt)
  const policy = choosePolicy(
    getWeeklyRestPolicy(employeeRow, (period) => holdsCalendarDay(period, day)),
    getBusinessPolicyFlags(customerRow).weeklyRestPolicy,
    getBusinessPolicyFlags(businessRow).weeklyRestPolicy,
    defaultPolicyFlags.weeklyRestPolicy,
  )
  return weeklyRestPolicyMap[policy ?? ''] === day.getDay()
}

/** Compares dates, not instants: local midnight of the device is not the midnight at which the business stores its periods. */
function holdsCalendarDay({ min, max }: DateRange, day: Date): boolean {
  const date = Date.UTC(day.getFullYear(), day.getMonth(), day.getDate())
  return (!min || dateOfMidnight(min) <= date) && (!max || date <= dateOfMidnight(max))
}

export function isHoliday(dt: DateLike, holidays: Holidays | null | undefined): boolean {
  const time = timeOf(dt)
  return !Number.isNaN(time) && holidays?.[new Date(time).toISOString()] != null
}

/** A copy of the range with its open end closed, dates as ISO texts. */
export function fixInfiniteDateRange(dtRange: DateRange | null | undefined, timezone: string): { min?: string; max: string } | undefined {
  if (!isPlainObject(dtRange)) return undefined
  const closed = JSON.parse(JSON.stringify(dtRange))
  closed.max ||= openEnd(clockAhead(timezone)).toISOString()
  return closed
}

/** Both ends included, an empty end is open. */
export function isInPeriod(instant: Date, period: DateRange | null | undefined): boolean {
  return vyxUtility.checkDateInDateRanges(instant, period ?? [])
}
