/** Money lent to an employee, and what is kept back from his pay each month. */
import { choice, employeeName, fieldValue, figure } from './payroll-parts'
import { bold, businessHeading, dateValue, pairs, printPage, rule, value } from './print-layout'
import { createTxn, deleteTxn, editTxn, inFiltersAndReports, listTxn, picker, starterFolder, viewTxn } from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['Advance Id:', value('preview.id')]],
      [['Creation Date:', dateValue('preview.creationDate')]],
      [employeeName],
      [
        ['Month:', fieldValue('month')],
        ['Year:', fieldValue('year')],
      ],
      [
        ['Advances:', bold(fieldValue('advance'))],
        ['EMI:', bold(fieldValue('emi'))],
      ],
    ),
    rule,
  )

export const advance = starterFolder(() => ({
  row: {
    id: 'advance',
    label: 'Loan/Advance',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: false,
    enableOfflineOperation: false,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    picker('employeeId', 'Employee', 'employeeId', {
      ...inFiltersAndReports,
      textFields: { employeeName: true },
      primaryFilterId: 'employeeName',
    }),
    choice('month', 'Deduction Start Month', '12'),
    choice('year', 'Deduction Start Year', '2017'),
    figure('advance', 'Advance Amount'),
    figure('emi', 'Deduction Per Month'),
  ],

  txns: [
    createTxn({ txnWorkerHandler: 'vyx_advance_create' }),
    editTxn({ txnWorkerHandler: 'vyx_advance_edit' }),
    deleteTxn({ txnWorkerHandler: 'vyx_advance_delete' }),
    viewTxn(),
    listTxn(),
  ],
}))
