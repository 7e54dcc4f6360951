import type { VyxDoctypes } from 'core/lib/vyx-doctypes'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Folder } from './folder'
import { shownFields } from './shown-fields'
import type { StoredRecord } from './stored-record'

/** A record as its list row shows it. Whole, those of a month are as long as a book. */
export function shortRecord(doctypes: VyxDoctypes, folder: Folder, { attributes, ...record }: StoredRecord): StoredRecord {
  const { inList } = shownFields(doctypes, folder.args, folder)
  const shown = Object.entries(valuesOf({ attributes })).filter(([id]) => inList === 'all' || inList.has(id))
  const customFields = Object.fromEntries(shown.map(([id, value]) => [id, Array.isArray(value) ? value.map(shortPick) : value]))
  return { ...record, createdBy: record.createdBy?.map(({ id, name }) => ({ id, name })), attributes: { customFields } }
}

function shortPick(picked: unknown): unknown {
  if (!isPlainObject(picked) || !isPlainObject(picked.attributes)) return picked
  const { id, name } = picked
  const { employeeName } = valuesOf(picked)
  return { id, name, attributes: { customFields: { employeeName } } }
}
