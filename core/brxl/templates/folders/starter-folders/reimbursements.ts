/** A bonus, travel allowance or other income that is paid with one month's salary. */
import { choice, employeeName, fieldValue, figure } from './payroll-parts'
import { bold, businessHeading, dateValue, pairs, printPage, rule, value } from './print-layout'
import { createTxn, deleteTxn, editTxn, employeePicker, inFiltersAndReports, listTxn, starterFolder, viewTxn } from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['Reimbursement Id:', value('preview.id')]],
      [['Creation Date:', dateValue('preview.creationDate', ' dd MMM yyyy')]],
      [employeeName],
      [
        ['Month:', fieldValue('month')],
        ['Year:', fieldValue('year')],
      ],
      [
        ['Bonus:', bold(fieldValue('bonus'))],
        ['LTA:', fieldValue('lta')],
      ],
      [
        ['Other Income:', bold(fieldValue('otherIncome'))],
        ['', ''],
      ],
    ),
    rule,
  )

export const reimbursements = starterFolder(() => ({
  row: {
    id: 'reimbursements',
    label: 'Reimbursements/Bonus',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: false,
    enableOfflineOperation: false,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    choice('month', 'Month', '01'),
    choice('year', 'Year', '2017'),
    figure('bonus', 'Bonus'),
    figure('lta', 'LTA'),
    figure('otherIncome', 'Others'),
  ],

  txns: [
    createTxn({ txnWorkerHandler: 'vyx_reimbursements_create' }),
    editTxn({ txnWorkerHandler: 'vyx_reimbursements_edit' }),
    deleteTxn({ txnWorkerHandler: 'vyx_reimbursements_delete' }),
    viewTxn(),
    listTxn(),
  ],
}))
