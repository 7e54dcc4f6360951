/** Print layouts that records of other folders pick. Each record prints with its own text. */
import { createTxn, deleteTxn, editTxn, inFiltersAndReports, listTxn, starterFolder, text, textarea, viewTxn } from './starter-folder'

export const printTemplate = starterFolder(() => ({
  row: {
    id: 'printTemplate',
    label: 'Print Templates',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: false,
    enableOfflineOperation: false,
    printPreviewTemplate: '',
  },
  fields: [
    text('folderList', 'Folder List', inFiltersAndReports),
    textarea('printPreviewTemplate', 'Print Preview Template', inFiltersAndReports),
  ],
  txns: [createTxn(), editTxn(), deleteTxn(), viewTxn(), listTxn()],
}))
