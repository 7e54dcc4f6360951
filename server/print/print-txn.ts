import type { StoredRecord } from 'server/records/stored-record'
import type { TxnRun } from 'server/txns/txn-run'
import { choicesIn } from './print-choices'
import { printedRecords } from './printed-records'

/** Answers the records as layouts read them, in the order asked. */
export async function previewPrint({ system, db, session, folder, ids, input }: TxnRun): Promise<StoredRecord[]> {
  const printed = await printedRecords({ ...system, db }, session, { folder, ids, ...choicesIn(input) })
  return printed as unknown as StoredRecord[]
}
