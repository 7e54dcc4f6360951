import type { FieldDef } from 'core/lib/vyx-doctypes'
import { deleteObjectByPath, getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { parse } from 'expressions/parse'
import { withPickedIds } from './picked-ids'

/** What a list was asked to show: values at the paths of the folder's filter fields, with the order and look of its rows. */
export interface FilterValues {
  orderBy?: unknown
  orderDir?: unknown
  /** The layout: "list", or one that opens as a list until it exists. */
  template?: string
  /** Markup of a row, in place of the folder's own. */
  previewTemplate?: string
  gridCols?: unknown
  [key: string]: unknown
}

/** These say how rows look, not which rows there are. */
const lookKeys = ['template', 'previewTemplate', 'gridCols', 'groupBy', 'default']

/** What the server is asked: plain ids in place of picked records, and nothing that is empty. */
export function filterConditions(fields: FieldDef[], values: FilterValues): Record<string, unknown> {
  const conditions = withPickedIds(fields, values)
  for (const key of lookKeys) delete conditions[key]
  return (withoutEmpty(conditions) as Record<string, unknown>) ?? {}
}

/** Takes out what no list can be asked for. A saved view that holds such values would close the folder. */
export function dropUnusable(fields: FieldDef[], values: FilterValues) {
  const numbers = fields.filter(({ type }) => type === 'number').map(fieldPath)
  for (const path of numbers) if (!isNumeric(getObjectValueByKey(values, path))) deleteObjectByPath(values, path)
  if (!isReadable(values.brixel)) delete values.brixel
  // The field may have been deleted since the view was saved.
  const order = (values.orderBy as { value?: unknown } | undefined)?.value ?? values.orderBy
  if (order && !fields.some((field) => [field.id, fieldPath(field)].includes(order as string))) delete values.orderBy
}

/** One number or several, also as picked records. */
const isNumeric = (value: unknown) =>
  [value].flat().every((each) => Number.isFinite(Number((each as { id?: unknown } | null)?.id ?? each ?? 0)))

function isReadable(condition: unknown): boolean {
  try {
    return Boolean(parse(String(condition ?? '')))
  } catch {
    return false
  }
}

/** False is a choice: a switch can ask for "no". */
function withoutEmpty(value: unknown): unknown {
  if (value === null || value === '') return undefined
  if (typeof value !== 'object') return value
  if (Array.isArray(value)) return value.length > 0 ? value : undefined
  const members = Object.entries(value).map(([key, member]) => [key, withoutEmpty(member)] as const)
  const set = members.filter(([, member]) => member !== undefined)
  return set.length > 0 ? Object.fromEntries(set) : undefined
}
