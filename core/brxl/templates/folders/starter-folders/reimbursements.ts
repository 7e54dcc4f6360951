/** A bonus, travel allowance or other income that is paid with one month's salary. */
import { adjustmentPage, choice, fieldValue, figure } from './payroll-parts'
import { bold, dateValue } from './print-layout'
import { employeePicker, inFiltersAndReports, ordinary, standardTxns, starterFolder } from './starter-folder'

const printLayout = () =>
  adjustmentPage(
    'Reimbursement Id:',
    dateValue('preview.creationDate', ' dd MMM yyyy'),
    [
      ['Bonus:', bold(fieldValue('bonus'))],
      ['LTA:', fieldValue('lta')],
    ],
    [['Other Income:', bold(fieldValue('otherIncome'))]],
  )

export const reimbursements = starterFolder(() => ({
  row: {
    id: 'reimbursements',
    label: 'Reimbursements/Bonus',
    ...ordinary,
    allowOfflineOperation: false,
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

  txns: [...standardTxns('reimbursements')],
}))
