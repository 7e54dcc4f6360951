/** The folder Media: uploaded files that the whole team finds. */
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { idIn } from 'server/body'
import { openableFile } from 'server/records/file-access'
import { visibleRows } from 'server/records/list'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { createRecord, deleteRecords } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'

/** Takes an uploaded file in. The record has the number of the file, and its name unless another one was typed. */
export async function createMedia(txn: TxnRun): Promise<StoredRecord[]> {
  const { system, db, session, folder } = txn
  const id = idIn(idOf(valuesOf(txn.input).mediaFileAttached))
  if (id === undefined) throw new Refusal(422, 'Choose a file to upload.')
  const file = await openableFile({ ...system, db }, session, id)
  if (!file) throw new Refusal(422, 'This file does not exist.')
  const [known] = await db.rows('select id from applications.media where id = $1', [id])
  if (known) throw new Refusal(422, `This file is in ${folder.label} already. Please upload it again.`)
  const attributes = { type: file.type, originalname: file.name }
  return createRecord({ ...txn, input: { ...txn.input, name: txn.input.name || file.name } }, { id, attributes })
}

/** Who does not find a file in the list does not delete it either. */
export async function deleteMedia(txn: TxnRun): Promise<StoredRecord[]> {
  const { system, db, session, folder, ids } = txn
  const found = await visibleRows({ ...system, db }, session, folder, ids)
  if (found.length < ids.length) throw new Refusal(422, 'This record does not exist.')
  return deleteRecords(txn)
}
