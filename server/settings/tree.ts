import type { BusinessSettings, FolderRow } from 'core/lib/vyx-doctypes'

/** Names one entry: `folders.folder.42.leaves`. The business is the one whose entry it is, not the one that reads it. */
export interface EntryKey {
  application: string
  type: string
  businessId: number
  id: string
}

type Members = Record<string, unknown>

export const folderKey = (businessId: number, id: string): EntryKey => ({ application: 'folders', type: 'folder', businessId, id })

export const profileKey = (businessId: number): EntryKey => ({ application: 'resources', type: 'profile', businessId, id: 'profile' })

/** The folders of one business by their ids: the own ones, or those taken from another. */
export const foldersOf = (tree: BusinessSettings, businessId: number) =>
  entriesOf<FolderRow>(tree, { application: 'folders', type: 'folder', businessId })

export function entriesOf<Value = Members>(
  tree: BusinessSettings,
  { application, type, businessId }: Omit<EntryKey, 'id'>,
): Record<string, Value> {
  return (tree[application]?.[type]?.[businessId] ?? {}) as Record<string, Value>
}

export function entryOf<Value = Members>(tree: BusinessSettings, key: EntryKey): Value | undefined {
  const entries = entriesOf<Value>(tree, key)
  return Object.hasOwn(entries, key.id) ? entries[key.id] : undefined
}

/** The tree with another value for one entry; undefined takes it out. Everything else is shared with the old tree. */
export function withEntry(tree: BusinessSettings, key: EntryKey, value: unknown): BusinessSettings {
  return withValueAt(tree, [key.application, key.type, String(key.businessId), key.id], value) as BusinessSettings
}

/** A copy of the record with another value at the end of the steps. Steps into a list are positions. Missing ones are made, undefined takes the last one out. */
export function withValueAt(record: unknown, [step, ...further]: string[], value: unknown): Members {
  const copy = (Array.isArray(record) ? [...record] : { ...(record as object | undefined) }) as Members
  const next = further.length > 0 ? withValueAt(Object.hasOwn(copy, step) ? copy[step] : undefined, further, value) : value
  if (next === undefined) delete copy[step]
  else copy[step] = next
  return copy
}
