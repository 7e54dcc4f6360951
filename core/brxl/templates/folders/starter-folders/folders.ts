/** Who may change the folders themselves. For a business that will hold a row of its own for it: that wins over the doctype's steps. */
import { starterFolder, txn, viewTxn } from './starter-folder'

export const folders = starterFolder(() => ({
  row: {
    id: 'folders',
    label: 'Folder Settings',
    templateId: 'folders',
    appPath: 'app-settings-list.html',
    canDisable: false,
    canShare: true,
    copyFrom: false,
    allowOfflineOperation: false,
  },
  fields: [],
  txns: [
    txn('create', 'Create', { txnServerHandler: 'vyx_apply_app_settings' }),
    txn('edit', 'Edit', { txnServerHandler: 'vyx_apply_app_settings' }),
    txn('delete', 'Delete', { txnServerHandler: 'vyx_delete_app_settings' }),
    viewTxn({ label: 'List' }),
    txn('txnCreate', 'Create', { txnServerHandler: 'vyx_apply_app_settings' }),
    txn('txnEdit', 'Txn Edit', { txnServerHandler: 'vyx_apply_app_settings' }),
    txn('instanceEdit', 'Instance Edit', { txnServerHandler: 'vyx_apply_app_settings' }),
  ],
}))
