/**
 * Builders for fields that code declares: `text('city', 'City')`, `picker('customerId', 'Customer', 'partners')`.
 * They emit exactly the keys they are given, since a null key overrides the default of the field's type and a missing one does not.
 */
import type { FieldDef } from 'core/utils/vyx-utility/records'

type Option = Record<string, unknown>
/** A field may have none. */
type Label = string | undefined

/** A field whose type is worked out: `field(creating ? 'hidden' : 'label', 'id', 'Id')`. */
export function field(type: string, id: string, label: Label, keys: FieldDef = {}): FieldDef {
  return { id, ...(label !== undefined && { label }), type, ...keys }
}

const ofType = (type: string) => (id: string, label: Label, keys?: FieldDef) => field(type, id, label, keys)

export const text = ofType('text')
export const tel = ofType('tel')
export const password = ofType('password')
export const textarea = ofType('textarea')
export const date = ofType('date')
export const number = ofType('number')
export const range = ofType('range')
/** Type "switch". */
export const toggle = ofType('switch')
export const mapMarker = ofType('map-marker')
export const mapRoute = ofType('mapRoute')
export const categories = ofType('categories')
export const location = ofType('location')
export const media = ofType('media')
export const link = ofType('link')
export const hidden = ofType('hidden')
/** Type "label": a text to read. */
export const caption = ofType('label')
export const checkbox = ofType('checkbox')
export const barcode = ofType('barcode')

/** Where a field is offered. Without any of these it is offered in both. */
export const inFiltersAndReports = { includeInFilters: true, includeInReports: true }
export const inFilters = { includeInFilters: true, includeInReports: false }
export const inNeither = { includeInFilters: false, includeInReports: false }

/** `from` names a data source, or is the list of options itself. Without either, give the keys alone. */
export function select(id: string, label: Label, from?: string | Option[] | FieldDef, keys?: FieldDef): FieldDef {
  return field('select', id, label, { ...optionsFrom(from), ...keys })
}

/** A document picker. `from` names the data source of the documents; without one, give the keys alone. */
export function picker(id: string, label: Label, from?: string | FieldDef, keys?: FieldDef): FieldDef {
  return field('docpicker', id, label, { ...optionsFrom(from), ...keys })
}

export function radio(id: string, label: string, options: Option[], keys?: FieldDef): FieldDef {
  return field('radio', id, label, { data: options, ...keys })
}

/** Further fields on a page of their own. */
export function section(id: string, label: string, fields: FieldDef[], keys?: FieldDef): FieldDef {
  return field('propertysheet', id, label, { data: fields, ...keys })
}

export function recordset(id: string, label: Label, columns: FieldDef[], keys?: FieldDef): FieldDef {
  return field('recordset', id, label, { recordDef: columns, ...keys })
}

export function grid(id: string, label: string, columns: FieldDef[], keys?: FieldDef): FieldDef {
  return field('grid', id, label, { fields: columns, ...keys })
}

/** Numbers a kind's own fields -n to -1, so that they stand before the folder's custom fields. */
export function beforeCustomFields(fields: FieldDef[]): FieldDef[] {
  return fields.map((each, index) => ({ ...each, displayOrder: index - fields.length }))
}

function optionsFrom(from?: string | Option[] | FieldDef): FieldDef {
  if (typeof from === 'string') return { datasource: from }
  return Array.isArray(from) ? { source: { data: from } } : { ...from }
}
