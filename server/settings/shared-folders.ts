/** What a business shows of itself to a partner. */
import type { BusinessSettings, DataSourceDef, FieldDef, FolderRow, TxnDef } from 'core/lib/vyx-doctypes'
import { entriesOf, entryOf, foldersOf, profileKey } from './tree'

/** Whether a partner who belongs to `groups` gets anything of the folder. */
export function isSharedWith(folder: FolderRow | undefined, groups: string[]): boolean {
  return Object.values(folder?.txn ?? {}).some(
    (txn) => isShared(txn) && (!txn.sharedGroups?.length || txn.sharedGroups.some((group) => groups.includes(group))),
  )
}

/** The settings of `owner` as a partner sees them; nothing when he gets no folder. */
export function sharedPart(tree: BusinessSettings, owner: number, groups: string[]): BusinessSettings | undefined {
  const folders = Object.entries(foldersOf(tree, owner))
  const shared = Object.fromEntries(folders.filter(([, row]) => isSharedWith(row, groups)).map(([id, row]) => [id, sharedRow(row)]))
  if (Object.keys(shared).length === 0) return undefined
  const profile = entryOf(tree, profileKey(owner)) ?? {}
  const isPrinted = Object.values(shared).some(({ txn }) => txn?.print)
  const shown = isPrinted ? letterhead : ['name']
  return {
    folders: { folder: { [owner]: shared } },
    resources: {
      datasource: { [owner]: sourcesOf(tree, owner, Object.values(shared)) },
      profile: { [owner]: { profile: Object.fromEntries(shown.map((key) => [key, profile[key]])) } },
    },
  }
}

/** What stands on every paper of a business. */
const letterhead = [
  ...['name', 'email', 'websiteUrl', 'logo', 'locationItems', 'gstInItems', 'bankDetails'],
  ...['panNo', 'cinNo', 'serviceTaxRegistrationNo', 'pfRegistrationNo', 'esiCompanyCode'],
]

const isShared = ({ sharedGroups, sharedPermissions }: TxnDef) => Boolean(sharedGroups?.length || sharedPermissions?.trim())

/** Without what tells of the owner's other folders. */
function sharedRow({ constraints: _, referencedBy: _others, ...folder }: FolderRow): FolderRow {
  return { ...folder, txn: Object.fromEntries(Object.entries(folder.txn ?? {}).filter(([, txn]) => isShared(txn))) }
}

function sourcesOf(tree: BusinessSettings, owner: number, folders: FolderRow[]): Record<string, DataSourceDef> {
  const named = new Set(folders.flatMap(fieldsOf).map(({ datasource }) => datasource))
  const sources = entriesOf<DataSourceDef>(tree, { application: 'resources', type: 'datasource', businessId: owner })
  return Object.fromEntries(Object.entries(sources).filter(([id]) => named.has(id)))
}

/** The folder's own fields and the columns of its lists. */
export function fieldsOf({ customField = {} }: FolderRow): FieldDef[] {
  return Object.values(customField)
    .filter((field) => field !== null)
    .flatMap((field) => [field, ...(field.recordDef ?? [])])
}
