/** What a row of a roster says. */
import type { GridRow } from 'app/grid/customizations'
import type { AllocationPeriodRecord, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { fieldsOf, pickedId } from 'core/utils/vyx-payroll-engine/stored-values'

export const recordOf = (row: GridRow) => row.record as StoredRow
export const periodOf = (row: GridRow): AllocationPeriodRecord[] =>
  (fieldsOf<'allocation'>(recordOf(row)).allocationPeriod ?? []) as AllocationPeriodRecord[]
/** The key that closes an editor must not answer the question that follows. */
export const afterKey = () => new Promise((resolve) => setTimeout(resolve))
export const isNew = ({ id }: GridRow) => String(id).startsWith('new_')

export function placeOf(row: GridRow) {
  const { contractId, employeeId, designation, locationCode } = fieldsOf<'allocation'>(row.record as StoredRow)
  return {
    contract: pickedId(contractId),
    guard: pickedId(employeeId),
    designation: pickedId(designation),
    site: locationCode || undefined,
  }
}
