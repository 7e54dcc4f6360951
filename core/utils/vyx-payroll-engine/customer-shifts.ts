/** The shifts that a customer agreed for its sites. */
import type { LineOf } from 'core/brxl/records'
import type { StoredRow } from './records'
import { fieldsOf, getObjectValue } from './stored-values'

type ShiftItem = LineOf<'partners', 'shiftItems'>

/** The customer's shift of a site. Of several with the same code the last one counts. */
export function getShiftItem(customerRow: StoredRow | null | undefined, locationCode: string, shiftCode: string): ShiftItem | null {
  return shiftItemsOf(customerRow, locationCode, shiftCode).at(-1) ?? null
}

export function shiftItemsOf(customerRow: StoredRow | null | undefined, locationCode: unknown, shiftCode: unknown): ShiftItem[] {
  const items = fieldsOf<'partners'>(customerRow).shiftItems ?? []
  return items.filter((item) => item && getObjectValue(item.locationCode) === locationCode && item.shiftCode === shiftCode)
}
