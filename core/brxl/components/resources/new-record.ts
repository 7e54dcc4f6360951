import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { normalizeMonth } from 'core/utils/vyx-utility/calendar'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { parse, processNodes } from 'expressions/parse'
import { isWritten } from '../written-texts'

/** Folders come with a month of long ago, which nobody chose. By the list of options: what is delivered, and what counts now. */
const months = { delivered: ['01', '12'], present: (now: Date) => normalizeMonth(now.getMonth() + 1) }
const years = { delivered: ['2017'], present: (now: Date) => String(now.getFullYear()) }
const periods = new Map(Object.entries({ month: months, arrearMonth: months, year: years, arrearYear: years }))

/** What a field of a new record starts with. A month or year is the present one of the business, unless the firm chose another. */
export function startValue({ defaults, source }: FieldDef, timezone?: string): unknown {
  const period = periods.get(String(source?.id))
  if (!period?.delivered.includes(String(defaults))) return defaults
  return period.present(vyxUtility.translateDateToBusinessTimezone(new Date(), timezone))
}

/**
 * A new record as the folder's texts expect it, with the defaults of the fields that `given` leaves absent.
 * An assignment makes no missing steps, so what a text computes must be there, if only as null.
 */
export function newRecord(fields: FieldDef[], given: Record<string, unknown> = {}, timezone?: string): Record<string, unknown> {
  const record = vyxUtility.clone(given)
  if (!vyxUtility.getObjectValueByKey(record, 'attributes.customFields'))
    vyxUtility.setObjectValueByKey(record, 'attributes.customFields', {})
  const computed = computedIds(fields)
  for (const field of fields) {
    const path = fieldPath(field)
    if (!path || vyxUtility.getObjectValueByKey(record, path) !== undefined) continue
    const isTopLevel = !path.includes('.')
    const start = startValue(field, timezone) ?? null
    if (start !== null) vyxUtility.setObjectValueByKey(record, path, vyxUtility.clone(start))
    else if (isTopLevel && computed.has(path)) record[path] = null
  }
  return record
}

/** Fields with a text of their own, and what the texts assign. */
function computedIds(fields: FieldDef[]): Set<string> {
  const ids = new Set<string>()
  for (const field of fields) {
    if (!isWritten(field.expr)) continue
    ids.add(fieldPath(field))
    processNodes(parse(field.expr), (node) => {
      if (node.type === 'AssignmentOperator') ids.add(node.left.value)
    })
  }
  return ids
}
