/**
 * What each person did in a month. Days are counted by person, over all his allocations: who changes the site in the middle of
 * the month has no fewer days than somebody who stayed.
 */
import type { RecordOf } from 'core/brxl/records'
import { type AttendanceDay, type AttendanceSheet, vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { getPayrollDays, weeklyRestPolicyMap } from 'core/utils/vyx-payroll-engine/policies'
import { getObjectValue } from 'core/utils/vyx-payroll-engine/stored-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { DeployedContract, Deployment, StaffMember } from './deployment'
import { roundMoney } from './money'

/** The month of one person. */
export interface Duty {
  employee: RecordOf<'employees'>
  allocations: AllocationDuty[]
  /** Days of his employment that were absent, unpaid or not allocated. */
  ncpDays: number
  /** His own rest days and holidays. */
  rest: number
  holiday: number
}

/** The part that belongs to one allocation. Staff without a contract has one that the payroll engine made up. */
export interface AllocationDuty {
  sheet: AttendanceSheet
  alcRow?: RecordOf<'allocation'>
  contract?: DeployedContract
  /** What counts, in the order of the days. */
  days: DutyDay[]
  /** Why they cannot be counted. */
  fault?: string
}

export interface DutyDay {
  dtString: string
  shiftCode?: string | null
  /** Whole days or parts of them. */
  days: number
  overtimeHrs: number
  /** Customers pay for work only. A rest that somebody takes beyond the four of a month is work for them too. */
  kind: 'work' | 'leave' | 'rest' | 'holiday'
}

/** Which rest days and holidays are paid. The payroll days of the policy contain exactly these. */
const paidOffDays: Record<string, { restAfter: number; holidays: boolean }> = {
  daysOfMonthExceptFourRestDaysAndHolidays: { restAfter: 4, holidays: false },
  daysOfMonthExceptWeeklyRestDaysAndHolidays: { restAfter: Number.POSITIVE_INFINITY, holidays: false },
  daysOfMonthExceptFourRestDays: { restAfter: 4, holidays: true },
  daysOfMonthExceptWeeklyRestDays: { restAfter: Number.POSITIVE_INFINITY, holidays: true },
  daysOfMonth: { restAfter: 0, holidays: true },
  flatNumberOfPayrollDaysEveryMonth: { restAfter: Number.POSITIVE_INFINITY, holidays: true },
}

/** The month of everybody who was allocated, and of staff. */
export function dutiesOf(deployment: Deployment, staff: StaffMember[] = []): Duty[] {
  const allocated = deployment.contracts.flatMap((contract) => {
    const rows = new Map<unknown, RecordOf<'allocation'>>(contract.alcRows.map((row) => [row.id, row]))
    return vyxPayrollEngine.getAttendanceSheet({ ...deployment, ...contract }).map((sheet): AllocationDuty => {
      const { alcRecId } = Object.values(sheet.days).find((day) => isAllocated(day))!
      return { sheet, contract, alcRow: rows.get(alcRecId), days: [] }
    })
  })
  const ofStaff = staff.flatMap((member) =>
    vyxPayrollEngine.getAttendanceSheet({ ...deployment, ...member }).map((sheet): AllocationDuty => ({ sheet, days: [] })),
  )
  const recorded = [...deployment.contracts.flatMap(({ attRows }) => attRows), ...staff.flatMap(({ attRows }) => attRows ?? [])]
  const codes = new Map(recorded.map(({ id, attributes }) => [id, getObjectValue(attributes?.customFields?.attendanceType)]))
  const people = grouped([...allocated, ...ofStaff], ({ sheet }) => sheet.employeeId)
  return [...people.values()].map((allocations) => countDays(allocations, deployment.holidays, codes))
}

interface Entry {
  allocation: AllocationDuty
  day: AttendanceDay
  /** The code before the engine has turned rest days beyond the four of an allocation into work. */
  code?: string | null
}

type Codes = Map<unknown, string | null>

function countDays(allocations: AllocationDuty[], holidays: Deployment['holidays'], codes: Codes): Duty {
  const employee = allocations[0].sheet.employeeRow as RecordOf<'employees'>
  const days = Object.values(allocations[0].sheet.days)
  const [rest, holiday] = [new OffDays(), new OffDays()]
  const counted = new Set<string>()

  for (const { dtString } of days) {
    const entries = entriesOfDay(allocations, dtString, codes)
    for (const entry of entries.filter(({ code }) => code === 'P')) countWork(entry)
    // Leave, rest and holiday count once, whatever somebody is allocated for besides.
    const first = entries.find(({ day }) => day.alcShiftType === 'regular')
    if (first) judgeDay(first)
  }
  // Who was there on no day at all has earned no rest.
  if (counted.size) payOffDays()
  const ncpDays = days.filter(({ dt, dtString }) => isEmployed(employee, dt) && !counted.has(dtString)).length
  return { employee, allocations, ncpDays, rest: rest.all().length, holiday: holiday.all().length }

  function count({ allocation, day }: Entry, kind: DutyDay['kind'], part = 1, overtimeHrs = 0) {
    counted.add(day.dtString)
    allocation.days.push({ dtString: day.dtString, shiftCode: day.shiftCode ?? day.alcShiftCode, days: part, overtimeHrs, kind })
  }

  function countWork(entry: Entry) {
    entry.allocation.fault ??= missingTimes(entry)
    const { workingDays, overtimeHrs } = entry.day
    if (workingDays || overtimeHrs) count(entry, 'work', workingDays, overtimeHrs)
  }

  /** A leave or a holiday on the weekly rest day is that rest day. */
  function judgeDay(entry: Entry) {
    const { day, code } = entry
    const isRestDay = weeklyRestPolicyMap[day.weeklyRestPolicy ?? ''] === day.dow
    const isHoliday = holidays?.[day.dtString] !== undefined
    const off = isRestDay || code === 'R' ? rest : isHoliday || code === 'H' ? holiday : undefined
    const isPaid = !unpaidCodes.has(code)
    if (code === 'P') off?.worked.push(entry)
    else if (off && (isPaid || day.leaveRecId)) off.take(entry, !isRestDay && !isHoliday)
    else if (isPaid) count(entry, 'leave')
  }

  function payOffDays() {
    const paidBy = ({ allocation: { sheet } }: Entry) => paidOffDays[sheet.payrollDaysPolicy ?? '']
    for (const [index, entry] of rest.all().entries()) {
      const { restAfter = Number.POSITIVE_INFINITY } = paidBy(entry) ?? {}
      const isBilled = restAfter > 0 && rest.taken.indexOf(entry) >= restAfter
      if (index >= restAfter) count(entry, isBilled ? 'work' : 'rest')
    }
    for (const entry of holiday.all()) if (paidBy(entry)?.holidays) count(entry, 'holiday')
    for (const { day } of [...rest.all(), ...holiday.all()]) counted.add(day.dtString)
  }
}

const unpaidCodes = new Set<string | null | undefined>(['A', 'LWP', '', null, undefined])

/** Rest days, or holidays, of a month. Who worked on one and was off on another day instead has only moved it. */
class OffDays {
  readonly worked: Entry[] = []
  readonly taken: Entry[] = []
  private moved = 0

  /** `isMoved`: by the calendar it is an ordinary day. */
  take(entry: Entry, isMoved: boolean) {
    this.taken.push(entry)
    if (isMoved) this.moved++
  }

  all(): Entry[] {
    return [...this.taken, ...this.worked.slice(this.moved)].sort((a, b) => a.day.dt.getTime() - b.day.dt.getTime())
  }
}

const isAllocated = ({ alcShiftType }: AttendanceDay) => alcShiftType !== undefined

/** His allocations on that day. A record tells about the whole day, so of those that it belongs to only one counts. */
function entriesOfDay(allocations: AllocationDuty[], dtString: string, codes: Codes): Entry[] {
  const entries = allocations
    .map((allocation) => ({ allocation, day: allocation.sheet.days[dtString] }))
    .filter(({ day }) => isAllocated(day))
    .map((entry): Entry => ({ ...entry, code: codeOf(entry.day, codes) }))
  return entries.filter(({ day }, index) => {
    if (!day.attRecId) return true
    const told = entries.filter((other) => other.day.attRecId === day.attRecId)
    const meant = told.find((other) => other.day.alcShiftCode === other.day.shiftCode) ?? told[0]
    return meant === entries[index]
  })
}

function codeOf(day: AttendanceDay, codes: Codes): string | null | undefined {
  if (day.leaveRecId) return day.attType
  return day.attRecId ? codes.get(day.attRecId) : day.projectedAttType
}

/** Nobody may lose a day because a shift was entered without its times. */
function missingTimes({ allocation: { sheet }, day }: Entry): string | undefined {
  const shift = !day.inTime || !day.outTime ? day.shiftCode : day.shiftType === 'regular' && !day.contractHrs ? day.alcShiftCode : undefined
  if (shift === undefined) return undefined
  return `${shift ? `Shift ${shift}` : 'The shift'} has no times at ${sheet.locationCode}.`
}

function isEmployed({ attributes }: RecordOf<'employees'>, day: Date): boolean {
  const { dateOfJoining, dateOfLeaving } = attributes.customFields
  return (!dateOfJoining || new Date(dateOfJoining) <= day) && (!dateOfLeaving || day <= new Date(dateOfLeaving))
}

/** The days that somebody's monthly salary stands for. */
export function payrollDaysOf({ sheet }: AllocationDuty, { rest, holiday }: Duty): number {
  return getPayrollDays(sheet.payrollDaysPolicy, { ...sheet, rest, holiday }) || 0
}

export const daysIn = (days: DutyDay[]) => roundMoney(days.reduce((sum, day) => sum + day.days, 0))

export const overtimeIn = (days: DutyDay[]) => roundMoney(days.reduce((sum, day) => sum + day.overtimeHrs, 0))
