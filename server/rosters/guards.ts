/** When the people of a firm can work in a month, and what they work already. */
import type { RecordOf } from 'core/brxl/records'
import { customerOf, getShiftItem } from 'core/utils/vyx-payroll-engine/customer-shifts'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Guard, Times } from './month-board'
import type { MonthCalendar } from './month-calendar'

interface Known {
  employees: RecordOf<'employees'>[]
  allocations: RecordOf<'allocation'>[]
  /** Approved ones. */
  leaves: RecordOf<'leaves'>[]
  /** Leave that was entered as the attendance of a day. */
  leaveDays: RecordOf<'attendance'>[]
}

export function guardsOf(calendar: MonthCalendar, { employees, allocations, leaves, leaveDays }: Known): Guard[] {
  const allocated = grouped(allocations, (row) => idOf(valuesOf(row).employeeId))
  const onLeave = grouped(leaves, (row) => idOf(valuesOf(row).employeeId))
  const noted = grouped(leaveDays, (row) => idOf(valuesOf(row).employeeId))
  return employees.map((employee) => {
    const { id } = employee
    const { dateOfJoining, dateOfLeaving } = valuesOf(employee)
    const [joined, left] = calendar.spanOf({ min: dateOfJoining, max: dateOfLeaving })
    const periods = [
      ...(onLeave.get(id) ?? []).map((leave) => calendar.spanOf(valuesOf(leave).leavePeriod)),
      ...(noted.get(id) ?? []).map(({ txnDate }) => calendar.spanOf({ min: txnDate, max: txnDate })),
    ]
    const isAway = (day: number) => day < joined || day > left || periods.some(([first, last]) => day >= first && day <= last)
    return {
      id,
      away: calendar.days.map((_, day) => isAway(day)),
      shifts: (allocated.get(id) ?? []).flatMap((row) => shiftsOf(calendar, row)),
    }
  })
}

/** Up to two days beyond the month: they still ask for some rest within it. */
function shiftsOf({ days, spanOf }: MonthCalendar, allocation: RecordOf<'allocation'>): Guard['shifts'] {
  const { allocationPeriod = [], locationCode = '' } = valuesOf(allocation)
  const customer = customerOf(valuesOf(allocation))
  return allocationPeriod.flatMap((run) => {
    if (!run.min) return []
    const times = timesOf(run) ?? timesOf(getShiftItem(customer, locationCode, run.shiftCode ?? ''))
    const [first, last] = spanOf(run)
    const [from, to] = [Math.max(first, -2), Math.min(last, days.length + 1)]
    return Array.from({ length: Math.max(to - from + 1, 0) }, (_, at) => ({ day: from + at, times }))
  })
}

/** Nothing for a shift without times. */
export function timesOf(shift: { inTime?: unknown; outTime?: unknown } | null | undefined): Times | undefined {
  const [from, to] = [idOf(shift?.inTime), idOf(shift?.outTime)]
  if (!from || !to) return undefined
  return { from: Number(from), to: Number(to) > Number(from) ? Number(to) : Number(to) + 24 * 60 }
}
