/** The user groups. Every business has this folder; it is no part of the catalogue. */
import { createTxn, deleteTxn, editTxn, guards, listTxn, starterFolder, team, viewTxn } from './starter-folder'

/** Whoever reads his own groups, or has a rule ask for them, needs their names. */
const staff = `${team} or ${guards}`

export const groups = starterFolder(() => ({
  row: {
    id: 'groups',
    label: 'Groups',
    templateId: 'groups',
    appPath: 'groups-list.html',
    canDisable: false,
    canShare: false,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [],
  txns: [
    createTxn({ conditions: 'id == null', txnServerHandler: 'vyx_groups_txn_create' }),
    editTxn({ conditions: 'id != null', txnServerHandler: 'vyx_groups_txn_edit' }),
    deleteTxn({ conditions: 'id != null and systemGroup != true', txnServerHandler: 'vyx_groups_txn_delete' }),
    viewTxn({ permissions: staff }),
    listTxn({ permissions: staff }),
  ],
}))
