/**
 * What each person did in a month. Days are counted by person, over all his allocations: who changes the site in the middle of
 * the month has no fewer days than somebody who stayed.
 */
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { type AttendanceDay, type AttendanceSheet, vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { allocatedHours, codeByPolicy } from 'core/utils/vyx-payroll-engine/attendance-day'
import { getPayrollDays, weeklyRestPolicyMap } from 'core/utils/vyx-payroll-engine/policies'
import { getObjectValue } from 'core/utils/vyx-payroll-engine/stored-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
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

interface DutyDay {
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
  const records: Records = new Map(recorded.map((record) => [record.id, valuesOf(record as RecordOf<'attendance'>)]))
  const people = grouped([...allocated, ...ofStaff], ({ sheet }) => sheet.employeeId)
  return [...people.values()].map((allocations) => countDays(allocations, records, deployment.holidays))
}

interface Entry {
  allocation: AllocationDuty
  day: AttendanceDay
  /** The code before the engine has turned rest days beyond the four of an allocation into work. */
  code?: string | null
}

type Records = Map<unknown, ValuesOf<'attendance'>>

function countDays(allocations: AllocationDuty[], records: Records, holidays: Deployment['holidays']): Duty {
  const employee = allocations[0].sheet.employeeRow as RecordOf<'employees'>
  const days = Object.values(allocations[0].sheet.days)
  const [rest, holiday] = [new OffDays(), new OffDays()]
  const counted = new Set<string>()
  const entriesOn = new Map(days.map(({ dtString }) => [dtString, entriesOfDay(allocations, dtString, records)]))

  for (const entries of entriesOn.values()) {
    for (const entry of entries.filter(({ code }) => code === 'P')) countWork(entry)
    // Leave, rest and holiday count once, whatever somebody is allocated for besides.
    const first = entries.find(isRegular)
    if (first) judgeDay(first)
  }
  // Who was there on no day at all has earned no rest.
  if (counted.size) payOffDays()
  const ncpDays = days.filter(({ dt, dtString }) => isEmployed(employee, dt) && !counted.has(dtString)).length
  const apart = offDaysApart([...entriesOn], holidays)
  return { employee, allocations, ncpDays, rest: rest.all().length + apart.rest, holiday: holiday.all().length + apart.holiday }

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
    const off = isRestDay || code === 'R' ? rest : isHoliday(entry) || code === 'H' ? holiday : undefined
    const isPaid = !unpaidCodes.has(code)
    if (code === 'P') off?.worked.push(entry)
    else if (off && (isPaid || day.leaveRecId)) off.take(entry, !isRestDay && !isHoliday(entry))
    else if (isPaid) count(entry, 'leave')
  }

  function payOffDays() {
    const paidBy = ({ allocation: { sheet } }: Entry) => paidOffDays[sheet.payrollDaysPolicy ?? '']
    for (const [index, entry] of rest.all().entries()) {
      const { restAfter = Number.POSITIVE_INFINITY } = paidBy(entry) ?? {}
      if (restAfter > 0 && index >= restAfter && !rest.isAmongFirst(entry, restAfter)) countFifthRest(entry)
      else {
        if (restAfter === 0) count(entry, 'rest')
        counted.add(entry.day.dtString)
      }
    }
    for (const entry of holiday.all()) {
      if (paidBy(entry)?.holidays) count(entry, 'holiday')
      counted.add(entry.day.dtString)
    }
  }

  /** Beyond the four of a month it is a workday like any other, for all of his allocations and in their sheets. */
  function countFifthRest(first: Entry) {
    const { day, code } = first
    const isOff = code !== 'P' && code !== 'R'
    if (isOff || isHoliday(first)) return unpaidCodes.has(code) ? undefined : count(first, isHoliday(first) ? 'holiday' : 'leave')
    for (const entry of entriesOn.get(day.dtString)!) {
      if (entry.code !== 'R' || codeByPolicy(entry.day) !== 'P') continue
      const worked = asPlanned(entry, 'P')
      entry.allocation.sheet.days[day.dtString] = worked.day
      countWork(worked)
    }
  }
}

const isRegular = ({ day }: Entry) => day.alcShiftType === 'regular'

const isHoliday = ({ day }: Entry) => day.projectedAttType === 'H'

/**
 * The rest days and holidays of the days without a regular shift. A salary is meant for the whole month, so each of its days is
 * worth the same to whoever comes later or leaves. Where he is nowhere, he rests as at his last post, or as at his first.
 */
function offDaysApart(days: [string, Entry[]][], holidays: Deployment['holidays']): Record<'rest' | 'holiday', number> {
  const apart = { rest: 0, holiday: 0 }
  const all = days.flatMap(([, entries]) => entries)
  // Who comes for overtime alone has no other post.
  let post = all.find(isRegular) ?? all[0]
  if (!post) return apart
  for (const [dtString, entries] of days) {
    const regular = entries.find(isRegular)
    post = regular ?? post
    if (regular) continue
    const { dow, weeklyRestPolicy } = post.allocation.sheet.days[dtString]
    if (weeklyRestPolicyMap[weeklyRestPolicy ?? ''] === dow) apart.rest++
    else if (holidays[dtString] != null) apart.holiday++
  }
  return apart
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

  /** Who worked on an earlier one still rests on his fourth. */
  isAmongFirst(entry: Entry, count: number): boolean {
    const rests = this.taken.filter((each) => !isHoliday(each))
    return rests.slice(0, count).includes(entry)
  }

  /** In their order, but a holiday on a rest day is the last to use one up. */
  all(): Entry[] {
    const days = [...this.taken, ...this.worked.slice(this.moved)]
    return days.sort((a, b) => Number(isHoliday(a)) - Number(isHoliday(b)) || a.day.dt.getTime() - b.day.dt.getTime())
  }
}

export const isAllocated = ({ alcShiftType }: AttendanceDay) => alcShiftType !== undefined

/** What counts of his allocations on that day. Their sheets show the same. */
function entriesOfDay(allocations: AllocationDuty[], dtString: string, records: Records): Entry[] {
  const allocated = allocations
    .map((allocation): Entry => ({ allocation, day: allocation.sheet.days[dtString] }))
    .filter(({ day }) => isAllocated(day))
    .map((entry) => ({ ...entry, code: codeOf(entry.day, records) }))
  const told = allocated.flatMap((entry) => tellsOf(entry, allocated, records))
  const entries = told.filter((entry, index) => !told.slice(0, index).some((before) => isSameWork(before, entry)))
  for (const { allocation } of allocated) {
    const entry = entries.find((each) => each.allocation === allocation)
    allocation.sheet.days[dtString] = entry?.day ?? { ...allocation.sheet.days[dtString], ...noWork, attType: null }
  }
  return entries
}

const noWork = { inTime: null, outTime: null, workingHrs: 0, overtimeHrs: 0, workingDays: 0, overtimeDays: 0 }

/**
 * A record tells about the whole day, so of the allocations that it belongs to only one counts. Where it only confirms a shift,
 * the others are worked as planned, and overtime on a day off leaves it a day off.
 */
function tellsOf(entry: Entry, allocated: Entry[], records: Records): Entry[] {
  const { day } = entry
  if (!day.attRecId) return [entry]
  const meantBy = allocated.filter((other) => other.day.attRecId === day.attRecId)
  const meant = meantBy.find((other) => other.day.alcShiftCode === other.day.shiftCode) ?? meantBy[0]
  if (meant === entry) return [entry]
  const { inTime, outTime } = records.get(day.attRecId) ?? {}
  const confirms = meant.code === 'P' && meant.day.alcShiftCode === meant.day.shiftCode && !inTime && !outTime
  const isOff = ['R', 'H'].includes(day.projectedAttType ?? '') && !isRegular(meant)
  return confirms || isOff ? [asPlanned(entry)] : []
}

/** Nothing was recorded about him: what the code says, at the times for which he is allocated. */
function asPlanned({ allocation, day }: Entry, code = day.projectedAttType): Entry {
  const { alcShiftCode: shiftCode, alcShiftType: shiftType, alcInTime, alcOutTime } = day
  const work = code === 'P' ? { inTime: alcInTime ?? null, outTime: alcOutTime ?? null, ...allocatedHours(day) } : noWork
  return { allocation, code, day: { ...day, attRecId: null, attType: code ?? null, shiftCode, shiftType, ...work } }
}

/** A posting that was prolonged by a second allocation is one shift. Parts of a shift follow each other. */
function isSameWork(a: Entry, b: Entry): boolean {
  const kindOf = ({ allocation: { sheet }, day }: Entry) =>
    JSON.stringify([sheet.contractId, sheet.locationCode, sheet.designation, day.alcShiftCode, day.alcShiftType])
  return kindOf(a) === kindOf(b) && isAtSameTime(a.day, b.day)
}

/** Nobody works twice at one time, so two such allocations are one. */
export function isAtSameTime(a: AttendanceDay, b: AttendanceDay): boolean {
  if (!isAllocated(a) || !isAllocated(b)) return false
  const [first, second] = [a, b].map((day) => vyxPayrollEngine.getMinsListFromTimeSlot(day.alcInTime, day.alcOutTime))
  return !first.length || !second.length || first.some((slot) => second.includes(slot))
}

function codeOf(day: AttendanceDay, records: Records): string | null | undefined {
  if (day.leaveRecId) return day.attType
  return day.attRecId ? getObjectValue(records.get(day.attRecId)?.attendanceType) : day.projectedAttType
}

/** Nobody may lose a day because a shift was entered without its times. */
function missingTimes({ allocation: { sheet }, day }: Entry): string | undefined {
  const shift = !day.inTime || !day.outTime ? day.shiftCode : day.shiftType === 'regular' && !day.contractHrs ? day.alcShiftCode : undefined
  if (shift === undefined) return undefined
  return `${shift ? `Shift ${shift}` : 'The shift'} has no times at ${sheet.locationCode}.`
}

function isEmployed(employee: RecordOf<'employees'>, day: Date): boolean {
  const { dateOfJoining, dateOfLeaving } = valuesOf(employee)
  return (!dateOfJoining || new Date(dateOfJoining) <= day) && (!dateOfLeaving || day <= new Date(dateOfLeaving))
}

/** The days that somebody's monthly salary stands for. */
export function payrollDaysOf({ sheet }: AllocationDuty, { rest, holiday }: Duty): number {
  return getPayrollDays(sheet.payrollDaysPolicy, { ...sheet, rest, holiday }) || 0
}

export const daysIn = (days: DutyDay[]) => roundMoney(days.reduce((sum, day) => sum + day.days, 0))

export const overtimeIn = (days: DutyDay[]) => roundMoney(days.reduce((sum, day) => sum + day.overtimeHrs, 0))
