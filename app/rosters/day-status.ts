/** What a roster says about one day of a guard: free, a rest day, a holiday, or a shift with its hours. */
import type { RecordOf } from 'core/brxl/records'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { dateOfMidnight } from 'core/utils/vyx-payroll-engine/business-clock'
import { customerOf } from 'core/utils/vyx-payroll-engine/customer-shifts'
import type { AllocationPeriodRecord, Holidays, Select, Shift, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { timeOf } from 'core/utils/vyx-utility/date-values'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

export interface AllocationStatus extends Shift {
  /** "left" is every day after the last one of somebody who has left. */
  status: 'unallocated' | 'holiday' | 'rest' | 'allocated' | 'left'
  /** Of the customer's shift; 0 where the customer has no such shift. */
  contractHrs?: number
  shiftInTime?: Select
  shiftOutTime?: Select
  allocationHrs?: number
}

/** What holds for all rows of a roster. */
export interface RosterCalendar {
  holidays: Holidays
  businessRow: StoredRow
}

export interface CustomerShift {
  locationCode?: Select
  shiftCode?: string | null
  inTime?: Select
  outTime?: Select
}

type Allocation = RecordOf<'allocation'>

export const isFree = ({ status }: AllocationStatus) => status === 'unallocated' || status === 'left'

const free: AllocationStatus = Object.freeze({ status: 'unallocated' })
const left: AllocationStatus = Object.freeze({ status: 'left' })

/** The beginning of the guard's last day, if he has left or will leave. */
export function lastDayOf(row: Allocation): number {
  const { dateOfLeaving } = valuesOf(firstPicked(valuesOf(row).employeeId))
  return dateOfLeaving ? timeOf(dateOfLeaving) : Number.POSITIVE_INFINITY
}

export const getAllocationStatus = (dt: Date, row: Allocation, calendar: RosterCalendar): AllocationStatus =>
  allocationStatuses([dt], row, calendar)[0]!

/** One status for each day. Where runs overlap, the later one in the list counts. */
export function allocationStatuses(days: readonly Date[], row: Allocation, calendar: RosterCalendar): AllocationStatus[] {
  const statuses = days.map(() => free)
  const { allocationPeriod, employeeId } = valuesOf(row)
  const employee = firstPicked(employeeId)
  const customer = customerOf(valuesOf(row))
  for (const run of allocationPeriod ?? []) {
    if (!run.min) continue
    const first = timeOf(run.min)
    const last = run.max ? timeOf(run.max) : Number.POSITIVE_INFINITY
    let shift: AllocationStatus | undefined
    for (const [at, day] of days.entries()) {
      if (day.getTime() < first || day.getTime() > last) continue
      shift ??= shiftOfRun(run, row)
      statuses[at] = { ...shift, status: kindOfDay(day, calendar, employee, customer) ?? 'allocated' }
    }
  }
  const lastDay = lastDayOf(row)
  return statuses.map((status, at) => (days[at]!.getTime() > lastDay ? left : status))
}

/** Nothing on a working day. The engine wants the holiday's instant and, for the weekday, a date that shows the day in its local fields. */
export function kindOfDay(
  day: Date,
  { holidays, businessRow }: RosterCalendar,
  employee?: StoredRow,
  customer?: StoredRow,
): 'holiday' | 'rest' | undefined {
  if (vyxPayrollEngine.isHoliday(day, holidays)) return 'holiday'
  return vyxPayrollEngine.isWeeklyRestday(localDate(day), employee, businessRow, customer) ? 'rest' : undefined
}

export function localDate(day: Date): Date {
  const date = new Date(dateOfMidnight(day))
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
}

function shiftOfRun(run: AllocationPeriodRecord, row: Allocation): AllocationStatus {
  const { shiftCode, shiftType } = run
  const item = shiftAt(row, shiftCode)
  const own = run.inTime && run.outTime ? run : item
  const hours = (times?: { inTime?: Select; outTime?: Select }) =>
    vyxPayrollEngine.getHrsFromTimeSlot(idOf(times?.inTime), idOf(times?.outTime))
  return {
    status: 'allocated',
    shiftCode,
    shiftType,
    inTime: own?.inTime,
    outTime: own?.outTime,
    contractHrs: hours(item),
    shiftInTime: item?.inTime,
    shiftOutTime: item?.outTime,
    allocationHrs: own?.inTime && own.outTime ? hours(own) : undefined,
  }
}

const shiftsByCustomer = new WeakMap<RecordOf<'partners'>, Map<string, CustomerShift>>()

/** The customer's shift at the row's site. */
export function shiftAt(row: Allocation, shiftCode: unknown): CustomerShift | undefined {
  const customer = customerOf(valuesOf(row))
  if (!customer || !shiftCode) return undefined
  const shifts = shiftsByCustomer.get(customer) ?? shiftsOf(customer)
  shiftsByCustomer.set(customer, shifts)
  return shifts.get(shiftKey(valuesOf(row).locationCode, shiftCode))
}

/** Of several with the same code the first one counts. */
function shiftsOf(customer: RecordOf<'partners'>): Map<string, CustomerShift> {
  const items = valuesOf(customer).shiftItems ?? []
  return new Map(items.toReversed().map((item) => [shiftKey(idOf(item.locationCode), item.shiftCode), item]))
}

const shiftKey = (site: unknown, shiftCode: unknown) => JSON.stringify([site, shiftCode])

/** The codes that the contract wants at the row's site for its designation. Who may not see its lines has all of the site. */
export function getContractShifts(row: Allocation, contract: RecordOf<'contracts'> | undefined): string[] {
  const { designation, locationCode } = valuesOf(row)
  if (!locationCode || idOf(designation) === undefined) return []
  const items = valuesOf(contract).contractItems
  const isOfSite = (item: { locationCode?: Select }) => idOf(item.locationCode) === locationCode
  if (!items) return (valuesOf(customerOf(valuesOf(row))).shiftItems ?? []).filter(isOfSite).flatMap(({ shiftCode }) => shiftCode ?? [])
  const own = items.filter((item) => isOfSite(item) && idOf(item.designation) === idOf(designation))
  return [...new Set(own.flatMap((item) => idOf(item.shiftCode) ?? []))].sort()
}

export interface HrsAndDays {
  regular: { hrs: number; days: number }
  overtime: { hrs: number; days: number }
}

export const noHours = (): HrsAndDays => ({ regular: { hrs: 0, days: 0 }, overtime: { hrs: 0, days: 0 } })

/** Only working days count. A shift that the customer lacks has hours, and no days. */
export function getTotalAllocationHrsAndDays(statuses: readonly AllocationStatus[]): HrsAndDays {
  const total = noHours()
  for (const { status, shiftType, contractHrs = 0, allocationHrs = 0 } of statuses) {
    const type = idOf(shiftType)
    if (status !== 'allocated' || (type !== 'regular' && type !== 'overtime')) continue
    total[type].hrs += allocationHrs
    total[type].days += contractHrs ? allocationHrs / contractHrs : 0
  }
  return total
}

/** Regular hours on the first line, overtime on the second. */
export function formatHrsAndDays(value?: HrsAndDays): string {
  if (!value) return ''
  const line = (name: string, { hrs, days }: { hrs: number; days: number }) =>
    hrs > 0 || days > 0 ? `${name}: ${hrs > 0 ? hrs : ''}${days > 0 ? ` (${days})` : ''}` : ''
  return `${line('R', value.regular)}\n${line('O', value.overtime)}`
}
