/** What a row of a roster says. */
import type { GridRow } from 'app/grid/customizations'
import type { RecordOf } from 'core/brxl/records'
import type { AllocationPeriodRecord } from 'core/utils/vyx-payroll-engine/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

export const recordOf = (row: GridRow) => row.record as RecordOf<'allocation'>
export const periodOf = (row: GridRow): AllocationPeriodRecord[] => valuesOf(recordOf(row)).allocationPeriod ?? []
/** The key that closes an editor must not answer the question that follows. */
export const afterKey = () => new Promise((resolve) => setTimeout(resolve))
export const isNew = ({ id }: GridRow) => String(id).startsWith('new_')

export function placeOf(row: GridRow) {
  const { contractId, employeeId, designation, locationCode } = valuesOf(recordOf(row))
  return {
    contract: idOf(contractId),
    guard: idOf(employeeId),
    designation: idOf(designation),
    site: locationCode || undefined,
  }
}
