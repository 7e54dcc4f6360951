/** What an employee earns from a month on. */
import { bonusFields, choice, employeeName, fieldValue, figure, salaryBlock, salaryHeads, wageBasis } from './payroll-parts'
import { businessHeading, pairs, printPage, rule, value } from './print-layout'
import { employeePicker, inFiltersAndReports, ordinary, spreadsheetTxns, standardTxns, starterFolder } from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['Salary Structure Id:', value('row.id')]],
      [employeeName],
      [['Effective Month:', fieldValue('month')]],
      [['Effective Year:', fieldValue('year')]],
      [['Working Hours:', fieldValue('workingHrs')]],
    ),
    rule,
    salaryBlock('Salary Structure:'),
    rule,
  )

export const salarystructure = starterFolder(() => ({
  row: {
    id: 'salarystructure',
    label: 'Salary Structure',
    ...ordinary,
    allowOfflineOperation: true,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    choice('month', 'Effective Month', '12'),
    choice('year', 'Effective Year', '2017'),
    figure('workingHrs', 'Working Hrs', { defaults: 8 }),
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    wageBasis('WagesOn'),
    ...salaryHeads(),
    ...bonusFields(null),
  ],

  txns: [...standardTxns('salarystructure'), ...spreadsheetTxns()],
}))
