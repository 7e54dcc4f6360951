import type { RecordOf } from 'core/brxl/records'
import type { StoredRecord } from 'server/records/stored-record'
import { firmOf } from './firm'
import type { TxnRun } from './txn-run'

/** Who is deployed under a contract works for its customer, whom no form asks for. */
export async function takeCustomer(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const folderId = txn.folder.id as 'allocation'
  for (const record of txn.records) {
    const [contract] = pickedIn(record, 'contractId')
    const [customer] = pickedIn(contract, 'customerId')
    if (!customer || customer.id === pickedIn(record, 'customerId')[0]?.id) continue
    await firm.edit(folderId, [record as RecordOf<'allocation'>], { customerId: [Number(customer.id)] })
  }
  return txn.records
}

const pickedIn = (record: StoredRecord | undefined, id: string) => (record?.attributes?.customFields[id] ?? []) as StoredRecord[]
