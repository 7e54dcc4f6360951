import type { RecordOf } from 'core/brxl/records'
import type { StoredRecord } from 'server/records/stored-record'
import { firmOf } from './firm'
import type { TxnRun } from './txn-run'

/** Who is deployed under a contract works for its customer, whom no form asks for. */
export async function takeCustomer(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const folderId = txn.folder.id as 'allocation'
  for (const record of txn.records as RecordOf<'allocation'>[]) {
    const { contractId, customerId } = record.attributes.customFields
    // A contract that is gone has no values.
    const customer = contractId?.[0]?.attributes?.customFields.customerId?.[0]
    if (customer && customer.id !== customerId?.[0]?.id) await firm.edit(folderId, [record], { customerId: customer.id })
  }
  return txn.records
}
