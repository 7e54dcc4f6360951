/** A catalogue of products, each new, published or disabled. */
import { createRecord, editRecords } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'

export const createProducts = (txn: TxnRun) => createRecord(txn, { attributes: { status: 'new' } })

export const moveProducts = (status: 'published' | 'disabled') => (txn: TxnRun) => editRecords(txn, { attributes: { status } })
