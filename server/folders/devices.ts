import { textsIn } from 'server/body'
import { Refusal } from 'server/refusal'
import { createRecord } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'

/** A device is known by the id that is printed on it, typed or scanned. */
export async function createDevice(txn: TxnRun) {
  const id = textsIn(txn.input, 'id').id.trim()
  if (!id) throw new Refusal(422, 'Enter or scan the id of the device.')
  return createRecord({ ...txn, input: { ...txn.input, type: txn.input.type || 'gpstracker' } }, { id })
}
