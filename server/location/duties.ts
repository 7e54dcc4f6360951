import type { LineOf, ValuesOf } from 'core/brxl/records'
import { customerOf, getShiftItem } from 'core/utils/vyx-payroll-engine/customer-shifts'
import { minutesOf } from 'core/utils/vyx-payroll-engine/time-slots'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type Firm, rule } from 'server/txns/firm'

/** One shift of one person. */
export interface Duty {
  employeeId: number
  customerId: number
  locationCode: string
  shiftCode: string
  from: Date
  to: Date
}

type Run = LineOf<'allocation', 'allocationPeriod'>

const minute = 60_000

/**
 * The shifts that people are allocated to on the business day of that moment, but for approved leave and after their last day; also
 * those of last night until they end.
 */
export async function dutiesOn(firm: Firm, day: Date, employeeIds?: number[]): Promise<Duty[]> {
  // A day more on both sides: the days of the business begin at another hour.
  const [before, after] = [-2, 2].map((days) => new Date(day.getTime() + days * oneDayInMS).toISOString().slice(0, 10))
  const about = employeeIds ? ` and ${rule`employeeId[0].id containedIn ${employeeIds}`}` : ''
  const allocations = await firm.find(
    'allocation',
    `${rule`some(allocationPeriod, [run], run.min != null and run.min <= date(${after}) and (run.max == null or run.max >= date(${before})))`}${about}`,
  )
  const duties = allocations.flatMap((allocation) => dutiesOf(valuesOf(allocation), day))
  if (!duties.length) return []
  const leaves = await firm.find(
    'leaves',
    `${rule`leaveStatus.id == "approved" and leavePeriod.min != null and leavePeriod.min <= date(${after}) and (leavePeriod.max == null or leavePeriod.max >= date(${before}))`}${about}`,
  )
  const isOnLeave = ({ employeeId, from, to }: Duty) =>
    leaves.some((leave) => {
      const { min, max } = valuesOf(leave).leavePeriod ?? {}
      return idOf(valuesOf(leave).employeeId) === employeeId && new Date(min ?? 0) < to && (!max || new Date(max) > from)
    })
  return duties.filter((duty) => !isOnLeave(duty))
}

function dutiesOf(allocation: ValuesOf<'allocation'>, moment: Date) {
  const { employeeId, locationCode = '', allocationPeriod = [] } = allocation
  const customer = customerOf(allocation)
  const place = { employeeId: idOf(employeeId) ?? 0, customerId: customer?.id ?? 0, locationCode }
  const { dateOfLeaving } = valuesOf(firstPicked(employeeId))
  const lastDay = dateOfLeaving ? new Date(dateOfLeaving).getTime() : Number.POSITIVE_INFINITY
  return allocationPeriod.flatMap((run): Duty[] => {
    const shift = getShiftItem(customer, locationCode, run.shiftCode ?? '')
    const [begin, end] = [minutesOf(run.inTime ?? shift?.inTime), minutesOf(run.outTime ?? shift?.outTime)]
    const days = daysAround(run, moment).filter(({ start }) => start <= lastDay)
    return days.flatMap(({ start, isToday }) => {
      const from = new Date(start + begin * minute)
      const to = new Date(start + end * minute + (end <= begin ? oneDayInMS : 0))
      return isToday || to > moment ? [{ ...place, shiftCode: run.shiftCode ?? '', from, to }] : []
    })
  })
}

/** The business days of a run that are today or yesterday at that moment. Runs begin at the start of a business day. */
function daysAround({ min, max }: Run, moment: Date): { start: number; isToday: boolean }[] {
  const first = new Date(min ?? Number.NaN).getTime()
  const last = max ? new Date(max).getTime() : Number.POSITIVE_INFINITY
  const today = first + Math.floor((moment.getTime() - first) / oneDayInMS) * oneDayInMS
  const days = [
    { start: today - oneDayInMS, isToday: false },
    { start: today, isToday: true },
  ]
  return days.filter(({ start }) => start >= first && start <= last)
}
