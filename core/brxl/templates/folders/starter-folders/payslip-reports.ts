/** What a business owes the provident fund and state insurance each month, its salary registers, and the year for the DG office. */
import type { ReportColumn, SubReport } from 'core/utils/vyx-reports-core'
import { dgOfficeReportTempl } from './config/dgOfficeReportTempl'
import { column, listReport, notSummed, summed } from './list-report'
import type { ReportSeed } from './starter-folder'

type Type = ReportColumn['type']

/** Without `format` the value stands as it is answered. */
const shown = (header: string, expr: string, type?: Type, format?: string) =>
  column(header, expr, type, { ...(format !== undefined && { format }), ...notSummed })

const total = (header: string, expr: string, type?: Type) => column(header, expr, type, { format: '%.2f', ...summed })

const whole = (header: string, expr: string) => shown(header, expr, 'number', '%.0f')

const ofThisMonth = (type?: string) =>
  `payslipStatus == "approved" and ${type ? `payslipType == "${type}" and ` : ''}month == getCurrentMonth() and year == getCurrentYear()`

/** What the portal of the provident fund reads. */
const portalFile = { defaultType: 'csv', csvDelimeter: '', csvSeperator: '#~#' } as const

const monthlyStatements = () => [
  listReport('ESICMonthlyStatement', {
    title: 'ESIC Monthly Statement',
    dataSource: 'payslips',
    filters: ofThisMonth(),
    cols: [
      shown('Emp No', 'employeeId.id', 'number'),
      shown('Emp Name', 'employeeId.employeeName', 'string'),
      shown('Esic No', 'employeeId.esicNo', 'string', ''),
      shown('Payslip Type', 'payslipType', 'string', ''),
      shown('PF No', 'employeeId.pfNo', 'string', ''),
      shown('Attendance Days', 'attendanceDays', 'number', '%.2f'),
      total('ESI Salary', 'esiSalary', 'number'),
      total('Earned Wages', 'basicSalary', 'number'),
      total('ESI (Employee)', 'esi', 'number'),
      total('ESI (Employer)', 'employerEsic', 'number'),
      total('Total', 'netEsicContribution', 'number'),
    ],
  }),
  listReport('PFMonthlyStatement', {
    title: 'PF Monthly Statement',
    dataSource: 'payslips',
    filters: ofThisMonth(),
    cols: [
      shown('Emp No', 'employeeId.id', 'number'),
      shown('Emp Name', 'employeeId.employeeName', 'string'),
      shown('PF No', 'employeeId.pfNo', 'string', ''),
      shown('Payslip Type', 'payslipType', 'string', ''),
      shown('Attendance Days', 'attendanceDays', 'number', '%.2f'),
      total('EPS Salary', 'epsSalary', 'number'),
      total('Earned Wages', 'basicSalary', 'number'),
      total('PF (Employee)', 'pf', 'number'),
      total('PF (Employer)', 'employerPf', 'number'),
      total('Employer EPS', 'employerEps', 'number'),
      total('Total (Employer)', 'employerTotalPfContribution', 'number'),
      total('Admin Charges', 'pfAdminCharges', 'number'),
      total('EDLI', 'edliContribution', 'number'),
      total('EDLI Admin', 'edliAdminCharges', 'number'),
      total('Total', 'netPfContribution', 'number'),
    ],
  }),
]

/** The file has whole rupees, and 12 % of them must be the contribution: now and then the nearest rupee misses it by one. */
const pensionWages = 'if(ceil(epsSalary) * 0.12 < pf + 0.5, epsSalary, floor(epsSalary))'
const insuredWages = `if(ceil(epsSalary - 0.5) * 0.12 < pf - 0.5, ceil(epsSalary), ${pensionWages})`

/** For whom the limit is lifted pays for all he earns, and where his contract restricts that only the contribution tells it. */
const allWages = 'if(ceil(basicSalary + da) * 0.12 < pf + 0.5, ceil(basicSalary + da), pf / 0.12)'
const fundWages = `if(pf > epsSalary * 0.12 + 0.5, ${allWages}, ${insuredWages})`

const pfReturns = () => [
  listReport('PFStatutoryReportArrears', {
    title: 'PF Statutory Report ( Arrears )',
    dataSource: 'payslips',
    filters: ofThisMonth('arrear'),
    cols: [
      shown('UAN', 'employeeId.uanNo', 'string', ''),
      shown('MEMBER NAME', 'employeeId.employeeName', 'string'),
      whole('ARREAR EPF WAGES', fundWages),
      whole('ARREAR EPS WAGES', pensionWages),
      whole('ARREAR EDLI WAGES', pensionWages),
      whole('ARREAR EPF EE SHARE', 'pf'),
      whole('EPF_EPS DIFF REMITTED', 'employerPf'),
      whole('EPS_CONTRI REMITTED', 'employerEps'),
    ],
    exportOptions: portalFile,
  }),
  listReport('PFStatutoryReportECR', {
    title: 'PF Statutory Report ( ECR )',
    dataSource: 'payslips',
    filters: ofThisMonth('regular'),
    cols: [
      shown('UAN', 'employeeId.uanNo', 'string', ''),
      shown('MEMBER NAME', 'employeeId.employeeName', 'string'),
      whole('GROSS WAGES', 'totalEarnings'),
      whole('EPF WAGES', fundWages),
      whole('EPS WAGES', pensionWages),
      whole('EDLI WAGES', pensionWages),
      whole('EPF_CONTRI REMITTED', 'pf'),
      whole('EPS_CONTRI REMITTED', 'employerEps'),
      whole('EPF_EPS DIFF REMITTED', 'employerPf'),
      whole('NCP DAYS', 'ncpDays'),
      // Money that members owe to the fund, of which nothing is known here.
      whole('REFUND OF ADVANCES', '0'),
    ],
    // The file is uploaded as it is: one line a member, and nothing else.
    exportOptions: { ...portalFile, exportHeader: false, exportFooter: false, exportIndexes: false, exportColumnHeaders: false },
  }),
]

const salaryRegisters = () => [
  listReport('monthlyConsolidatedSalaryRegister', {
    title: 'Consolidated Monthly Salary Register',
    dataSource: 'payslips',
    filters: ofThisMonth(),
    cols: [
      shown('PF No', 'employeeId.pfNo', 'string'),
      shown('Emp Name', 'employeeId.employeeName', 'string'),
      shown('Belt No', 'employeeId.beltNoPicker.id', 'number'),
      shown('Father Name', 'employeeId.fatherName', 'string'),
      shown('Designation', 'employeeId.designation.name', 'string'),
      shown('DOB', 'employeeId.birthDate', 'date', 'dd-MM-yyyy'),
      total('Attendance Days', 'attendanceDays'),
      total('Overtime(Hrs)', 'overtimeHrs'),
      total('Basic', 'basicSalary'),
      total('DA', 'da'),
      total('HRA', 'hra'),
      total('Conveyance', 'conveyance'),
      total('Bonus', 'bonus'),
      total('Uniform', 'uniform'),
      total('Washing', 'washing'),
      total('Tea', 'tea'),
      total('Food Allowance', 'food'),
      total('Shoe Allowance', 'shoe'),
      total('Other Income', 'otherIncome'),
      total('Overtime Allowance', 'overtime'),
      total('Gross Income', 'totalEarnings'),
      total('EPF(12%)', 'pf'),
      total('ESI', 'esi'),
      total('Advance', 'advance'),
      total('Professional Tax', 'professionalTax'),
      total('Income Tax', 'incomeTax'),
      total('Net Salary', 'netSalary'),
    ],
  }),
  // One row for each contract line of a payslip.
  listReport('contractWiseMonthlySalaryRegister', {
    title: 'Consolidated Monthly Salary Register (Contract Wise)',
    dataSource: 'payslips',
    filters: ofThisMonth(),
    cols: [
      shown('PF No', 'employeeId.pfNo', 'string'),
      shown('Emp Name', 'employeeId.employeeName', 'string'),
      shown('Father Name', 'employeeId.fatherName', 'string'),
      shown('DOB', 'employeeId.birthDate', 'date', 'dd-MM-yyyy'),
      shown('Designation', 'contractSalaryItems.designation.name', 'string'),
      shown('Location Code', 'contractSalaryItems.locationCode', 'string'),
      total('Attendance Days', 'contractSalaryItems.attendanceDays'),
      total('Overtime(Hrs)', 'contractSalaryItems.overtimeHrs'),
      total('Basic', 'contractSalaryItems.basicSalary'),
      total('DA', 'contractSalaryItems.da'),
      total('HRA', 'contractSalaryItems.hra'),
      total('Conveyance', 'contractSalaryItems.conveyance'),
      total('Bonus', 'contractSalaryItems.bonus'),
      total('Uniform Allowance', 'contractSalaryItems.uniform'),
      total('Washing Allowance', 'contractSalaryItems.washing'),
      total('Tea Allowance', 'contractSalaryItems.tea'),
      total('Food Allowance', 'contractSalaryItems.food'),
      total('Shoe Allowance', 'contractSalaryItems.shoe'),
      total('Overtime Allowance', 'contractSalaryItems.overtime'),
      total('Gross Income', 'contractSalaryItems.totalEarnings'),
      total('PF', 'contractSalaryItems.pf'),
      total('ESI', 'contractSalaryItems.esi'),
      total('Professional Tax', 'contractSalaryItems.professionalTax'),
      total('Net Salary', 'contractSalaryItems.netSalary'),
    ],
  }),
]

const leftThisMonth = 'getMonth(employeeId.dateOfLeaving) == getCurrentMonth() and getYear(employeeId.dateOfLeaving) == getCurrentYear()'

/** Who was never insured is no concern of the portal. Who has a number stays in its list, also without wages. */
const isInsured = '((employeeId[0].esicNo != null and employeeId[0].esicNo != "") or esiSalary > 0)'

const esicReturn = () =>
  listReport('esicStatutoryReport', {
    title: 'ESIC Statutory Report',
    dataSource: 'payslips',
    filters: `${ofThisMonth()} and ${isInsured}`,
    cols: [
      shown('IP Number (10 Digits)', 'employeeId.esicNo', 'text'),
      shown('IP Name (Only alphabets and space)', 'employeeId.employeeName', 'string'),
      whole('No of Days for which wages paid/payable during the month', 'attendanceDays'),
      whole('Total Monthly Wages', 'esiSalary'),
      shown('Reason Code for Zero Workings days', `if(${leftThisMonth}, employeeId.reasonOfLeavingForEsi.key, "0")`, 'text'),
      shown('Last Working Day', `if(${leftThisMonth}, employeeId.dateOfLeaving, null)`, 'date', 'dd-MM-yyyy'),
    ],
    exportOptions: { defaultType: 'csv' },
  })

const quarter = 'ceil( number(month.id) / 3)'

/** The sum over the rows that agree in `groupBy`; "*" sums all. */
const sumBy = (header: string, expr: string, groupBy: string) => column(header, expr, undefined, { ...summed, groupBy: [groupBy] })

const serviceTaxByQuarter = (): SubReport => ({
  title: 'invoices',
  dataSource: 'invoices',
  filters: 'year == getCurrentYear() and serviceTaxToBePaidByCustomer == "no"',
  projections: {
    distinctOn: [quarter],
    cols: [
      shown('quarter', quarter, 'number'),
      sumBy('quarterlySum', 'serviceTax', quarter),
      sumBy('annualSum', 'serviceTax', '*'),
      shown('year', 'year.id', 'text'),
    ],
  },
})

const contributionsByMonth = (): SubReport => ({
  title: 'payslip1',
  dataSource: 'payslips',
  filters: 'year == getCurrentYear() and payslipStatus == "approved"',
  projections: {
    distinctOn: ['month.id'],
    cols: [
      shown('month', 'month.id', 'number'),
      sumBy('monthlyEpf', 'employerPf', 'month.id'),
      sumBy('annualEpf', 'employerPf', '*'),
      sumBy('monthlyEsic', 'employerEsic', 'month.id'),
      sumBy('annualEsic', 'employerEsic', '*'),
    ],
  },
})

/** Nothing but its page: it has no columns, header or export settings of its own. */
const dgOfficeReport = (): ReportSeed => ({
  id: 'dgOfficeReport',
  value: {
    reportType: 'predefined',
    title: 'DG Office Report',
    predefined: true,
    dataSource: 'payslips',
    config: [serviceTaxByQuarter(), contributionsByMonth()],
    displayProperties: { bodyTemplate: dgOfficeReportTempl },
  },
})

export function payslipReports(): ReportSeed[] {
  return [...monthlyStatements(), ...pfReturns(), ...salaryRegisters(), esicReturn(), dgOfficeReport()]
}
