/** Folders and fields that every new business has, and that older ones were made without. */
import { type FolderNode, foldersTree } from 'core/brxl/templates/folders/folders-tree'
import { getDataSources } from 'core/brxl/templates/folders/resources'
import { otherFolders } from 'core/brxl/templates/folders/starter-folders'
import {
  type BusinessSettings,
  type DoctypeArgs,
  deliveredDefinition,
  type FieldDef,
  type FolderRow,
  folderReferences,
} from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'
import type { Db } from 'server/db'
import type { System } from 'server/system'
import { lockSettings, raiseVersion, storeEntries } from './change'
import { fieldsOf } from './shared-folders'
import { entriesOf, entryOf, folderKey, foldersOf, withEntry, withValueAt } from './tree'

const later = () => otherFolders().map(({ config }) => config)

/** Run it when the server starts. */
export async function addLaterFolders(system: System) {
  const ids = later().map(({ id }) => id)
  const lacking = await system.db.rows<{ id: number }>(
    `select owner_business_id as id from applications.settings
     where application = 'folders' and setting_type = 'folder' and business_id = owner_business_id
     group by owner_business_id having count(*) filter (where entry_id = any($1::text[])) < $2`,
    [ids, ids.length],
  )
  const withFolders: Extension = (old, businessId) => {
    const missing = later().filter(({ id }) => !Object.hasOwn(foldersOf(old, businessId), id!))
    return {
      tree: missing.reduce((tree, row) => withNewFolder(tree, businessId, row), old),
      changed: missing.map(({ id }) => id!),
    }
  }
  for (const { id } of lacking) await system.db.transaction((db) => extendSettings(system, db, id, withFolders))
}

/** With the picture that it has in new businesses, and the last one in the containers that lead to it there. */
function withNewFolder(tree: BusinessSettings, businessId: number, row: FolderRow): BusinessSettings {
  const iconPath = row.iconPath ?? foldersTree.find(({ id }) => id === row.id)?.iconPath
  const place = { application: 'folders', type: 'folderContainer', businessId }
  const holders = foldersTree.filter(({ subFolders }) => subFolders?.includes(row.id!)).map(({ id }) => ({ ...place, id }))
  return holders.reduce(
    (made, key) => {
      const container = entryOf<FolderNode>(made, key)
      if (!container || container.subFolders?.includes(row.id!)) return made
      return withEntry(made, key, { ...container, subFolders: [...(container.subFolders ?? []), row.id!] })
    },
    withEntry(withSources(tree, businessId, fieldsOf(row)), folderKey(businessId, row.id!), { ...row, ...(iconPath && { iconPath }) }),
  )
}

type NewField = [folderId: string, fieldId: string]

/** Migrations name them under `fieldsToAdd` in the `attributes` of the businesses. Run it when the server starts. */
export async function addLaterFields(system: System) {
  const due = await system.db.rows<{ id: number; fields: NewField[] }>(
    `select id, attributes -> 'fieldsToAdd' as fields from directory.businesses where attributes -> 'fieldsToAdd' is not null`,
  )
  for (const { id, fields } of due) {
    const withFields: Extension = (old, businessId) => ({
      tree: fields.reduce((tree, field) => withNewField(tree, businessId, field), old),
      changed: fields.map(([folderId]) => folderId),
    })
    await system.db.transaction(async (db) => {
      await extendSettings(system, db, id, withFields)
      await db.rows(`update directory.businesses set attributes = attributes - 'fieldsToAdd' where id = $1`, [id])
    })
  }
}

/** As delivered, behind the fields that the folder has. A field of the firm's own under this name stays. */
function withNewField(tree: BusinessSettings, businessId: number, [folderId, fieldId]: NewField): BusinessSettings {
  const row = foldersOf(tree, businessId)[folderId]
  const field = deliveredDefinition(folderId, 'field', fieldId) as FieldDef | undefined
  if (!row || !field || row.customField?.[fieldId]) return tree
  return withEntry(
    withSources(tree, businessId, [field]),
    folderKey(businessId, folderId),
    withValueAt(row, ['customField', fieldId], placedLast(row, field)),
  )
}

/** The place that it has in new businesses is taken here. Links at the top keep theirs, and a field without one needs none. */
function placedLast({ customField }: FolderRow, field: FieldDef): FieldDef {
  if ((field.displayOrder ?? -1) < 0) return field
  return { ...field, displayOrder: Math.max(0, ...Object.values(customField ?? {}).map((each) => each?.displayOrder ?? 0)) + 1 }
}

/** The lists and folders from which the fields let people choose. */
function withSources(tree: BusinessSettings, businessId: number, fields: FieldDef[]): BusinessSettings {
  const named = fields.flatMap((field) => [field, ...(field.recordDef ?? [])]).map(({ datasource }) => datasource)
  const sources = getDataSources({ businessId })({ doctypeId: 'folders' }).filter(({ id }) => named.includes(id))
  return sources.reduce((made, source) => {
    const key = { application: 'resources', type: 'datasource', businessId, id: source.id! }
    return entryOf(made, key) ? made : withEntry(made, key, source)
  }, tree)
}

/** What a business lacks, and the folders whose fields are others then. */
type Extension = (old: BusinessSettings, businessId: number) => { tree: BusinessSettings; changed: string[] }

/** Lists expand picked records by what the rows say about them, so the folders that the new fields refer to change as well. */
async function extendSettings({ doctypes, settings }: System, db: Db, businessId: number, extend: Extension) {
  const old = await settings.treeOf(db, businessId, await lockSettings(db, businessId))
  const { tree, changed } = extend(old, businessId)
  const args: DoctypeArgs = { businessId, env: {}, bsettings: frozen(tree) }
  const references = folderReferences(doctypes, args, changed)
  const folders = Object.entries(foldersOf(tree, businessId)).flatMap(([id, row]) => {
    const { referencePaths, referencedBy } = row
    const isSame =
      row === foldersOf(old, businessId)[id] && JSON.stringify({ referencePaths, referencedBy }) === JSON.stringify(references[id])
    return isSame ? [] : [{ ...folderKey(businessId, id), value: { ...row, ...references[id] } }]
  })
  const places = [
    { application: 'folders', type: 'folderContainer', businessId },
    { application: 'resources', type: 'datasource', businessId },
  ]
  const others = places.flatMap((place) =>
    Object.entries(entriesOf(tree, place)).flatMap(([id, value]) =>
      value === entryOf(old, { ...place, id }) ? [] : [{ ...place, id, value }],
    ),
  )
  await storeEntries(db, businessId, [...others, ...folders])
  await raiseVersion(db, businessId)
}
