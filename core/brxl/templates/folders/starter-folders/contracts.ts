/** What was agreed with a customer: who works at which site, in which shift, at what rate, and how they are paid and invoiced. */
import { cardValue, listCard } from './list-card'
import { businessHeading, dateValue, linesTable, partnerAddress, printPage, rule, sideBySide, value } from './print-layout'
import {
  date,
  inFilters,
  inFiltersAndReports,
  linkTo,
  number,
  ordinary,
  picker,
  range,
  recordset,
  select,
  spreadsheetTxns,
  standardTxns,
  starterFolder,
  text,
  toggle,
  txn,
  unnumbered,
} from './starter-folder'
import { statutoryDeductions } from './statutory-deductions'

/**
 * What a line takes from its designation, from the customer's shift and from the contract. A value that was entered stays,
 * except for amount, unit and overtime rates, which always follow.
 */
const lineValues = `map(contractItems, [contractItem], ${[
  'contractItem.monthlyRate = if(contractItem.monthlyRate != null, contractItem.monthlyRate, contractItem.designation[0].price)',
  'contractItem.amount = if((monthlyRateSwitch == true and contractItem.monthlyRate != null and contractItem.monthlyRate > 0), ' +
    'contractItem.qty * contractItem.monthlyRate, contractItem.dailyRate * contractItem.qty)',
  'contractItem.uom = {}',
  'contractItem.uom.id = contractItem.designation[0].uom.id',
  'contractItem.overtimeRate = contractItem.monthlyRate',
  'contractItem.shiftPeriod = payrollUtils.getShiftItem(customerId[0], contractItem.locationCode.id, contractItem.shiftCode.id)',
  'contractItem.workingHrs = payrollUtils.getHrsFromTimeSlot(contractItem.shiftPeriod.inTime.id, contractItem.shiftPeriod.outTime.id)',
  'contractItem.dailyOvertimeRate = if(contractItem.workingHrs > 0, contractItem.dailyRate / contractItem.workingHrs, null)',
  'contractItem.from = if(contractItem.from != null, contractItem.from, contractPeriod.min)',
  'contractItem.pfDeduction = if(contractItem.pfDeduction != null, contractItem.pfDeduction, contractItem.designation[0].pfDeduction)',
  'contractItem.esiDeduction = if(contractItem.esiDeduction != null, contractItem.esiDeduction, contractItem.designation[0].esiDeduction)',
].join('; ')})`

const sitesOfCustomer =
  'map (contractItems, [ci], map (customerId[0].locationItems, [l], ' +
  'option = {}; option.name = l.locationCode; option.id = l.locationCode; option))'

const shiftsOfSite =
  'map (contractItems, [ci], map (filter (customerId[0].shiftItems, [si], ' +
  'if (ci.locationCode.id != null, ci.locationCode.id == si.locationCode.id, false)), [s], ' +
  'option = {}; option.name = s.shiftCode ; option.id = s.shiftCode; option))'

const ownGstIns =
  'map(gstInItems, [gi], map (env.business.gstInItems, [l, i], option = {}; option.id = l.gstIn; option.name = l.gstIn; option))'

const sitesOfGstIn =
  ' map( gstInItems, [gi], map (customerId[0].locationItems, [l, i], ' +
  'option = {}; option.id = l.locationCode; option.name = l.locationCode; option))'

const byMonth = { visibleExpr: 'map(contractItems,[cItem], monthlyRateSwitch == true)' }
const withDailyRate = { visibleExpr: 'map(contractItems,[cItem], cItem.dailyRate != null)' }

const onePick = ({ shown, searched }: { shown: string; searched: string }) => ({
  textFields: { [shown]: true },
  valueField: 'id',
  allowSelectAll: false,
  primaryFilterId: searched,
  allowMultipleSelection: false,
})

const esiPolicy = () => picker('esiPolicyId', 'Esi Policy', 'esiPolicyId', onePick({ shown: 'name', searched: 'id' }))

const lineColumns = () => [
  select('locationCode', 'Location Code', { dataExpr: sitesOfCustomer }),
  picker('designation', 'Designation', 'productName', onePick({ shown: 'name', searched: 'name' })),
  select('shiftCode', 'Shift Code', { dataExpr: shiftsOfSite }),
  picker('salarystructureGroupId', 'Salary Structure Group Id', 'salarystructureGroupId', onePick({ shown: 'id', searched: 'id' })),
  esiPolicy(),
  number('qty', 'Qty', { format: '%d' }),
  select('uom', 'UOM', 'uom'),
  number('monthlyRate', 'Monthly Rate', { visibleExpr: 'map(contractItems, [cItem], monthlyRateSwitch == true)' }),
  number('dailyRate', 'Daily Rate', { visibleExpr: 'map(contractItems, [cItem], monthlyRateSwitch == false)' }),
  number('amount', 'Amount'),
  date('from', 'Applicable From'),
  number('oldRate', 'Old Rate', byMonth),
  number('overtimeRate', 'Overtime Rate', byMonth),
  number('overtimeOldRate', 'Old Overtime Rate', { visibleExpr: 'map(contractItems,[cItem], monthlyRateSwitch)' }),
  number('dailyOldRate', 'Daily Old Rate', withDailyRate),
  number('dailyOvertimeRate', 'Overtime Rate (Hrs)', withDailyRate),
  number('dOvertimeOldRate', 'Old Overtime Rate (Hrs)', withDailyRate),
  toggle('pfDeduction', 'Deduct Pf'),
  toggle('esiDeduction', 'Deduct Esi'),
]

const periodEnd = (end: string) => cardValue(`contractPeriod.${end}`, 'date:"dd-MM-yyyy"')

const rowTemplate = () =>
  listCard([
    ['Customer:', ` Name: ${cardValue('customerId[0].name')}`],
    ['Quotation Id:', cardValue('quotationId')],
    ['Contract Period:', `${periodEnd('min')} - ${periodEnd('max')}`],
    ['Service Charge Rate:', cardValue('serviceChargeRate', 'number:2')],
    ['Payroll Days Policy:', cardValue('payrollDaysPolicy.label')],
    ['Deduct Pf:', cardValue('pfDeduct')],
    ['Deduct ESI:', cardValue('esiDeduct')],
  ])

const printedPeriod = `<% var period = fields.contractPeriod || {} %>${dateValue('period.min', ' dd MMM yyyy')}<%
if (period.max) { %> - ${dateValue('period.max')}<% } %>`

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    sideBySide(partnerAddress('customerId'), [
      ['Contracts No.:', value('row.id')],
      ['Contracts Period:', printedPeriod],
      ['Service Charge Rate :', value('fields.serviceChargeRate')],
    ]),
    rule,
    linesTable('fields.contractItems', [
      ['S.NO.', '{{ index + 1 }}'],
      ['LOCATION', '<% var site = item.locationCode || {} %>{{ site.id || item.locationCode }}'],
      ['PARTICULARS', value('item.designation[0].name')],
      ['WORKING HRS', value('item.workingHrs'), 'right'],
      ['QTY', value('item.qty'), 'right'],
      ['MONTH RATE', value('item.monthlyRate'), 'right'],
      ['AMOUNT', value('item.amount'), 'right'],
    ]),
    rule,
  )

export const contracts = starterFolder(() => ({
  row: {
    id: 'contracts',
    label: 'Contracts',
    ...ordinary,
    allowOfflineOperation: false,
    rowTemplate: rowTemplate(),
    printPreviewTemplate: printLayout(),
  },

  fields: [
    number('quotationId', 'Quotation Id', {
      ...inFiltersAndReports,
      defaults: null,
      visible: true,
      readonlyExpr: 'true',
      format: '%d',
    }),
    linkTo('contractAllocation', 'Allocation and Attendance', {
      displayOrder: -32,
      src: 'contracts',
      dest: 'allocation',
      txnId: 'list',
      inputs: null,
      filters: 'contractId = id',
    }),
    linkTo('contractPayroll', 'Generate Payslips', {
      displayOrder: -32,
      src: 'contracts',
      partial: 'backoffice-generate-payslips-in-batch.html',
      txnId: 'generatePayroll',
    }),
    linkTo('contractInvoice', 'Generate Invoices', {
      displayOrder: -32,
      src: 'contracts',
      partial: 'backoffice-generate-invoice.html',
      txnId: 'generateInvoice',
    }),
    picker('customerId', 'Customer', 'customerId', { ...inFiltersAndReports, primaryFilterId: 'name', textFields: { name: true } }),
    range('contractPeriod', 'Contract Period', { ...inFiltersAndReports, rangeType: 'date' }),
    text('workOrderNo', 'Work Order No.', { ...inFilters, defaults: null }),
    select('professionalTaxPolicy', 'Professional Tax Policy', 'professionalTaxPolicy', {
      ...inFiltersAndReports,
      defaults: 'na',
      notnull: true,
    }),
    number('professionalTax', 'Professional Tax Amount', { ...inFiltersAndReports, defaults: 0 }),
    toggle('lwfDeduction', 'LWF Deduction', inFiltersAndReports),
    number('serviceChargeRate', 'Service Charge Rate', { ...inFiltersAndReports, defaults: 0 }),
    select('serviceTaxToBePaidByCustomer', 'Service Tax To Be Paid By Customer', 'serviceTaxToBePaidByCustomer', {
      ...inFiltersAndReports,
      defaults: 'no',
    }),
    select('payrollDaysPolicy', 'Payroll Days Policy', 'payrollDaysPolicy', { ...inFiltersAndReports, defaults: null }),
    number('payrollDays', 'Payroll Days', { ...inFiltersAndReports, defaults: 0 }),
    ...statutoryDeductions('Esi Percentage', { defaults: 0 }),
    select('attendancePolicy', 'Attendance Policy', 'attendancePolicy', {
      ...inFiltersAndReports,
      defaults: 'presentUnlessMarkedAbsent',
      notnull: true,
    }),
    toggle('monthlyRateSwitch', 'Use monthlyRate ?', { defaults: true }),
    unnumbered(esiPolicy()),
    recordset('contractItems', 'Contract Items', lineColumns(), { ...inFiltersAndReports, expr: lineValues }),
    toggle('showEscalation', 'Show Escalation Separately', { ...inFiltersAndReports, defaults: false }),
    recordset(
      'workingDaysItems',
      'Working Days',
      [select('month', 'Month', 'month'), select('year', 'Year', 'year'), number('workingDays', 'Working Days', { format: '%d' })],
      inFiltersAndReports,
    ),
    recordset(
      'gstInItems',
      'GstIn Items',
      [
        select('gstIn', 'GSTIN', { dataExpr: ownGstIns }),
        select('locationCode', 'Location Code', { allowMultiple: true, dataExpr: sitesOfGstIn }),
      ],
      { ...inFiltersAndReports, expr: '' },
    ),
    toggle('pfDeductionInvoice', 'Pf Deductions In Invoices', { ...inFiltersAndReports, defaults: false }),
    toggle('esiDeductionInvoice', 'Esic Deductions In Invoices', { ...inFiltersAndReports, defaults: false }),
  ],

  txns: [
    ...standardTxns('contracts'),
    txn('attendanceSummary', 'Attendance Summary', { txnServerHandler: 'vyx_get_contract_attendance_summary' }),
    ...spreadsheetTxns(),
  ],
}))
