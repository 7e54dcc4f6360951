/** The month sheet of each allocation row: its days, hours and payroll days. Rows that are handed in stay as they are. */
import type { ValuesOf } from 'core/brxl/records'
import { type DateLike, timeOf } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf } from 'core/utils/vyx-utility/record-values'
import { getDailyAttendance, runOfDay, type SheetSources, turnRestIntoWorkday } from './attendance-day'
import { getMonthsListFromContractPeriod } from './contract-months'
import { defaultPolicyFlags, getBusinessPolicyFlags, getPayrollDays, isRestUsedUp } from './policies'
import type { AttendanceCounter, AttendanceSheet, AttendanceSheetParams, ContractMonth, RecordId, StoredRow } from './records'
import { asContractOfEmployee } from './regular-employee'
import { fieldsOf, getObjectValue, isSet, roundToHundredths } from './stored-values'

const required: [keyof AttendanceSheetParams, string][] = [
  ['month', 'month can not be null'],
  ['year', 'year can not be null'],
  ['timezone', 'business timezone can not be null'],
  ['businessRow', 'business row can not be null'],
]

/** Every other code is a leave. */
const counterOfCode: Record<string, AttendanceCounter> = { P: 'present', A: 'absent', LWP: 'absent', R: 'rest', H: 'holiday' }

/** Allocation rows without an allocated day in the month have no sheet. Writes `contractMonth` into the request. */
export function getAttendanceSheet(params: AttendanceSheetParams): AttendanceSheet[] {
  for (const [key, message] of required) {
    if (!params[key]) throw new Error(message)
  }
  const request = params.contractRow ? params : asContractOfEmployee(params)
  if (!request) return []
  const [contractMonth] = getMonthsListFromContractPeriod(request)
  if (!contractMonth) return []
  params.contractMonth = contractMonth

  const makeSheet = sheetMaker(request, contractMonth)
  return (request.alcRows ?? []).flatMap((alcRow) => makeSheet(alcRow) ?? [])
}

/** What all rows of a request share is prepared once. */
function sheetMaker(request: AttendanceSheetParams, month: ContractMonth): (alcRow: StoredRow) => AttendanceSheet | null {
  const { customerRow, businessRow, holidays } = request
  const contract = fieldsOf<'contracts'>(request.contractRow)
  const businessPolicies = getBusinessPolicyFlags(businessRow)
  const customerPolicies = getBusinessPolicyFlags(customerRow)
  const attendance = byEmployee(request.attRows, ({ employeeId }) => Array.isArray(employeeId))
  const leaves = byEmployee(Object.values(request.leaveRows ?? {}))
  const employees = new Map([request.employeeRow ?? []].flat().map((row) => [row.id, row]))

  return (alcRow) => {
    const { employeeId, designation, locationCode, allocationPeriod } = fieldsOf<'allocation'>(alcRow)
    const employee = idOf(employeeId)
    const designationId = idOf(designation)
    if (employee == null || designationId == null || !locationCode) return null

    const employeeRow = employees.get(employee) ?? firstPicked(employeeId)
    const attRows = (attendance.get(employee) ?? []).filter((row) => {
      const recorded = fieldsOf<'attendance'>(row)
      return recorded.locationCode === locationCode && idOf(recorded.designation) === designationId
    })
    const sources: SheetSources = {
      alcRecId: alcRow.id,
      locationCode,
      employeeRow,
      customerRow,
      contractAttendancePolicy: contract.attendancePolicy,
      businessPolicies,
      customerPolicies,
      holidays,
      runs: allocationPeriod ?? [],
      ...employedWithin(month, employeeRow),
      leaveRows: leaves.get(employee) ?? [],
      attRows: byDay(attRows),
    }
    if (!month.daysList.some((day) => runOfDay(sources, day))) return null

    return fillSheet(sources, month, {
      ...payrollDaysPolicyOf(contract, businessPolicies),
      contractId: request.contractRow?.id ?? null,
      month: request.month,
      year: request.year,
      timezone: request.timezone,
      contractHrs: 0,
      daysInMonth: month.daysList.length,
      workingHrs: 0,
      overtimeHrs: 0,
      workingDays: 0,
      overtimeDays: 0,
      employeeId: employee,
      employeeRow,
      locationCode,
      designation: designationId,
      present: 0,
      absent: 0,
      rest: 0,
      holiday: 0,
      leave: 0,
      payrollDays: 0,
      days: {},
    })
  }
}

function byEmployee(
  rows: StoredRow[] | null | undefined,
  accepts: (fields: { employeeId?: unknown }) => boolean = () => true,
): Map<RecordId | undefined, StoredRow[]> {
  const accepted = (rows ?? []).filter((row) => accepts(fieldsOf<'leaves'>(row)))
  return grouped(accepted, (row) => idOf(fieldsOf<'leaves'>(row).employeeId))
}

/** The first row of each day. */
function byDay(attRows: StoredRow[]): Map<number, StoredRow> {
  const days = new Map<number, StoredRow>()
  for (const row of attRows) {
    const txnDate = (row.txn_date ?? row.txnDate) as DateLike | null | undefined
    if (txnDate && !days.has(timeOf(txnDate))) days.set(timeOf(txnDate), row)
  }
  return days
}

/** The part of the contract month in which the employee was employed. */
function employedWithin(month: ContractMonth, employeeRow: StoredRow | undefined): { firstDay: number; lastDay: number } {
  const { dateOfJoining, dateOfLeaving } = fieldsOf<'employees'>(employeeRow)
  const first = month.contractFirstDate.getTime()
  const last = month.contractLastDate.getTime()
  return {
    firstDay: dateOfJoining ? Math.max(first, timeOf(dateOfJoining)) : first,
    lastDay: dateOfLeaving ? Math.min(last, timeOf(dateOfLeaving)) : last,
  }
}

function payrollDaysPolicyOf(
  contract: ValuesOf<'contracts'>,
  business: ReturnType<typeof getBusinessPolicyFlags>,
): Pick<AttendanceSheet, 'payrollDaysPolicy' | 'flatPayrollDays'> {
  const source = [contract, business].find(({ payrollDaysPolicy }) => isSet(payrollDaysPolicy))
  if (!source) return { payrollDaysPolicy: defaultPolicyFlags.payrollDaysPolicy, flatPayrollDays: 0 }
  return { payrollDaysPolicy: getObjectValue(source.payrollDaysPolicy), flatPayrollDays: source.payrollDays }
}

function fillSheet(sources: SheetSources, month: ContractMonth, sheet: AttendanceSheet): AttendanceSheet {
  for (const contractDay of month.daysList) {
    const day = getDailyAttendance(sources, contractDay)
    if (day.attType === 'R' && isRestUsedUp(sheet.payrollDaysPolicy, sheet.rest)) turnRestIntoWorkday(day)

    if (day.attType) sheet[counterOfCode[day.attType] ?? 'leave'] += 1
    sheet.workingHrs += day.workingHrs
    sheet.workingDays += day.workingDays
    sheet.overtimeHrs += day.overtimeHrs
    sheet.overtimeDays += day.overtimeDays
    sheet.contractHrs ||= day.contractHrs
    sheet.days[day.dtString] = day
  }
  sheet.workingHrs = roundToHundredths(sheet.workingHrs)
  sheet.workingDays = roundToHundredths(sheet.workingDays)
  sheet.overtimeHrs = roundToHundredths(sheet.overtimeHrs)
  sheet.overtimeDays = roundToHundredths(sheet.overtimeDays)
  sheet.payrollDays = getPayrollDays(sheet.payrollDaysPolicy, sheet)
  return sheet
}
