/** Who is on leave, when, and whether it was approved. */
import {
  createTxn,
  deleteTxn,
  editTxn,
  employeePicker,
  inFiltersAndReports,
  listTxn,
  range,
  select,
  starterFolder,
  statusMove,
  viewTxn,
} from './starter-folder'

export const leaves = starterFolder(() => ({
  row: {
    id: 'leaves',
    label: 'Leaves',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: true,
    enableOfflineOperation: false,
    iconPath: 'leaves.png',
    printPreviewTemplate: '',
  },

  fields: [
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    select('leaveType', 'Leave Type', 'leaveType', {
      ...inFiltersAndReports,
      textField: 'label',
      valueField: 'id',
      primaryFilterId: 'id',
    }),
    range('leavePeriod', 'Leave Period', { ...inFiltersAndReports, rangeType: 'datetime-local' }),
    select('leaveStatus', 'Status', 'leaveStatus', { ...inFiltersAndReports, defaults: 'created', notnull: true, readonly: true }),
  ],

  txns: [
    createTxn({ txnWorkerHandler: 'vyx_leaves_create' }),
    editTxn({ txnWorkerHandler: 'vyx_leaves_edit' }),
    deleteTxn({ txnWorkerHandler: 'vyx_leaves_delete' }),
    viewTxn(),
    listTxn(),
    statusMove('approve', 'Approve', { status: 'leaveStatus', from: 'created', to: 'approved' }),
    statusMove('reject', 'Reject', { status: 'leaveStatus', from: 'created', to: 'rejected' }),
  ],
}))
