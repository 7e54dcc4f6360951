/** The definitions of a folder as an administrator sees them: its fields, and its transactions. */
import type { BusinessDoctypes } from 'app/data/business-doctypes'
import { deliveredDefinition, type FieldDef, isDeliveredFolder, type SettingType, type TxnDef } from 'core/lib/vyx-doctypes'
import { isEqual } from 'core/utils/vyx-utility/objects'
import { inOrder } from './order'

export type Entry = FieldDef & TxnDef

interface EntryKind {
  /** Over the list, in the title of an editor, and on the button that adds one. */
  title: string
  name: string
  add: string
  newTitle: string
  /** How the list is asked for. */
  query: string
  /** Where the settings of the folder keep them. */
  key: 'customField' | 'txn'
  txnId: string
  /** Says in an empty list what is missing. */
  many: string
}

export const entryKinds: Record<SettingType, EntryKind> = {
  field: {
    title: 'Custom Fields',
    name: 'Custom Field',
    add: 'Add Field',
    newTitle: 'Add Field',
    query: 'customFields',
    key: 'customField',
    txnId: 'instanceEdit',
    many: 'fields',
  },
  txn: {
    title: 'Transactions',
    name: 'Transaction',
    add: 'Add Txn',
    newTitle: 'New Transaction',
    query: 'editableTxns',
    key: 'txn',
    txnId: 'txnEdit',
    many: 'transactions',
  },
}

export function entriesOf(doctypes: BusinessDoctypes, doctypeId: string, type: SettingType): Entry[] {
  const entries = doctypes.ask<Entry[]>(doctypeId, entryKinds[type].query) ?? []
  // The place 0 of a transaction was always stored as none.
  return inOrder(type === 'txn' ? entries.map((entry) => ({ ...entry, displayOrder: entry.displayOrder || null })) : entries)
}

/** What came with the folder can be put back once it was changed, what the business added can be deleted. */
export function removalOf(
  doctypes: BusinessDoctypes,
  doctypeId: string,
  type: SettingType,
  { id }: Entry,
): 'Delete' | 'Restore' | undefined {
  const rows = doctypes.getBsettings<Record<string, Record<string, Entry>>>('folders', 'folder')
  const stored = rows[doctypeId]?.[entryKinds[type].key]?.[id]
  const original = deliveredDefinition(doctypeId, type, id) as Entry | undefined
  const kind = type === 'txn' ? doctypes.ask<TxnDef[]>(doctypes.getDocTemplateId(doctypeId), 'txns') : undefined
  if (!original && !kind?.some((txn) => txn.id === id)) return 'Delete'
  return stored && isDeliveredFolder(doctypeId) && !isSame(stored, original ?? { id }) ? 'Restore' : undefined
}

/** Their places do not count. Editors store what is missing as nothing. */
function isSame(one: FieldDef, other: FieldDef): boolean {
  const usual: FieldDef = { displayOrder: null, editable: true, system: false }
  const memberOf = (definition: FieldDef, key: string) => definition[key] ?? usual[key] ?? null
  const keys = new Set([...Object.keys(one), ...Object.keys(other)])
  keys.delete('displayOrder')
  return [...keys].every((key) => isEqual(memberOf(one, key), memberOf(other, key)))
}
