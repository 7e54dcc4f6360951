/** What a designation costs. Contracts and quotations price their lines with it. */
import { bonusFields, fieldValue, figure, salaryBlock, salaryHeads, wageBasis } from './payroll-parts'
import { bold, businessHeading, pairs, printPage, rule, value } from './print-layout'
import { inFiltersAndReports, ordinary, picker, spreadsheetTxns, standardTxns, starterFolder } from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['salary structure id:', value('row.id')]],
      [['designation:', bold(fieldValue('designation[0].name'))]],
      [['working hours:', fieldValue('workingHrs')]],
    ),
    rule,
    salaryBlock('salary structure:', {
      basicSalary: 'basic salary:',
      hra: 'hra:',
      conveyance: 'conveyance:',
      da: 'da:',
      food: 'food:',
      tea: 'tea:',
      bonus: 'bonus:',
      gratuity: 'gratuity:',
      uniform: 'uniform:',
      shoe: 'shoe:',
    }),
    rule,
  )

export const salarystructuregroups = starterFolder(() => ({
  row: {
    id: 'salarystructuregroups',
    label: 'Salary Structure Groups',
    ...ordinary,
    allowOfflineOperation: true,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, notnull: true, textFields: { name: true } }),
    figure('workingHrs', 'Working Hrs', { defaults: 8 }),
    wageBasis('Wages On'),
    ...salaryHeads(),
    ...bonusFields(0),
  ],

  txns: [...standardTxns('salarystructuregroups'), ...spreadsheetTxns()],
}))
