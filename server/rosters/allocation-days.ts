import type { AllocationPeriodRecord, Shift } from 'core/utils/vyx-payroll-engine'
import { daysWhere, isSameShift, setDays } from 'core/utils/vyx-payroll-engine/allocation-period'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { fieldId } from 'server/records/folder-plan'
import { storedValue } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { withValueAt } from 'server/settings/tree'
import type { TxnRun } from 'server/txns/txn-run'

const period = 'attributes.customFields.allocationPeriod'

/**
 * One record carries a guard through all months, and several people plan them. Who also sends the period as he found it changes
 * only the days in which the two differ. What he sent before without an answer may be stored, or not.
 */
export async function keepOthersDays({ folder, records, store, input }: TxnRun): Promise<Record<string, unknown>> {
  const { allocationPeriodBefore: before, allocationPeriodsUnanswered: unanswered, ...others } = input
  const after = vyxUtility.getObjectValueByKey(input, period)
  if (before === undefined || after === undefined) return others
  if (records.length !== 1) throw new Refusal(422, 'Please change the days of one allocation at a time.')
  const field = folder.fields.find((each) => fieldId(each) === 'allocationPeriod')!
  const runsOf = (value: unknown) => storedValue(field, value, folder.values) as AllocationPeriodRecord[] | undefined
  const stored = valuesOf(store.records.originOf(records[0])!.row).allocationPeriod as AllocationPeriodRecord[] | undefined
  const known = [before, ...(Array.isArray(unanswered) ? unanswered : [])].map(runsOf)
  if (input.before && !unanswered) refuseReplacedDay(runsOf(after), stored, known[0], folder.values.timezone)
  let merged = stored ?? []
  for (const { first, last, shift } of daysWhere([runsOf(after), stored, ...known], isOwnChange)) {
    merged = setDays(merged, first, last, shift)
  }
  return withValueAt(others, period.split('.'), merged)
}

type Runs = AllocationPeriodRecord[] | undefined

/** Two people have planned the same day, and not the same. */
function refuseReplacedDay(ours: Runs, theirs: Runs, known: Runs, timezone: string) {
  const [replaced] = daysWhere(
    [theirs, ours, known],
    ([stored, now, old]) => !isSameShift(stored, old) && !isSameShift(now, old) && !isSameShift(stored, now),
  )
  if (!replaced) return
  const day = formatBusinessDate(replaced.first, 'dd-MM-yyyy', timezone)
  const entered = replaced.shift ? `planned "${replaced.shift.shiftCode}" for ${day}` : `freed ${day}`
  throw new Refusal(409, `Somebody else has ${entered} meanwhile. Save again to keep yours.`)
}

/** A day that is sent once more stays with the colleague who has planned it since the first time. */
function isOwnChange([now, stored, ...known]: (Shift | null)[]): boolean {
  const isAsKnown = known.some((shift) => isSameShift(shift, stored))
  return known.some((shift) => !isSameShift(shift, now)) && (isAsKnown || !isSameShift(known.at(-1)!, now))
}
