/** The log of spreadsheet uploads. The server writes it; administrators can take an upload back. */
import {
  bareTxn,
  createTxn,
  date,
  deleteTxn,
  editTxn,
  employeePicker,
  inFiltersAndReports,
  nobody,
  ordinary,
  type StarterTxn,
  starterFolder,
  team,
  text,
  toggle,
  txn,
} from './starter-folder'

const logged = { ...inFiltersAndReports, allowTextFieldEdit: false, allowMultipleSelection: false }

/** States every handler as null, so that nothing of the kind's own applies. */
const reading: Partial<StarterTxn> = {
  actions: null,
  conditions: null,
  permissions: team,
  notifications: null,
  editable: true,
  txnServerHandler: null,
  txnWorkerHandler: null,
  txnPostHandler: null,
  txnClientHandler: null,
  txnPrefillConfig: null,
}

const closed = { permissions: nobody, editable: false }

export const uploadData = starterFolder(() => ({
  row: {
    id: 'uploadData',
    label: 'Upload Data',
    ...ordinary,
    allowOfflineOperation: true,
  },
  fields: [
    text('fileName', 'File Name', logged),
    text('doctypeId', 'Upload Folder', logged),
    date('uploadDate', 'Upload Date', logged),
    text('uploadTime', 'Upload Time', logged),
    text('uploadStatus', 'Upload Status', inFiltersAndReports),
    toggle('isRollBack', 'Roll Back', logged),
    date('rollBackDate', 'Roll Back Date', logged),
    text('rollBackTime', 'Roll Back Time', logged),
    employeePicker('uploadEmployeeId', 'Upload Employee', inFiltersAndReports),
    employeePicker('rollEmployeeId', 'Roll Back Employee', inFiltersAndReports),
    text('rollBackStatus', 'Roll Back Status', logged),
  ],
  txns: [
    bareTxn('view', { label: 'View', displayOrder: 1, ...reading }),
    bareTxn('list', { label: 'List', displayOrder: 2, ...reading }),
    editTxn(closed),
    createTxn({ ...closed, label: 'create' }),
    deleteTxn({ ...closed, label: 'delete' }),
    txn('rollback', 'Roll Back', { displayOrder: 3, txnServerHandler: 'vyx_roll_back_upload_data' }),
  ],
}))
