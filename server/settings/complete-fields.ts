/** Fields that came with a folder get new rules in later versions, also where a business has the folder already. */
import { deliveredDefinition, type FieldDef, type FolderRow } from 'core/lib/vyx-doctypes'
import type { Db } from 'server/db'
import { lockSettings, raiseVersion, storeEntries } from './change'
import { folderKey, withValueAt } from './tree'

type FieldName = [folderId: string, fieldId: string]

/** Migrations name the fields in the `attributes` of the businesses. Run it when the server starts. */
export async function completeFields(db: Db) {
  const due = await db.rows<{ id: number; fields: FieldName[] }>(
    `select id, attributes -> 'fieldsToComplete' as fields from directory.businesses where attributes -> 'fieldsToComplete' is not null`,
  )
  for (const { id, fields } of due) await db.transaction((transaction) => completeFieldsOf(transaction, id, fields))
}

async function completeFieldsOf(db: Db, businessId: number, fields: FieldName[]) {
  await lockSettings(db, businessId)
  const folders = await db.rows<{ id: string; row: FolderRow }>(
    `select entry_id as id, value as row from applications.settings
     where owner_business_id = $1 and business_id = $1 and application = 'folders' and setting_type = 'folder' and entry_id = any($2::text[])`,
    [businessId, fields.map(([folderId]) => folderId)],
  )
  const entries = folders.map(({ id, row }) => {
    const named = fields.filter(([folderId]) => folderId === id).map(([, fieldId]) => fieldId)
    return { ...folderKey(businessId, id), value: named.reduce(withDeliveredKeys, row) }
  })
  await storeEntries(db, businessId, entries)
  await raiseVersion(db, businessId)
  await db.rows(`update directory.businesses set attributes = attributes - 'fieldsToComplete' where id = $1`, [businessId])
}

/** What the business has set itself stays. */
function withDeliveredKeys(row: FolderRow, fieldId: string): FolderRow {
  const stored = row.customField?.[fieldId]
  const delivered = deliveredDefinition(row.id ?? '', 'field', fieldId) as FieldDef | undefined
  if (!stored || !delivered) return row
  const missing = Object.entries(delivered).filter(([key]) => (stored[key] ?? null) === null)
  return withValueAt(row, ['customField', fieldId], { ...stored, ...Object.fromEntries(missing) })
}
