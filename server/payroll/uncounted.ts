/** Attendance of people who are allocated, but not there or not on that day. Nobody is paid, billed or absent by it, so runs name it. */
import type { RecordOf } from 'core/brxl/records'
import { holdsDay } from 'core/utils/vyx-payroll-engine/allocation-period'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Deployment } from './deployment'
import { writtenDays } from './lost-days'
import { isEnteredAhead } from './unemployed-days'

type Allocation = RecordOf<'allocation'>
type Attendance = RecordOf<'attendance'>

export function findUncounted({ attendance, contracts, lostRows, timezone }: Deployment): Map<number, string> {
  const allocated = grouped([...lostRows, ...contracts.flatMap(({ alcRows }) => alcRows)], employeeOf)
  const uncounted = attendance.filter((row) => !isEnteredAhead(row) && isUncounted(row, allocated.get(employeeOf(row)) ?? []))
  return new Map(
    [...grouped(uncounted, employeeOf)].map(([id, own]) => {
      const days = writtenDays(
        own.map(({ txnDate }) => new Date(txnDate!)),
        timezone,
      )
      return [id, `Attendance of ${days} does not count. Add an allocation there, or correct its contract, location and designation.`]
    }),
  )
}

/** An absence matters where he would be paid for the day all the same. */
function isUncounted(row: Attendance, allocations: Allocation[]): boolean {
  const isOnDuty = (allocation: Allocation) =>
    (valuesOf(allocation).allocationPeriod ?? []).some((run) => holdsDay(run, Date.parse(row.txnDate!)))
  const there = allocations.filter((allocation) => placeOf(allocation) === placeOf(row))
  if (valuesOf(row).attendanceType?.id === 'P') return allocations.length > 0 && !there.some(isOnDuty)
  return there.length === 0 && allocations.some(isOnDuty)
}

const employeeOf = (row: Allocation | Attendance) => idOf(valuesOf(row as Attendance).employeeId) ?? 0

function placeOf(row: Allocation | Attendance): string {
  const { contractId, locationCode, designation } = valuesOf(row as Attendance)
  return JSON.stringify([idOf(contractId), locationCode, idOf(designation)])
}
