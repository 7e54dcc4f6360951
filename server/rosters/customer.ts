import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRecord } from 'server/records/stored-record'
import { firmOf } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'

/** Who is deployed under a contract works for its customer, whom no form asks for. */
export async function takeCustomer(txn: TxnRun<'allocation'>): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const folderId = txn.folder.id as 'allocation'
  for (const record of txn.records) {
    const { contractId, customerId } = valuesOf(record)
    const customer = idOf(valuesOf(firstPicked(contractId)).customerId)
    if (customer && customer !== idOf(customerId)) await firm.edit(folderId, [record], { customerId: customer })
  }
  return txn.records
}
