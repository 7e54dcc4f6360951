/** The empty folder from which an administrator makes a new one. */
import { createTxn, editTxn, listTxn, starterFolder, team, viewTxn } from './starter-folder'

export const blank = starterFolder(() => ({
  row: {
    id: 'blank',
    label: 'Blank',
    canDisable: false,
    canShare: false,
    copyFrom: true,
    allowOfflineOperation: true,
    enableOfflineOperation: false,
  },
  fields: [],
  txns: [createTxn({ permissions: team }), editTxn({ permissions: team }), viewTxn({ permissions: team }), listTxn({ permissions: team })],
}))
