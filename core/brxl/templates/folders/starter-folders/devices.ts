/** The devices that the business gives to its people. No module leads to them, and few businesses have any: they begin switched off. */
import { createTxn, deleteTxn, editTxn, employeePicker, listTxn, starterFolder, team, toggle, viewTxn } from './starter-folder'

export const devices = starterFolder(() => ({
  row: {
    id: 'devices',
    label: 'Devices',
    templateId: 'devices',
    appPath: 'devices-list.html',
    enabled: false,
    canDisable: true,
    canShare: false,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [toggle('deviceAvailable', 'Available'), employeePicker('deviceIssuedTo', 'Issued To')],
  txns: [
    createTxn({ conditions: 'id == null', txnServerHandler: 'vyx_devices_txn_create' }),
    editTxn({ conditions: 'id != null', txnServerHandler: 'vyx_devices_txn_edit' }),
    deleteTxn({ conditions: 'id != null', txnServerHandler: 'vyx_devices_txn_delete' }),
    viewTxn({ permissions: team }),
    listTxn({ permissions: team }),
  ],
}))
