/** Whose sites people are deployed at, and the shifts that a customer agreed for them. */
import type { LineOf, ValuesOf } from 'core/brxl/records'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRow } from './records'
import { fieldsOf, getObjectValue } from './stored-values'

type ShiftItem = LineOf<'partners', 'shiftItems'>

/** Always that of the contract, which may have changed since. Its own one counts where a reader is not told the contract's. */
export const customerOf = ({ customerId, contractId }: ValuesOf<'allocation'>) =>
  firstPicked(valuesOf(firstPicked(contractId)).customerId) ?? firstPicked(customerId)

/** The customer's shift of a site. Of several with the same code the last one counts. */
export function getShiftItem(customerRow: StoredRow | null | undefined, locationCode: string, shiftCode: string): ShiftItem | null {
  return shiftItemsOf(customerRow, locationCode, shiftCode).at(-1) ?? null
}

export function shiftItemsOf(customerRow: StoredRow | null | undefined, locationCode: unknown, shiftCode: unknown): ShiftItem[] {
  const items = fieldsOf<'partners'>(customerRow).shiftItems ?? []
  return items.filter((item) => item && getObjectValue(item.locationCode) === locationCode && item.shiftCode === shiftCode)
}
