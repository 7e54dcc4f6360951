import { formatBusinessDate } from 'core/utils/vyx-template'
import type { FieldDef } from 'core/utils/vyx-utility/records'

type Named = { label?: unknown; employeeName?: unknown; name?: unknown; id?: unknown; attributes?: { customFields?: { employeeName?: unknown } } }

/** A value as people read it, whatever its type. */
export function shownText({ type }: FieldDef, value: unknown, timezone?: string): string {
  if (value === null || value === undefined || value === '') return ''
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (type === 'date') return formatBusinessDate(value as string, 'dd-MMM-yyyy', timezone)
  if (type === 'recordset') return `${(value as unknown[]).length} entries`
  if (Array.isArray(value)) return value.map(nameOf).filter(Boolean).join(', ')
  return nameOf(value)
}

/** An option or a picked record goes by its label or name. */
export function nameOf(value: unknown): string {
  if (typeof value !== 'object' || value === null) return String(value ?? '')
  const { label, attributes, employeeName, name, id } = value as Named
  return String(label ?? attributes?.customFields?.employeeName ?? employeeName ?? name ?? id ?? '')
}
