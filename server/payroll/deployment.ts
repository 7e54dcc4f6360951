/** What records say about a month of duty, in the form in which the payroll engine takes it. */
import type { RecordOf } from 'core/brxl/records'
import type { AttendanceSheetParams, Holidays } from 'core/utils/vyx-payroll-engine'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { startOfDay } from 'server/records/dates'
import type { StoredRecord } from 'server/records/stored-record'
import { type Firm, rule } from 'server/txns/firm'
import { daysOf, type PayMonth, payMonth } from './pay-month'

interface DeploymentQuery {
  month: string | number
  year: string | number
  /** Without them all contracts that run in the month. */
  contractIds?: number[]
  /** Only their allocations, and only contracts that have any. */
  employeeIds?: number[]
}

/** `getAttendanceSheet({ ...deployment, ...contract })` gives the sheets of a contract. */
export interface Deployment extends PayMonth {
  timezone: string
  businessRow: StoredRecord
  holidays: Holidays
  contracts: DeployedContract[]
  /** Allocations of the chosen people whose contract was deleted. */
  lostRows: RecordOf<'allocation'>[]
  /** Also what belongs to no allocation. */
  attendance: RecordOf<'attendance'>[]
}

export interface DeployedContract {
  contractRow: RecordOf<'contracts'>
  customerRow?: RecordOf<'partners'>
  alcRows: RecordOf<'allocation'>[]
  /** Of each day the newest record. */
  attRows: RecordOf<'attendance'>[]
  /** Only approved ones. */
  leaveRows: RecordOf<'leaves'>[]
}

/** Everything about a month of duty: one query a folder, whatever the number of contracts. */
export async function readDeployment(firm: Firm, { contractIds, employeeIds, ...asked }: DeploymentQuery): Promise<Deployment> {
  const month = payMonth(asked.month, asked.year)
  const people = employeeIds && rule`employeeId containedIn ${employeeIds}`
  const under = contractIds && rule`contractId containedIn ${contractIds}`
  const allocations = await recordsOf(firm, 'allocation', employeeIds, allocatedIn(month), under)
  const ids = contractIds ?? (employeeIds && unique(allocations.map((row) => idOf(valuesOf(row).contractId))))
  const contracts = await firm.find('contracts', ids ? rule`id containedIn ${ids}` : runningIn(month))
  const attendance = await readAttendance(firm, month, employeeIds, under)
  const leaves = await readLeaves(firm, month, people)

  const allocated = grouped(allocations, (row) => idOf(valuesOf(row).contractId))
  const found = new Set(contracts.map(({ id }) => id))
  const away = grouped(leaves, (row) => idOf(valuesOf(row).employeeId))
  const recorded = grouped(attendance, (row) => idOf(valuesOf(row).contractId))
  return {
    ...month,
    timezone: firm.timezone,
    businessRow: firm.businessRow,
    holidays: await readHolidays(firm, month),
    attendance,
    lostRows: ids ? allocations.filter((row) => !found.has(idOf(valuesOf(row).contractId) ?? 0)) : [],
    contracts: contracts.map((contractRow) => {
      const alcRows = allocated.get(contractRow.id) ?? []
      const employees = new Set(alcRows.map((row) => idOf(valuesOf(row).employeeId)))
      return {
        contractRow,
        customerRow: valuesOf(contractRow).customerId?.[0],
        alcRows,
        attRows: newestOfDay(recorded.get(contractRow.id) ?? []),
        leaveRows: [...employees].flatMap((id) => away.get(id) ?? []),
      }
    }),
  }
}

/** For people who work under no contract: `getAttendanceSheet({ ...deployment, ...member })`. */
export type StaffMember = Pick<AttendanceSheetParams, 'employeeRow' | 'attRows' | 'leaveRows'> & { employeeRow: RecordOf<'employees'> }

export async function readStaff(firm: Firm, month: PayMonth, employees: RecordOf<'employees'>[]): Promise<StaffMember[]> {
  if (!employees.length) return []
  const ids = employees.map(({ id }) => id)
  const people = rule`employeeId containedIn ${ids}`
  const attendance = grouped(await readAttendance(firm, month, ids, 'contractId == null'), (row) => idOf(valuesOf(row).employeeId))
  const leaves = grouped(await readLeaves(firm, month, people), (row) => idOf(valuesOf(row).employeeId))
  return employees.map((employeeRow) => ({
    employeeRow,
    attRows: newestOfDay(attendance.get(employeeRow.id) ?? []),
    leaveRows: leaves.get(employeeRow.id) ?? [],
  }))
}

/** Allocations with a run that touches the month. */
export function allocatedIn(month: PayMonth): string {
  const { firstDay, nextMonth } = daysOf(month)
  return rule`some(allocationPeriod, [run], run.min != null and run.min < date(${nextMonth}) and (run.max == null or run.max >= date(${firstDay})))`
}

/** Contracts that run in the month. */
export function runningIn(month: PayMonth): string {
  const { firstDay, nextMonth } = daysOf(month)
  return rule`(contractPeriod.min == null or contractPeriod.min < date(${nextMonth})) and (contractPeriod.max == null or contractPeriod.max >= date(${firstDay}))`
}

/** Leaves that touch the month and count. */
export function approvedIn(month: PayMonth): string {
  const { firstDay, nextMonth } = daysOf(month)
  return rule`leaveStatus == "approved" and leavePeriod.min != null and leavePeriod.min < date(${nextMonth}) and (leavePeriod.max == null or leavePeriod.max >= date(${firstDay}))`
}

async function readHolidays(firm: Firm, month: PayMonth): Promise<Holidays> {
  const holidays = await firm.find('holidays', datedIn(month))
  return Object.fromEntries(holidays.map((row) => [startOfDay(row.txnDate, firm.timezone), row]))
}

/** Nobody chosen means everybody. */
function recordsOf<Id extends 'allocation' | 'attendance'>(
  firm: Firm,
  folder: Id,
  employeeIds?: number[],
  ...rules: (string | undefined)[]
) {
  const wanted = both(...rules, employeeIds && rule`employeeId containedIn ${employeeIds}`)
  return employeeIds ? firm.findPicking(folder, 'employeeId', employeeIds, wanted) : firm.find(folder, wanted)
}

/** Each record at the start of its day. */
async function readAttendance(firm: Firm, month: PayMonth, employeeIds?: number[], more?: string): Promise<RecordOf<'attendance'>[]> {
  const rows = await recordsOf(firm, 'attendance', employeeIds, datedIn(month), more)
  // Sums of a whole month tell nothing about a day.
  const daily = rows.filter((row) => valuesOf(row).attendanceExceptionType !== 'monthlyAttendance')
  return daily.map((row) => ({ ...row, txnDate: startOfDay(row.txnDate, firm.timezone) }))
}

/** The form asks for times, so a leave may begin in the morning of its first day. */
async function readLeaves(firm: Firm, month: PayMonth, people?: string): Promise<RecordOf<'leaves'>[]> {
  const rows = await firm.find('leaves', both(approvedIn(month), people))
  return rows.map((row) => {
    const { leavePeriod, leaveType = { id: 'LWP' as const }, ...others } = valuesOf(row)
    const period = { ...leavePeriod, min: startOfDay(leavePeriod?.min, firm.timezone) }
    return { ...row, attributes: { ...row.attributes, customFields: { ...others, leaveType, leavePeriod: period } } }
  })
}

/** Records of days in the month. */
export function datedIn(month: PayMonth): string {
  const { firstDay, nextMonth } = daysOf(month)
  return rule`txnDate >= date(${firstDay}) and txnDate < date(${nextMonth})`
}

/** Records are found in the order in which they were made. */
function newestOfDay(rows: RecordOf<'attendance'>[]): RecordOf<'attendance'>[] {
  const days = new Map(
    rows.map((row) => {
      const { employeeId, locationCode, designation } = valuesOf(row)
      return [JSON.stringify([idOf(employeeId), locationCode, idOf(designation), row.txnDate]), row]
    }),
  )
  return [...days.values()]
}

const both = (...rules: (string | undefined)[]) =>
  rules
    .filter(Boolean)
    .map((text) => `(${text})`)
    .join(' and ')

const unique = (ids: (number | undefined)[]) => [...new Set(ids)].filter((id) => id !== undefined)
