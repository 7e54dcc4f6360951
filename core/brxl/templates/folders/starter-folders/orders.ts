/** What distributors ordered, what was dispatched to them and what they paid. */
import {
  bold,
  businessHeading,
  dateValue,
  linesTable,
  numberValue,
  partnerAddress,
  printPage,
  rule,
  sideBySide,
  value,
} from './print-layout'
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
  type StarterTxn,
  starterFolder,
  text,
} from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    sideBySide(partnerAddress('distributorId'), [
      ['Order No.:', bold(value('fields.orderNo'))],
      ['Order Date:', dateValue('row.txnDate')],
    ]),
    rule,
    linesTable('fields.orderItems', [
      ['S.NO.', value('index + 1')],
      ['PRODUCT', value('item.productId[0].name')],
      ['QTY', value('item.productQty'), 'right'],
      ['RATE', numberValue('item.productRate'), 'right'],
      ['VALUE', numberValue('item.productValue'), 'right'],
    ]),
    rule,
    `<div style="text-align: right; padding-right: 6px;">Order Value: ${bold(numberValue('fields.orderAmount'))}</div>`,
  )

const product = (id: string) => picker(id, 'Product', 'productId', { textFields: { name: true } })

/** Keeps what the distributor owes up to date. */
const balanced: Partial<StarterTxn> = { txnPostHandler: 'vyx_orders_txn_post_handler' }

export const orders = starterFolder(() => ({
  row: {
    id: 'orders',
    label: 'Orders',
    ...ordinary,
    allowOfflineOperation: false,
    iconPath: 'orders.png',
    constraints: 'cons.unique("orderNo")',
    printPreviewTemplate: printLayout(),
  },

  fields: [
    picker('distributorId', 'Distributor', 'distributorId', { ...inFiltersAndReports, textFields: { name: true } }),
    text('orderNo', 'Order Number', inFilters),
    recordset(
      'orderItems',
      'Order Items',
      [
        product('productId'),
        number('productQty', 'Qty', { format: '%d' }),
        number('productRate', 'Product Rate'),
        number('productValue', 'Value'),
      ],
      {
        expr: 'map (orderItems, [oItem], oItem.productRate = oItem.productId[0].price; oItem.productValue = oItem.productRate * oItem.productQty)',
      },
    ),
    number('orderAmount', 'Order Value', {
      ...inFiltersAndReports,
      expr: 'orderAmount = reduce (orderItems, [sum, oItem], sum + oItem.productValue, 0)',
      format: '%.2f',
      visible: true,
      defaults: null,
      isAutoIncrement: null,
    }),
    recordset('dispatchedItems', 'Dispatched Items', [
      date('dispatchedDate', 'Dispatch Date'),
      product('dispatchedProduct'),
      number('dispatchedQty', 'Qty', { format: '%d' }),
    ]),
    recordset('payments', 'Payments', [date('paymentDate', 'Payment Date'), number('paymentAmount', 'Payment Amount', { format: '%f' })]),
    number('outstandingAmount', 'Outstanding Amount', {
      readonlyExpr: 'true',
      expr: 'outstandingAmount = if(distributorId[0].id != null, distributorId[0].attributes.ordersSummary.outstandingAmount, 0)',
    }),
  ],

  txns: [
    createTxn({
      ...balanced,
      actions: 'orderNo = seq.nextval("orderNoSeq", "orderNo = nextval; cons.unique(\\"orderNo\\")")',
      txnPrefillConfig: {
        handler: 'recordset-prefill.html',
        pageTitle: 'Select Products',
        recordsetId: 'orderItems',
        primaryDocpickerId: 'productId',
        inputFieldIds: ['productQty'],
      },
    }),
    editTxn({ ...balanced, permissions: null }),
    deleteTxn({ ...balanced, permissions: null }),
  ],
}))
