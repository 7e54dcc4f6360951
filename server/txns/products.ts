/** A catalogue of products, each new, published or disabled. */
import { createRecord, editRecords } from './record-changes'
import type { TxnRun } from './txn-run'

export const createProducts = (txn: TxnRun) => createRecord(txn, { attributes: { status: 'new' } })

export const moveProducts = (status: 'published' | 'disabled') => (txn: TxnRun) => editRecords(txn, { attributes: { status } })
