/** The columns of a folder's table, from what its view chose. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { TabularColumn } from 'core/utils/vyx-tabular-report-helper'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { fieldPath } from 'core/utils/vyx-utility/records'

/** One column: `{ visible: true, label: 'Customer', order: 1 }`. Those of pickers and lists stand one level deeper. */
export type Projections = Record<string, unknown>

export interface TableColumn extends TabularColumn {
  /** The value as brixel, from the folder's record. */
  expr: string
}

type FieldsOf = (folderId: string) => FieldDef[]

/** The columns that a table starts with: the names of picked records, and what every kind of folder has. */
function getDefaultProjections(fields: FieldDef[]): Record<string, Record<string, unknown>> {
  const projections: Record<string, Record<string, unknown>> = {}
  for (const { id = '', type, label, textField, displayOrder } of fields) {
    if (type === 'docpicker') projections[id] = { [textField || 'name']: { visible: true, label: `${label} ( Name )` } }
    else if ((displayOrder ?? 0) < 0) projections[id] = { visible: true, label }
  }
  return projections
}

/** In their order; those without one stand last, as the folder has them. */
export function tableColumns(fields: FieldDef[], fieldsOf: FieldsOf, chosen: Projections | null | undefined): TableColumn[] {
  const projections = holdsColumn(chosen) ? chosen : getDefaultProjections(fields)
  const columns = fields.flatMap((field) => columnsOf(field, fieldsOf, projections?.[field.id ?? '']))
  return columns.sort((one, other) => (one.order ?? Number.POSITIVE_INFINITY) - (other.order ?? Number.POSITIVE_INFINITY) || 0)
}

function holdsColumn(chosen: unknown): boolean {
  return isPlainObject(chosen) && (chosen.visible === true || Object.values(chosen).some(holdsColumn))
}

function columnsOf(field: FieldDef, fieldsOf: FieldsOf, chosen: unknown): TableColumn[] {
  if (!isPlainObject(chosen)) return []
  const { id = '', type, doctypeId, recordDef } = field
  const path = vyxUtility.getPathTokens(fieldPath(field))
  if (type !== 'docpicker' && type !== 'recordset') return columnOf(field, path, id, chosen)
  const inner = (type === 'recordset' ? recordDef : fieldsOf(doctypeId ?? '')) ?? []
  return inner.flatMap((each) => {
    const own = type === 'recordset' ? [each.id ?? ''] : vyxUtility.getPathTokens(fieldPath(each))
    return columnOf(each, [...path, 0, ...own], `${id}.${each.id}`, chosen[each.id ?? ''])
  })
}

function columnOf(
  { type = 'text', label = '', format }: FieldDef,
  path: (string | number)[],
  expr: string,
  chosen: unknown,
): TableColumn[] {
  if (!isPlainObject(chosen) || chosen.visible !== true) return []
  const { order, includeInTotal, includeInSubTotal } = chosen
  return [
    {
      label: String(chosen.label || label),
      path,
      type,
      ...(typeof order === 'number' && { order }),
      format: format ?? null,
      includeInTotal: includeInTotal === true,
      includeInSubTotal: includeInSubTotal === true,
      expr,
    },
  ]
}
