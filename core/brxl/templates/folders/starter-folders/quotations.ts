/** Offers to customers: heads at a monthly rate, which is entered or built up from the salary of a designation. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { quotationTempl } from './config/quotationTempl'
import { cardValue, listCard } from './list-card'
import {
  createTxn,
  date,
  deleteTxn,
  editTxn,
  inFilters,
  inFiltersAndReports,
  number,
  ordinary,
  picker,
  recordset,
  select,
  starterFolder,
  statusMove,
  text,
  txn,
  viewTxn,
} from './starter-folder'

/** A salary head of the group that a line picked. */
const group = (id: string) => `qItem.salarystructureGroupId[0].${id}`
const groupSum = (...ids: string[]) => ids.map(group).join(' + ')

/** What a head costs in a month: wages, statutory contributions, then the charges for relief and service. */
const pricing = `map(quotationItemsWithSSG, [qItem], ${[
  'qItem.salarystructure = {}',
  `qItem.esiSalary = if(${group('id')} != null, ${groupSum('basicSalary', 'hra', 'da', 'conveyance', 'uniform', 'tea', 'food')}, 0)`,
  // Each line tells by which percentage it was priced.
  'qItem.esiRate = if(env.employerEsiRate != null, env.employerEsiRate, 4.75)',
  // A business that adds `deductEsi` to its groups may keep it as a select or as a text.
  `qItem.esiCharges = if(${group('deductEsi')} == "no" or ${group('deductEsi.id')} == "no", 0, qItem.esiSalary * qItem.esiRate / 100)`,
  `qItem.epfCharges = ${group('basicSalary')} * 12 / 100`,
  `qItem.edliCharges = ${group('basicSalary')} * 0.5 / 100`,
  `qItem.pfAdminCharges = ${group('basicSalary')} * 0.65 / 100`,
  `qItem.salarystructure.bonus = if(${group('bonus')} > 0, ${group('bonus')}, ${group('basicSalary')} * ${group('bonusPercentage')} / 100)`,
  `qItem.salarystructure.bonus = if(${group('bonusPolicy.id')} == "na", 0, qItem.salarystructure.bonus)`,
  `qItem.monthlyRate = ${groupSum('basicSalary', 'uniform', 'washing')} + qItem.salarystructure.bonus + ${groupSum('hra', 'conveyance')} + ` +
    'qItem.esiCharges + qItem.epfCharges + qItem.pfAdminCharges + qItem.edliCharges',
  'qItem.amount = qItem.qty * qItem.monthlyRate',
  'qItem.relievingCharges = qItem.amount / 6',
  'qItem.totalProductsAmountAfterRelievingCharges = qItem.amount + qItem.relievingCharges',
  'qItem.serviceCharge = qItem.serviceChargeRate * qItem.totalProductsAmountAfterRelievingCharges / 100',
  'qItem.totalProductsAmountAfterServiceCharge = qItem.serviceCharge + qItem.totalProductsAmountAfterRelievingCharges',
].join('; ')})`

/** For each line of `list` the customer's sites, and the shifts of the site that the line names. */
const siteCodes = (list: string) =>
  `map(${list}, [qItem], map(customerId[0].locationItems, [l], option = {}; option.id = l.locationCode; option.name = l.locationCode; option))`
const shiftCodes = (list: string) =>
  `map(${list}, [qItem], map(filter(customerId[0].shiftItems, [si], if(qItem.locationCode.id != null, ` +
  'si.locationCode.id == qItem.locationCode.id, false)), [s], option = {}; option.id = s.shiftCode; option.name = s.shiftCode; option))'

/** What both kinds of lines begin with. */
const place = (list: string): FieldDef[] => [
  select('locationCode', 'Location Code', { ...inFilters, dataExpr: siteCodes(list) }),
  picker('designation', 'Designation', 'productName', { ...inFiltersAndReports, textFields: { name: true } }),
  select('shiftCode', 'Shift Code', { dataExpr: shiftCodes(list) }),
]

const price = () => [
  number('qty', 'Qty', { ...inFiltersAndReports, format: '%d' }),
  number('monthlyRate', 'Monthly Rate', inFiltersAndReports),
  number('amount', 'Amount', inFiltersAndReports),
]

const applicableFrom = () => date('from', 'Applicable From', inFiltersAndReports)

export const quotations = starterFolder(() => ({
  row: {
    id: 'quotations',
    label: 'Quotations',
    ...ordinary,
    allowOfflineOperation: false,
    constraints: 'cons.unique("quotationNo")',
    rowTemplate: listCard([
      ['Status:', cardValue('quotationStatus.label')],
      ['Quotation No.:', cardValue('quotationNo')],
      ['Customer:', `Name: ${cardValue('customerId[0].name')}`],
      ['Quotation Type:', cardValue('quotationType.label')],
    ]),
    printPreviewTemplate: quotationTempl(),
  },

  fields: [
    select('quotationStatus', 'Status', 'quotationStatus', {
      ...inFiltersAndReports,
      defaults: 'pending',
      readonlyExpr: 'true',
      notnull: true,
    }),
    text('quotationNo', 'Quotation No.', { ...inFiltersAndReports, defaults: null, visible: true }),
    picker('customerId', 'Customer', 'customerId', {
      ...inFiltersAndReports,
      textFields: { name: true },
      valueField: 'id',
      primaryFilterId: 'name',
    }),
    select('quotationType', 'Quotation Type', 'quotationType', { ...inFiltersAndReports, defaults: null }),
    recordset(
      'quotationItemsWithSSG',
      'Quotation Items With Salary Structure Group',
      [
        ...place('quotationItemsWithSSG'),
        picker('salarystructureGroupId', 'Salary Structure Group Id', 'salarystructureGroupId', {
          ...inFiltersAndReports,
          textFields: { id: true },
          valueField: 'id',
          primaryFilterId: 'id',
          allowSelectAll: false,
          allowMultipleSelection: false,
        }),
        ...price(),
        number('relievingCharges', 'Relieving Charges', inFiltersAndReports),
        applicableFrom(),
        number('totalProductsAmountAfterRelievingCharges', 'Sub Total (After Relieving Charges)', inFilters),
        number('serviceChargeRate', 'Service Charge Rate', inFilters),
        number('serviceCharge', 'Service Charge', inFilters),
        number('totalProductsAmountAfterServiceCharge', 'Sub Total (After Service Charges)', inFilters),
      ],
      { ...inFiltersAndReports, expr: pricing, visibleExpr: 'quotationType.id == "withSSG"' },
    ),
    recordset(
      'quotationItemsWithoutSSG',
      'Quotation Items Without Salary Structure Group',
      [...place('quotationItemsWithoutSSG'), ...price(), applicableFrom()],
      {
        ...inFiltersAndReports,
        expr: 'map (quotationItemsWithoutSSG, [qItem], qItem.amount = qItem.qty * qItem.monthlyRate)',
        visibleExpr: 'quotationType.id == "withoutSSG"',
      },
    ),
  ],

  txns: [
    createTxn({
      txnWorkerHandler: 'vyx_quotations_create',
      actions: 'quotationNo = seq.nextval("quotationNoSeq", "quotationNo = nextval; cons.unique(\\"quotationNo\\")")',
    }),
    editTxn({ txnWorkerHandler: 'vyx_quotations_edit' }),
    statusMove(
      'approve',
      'Approve Quotation',
      { status: 'quotationStatus', from: ['pending', 'rejected'], to: 'approved' },
      { txnServerHandler: 'vyx_quotations_approve' },
    ),
    statusMove('reject', 'Reject Quotation', { status: 'quotationStatus', from: 'pending', to: 'rejected' }),
    txn('print', 'Print', { txnServerHandler: 'vyx_docs_txn_print_preview' }),
    deleteTxn({ txnWorkerHandler: 'vyx_quotations_delete' }),
    // Without it everybody who signs in reads what customers pay.
    viewTxn(),
  ],
}))
