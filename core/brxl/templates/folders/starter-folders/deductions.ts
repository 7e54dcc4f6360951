/** Penalties and other amounts that are kept back from one month's pay. */
import { adjustmentPage, choice, fieldValue, figure } from './payroll-parts'
import { bold, dateValue } from './print-layout'
import { employeePicker, inFiltersAndReports, ordinary, standardTxns, starterFolder } from './starter-folder'

const printLayout = () =>
  adjustmentPage('Payroll deductions Id', dateValue('preview.creationDate', ' dd MMM yyyy'), [
    ['Penalty:', bold(fieldValue('penalty'))],
    ['Other Deductions:', bold(fieldValue('otherDeductions'))],
  ])

export const deductions = starterFolder(() => ({
  row: {
    id: 'deductions',
    label: 'Payroll Deductions',
    ...ordinary,
    allowOfflineOperation: false,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    choice('month', 'Month', '01'),
    choice('year', 'Year', '2017'),
    figure('penalty', 'Penalty'),
    figure('otherDeductions', 'Others'),
  ],

  txns: [...standardTxns('deductions')],
}))
