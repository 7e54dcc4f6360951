/** Print layouts that records of other folders pick. Each record prints with its own text. */
import {
  createTxn,
  deleteTxn,
  editTxn,
  inFiltersAndReports,
  listTxn,
  ordinary,
  starterFolder,
  text,
  textarea,
  viewTxn,
} from './starter-folder'

export const printTemplate = starterFolder(() => ({
  row: {
    id: 'printTemplate',
    label: 'Print Templates',
    ...ordinary,
    allowOfflineOperation: false,
    printPreviewTemplate: '',
  },
  fields: [
    text('folderList', 'Folder List', inFiltersAndReports),
    textarea('printPreviewTemplate', 'Print Preview Template', inFiltersAndReports),
  ],
  txns: [createTxn(), editTxn(), deleteTxn(), viewTxn(), listTxn()],
}))
