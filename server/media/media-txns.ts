/** The folder Media: uploaded files that the whole team finds. */
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { idIn } from 'server/body'
import { openableFile } from 'server/records/file-access'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { createRecord } from 'server/txns/record-changes'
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
