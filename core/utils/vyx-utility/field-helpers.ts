/** What knows the shape of field definitions: picked rows as plain ids, and overrides of a document. */
import { isStructured, readMember } from './members'
import { deleteObjectByPath, getObjectValueByKey, setObjectValueByKey } from './record-paths'
import type { FieldDef } from './records'

/** Where a picked row holds the value that is sent, unless the field names another member. */
const valueFields: Record<string, string> = { docpicker: 'id', select: 'value' }
const viewTypes = new Set(['boolean', 'string', 'number', 'date'])

/** Turns the rows that pickers hold in a form's values into the plain ids or values that are sent. Fields without `path` get one. */
export function normalizeReferencedRows(fields: FieldDef[] | null | undefined, values: unknown): void {
  if (!Array.isArray(fields)) return
  for (const field of fields) {
    if (isPicker(field)) normalizePicked(field, values)
    else if (field.type === 'recordset') normalizeRecords(field, values)
    else if (field.type === 'propertysheet' || field.type === 'propertysheet-radio') {
      normalizeReferencedRows(field.data as FieldDef[], values)
    }
  }
}

/** Makes every field read-only, except those that the map allows by id. A recordset's entry may be a map of its own columns. */
export function applyOverridesOnFields(fields: FieldDef[] | null | undefined, overrides: unknown): void {
  overrideFields(fields, overrides, (readonly) => String(readonly))
}

export function dataToView<Value>(value: Value, type: string): Value | undefined {
  return viewTypes.has(type) ? value : undefined
}

function isPicker(field: FieldDef): boolean {
  return field.type === 'docpicker' || field.type === 'select'
}

function pathOf(field: FieldDef): string {
  field.path ||= field.id ?? ''
  return field.path
}

function normalizePicked(field: FieldDef, values: unknown): void {
  const path = pathOf(field)
  const picked = getObjectValueByKey(values, path)
  if (Array.isArray(picked)) {
    replaceElements(picked, (row) => plainValue(field, row))
  } else if (isStructured(picked)) {
    const plain = plainValue(field, picked)
    if (plain === undefined) deleteObjectByPath(values, path)
    else setObjectValueByKey(values, path, plain)
  }
}

function normalizeRecords(field: FieldDef, values: unknown): void {
  const records = getObjectValueByKey(values, pathOf(field))
  if (!Array.isArray(records)) return
  for (const column of (field.recordDef ?? []).filter(isPicker)) {
    const id = column.id ?? ''
    for (const record of records) {
      const picked = readMember(record, id)
      if (Array.isArray(picked)) replaceElements(picked, (row) => plainValueInRecord(column, row))
      else setObjectValueByKey(record, id, plainValueInRecord(column, picked) ?? picked)
    }
  }
}

function replaceElements(rows: unknown[], plain: (row: unknown) => unknown): void {
  for (const [at, row] of rows.entries()) rows[at] = plain(row) ?? row
}

function plainValue(field: FieldDef, row: unknown): unknown {
  return getObjectValueByKey(row, valueField(field)) ?? customValue(field, row)
}

/** Here false, 0 and an empty text do not count as a value of the row's own. */
function plainValueInRecord(field: FieldDef, row: unknown): unknown {
  return getObjectValueByKey(row, valueField(field)) || customValue(field, row)
}

function customValue(field: FieldDef, row: unknown): unknown {
  return getObjectValueByKey(row, `attributes.customFields.${valueField(field)}`) ?? undefined
}

function valueField(field: FieldDef): string {
  return field.valueField || valueFields[field.type ?? '']
}

function overrideFields(fields: FieldDef[] | null | undefined, overrides: unknown, write: (readonly: boolean) => string): void {
  for (const field of fields ?? []) {
    const override = readMember(overrides, field.id ?? '')
    field.readonlyExpr = write(override !== true)
    if (field.type === 'recordset') overrideFields(field.recordDef, override, (readonly) => `map(${field.id}, [item], ${readonly})`)
  }
}
