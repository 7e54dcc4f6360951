/** What came with a folder changes in later versions, also where a business has the folder already. */
import { createHash } from 'node:crypto'
import { deliveredDefinition, deliveredFolder, type FieldDef, type FolderRow, type TxnDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { Db } from 'server/db'
import { lockSettings, raiseVersion, storeEntries } from './change'
import { folderKey, withValueAt } from './tree'

/** What migrations write into the `attributes` of the businesses. */
interface Due {
  /** These fields get the rules that they lack, or the one that is named. "items.productId" is a column of a list. */
  fieldsToComplete?: [folderId: string, fieldId: string, key?: string][]
  /** These steps get the rules that they lack. A folder that the business has copied names the one that it came from. */
  stepsToComplete?: [folderId: string, txnId: string, copyOf?: string][]
  /** These texts get their new form where they are still as delivered. */
  textsToRenew?: [folderId: string, path: string, md5: string][]
}

/** Run it when the server starts. */
export async function completeFolders(db: Db) {
  const due = await db.rows<{ id: number; attributes: Due }>(
    `select id, attributes from directory.businesses
     where attributes ?| array['fieldsToComplete', 'stepsToComplete', 'textsToRenew']`,
  )
  for (const { id, attributes } of due) await db.transaction((transaction) => completeFoldersOf(transaction, id, attributes))
}

async function completeFoldersOf(db: Db, businessId: number, { fieldsToComplete = [], stepsToComplete = [], textsToRenew = [] }: Due) {
  await lockSettings(db, businessId)
  const folders = await db.rows<{ id: string; row: FolderRow }>(
    `select entry_id as id, value as row from applications.settings
     where owner_business_id = $1 and business_id = $1 and application = 'folders' and setting_type = 'folder'`,
    [businessId],
  )
  const entries = folders.flatMap(({ id, row }) => {
    const fields = fieldsToComplete.filter(([folderId]) => folderId === id)
    const steps = stepsToComplete.filter(([folderId]) => folderId === id)
    const value = textsToRenew.reduce(withNewText, steps.reduce(withDeliveredStep, fields.reduce(withDeliveredKeys, row)))
    return value === row ? [] : [{ ...folderKey(businessId, id), value }]
  })
  await storeEntries(db, businessId, entries)
  await raiseVersion(db, businessId)
  await db.rows(
    `update directory.businesses set attributes = attributes - 'fieldsToComplete' - 'stepsToComplete' - 'textsToRenew' where id = $1`,
    [businessId],
  )
}

function withDeliveredKeys(row: FolderRow, [, path, key]: NonNullable<Due['fieldsToComplete']>[number]): FolderRow {
  const [fieldId, columnId] = path.split('.')
  const stored = row.customField?.[fieldId]
  const delivered = deliveredDefinition(row.id ?? '', 'field', fieldId) as FieldDef | undefined
  if (!stored || !delivered) return row
  const deliveredColumn = delivered.recordDef?.find(({ id }) => id === columnId)
  const completeColumn = (column: FieldDef) => (column.id === columnId ? completed(column, deliveredColumn, key) : column)
  const field = columnId ? { ...stored, recordDef: stored.recordDef?.map(completeColumn) } : completed(stored, delivered, key)
  return withValueAt(row, ['customField', fieldId], field)
}

/**
 * A firm that has decided who runs a step of the folder, also by clearing its rule, keeps them all: its clerks would not find any more
 * what they may edit.
 */
function withDeliveredStep(row: FolderRow, [folderId, txnId, origin = folderId]: NonNullable<Due['stepsToComplete']>[number]): FolderRow {
  const deliveredStep = (id: string) => deliveredDefinition(origin, 'txn', id) as TxnDef | undefined
  const [stored, delivered] = [row.txn?.[txnId], deliveredStep(txnId)]
  const ruleOf = (step?: TxnDef) => step?.permissions || null
  const isOwn = ([id, step]: [string, TxnDef]) => (id !== txnId || ruleOf(step)) && ruleOf(step) !== ruleOf(deliveredStep(id))
  if (!delivered || stored?.conditions || Object.entries(row.txn ?? {}).some(isOwn)) return row
  return withValueAt(row, ['txn', txnId], completed(stored ?? { id: txnId }, delivered))
}

/** What the business has set itself stays. With `only` nothing but this key is added. */
function completed<Definition extends FieldDef | TxnDef>(stored: Definition, delivered?: Definition, only?: string): Definition {
  const isMissing = (key: string) => (!only || key === only) && (stored[key as keyof Definition] ?? null) === null
  return { ...stored, ...Object.fromEntries(Object.entries(delivered ?? {}).filter(([key]) => isMissing(key))) }
}

/** Also in folders that the business has copied from that one. Many folders have the same rules, so these are renewed in their own alone. */
function withNewText(row: FolderRow, [folderId, path, md5]: NonNullable<Due['textsToRenew']>[number]): FolderRow {
  if (path.startsWith('txn.') && row.id !== folderId) return row
  const stored = vyxUtility.getObjectValueByKey(row, path)
  if (typeof stored !== 'string' || createHash('md5').update(stored).digest('hex') !== md5) return row
  return withValueAt(row, path.split('.'), vyxUtility.getObjectValueByKey(deliveredFolder(folderId), path))
}
