/** Where a record keeps a field, by the kind of its folder, and what a constant of a text stands for. */
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { literalText } from 'expressions/parse'
import type { BoundDoctypeLibrary } from 'expressions/run/doctype-library'

export type FieldLibrary = Pick<BoundDoctypeLibrary, 'getDocTemplateId' | 'queryDoctype'>

/** Fields with a table column of their own. All others stand under the custom fields. */
const columnsByTemplate = new Map([
  ['addressbook', new Set(['id', 'name', 'type', 'status', 'groups', 'assignedTo', 'createdBy', 'countryId', 'mobileCountryId'])],
  ['tracking', new Set(['id', 'name', 'createdBy', 'txnDate'])],
])

export function columnsOf(library: FieldLibrary, doctypeId: string): ReadonlySet<string> {
  return columnsByTemplate.get(library.getDocTemplateId(doctypeId)) ?? new Set()
}

export function customPath(fieldId: string): string {
  return `attributes.customFields.${fieldId}`
}

export function fieldsById(library: FieldLibrary, doctypeId: string): Map<string | undefined, FieldDef> {
  const fields = library.queryDoctype(doctypeId, [{ fields: '$fields' }], [[{ selTxn: 'brixel' }]])
  return new Map(Array.isArray(fields) ? fields.map((field: FieldDef) => [field.id, field]) : [])
}

/** The text of a literal, without the quotes and escapes of a quoted one. */
export function constantText(literal: string | undefined): string {
  return literal?.startsWith('"') ? literalText(literal) : (literal ?? '')
}
