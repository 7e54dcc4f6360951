/** Money lent to an employee, and what is kept back from his pay each month. */
import { adjustmentPage, choice, fieldValue, figure } from './payroll-parts'
import { bold, dateValue } from './print-layout'
import { inFiltersAndReports, ordinary, picker, standardTxns, starterFolder } from './starter-folder'

/**
 * 'advance' and 'emi' are the ids of the two figure fields below. Renaming a field means renaming
 * it here too.
 */
const printLayout = () =>
  adjustmentPage('Advance Id:', dateValue('preview.creationDate'), [
    ['Advances:', bold(fieldValue('advance'))],
    ['EMI:', bold(fieldValue('emi'))],
  ])

/**
 * `allowOfflineOperation` must stay after the spread of `ordinary`, because the later key wins.
 * '12' and '2017' are option ids from the month and year lists in resources.ts, so they must
 * remain valid there.
 */
export const advance = starterFolder(() => ({
  row: {
    id: 'advance',
    label: 'Loan/Advance',
    ...ordinary,
    allowOfflineOperation: false,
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

  txns: [...standardTxns('advance')],
}))
