/** The shift that a guard would get on a day without allocation. */
import type { ValuesOf } from 'core/brxl/records'
import { type DateLike, timeOf } from 'core/utils/vyx-utility/date-values'
import { firstPicked, idOf } from 'core/utils/vyx-utility/record-values'
import { customerOf, shiftItemsOf } from './customer-shifts'
import type { AllocationPeriodRecord, StoredRow } from './records'
import { fieldsOf, getObjectValue, ownChoice } from './stored-values'

/** `defaultShift` says that the times are those of the customer's shift. */
type ProjectedShift = AllocationPeriodRecord & { defaultShift?: boolean }

export function getProjectedAllocationShift(dt: DateLike, alcRow: StoredRow): ProjectedShift | null {
  const allocation = fieldsOf<'allocation'>(alcRow)
  const shift = shiftOfRuns(allocation.allocationPeriod ?? [], timeOf(dt)) ?? shiftOfContract(allocation)
  if (!shift || (shift.inTime && shift.outTime)) return shift

  const [customerShift] = shiftItemsOf(customerOf(allocation), allocation.locationCode, shift.shiftCode)
  if (!customerShift) return shift
  return { ...shift, inTime: customerShift.inTime, outTime: customerShift.outTime, defaultShift: true }
}

/** Moves on from the first run for as long as the day lies after the run that follows. */
function shiftOfRuns(runs: AllocationPeriodRecord[], day: number): ProjectedShift | null {
  if (!runs.length) return null
  // Without the first run, the place of a run is that of the run before it, and -1 is the last run.
  const reached = runs.slice(1).findIndex(({ max }) => !max || day <= timeOf(max))
  return JSON.parse(JSON.stringify(runs.at(reached)))
}

function shiftOfContract({ locationCode, contractId, designation }: ValuesOf<'allocation'>): ProjectedShift | null {
  if (!locationCode) return null
  const items = fieldsOf<'contracts'>(firstPicked(contractId)).contractItems ?? []
  const item = items.find((entry) => getObjectValue(entry.locationCode) === locationCode && idOf(entry.designation) === idOf(designation))
  return item ? { shiftCode: getObjectValue(item.shiftCode), shiftType: ownChoice(item, 'shiftType'), inTime: null, outTime: null } : null
}
