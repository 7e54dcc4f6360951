/** The files of the business. */
import { bareTxn, deleteTxn, inNeither, listTxn, media as mediaField, ordinary, starterFolder, team, viewTxn } from './starter-folder'

export const media = starterFolder(() => ({
  row: {
    id: 'media',
    label: 'Media',
    templateId: 'media',
    appPath: 'media-list.html',
    ...ordinary,
    allowOfflineOperation: false,
    printPreviewTemplate: '',
  },
  fields: [mediaField('mediaFileAttached', 'Upload File', { ...inNeither, defaults: null })],
  txns: [
    bareTxn('create', {
      label: 'Create',
      conditions: null,
      permissions: team,
      displayOrder: null,
      notifications: null,
      txnServerHandler: 'vyx_media_txn_create',
      txnWorkerHandler: 'vyx_media_create',
    }),
    viewTxn({ permissions: team }),
    listTxn({ permissions: team }),
    deleteTxn({ permissions: team, txnServerHandler: 'vyx_media_txn_delete' }),
  ],
}))
