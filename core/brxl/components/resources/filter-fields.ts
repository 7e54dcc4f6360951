/** The folder's own fields in a filter form. */
import type { FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { customFields } from './custom-fields'

const neverFiltered = /mapRoute|link|map-marker/

export function getCustomFilterFields(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) => (inputs) =>
    customFields(vyxDoctypes)
      .getCustomFields(args)(inputs)
      .flatMap((field) => (field.type === 'recordset' ? standaloneColumns(field) : { ...field, notnull: false, readonly: false }))
      .filter(({ includeInFilters, type = '' }) => includeInFilters === true && !neverFiltered.test(type))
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
