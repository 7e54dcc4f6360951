/** The days on which the business observes a holiday: the date of the record, and its name. */
import { createTxn, deleteTxn, editTxn, listTxn, starterFolder, viewTxn } from './starter-folder'

export const holidays = starterFolder(() => ({
  row: {
    id: 'holidays',
    label: 'Business Holidays',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: false,
    enableOfflineOperation: false,
    printPreviewTemplate: '',
  },

  fields: [],

  txns: [
    createTxn({ txnWorkerHandler: 'vyx_holidays_create' }),
    editTxn({ txnWorkerHandler: 'vyx_holidays_edit' }),
    deleteTxn({ txnWorkerHandler: 'vyx_holidays_delete' }),
    viewTxn(),
    listTxn(),
  ],
}))
