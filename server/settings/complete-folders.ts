/** What came with a folder changes in later versions, also where a business has the folder already. */
import { createHash } from 'node:crypto'
import { deliveredDefinition, deliveredFolder, type FieldDef, type FolderRow } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { Db } from 'server/db'
import { lockSettings, raiseVersion, storeEntries } from './change'
import { folderKey, withValueAt } from './tree'

/** What migrations write into the `attributes` of the businesses. */
interface Due {
  /** These fields get the rules that they lack. "items.productId" is a column of a list. */
  fieldsToComplete?: [folderId: string, fieldId: string][]
  /** These texts get their new form where they are still as delivered. */
  textsToRenew?: [folderId: string, path: string, md5: string][]
}

/** Run it when the server starts. */
export async function completeFolders(db: Db) {
  const due = await db.rows<{ id: number; attributes: Due }>(
    `select id, attributes from directory.businesses
     where attributes -> 'fieldsToComplete' is not null or attributes -> 'textsToRenew' is not null`,
  )
  for (const { id, attributes } of due) await db.transaction((transaction) => completeFoldersOf(transaction, id, attributes))
}

async function completeFoldersOf(db: Db, businessId: number, { fieldsToComplete = [], textsToRenew = [] }: Due) {
  await lockSettings(db, businessId)
  const folders = await db.rows<{ id: string; row: FolderRow }>(
    `select entry_id as id, value as row from applications.settings
     where owner_business_id = $1 and business_id = $1 and application = 'folders' and setting_type = 'folder'`,
    [businessId],
  )
  const entries = folders.flatMap(({ id, row }) => {
    const fields = fieldsToComplete.filter(([folderId]) => folderId === id).map(([, fieldId]) => fieldId)
    const value = textsToRenew.reduce(withNewText, fields.reduce(withDeliveredKeys, row))
    return value === row ? [] : [{ ...folderKey(businessId, id), value }]
  })
  await storeEntries(db, businessId, entries)
  await raiseVersion(db, businessId)
  await db.rows(`update directory.businesses set attributes = attributes - 'fieldsToComplete' - 'textsToRenew' where id = $1`, [businessId])
}

function withDeliveredKeys(row: FolderRow, path: string): FolderRow {
  const [fieldId, columnId] = path.split('.')
  const stored = row.customField?.[fieldId]
  const delivered = deliveredDefinition(row.id ?? '', 'field', fieldId) as FieldDef | undefined
  if (!stored || !delivered) return row
  const completeColumn = (column: FieldDef) =>
    column.id === columnId
      ? completed(
          column,
          delivered.recordDef?.find(({ id }) => id === columnId),
        )
      : column
  const field = columnId ? { ...stored, recordDef: stored.recordDef?.map(completeColumn) } : completed(stored, delivered)
  return withValueAt(row, ['customField', fieldId], field)
}

/** What the business has set itself stays. */
function completed(stored: FieldDef, delivered: FieldDef = {}): FieldDef {
  const missing = Object.entries(delivered).filter(([key]) => (stored[key] ?? null) === null)
  return { ...stored, ...Object.fromEntries(missing) }
}

/** Also in folders that the business has copied from that one. */
function withNewText(row: FolderRow, [folderId, path, md5]: NonNullable<Due['textsToRenew']>[number]): FolderRow {
  const stored = vyxUtility.getObjectValueByKey(row, path)
  if (typeof stored !== 'string' || createHash('md5').update(stored).digest('hex') !== md5) return row
  return withValueAt(row, path.split('.'), vyxUtility.getObjectValueByKey(deliveredFolder(folderId), path))
}
