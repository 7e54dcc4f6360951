/** Folders that every new business has, and that older ones were made without. */
import { otherFolders } from 'core/brxl/templates/folders/starter-folders'
import { type DoctypeArgs, folderReferences } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'
import type { Db } from 'server/db'
import type { System } from 'server/system'
import { lockSettings, raiseVersion, storeEntries } from './change'
import { folderKey, foldersOf, withEntry } from './tree'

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
  for (const { id } of lacking) await system.db.transaction((db) => addFoldersTo(system, db, id))
}

/** Lists expand picked records by what the rows say about them, so the folders that the new ones refer to change as well. */
async function addFoldersTo({ doctypes, settings }: System, db: Db, businessId: number) {
  const old = await settings.treeOf(db, businessId, await lockSettings(db, businessId))
  const known = foldersOf(old, businessId)
  const missing = later().filter(({ id }) => !Object.hasOwn(known, id!))
  const tree = missing.reduce((made, row) => withEntry(made, folderKey(businessId, row.id!), row), old)
  const args: DoctypeArgs = { businessId, env: {}, bsettings: frozen(tree) }
  const references = folderReferences(
    doctypes,
    args,
    missing.map(({ id }) => id!),
  )
  const entries = Object.entries(foldersOf(tree, businessId)).flatMap(([id, row]) => {
    const { referencePaths, referencedBy } = row
    const isSame = JSON.stringify({ referencePaths, referencedBy }) === JSON.stringify(references[id])
    return isSame ? [] : [{ ...folderKey(businessId, id), value: { ...row, ...references[id] } }]
  })
  await storeEntries(db, businessId, entries)
  await raiseVersion(db, businessId)
}
