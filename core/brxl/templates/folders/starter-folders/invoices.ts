/**
 * What customers are billed for a month's deployment: rates, attendance and overtime by line, with the taxes of the month. Service
 * tax and its cesses ended with June 2017, GST began in July.
 */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { gstr1 } from './config/gstr'
import { invoiceTempl } from './config/invoiceTempl'
import { cardValue, listCard } from './list-card'
import { column, listReport, summed } from './list-report'
import {
  createTxn,
  deleteTxn,
  editTxn,
  inFilters,
  inFiltersAndReports,
  inNeither,
  listTxn,
  number,
  ordinary,
  picker,
  recordset,
  select,
  starterFolder,
  text,
  toggle,
  txn,
  viewTxn,
} from './starter-folder'

const serviceTaxPeriod = '(year.id == 2017 and month.id < 7) or year.id < 2017'
const gstPeriod = '(year.id == 2017 and month.id > 6) or year.id > 2017'

/** Made anew, or it would keep the name of the one before. */
const quarterOfMonth =
  'quarter = {}; quarter.id = if(month.id > 9, "4", if(month.id > 6, "3", if(month.id > 3, "2", if(month.id > 0, "1", null))))'

/** Options from a list of codes, for the whole record. */
const codes = (list: string, code: string) =>
  `map(${list}, [entry], option = {}; option.id = entry.${code}; option.name = entry.${code}; option)`

/** What the contract expects, less the items that were re-rated. Copied once. */
const itemsOfContract =
  'invContractItems = if(lengthList(invContractItems) > 0, invContractItems, ' +
  'if(expectedAttendance == true and lengthList(contractId) > 0, ' +
  'copy(filter(contractId[0].contractItems, [cItem], cItem.oldRate <= 0 and cItem.dailyOldRate <= 0)), []))'

const expectedAttendance = `map(invContractItems, [cItem], ${[
  'cItem.expectedUnitDays = if(useWorkingDays == true and expectedAttendance == true, if(workingDays != null, workingDays, 0), ' +
    'if(cItem.expectedUnitDays > 0, cItem.expectedUnitDays, 0))',
  'cItem.expectedAttendanceDays = if(cItem.expectedAttendanceDays > 0, cItem.expectedAttendanceDays, cItem.expectedUnitDays * cItem.qty)',
  'cItem.expectedOvertimeHrs = if(cItem.expectedOvertimeHrs != null, cItem.expectedOvertimeHrs, 0)',
].join('; ')})`

/** `state` is no field: the state from which the invoice is billed decides between CGST with SGST and IGST. */
const billingState = [
  'locations = filter(env.business.locationItems, [loc], loc.locationCode == businessLocationId.id)',
  'attributes.customFields.state = {}',
  'attributes.customFields.state.id = ' +
    'if(lengthList(locations) == 1 and locations[0].state != null, locations[0].state, env.business.state)',
].join('; ')

/** A cleared picker holds an empty list. */
const hasCustomer = 'customerId[0] != null'
const sameState = 'cBillingState.id == attributes.customFields.state.id'
const otherState = 'cBillingState.id != attributes.customFields.state.id'

const contractRate = 'serviceChargeRate = if(contractId[0].id != null, contractId[0].serviceChargeRate, serviceChargeRate)'

/** A rate that is worked out by a division. Without a divisor it stays as it is, and counts as 0 when there is none. */
const divided = (rate: string, from: string, divisors: string[]) =>
  `invItem.${rate} = if(invItem.${from} > 0, if(${divisors.map((divisor) => `${divisor} > 0`).join(' and ')}, ` +
  `invItem.${from} / ${divisors.join(' / ')}, if(invItem.${rate} != null, invItem.${rate}, 0)), invItem.${rate})`

const lineAmounts = [
  // The lines need the rate of a contract that was picked just now.
  contractRate,
  `isGst = ${gstPeriod}`,
  `map(invoiceItems, [invItem], ${[
    divided('dailyRate', 'monthlyRate', ['workingDays']),
    'invItem.monthlyRate = if(invItem.monthlyRate > 0, invItem.monthlyRate, invItem.dailyRate * workingDays)',
    divided('overtimeRate', 'overtimeAmt', ['workingDays', 'invItem.workingHrs']),
    'invItem.overtimeAmt = if(invItem.overtimeAmt > 0, invItem.overtimeAmt, invItem.overtimeRate * invItem.workingHrs * workingDays)',
    'invItem.totalDays = if(invItem.workingHrs > 0, invItem.attendanceDays + invItem.overtimeHrs / invItem.workingHrs, invItem.attendanceDays + 0)',
    'invItem.attendanceAmount = invItem.attendanceDays * invItem.dailyRate',
    'invItem.overtimeAmount = invItem.overtimeHrs * invItem.overtimeRate',
    'invItem.amount = invItem.attendanceAmount + invItem.overtimeAmount',
    'invItem.gst = if(isGst == true and invItem.designation[0].taxable == true, invItem.designation[0].gst.id, 0)',
    'invItem.otherTaxes = if(invItem.designation[0].taxable == true, invItem.designation[0].totalTaxes, 0)',
    'invItem.sacCode = invItem.designation[0].sacCode',
    'invItem.hsnCode = invItem.designation[0].hsnCode',
    `invItem.cgst = if(invItem.gst > 0 and ${hasCustomer} and ${sameState}, invItem.gst / 2, 0)`,
    'invItem.sgst = invItem.cgst',
    `invItem.igst = if(invItem.gst > 0 and ${hasCustomer} and ${otherState}, invItem.gst, 0)`,
    'invItem.serviceCharge = invItem.amount * serviceChargeRate / 100',
    'invItem.gstAmt = (invItem.amount + invItem.serviceCharge) * invItem.gst / 100',
    'invItem.otherTaxAmt = invItem.amount * invItem.otherTaxes / 100',
    'invItem.totalPayable = invItem.amount + invItem.gstAmt + invItem.serviceCharge + invItem.otherTaxAmt',
  ].join('; ')})`,
].join('; ')

const sumOfLines = (value: string) => `reduce(invoiceItems, [sum, invItem], sum + invItem.${value}, 0)`

const inServiceTaxPeriod = (amount: string) => `if(isServiceTax == true, ${amount}, 0)`

const totals = [
  `isServiceTax = ${serviceTaxPeriod}`,
  `totalProductsAmount = ${sumOfLines('amount')}`,
  `serviceCharge = ${sumOfLines('serviceCharge')}`,
  'totalProductsAmountAfterServiceCharge = totalProductsAmount + serviceCharge',
  `serviceTax = ${inServiceTaxPeriod('totalProductsAmountAfterServiceCharge * 14 / 100')}`,
  `swachhBharatCess = ${inServiceTaxPeriod('totalProductsAmountAfterServiceCharge * 0.5 / 100')}`,
  `kkCess = ${inServiceTaxPeriod('totalProductsAmountAfterServiceCharge * 0.5 / 100')}`,
  'totalTaxesAmount = if(isServiceTax == true, serviceTax + swachhBharatCess + kkCess + otherTaxAmt, gstAmt + otherTaxAmt)',
  'invoiceAmount = totalProductsAmountAfterServiceCharge + totalTaxesAmount',
].join('; ')

const termsOfContract = [
  contractRate,
  'serviceTaxToBePaidByCustomer = if(contractId[0].serviceTaxToBePaidByCustomer != null, ' +
    'contractId[0].serviceTaxToBePaidByCustomer, serviceTaxToBePaidByCustomer)',
].join('; ')

/** Those of the contract's customer, unless the invoice has been given to another one. */
const gstInsOfCustomer = codes(
  'if(contractId[0].gstInItems != null and (customerId[0] == null or customerId[0].id == contractId[0].customerId[0].id), ' +
    'contractId[0].customerId[0].gstInItems, customerId[0].gstInItems)',
  'gstIn',
)

/** The state of the chosen GSTIN. A customer who has none is billed in the state of one of his sites. */
const statesOfCustomer =
  'map(if(lengthList(customerId[0].gstInItems) > 0, filter(customerId[0].gstInItems, [gi], gi.gstIn == cgstIn.id), ' +
  'filter(customerId[0].locationItems, [site], ' +
  'same = filter(customerId[0].locationItems, [other], other.state.id == site.state.id); ' +
  'site.state.id != null and same[0].locationCode == site.locationCode)), ' +
  '[s], option = {}; option.name = s.state.id; option.id = s.state.id; option)'

/** Options from a list of the customer. */
const optionsOf = (list: string, code: string) =>
  `map(${list}, [place], option = {}; option.id = place.${code}; option.name = place.${code}; option)`

/** The first of `options` where no other one differs. */
const onlyOne = (options: string) =>
  `if(lengthList(filter(${options}, [other], other.id != ${options}[0].id)) == 0 and lengthList(${options}) > 0, ${options}[0], null)`

/**
 * A new invoice takes the customer's only GSTIN, its state, and his only site by itself, and its lines name no site of another
 * customer. Where nothing is known about the customer, the law takes the state of the business. The form of a stored invoice
 * leaves out its `id` while somebody else is billed.
 */
const partiesOfNew = [
  'chosen = filter(customerId[0].gstInItems, [gi], gi.gstIn == cgstIn.id)',
  'registrations = if(lengthList(chosen) > 0, chosen, customerId[0].gstInItems)',
  `gstIns = ${optionsOf('registrations', 'gstIn')}`,
  `cgstIn = if(id != null, cgstIn, ${onlyOne('gstIns')})`,
  'places = filter(if(lengthList(registrations) > 0, registrations, customerId[0].locationItems), [place], place.state.id != null)',
  `states = ${optionsOf('places', 'state.id')}`,
  'own = {}',
  'own.id = if(customerId[0].state.id != null, customerId[0].state.id, attributes.customFields.state.id)',
  'own.name = own.id',
  'entered = filter(states, [one], one.id == cBillingState.id)',
  `billedIn = if(lengthList(entered) > 0, cBillingState, if(lengthList(states) > 0, ${onlyOne('states')}, if(${hasCustomer} and own.id != null, own, null)))`,
  'cBillingState = if(id != null, cBillingState, billedIn)',
  `sites = ${optionsOf('customerId[0].locationItems', 'locationCode')}`,
  'map(invoiceItems, [invItem], here = filter(sites, [site], site.id == invItem.locationCode.id); invItem.locationCode = ' +
    'if(id != null or lengthList(here) > 0, invItem.locationCode, if(lengthList(sites) == 1, copy(sites[0]), null)))',
].join('; ')

/** A location of the business: its code where it was chosen here, else the whole entry. */
const locationCell =
  '<% if (dataExpr) { %>{{ row.${path}.id }}<% } else { %>' +
  '{{ row.${path}.locationCode }}, {{ row.${path}.state.id }} (GSTIN - {{ row.${path}.gstIn }})<% } %>'

const computed = { ...inFiltersAndReports, defaults: 0, readonlyExpr: 'true' }
const underServiceTax = { ...computed, visibleExpr: serviceTaxPeriod }
const underGst = { ...computed, visibleExpr: gstPeriod }
const gstColumn = { visibleExpr: `map(invoiceItems, [invItem], ${gstPeriod})` }

const one = { allowSelectAll: false, allowMultipleSelection: false }

const salaryGroup = (keys?: FieldDef) =>
  picker('salarystructureGroupId', 'Salary Structure Group Id', 'salarystructureGroupId', {
    textFields: { id: true },
    valueField: 'id',
    primaryFilterId: 'id',
    ...one,
    ...keys,
  })

const contractColumns = () => [
  select('locationCode', 'Location Code', {
    dataExpr:
      'map(invContractItems, [ic], map(contractId[0].contractItems, [l, i], ' +
      'option = {}; option.id = l.locationCode.id; option.name = l.locationCode.id; option))',
  }),
  picker('designation', 'Designation', 'productName', { textFields: { name: true }, valueField: 'id', primaryFilterId: 'name', ...one }),
  number('workingHrs', 'Working Hrs', { format: '%d' }),
  salaryGroup(),
  number('qty', 'Qty', { format: '%d' }),
  number('expectedUnitDays', 'Per Unit Days', { defaults: 0 }),
  number('expectedAttendanceDays', 'Expected Attendance Days', { defaults: 0 }),
  number('expectedOvertimeHrs', 'Expected Overtime Hrs', { defaults: 0 }),
]

const lineColumns = () => [
  text('description', 'Description', inFiltersAndReports),
  picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, textFields: { name: true } }),
  select('locationCode', 'Location Code', {
    ...inFiltersAndReports,
    dataExpr:
      'map(invoiceItems, [ic] , map(customerId[0].locationItems, [l, i], ' +
      'option = {}; option.id = l.locationCode; option.name = l.locationCode; option))',
  }),
  number('workingHrs', 'Working Hrs', { ...inNeither, defaults: 8, format: '%d' }),
  salaryGroup({ visibleExpr: 'map(invoiceItems,[i], false)' }),
  number('qty', 'Qty', { ...inFiltersAndReports, format: '%d' }),
  select('uom', 'UOM', 'uom'),
  number('monthlyRate', 'Monthly Rate', inFiltersAndReports),
  number('overtimeAmt', 'Overtime Monthly Amount', inFiltersAndReports),
  number('dailyRate', 'Daily Rate', inFiltersAndReports),
  number('overtimeRate', 'Overtime Rate', inFiltersAndReports),
  number('attendanceDays', 'Attendance Days', { ...inFilters, format: '%d' }),
  number('overtimeHrs', 'Overtime Hrs', { ...inFilters, format: '%d' }),
  number('totalDays', 'Total Days', inFilters),
  number('attendanceAmount', 'Wages (Attendance)', inFiltersAndReports),
  number('overtimeAmount', 'Wages (overtime)', inFiltersAndReports),
  number('amount', 'Amount', inFiltersAndReports),
  text('hsnCode', 'HSN Code', { ...inFiltersAndReports, defaults: '', ...gstColumn }),
  text('sacCode', 'SAC Code', { ...inFiltersAndReports, defaults: '', ...gstColumn }),
  number('gst', 'GST Taxes', { ...inNeither, ...gstColumn }),
  number('cgst', 'CGST', { ...inNeither, ...gstColumn }),
  number('sgst', 'SGST Taxes', { ...inNeither, ...gstColumn }),
  number('igst', 'IGST Taxes', { ...inNeither, ...gstColumn }),
  number('gstAmt', 'GST Amount', { ...inNeither, ...gstColumn }),
  number('serviceCharge', 'Service charge', inNeither),
  number('otherTaxes', 'Other Taxes', inNeither),
  number('otherTaxAmt', 'Other Taxes Amount', inNeither),
  number('totalPayable', 'Total Payable (with taxes)', inFiltersAndReports),
]

export const invoices = starterFolder(() => ({
  row: {
    id: 'invoices',
    label: 'Invoices',
    ...ordinary,
    allowOfflineOperation: false,
    iconPath: 'invoices.png',
    constraints: 'cons.unique("invoiceNo")',
    rowTemplate: listCard([
      // Customers and the run that makes invoices name them by it.
      ['<b>Invoice No.:</b>', cardValue('invoiceNo')],
      [
        ['<b>Month:</b>', cardValue('month.label')],
        ['<b>Year:</b>', cardValue('year.label')],
      ],
      [
        ['<b>Customer:</b>', `Name: ${cardValue('customerId[0].name')}`],
        ['<b>Generate on Expected Attendance ? :</b>', cardValue('expectedAttendance')],
      ],
      [
        ['<b>Invoice Amount:</b>', cardValue('invoiceAmount', 'number:2')],
        ['<b>Net Payable:</b>', cardValue('netPayable', 'number:2')],
      ],
    ]),
    printPreviewTemplate: invoiceTempl(),
  },

  fields: [
    select('month', 'Month', 'month', { ...inFiltersAndReports, defaults: '01', notnull: true }),
    select('year', 'Year', 'year', { ...inFiltersAndReports, defaults: '2017', notnull: true, expr: itemsOfContract }),
    select('quarter', 'Quarter', 'quarter', { ...inFilters, readonlyExpr: 'true', expr: quarterOfMonth }),
    text('invoiceNo', 'Invoice No.', inFiltersAndReports),
    number('workingDays', 'Working Days', { ...inFiltersAndReports, defaults: 0 }),
    select('serviceTaxToBePaidByCustomer', 'Service Tax To Be Paid By Customer', 'serviceTaxToBePaidByCustomer', {
      ...inFiltersAndReports,
      visibleExpr: serviceTaxPeriod,
    }),
    picker('customerId', 'Customer', 'customerId', {
      ...inFiltersAndReports,
      textFields: { name: true },
      valueField: 'id',
      primaryFilterId: 'name',
    }),
    picker('contractId', 'Contract Id', 'contractId', {
      ...inFiltersAndReports,
      textFields: { id: true },
      valueField: 'id',
      primaryFilterId: 'id',
    }),
    select('cgstIn', 'Customer GSTIN', { ...inFiltersAndReports, dataExpr: gstInsOfCustomer }),
    select('cBillingState', 'Customer Billing State', { ...inFiltersAndReports, expr: partiesOfNew, dataExpr: statesOfCustomer }),
    toggle('generateArrear', 'Generate Arrears', { ...inFiltersAndReports, defaults: false }),
    select('arrearMonth', 'Arrear Month', 'arrearMonth', {
      ...inFiltersAndReports,
      defaults: '01',
      notnull: true,
      visibleExpr: 'generateArrear == true',
    }),
    select('arrearYear', 'Arrear Year', 'arrearYear', {
      ...inFiltersAndReports,
      defaults: '2017',
      notnull: true,
      visibleExpr: 'generateArrear == true',
    }),
    toggle('expectedAttendance', 'Generate on Expected Attendance ? ', { ...inFiltersAndReports, defaults: false, readonlyExpr: 'true' }),
    picker('printPreviewTemplate', 'Print Preview Template', 'printPreviewTemplate', {
      ...inFiltersAndReports,
      textFields: { id: true },
      valueField: 'id',
      primaryFilterId: 'folderList',
    }),
    select('invoiceCategory', 'Invoice Categories', 'invoiceCategory', { ...inFiltersAndReports, readonlyExpr: 'true' }),
    toggle('useWorkingDays', 'Use Working Days as Attendance Days ?', { ...inFiltersAndReports, defaults: false, readonlyExpr: 'true' }),
    select('businessLocationId', 'Business Location', {
      ...inFiltersAndReports,
      notnull: true,
      readonlyExpr: 'false',
      expr: billingState,
      dataExpr: codes('env.business.locationItems', 'locationCode'),
      cellTemplate: locationCell,
    }),
    recordset('invContractItems', 'Contract Items', contractColumns(), {
      ...inFiltersAndReports,
      expr: expectedAttendance,
      visibleExpr: 'expectedAttendance == true and contractId != null and lengthList(contractId) > 0 and invoiceCategory == null',
    }),
    recordset('invoiceItems', 'Invoice Items', lineColumns(), { ...inFiltersAndReports, expr: lineAmounts }),
    number('totalProductsAmount', 'Total Amount', computed),
    number('serviceChargeRate', 'Service Charge Rate', { ...inFiltersAndReports, defaults: 0, expr: termsOfContract }),
    number('serviceCharge', 'Service Charge', computed),
    number('totalProductsAmountAfterServiceCharge', 'Sub Total', computed),
    number('serviceTax', 'Service Tax (14%)', underServiceTax),
    number('gstAmt', 'GST Amount', { ...underGst, expr: `gstAmt = ${sumOfLines('gstAmt')};` }),
    ...['cgst', 'sgst'].map((tax) =>
      number(`${tax}Amt`, `${tax.toUpperCase()} Amount`, {
        ...underGst,
        expr: `${tax}Amt = if((${hasCustomer} and ${sameState}), reduce(invoiceItems, [sum, invItem], sum + (invItem.gstAmt / 2), 0), 0);`,
      }),
    ),
    number('igstAmt', 'IGST Amount', { ...underGst, expr: `igstAmt = if((${hasCustomer} and ${otherState}), ${sumOfLines('gstAmt')}, 0)` }),
    number('otherTaxAmt', 'Other Applicable Taxes Amount', { ...computed, expr: `otherTaxAmt = ${sumOfLines('otherTaxAmt')};` }),
    number('swachhBharatCess', 'Swachh Bharat Cess (0.5%)', underServiceTax),
    number('kkCess', 'K.K Cess (0.5%)', underServiceTax),
    number('totalTaxesAmount', 'Total Taxes', computed),
    number('invoiceAmount', 'Invoice Amount', { ...computed, expr: totals }),
    number('netPayable', 'Net Payable', {
      ...computed,
      expr:
        'netPayable = if (((month.id <= 6 and year.id == 2017) or year.id < 2017 ) and serviceTaxToBePaidByCustomer.id == "yes", ' +
        'invoiceAmount - totalTaxesAmount + otherTaxAmt, invoiceAmount)',
    }),
    select('invoiceType', 'Invoice Type', 'invoiceType', { ...inFiltersAndReports, readonlyExpr: 'true' }),
  ],

  txns: [
    createTxn({
      txnWorkerHandler: 'vyx_invoices_create',
      actions: 'invoiceNo = seq.nextval("invoiceNoSeq", "invoiceNo = nextval; cons.unique(\\"invoiceNo\\")")',
    }),
    editTxn({ txnWorkerHandler: 'vyx_invoices_edit' }),
    viewTxn(),
    deleteTxn(),
    listTxn(),
    txn('print', 'Print', { txnServerHandler: 'vyx_invoices_print_preview' }),
    txn('generateInvoice', 'Generate Invoice', { system: false, editable: true, txnServerHandler: 'vyx_invoices_generate_invoice' }),
  ],

  listReportsConfig: [
    listReport('monthlyServiceTaxReport', {
      title: 'Service Tax Report',
      dataSource: 'invoices',
      filters: 'month == getCurrentMonth() and year == getCurrentYear() and serviceTaxToBePaidByCustomer == "no"',
      cols: [
        column('Invoice ID', 'id', 'number'),
        column('Customer Name', 'customerId.name', 'string'),
        column('Sub Total', 'totalProductsAmountAfterServiceCharge', 'number', summed),
        column('Service Tax ( 14% )', 'serviceTax', 'number', summed),
        column('Swachh Bharat Cess ( 0.5% )', 'swachhBharatCess', 'number', summed),
        column('KK Cess ( 0.5% )', 'kkCess', 'number', summed),
        column('Invoice Amount', 'invoiceAmount', 'number', summed),
      ],
    }),
    { id: 'gstr1', value: gstr1() },
  ],
}))
