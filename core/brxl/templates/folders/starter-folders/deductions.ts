/** Penalties and other amounts that are kept back from one month's pay. */
import { choice, employeeName, fieldValue, figure } from './payroll-parts'
import { bold, businessHeading, dateValue, pairs, printPage, rule, value } from './print-layout'
import { createTxn, deleteTxn, editTxn, employeePicker, inFiltersAndReports, listTxn, starterFolder, viewTxn } from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['Payroll deductions Id', value('preview.id')]],
      [['Creation Date:', dateValue('preview.creationDate', ' dd MMM yyyy')]],
      [employeeName],
      [
        ['Month:', fieldValue('month')],
        ['Year:', fieldValue('year')],
      ],
      [
        ['Penalty:', bold(fieldValue('penalty'))],
        ['Other Deductions:', bold(fieldValue('otherDeductions'))],
      ],
    ),
    rule,
  )

export const deductions = starterFolder(() => ({
  row: {
    id: 'deductions',
    label: 'Payroll Deductions',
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
    figure('penalty', 'Penalty'),
    figure('otherDeductions', 'Others'),
  ],

  txns: [
    createTxn({ txnWorkerHandler: 'vyx_deductions_create' }),
    editTxn({ txnWorkerHandler: 'vyx_deductions_edit' }),
    deleteTxn({ txnWorkerHandler: 'vyx_deductions_delete' }),
    viewTxn(),
    listTxn(),
  ],
}))
