/** Rules for state insurance that a contract, or a line of it, can name in place of the usual ones. */
import { createTxn, editTxn, ordinary, starterFolder, text, txn, viewTxn } from './starter-folder'

export const esiPolicyMap = starterFolder(() => ({
  row: {
    id: 'esiPolicyMap',
    label: 'ESI Policy',
    ...ordinary,
    allowOfflineOperation: false,
  },
  fields: [text('esicExpr', 'Esic Expr', { includeInFilters: true, expr: null })],
  txns: [createTxn(), editTxn(), viewTxn(), txn('save', 'Save')],
}))
