import type { FieldDef } from 'core/lib/vyx-doctypes'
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

/** False is a choice: a switch can ask for "no". */
function withoutEmpty(value: unknown): unknown {
  if (value === null || value === '') return undefined
  if (typeof value !== 'object') return value
  if (Array.isArray(value)) return value.length > 0 ? value : undefined
  const members = Object.entries(value).map(([key, member]) => [key, withoutEmpty(member)] as const)
  const set = members.filter(([, member]) => member !== undefined)
  return set.length > 0 ? Object.fromEntries(set) : undefined
}
