/** A catalogue of products, each new, published or disabled. */
import { createRecords, editRecords } from './record-changes'
import type { TxnRun } from './txn-run'

export const createProducts = (txn: TxnRun) => createRecords(txn, { attributes: { status: 'new' } })

export const moveProducts = (status: 'published' | 'disabled') => (txn: TxnRun) => editRecords(txn, { attributes: { status } })
