/** Who is on leave, when, and whether it was approved. */
import { employeePicker, inFiltersAndReports, ordinary, range, select, standardTxns, starterFolder, statusMove } from './starter-folder'

export const leaves = starterFolder(() => ({
  row: {
    id: 'leaves',
    label: 'Leaves',
    ...ordinary,
    allowOfflineOperation: true,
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
    ...standardTxns('leaves'),
    statusMove('approve', 'Approve', { status: 'leaveStatus', from: 'created', to: 'approved' }),
    statusMove('reject', 'Reject', { status: 'leaveStatus', from: 'created', to: 'rejected' }),
  ],
}))
