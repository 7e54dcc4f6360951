/** Reading stored rows: select values, picked documents, fields. */
import type { FolderId, ValuesOf } from 'core/brxl/records'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Select, StoredRow } from './records'

/** The id of a select value. A text is its own id, everything else has none: stored expressions compare values by it. */
export function getObjectValue(value: unknown): string | null {
  if (typeof value === 'string') return value
  return isPlainObject(value) ? ((value.id as string | undefined) ?? null) : null
}

export function isObjectValueEquals(a: unknown, b: unknown): boolean {
  return getObjectValue(a) === getObjectValue(b)
}

/** An emptied box of a form holds an empty text. */
export function isSet<Value>(value: Value): value is NonNullable<Value> {
  return value != null && value !== ''
}

/** The fields of a row that is known to be of this folder. */
export const fieldsOf = <Id extends FolderId>(row: StoredRow | null | undefined): ValuesOf<Id> => valuesOf(row) as ValuesOf<Id>

/** Of a field that the delivered folder lacks, and that a firm may have added. */
export function ownChoice(values: Record<string, unknown> | undefined, id: string): Select | undefined {
  return values?.[id] as Select | undefined
}

/** Gives the row itself a place for its fields when it lacks one. */
export function fixAttributesBag<Row extends StoredRow | null | undefined>(row: Row): Row {
  if (!isPlainObject(row)) return row
  row.attributes ||= {}
  row.attributes.customFields ||= {}
  return row
}

/** A location code that can stand in names: "A/B 1" gives "A_B_1". */
export function fixLocationCode(code: string): string {
  return code?.replace(/[^A-Za-z0-9]/g, '_')
}

/** Two decimals, an exact half going up. */
export function roundToHundredths(value: number): number {
  return Number.isInteger(value) ? value : Number(value.toFixed(2))
}
