/** The folder's own fields in a filter form. */
import type { FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { StoredFieldType } from 'core/utils/vyx-utility/records'
import { customFields } from './custom-fields'

/** Whether records can be found by a value of the type. */
export const filterable: Record<StoredFieldType, boolean> = {
  tel: true,
  text: true,
  password: false,
  textarea: true,
  date: true,
  number: true,
  range: true,
  switch: true,
  'map-marker': false,
  mapRoute: false,
  select: true,
  categories: true,
  docpicker: true,
  location: false,
  media: false,
  recordset: true,
  link: false,
}

export function getCustomFilterFields(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) => (inputs) =>
    customFields(vyxDoctypes)
      .getCustomFields(args)(inputs)
      .flatMap((field) => (field.type === 'recordset' ? standaloneColumns(field) : { ...field, notnull: false, readonly: false }))
      .filter(({ includeInFilters, type }) => includeInFilters === true && filterable[type as StoredFieldType])
}

/** The columns of a record list, each so that it can stand alone. */
function standaloneColumns(recordset: FieldDef): FieldDef[] {
  return (recordset.recordDef ?? []).map((column) => {
    const path = `${recordset.path}.${column.id}`
    return {
      ...column,
      recordsetId: recordset.id,
      label: `${recordset.label} / ${column.label}`,
      id: path,
      path,
      visibleExpr: null,
      expr: null,
      ...(column.type === 'docpicker' && { allowMultipleSelection: true }),
    }
  })
}
