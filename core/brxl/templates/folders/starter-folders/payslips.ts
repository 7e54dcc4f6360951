/** What an employee is paid for a month, and how it came about. Payroll makes the records; the folder keeps their totals right. */
import { payslipTempl } from './config/payslipTempl'
import { cardValue, listCard } from './list-card'
import { choice, figure } from './payroll-parts'
import { payslipReports } from './payslip-reports'
import {
  admin,
  bareTxn,
  inFilters,
  inFiltersAndReports,
  inNeither,
  number,
  ordinary,
  picker,
  recordset,
  select,
  standardTxns,
  starterFolder,
  statusMove,
  text,
  txn,
} from './starter-folder'

const readonly = { readonlyExpr: 'true' }

/** Every total of the payslip. Employer's shares and projected wages are no part of them. */
const paySummary =
  'basicSalary = round(basicSalary, 0); projectedEpsSalary = (basicSalary + da); totalEarnings = (basicSalary + hra + conveyance + overtime + da + bonus + uniform + washing + tea + food + shoe + otherIncome); grossSalary = totalEarnings - (pf + esi) ; totalDeductions = (pf + esi + advance + lwfDeduction + professionalTax + incomeTax + otherDeductions ); netSalary = (totalEarnings - totalDeductions)'

const lineHeads = ['basicSalary', 'hra', 'conveyance', 'da', 'uniform', 'washing', 'tea', 'food', 'shoe', 'bonus']
  .map((head) => `csItem.salarystructure.${head}`)
  .join(' + ')

/** Overtime is paid double by the hour. Without working days or hours there is no hourly pay, and so no overtime. */
const overtimeOfLines = `map (contractSalaryItems, [csItem], csItem.overtimeSalary = if (csItem.overtimeHrs <= 0, 0, if(csItem.wagesOn == "MonthlyBasis", (${lineHeads}), (${lineHeads}) * csItem.workingDays )); csItem.overtime = if (csItem.overtimeHrs <= 0 or csItem.workingDays <= 0 or csItem.workingHrs <= 0, 0, (((csItem.overtimeSalary / csItem.workingDays) / csItem.workingHrs) * 2 * csItem.overtimeHrs)))`

const whole = { ...inFilters, format: '%d' }

/** One line for each contract, site and designation under which the employee worked. */
const contractSalaryItems = () => [
  picker('contractId', 'Contract Id', 'contractId', {
    ...inFiltersAndReports,
    textFields: { id: true },
    valueField: 'id',
    primaryFilterId: 'id',
    allowSelectAll: false,
    allowMultipleSelection: false,
  }),
  picker('customerId', 'Customer', 'customerId', {
    ...inFiltersAndReports,
    defaults: [],
    textFields: { name: true },
    valueField: 'id',
    primaryFilterId: 'name',
    allowSelectAll: false,
    allowMultipleSelection: false,
  }),
  text('locationCode', 'Location Code', inFilters),
  picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, textFields: { name: true } }),
  number('workingHrs', 'Working Hrs', { ...inNeither, format: '%d', defaults: 8 }),
  number('attendanceDays', 'Attendance Days', whole),
  number('overtimeHrs', 'Overtime Hrs', whole),
  number('basicSalary', 'Basic Salary', whole),
  number('hra', 'HRA', inFilters),
  number('conveyance', 'Conveyance', inFilters),
  number('da', 'Dearness Allowance', inFilters),
  number('uniform', 'Uniform', inFilters),
  number('washing', 'Washing Allowance', inFilters),
  number('tea', 'Tea', inFilters),
  number('food', 'Food', inFilters),
  number('shoe', 'Shoe', inFilters),
  number('bonus', 'Bonus', inFilters),
  select('bonusPolicy', 'Bonus Policy', 'bonusPolicy', inFiltersAndReports),
  number('overtime', 'Overtime', inFilters),
  number('overtimeSalary', 'Gross Salary - OT', inFilters),
  number('totalEarnings', 'Total Earnings', whole),
  number('pf', 'Pf', whole),
  number('esi', 'ESI', whole),
  number('lwfDeduction', 'Lwf Deduction', whole),
  number('employerLwfDeduction', 'employerLwfDeduction', whole),
  number('professionalTax', 'Professional Tax', inFilters),
  number('totalDeductions', 'Total Deductions', inFilters),
  number('netSalary', 'Net Salary', inFilters),
  number('gratuity', 'Gratuity', inFilters),
]

/** Kept for filters and reports; no payslip has the id 0, so no form shows them. */
const hiddenChoice = (id: string, label: string) =>
  select(id, label, id, { ...inFiltersAndReports, defaults: null, notnull: false, visibleExpr: 'id == 0' })

const ofArrears = { visibleExpr: 'payslipType.id == "arrear"' }

const rowTemplate = () =>
  listCard([
    // Why "Approve" is missing for all of them, and what to filter by.
    ['Status:', cardValue('payslipStatus.label')],
    ['Month:', cardValue('month.label')],
    ['Year:', cardValue('year.label')],
    ['Employee:', `Name: ${cardValue('employeeId[0].attributes.customFields.employeeName')}`],
    ['Working Days:', cardValue('workingDays')],
    ['Attendance Days:', cardValue('attendanceDays')],
    ['Total Earnings:', cardValue('totalEarnings', 'number:2')],
    ['Net Salary:', cardValue('netSalary', 'number:2')],
    ['Gross Salary:', cardValue('grossSalary', 'number:2')],
  ])

export const payslips = starterFolder(() => ({
  row: {
    id: 'payslips',
    label: 'Payslips',
    ...ordinary,
    allowOfflineOperation: false,
    rowTemplate: rowTemplate(),
    printPreviewTemplate: payslipTempl(),
  },

  fields: [
    { ...choice('payslipStatus', 'Status', 'created'), ...readonly },
    { ...choice('payslipType', 'Type', 'regular'), ...readonly },
    choice('month', 'Month', '01'),
    choice('year', 'Year', '2017'),
    { ...choice('arrearMonth', 'Arrear Month', '01'), ...ofArrears },
    { ...choice('arrearYear', 'Arrear Year', '2017'), ...ofArrears },
    picker('employeeId', 'Employee', 'employeeId', {
      ...inFiltersAndReports,
      textFields: { employeeName: true },
      primaryFilterId: 'employeeName',
    }),
    picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, textFields: { name: true } }),
    figure('workingHrs', 'Working Hrs', readonly),
    figure('workingDays', 'Working Days', readonly),
    figure('attendanceDays', 'Attendance Days'),
    figure('overtimeHrs', 'Overtime Hrs'),
    figure('ncpDays', 'NCP Days', readonly),

    figure('basicSalary', 'Basic Salary'),
    figure('hra', 'HRA'),
    figure('conveyance', 'Conveyance'),
    figure('da', 'DA'),
    figure('overtime', 'Overtime'),
    figure('bonus', 'Bonus'),
    figure('uniform', 'Uniform'),
    figure('washing', 'Washing Allowance'),
    figure('tea', 'Tea'),
    figure('food', 'Food'),
    figure('shoe', 'Shoe'),
    figure('otherIncome', 'Other Income'),
    figure('totalEarnings', 'Total Earnings'),

    figure('pf', '(-) Pf'),
    figure('esi', '(-) ESI'),
    figure('advance', '(-) Advance'),
    figure('lwfDeduction', '(-) lwf'),
    figure('professionalTax', '(-) Professional Tax'),
    figure('incomeTax', '(-) Income Tax'),
    figure('otherDeductions', '(-) Other Deductions'),
    figure('totalDeductions', 'Total Deductions'),
    figure('netSalary', 'Net Salary', { expr: paySummary }),

    figure('gratuity', 'Gratuity'),
    hiddenChoice('deductPf', 'Deduct PF ?'),
    hiddenChoice('deductEsi', 'Deduct ESI ?'),
    figure('grossSalary', 'Gross Salary'),
    figure('overtimeSalary', 'Overtime Gross Salary (salary structure)'),
    figure('projectedEpsSalary', 'EPS Salary (projected)'),
    figure('epsSalary', 'EPS Salary'),
    figure('projectedEsiSalary', 'ESI Salary (projected)'),
    figure('esiSalary', 'ESI Salary'),
    figure('employerEps', 'Employer EPS Salary'),
    figure('employerPf', 'Employer PF'),
    figure('employerTotalPfContribution', 'Employer Total PF Contribution'),
    figure('pfAdminCharges', 'PF Admin Charges'),
    figure('edliContribution', 'EDLI Contribution'),
    figure('edliAdminCharges', 'EDLI Admin Charges'),
    figure('netPfContribution', 'Net PF Contribution'),
    figure('employerEsic', 'Employer ESIC'),
    figure('netEsicContribution', 'Net ESIC Contribution'),
    figure('employerLwfDeduction', 'Employer Lwf Deduction'),
    recordset('contractSalaryItems', 'Contract Salary Items', contractSalaryItems(), { ...inFiltersAndReports, expr: overtimeOfLines }),
  ],

  txns: [
    ...standardTxns('payslips'),
    txn('print', 'Print', { txnServerHandler: 'vyx_payslips_print_preview', txnClientHandler: 'print-document-payslips.html' }),
    txn('generatePayroll', 'Generate Payroll', { system: false, editable: true, txnServerHandler: 'vyx_payslips_generate_payroll' }),
    statusMove('approve', 'Approve', { status: 'payslipStatus', from: 'created', to: 'approved' }, { displayOrder: 0 }),
    bareTxn('payslipRegister', { label: 'Payslip Model', editable: true, permissions: admin, notifications: null }),
  ],

  listReportsConfig: payslipReports(),
}))
