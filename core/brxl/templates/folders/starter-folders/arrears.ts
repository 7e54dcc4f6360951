/** Salary that is owed for an earlier month, and in how many months it is paid. */
import { choice, employeeName, fieldValue, figure, salaryBlock, salaryHeads } from './payroll-parts'
import { bold, businessHeading, pairs, printPage, rule, value } from './print-layout'
import { employeePicker, inFiltersAndReports, ordinary, picker, standardTxns, starterFolder, text } from './starter-folder'

const monthAndYear = (month: string, year: string) => `${fieldValue(month)}-${fieldValue(year)}`

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['Salary Structure Id:', value('row.id')]],
      [employeeName],
      [['Contract Id :', bold(fieldValue('contractId[0].id'))]],
      [['Arrear Month/Year:', monthAndYear('arrearMonth', 'arrearYear')]],
      [['Arrear Payment Start From :', monthAndYear('month', 'year')]],
      [['No of Installments:', fieldValue('noOfInstallments')]],
    ),
    rule,
    salaryBlock('Salary Structure:', { hra: 'HRA :', conveyance: 'Conveyance :', washing: 'Washing Allowance :' }),
    rule,
  )

export const arrears = starterFolder(() => ({
  row: {
    id: 'arrears',
    label: 'Arrears',
    ...ordinary,
    allowOfflineOperation: true,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    choice('arrearMonth', 'Arrear Month', '12'),
    choice('arrearYear', 'Arrear Year', '2017'),
    choice('month', 'Disbursement Start Month', '12'),
    choice('year', 'Disbursement Start Year', '2017'),
    figure('noOfInstallments', 'No Of Installments', { defaults: 1 }),
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    picker('contractId', 'Contract Id', 'contractId', {
      ...inFiltersAndReports,
      textFields: { id: true },
      valueField: 'id',
      primaryFilterId: 'id',
    }),
    text('locationCode', 'Location Code', { ...inFiltersAndReports, defaults: null }),
    picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, textFields: { name: true } }),
    ...salaryHeads(),
    figure('bonus', 'Bonus'),
  ],

  txns: [...standardTxns('arrears')],
}))
