import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { parse, processNodes } from 'expressions/parse'
import { isWritten } from '../written-texts'

/**
 * A new record as the folder's texts expect it, with the defaults of the fields that `given` leaves absent.
 * An assignment makes no missing steps, so what a text computes must be there, if only as null.
 */
export function newRecord(fields: FieldDef[], given: Record<string, unknown> = {}): Record<string, unknown> {
  const record = vyxUtility.clone(given)
  if (!vyxUtility.getObjectValueByKey(record, 'attributes.customFields'))
    vyxUtility.setObjectValueByKey(record, 'attributes.customFields', {})
  const computed = computedIds(fields)
  for (const field of fields) {
    const path = fieldPath(field)
    if (!path || vyxUtility.getObjectValueByKey(record, path) !== undefined) continue
    const isTopLevel = !path.includes('.')
    if ((field.defaults ?? null) !== null) vyxUtility.setObjectValueByKey(record, path, vyxUtility.clone(field.defaults))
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
