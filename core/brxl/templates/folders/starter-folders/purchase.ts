/** Orders to suppliers, and returns of what was delivered. Receiving an order adds to the stock, approving a return takes from it. */
import { date, inFiltersAndReports, number, ordinary, picker, recordset, select, starterFolder, team, text } from './starter-folder'
import {
  beginsWith,
  eachLine,
  figure,
  movesStock,
  onePicked,
  optionalChoice,
  productColumns,
  requiredType,
  step,
  stockShown,
  stockTxns,
  takenFrom,
  takenOver,
  unitTakenOver,
} from './stock-documents'

const isOrder = 'purchaseType.id == "purchaseOrder"'
const isReturn = 'purchaseType.id == "purchaseReturn"'

const onOrders = { ...inFiltersAndReports, visibleExpr: isOrder }
const onReturns = { ...inFiltersAndReports, visibleExpr: isReturn }
const onBoth = { ...inFiltersAndReports, visibleExpr: 'purchaseType.id != null' }

const choice = { ...optionalChoice, textFields: { label: true } }

export const purchase = starterFolder(() => ({
  row: {
    id: 'purchase',
    label: 'Purchase',
    ...ordinary,
    allowOfflineOperation: false,
  },

  fields: [
    select('purchaseType', 'Purchase Type', 'purchaseTypes', { ...choice, ...requiredType('purchaseType') }),
    picker('purchaseOrder', 'Purchase Order', 'purchaseOrders', {
      ...onePicked,
      ...onReturns,
      defaults: [],
      textFields: { id: true },
      primaryFilterId: 'id',
    }),
    text('invoiceTo', 'Invoice To', onOrders),
    text('invoiceNo', 'Invoice Number', onReturns),
    text('shipTo', 'Ship To', onOrders),
    text('poNo', 'PO Number', {
      ...onBoth,
      expr: takenFrom('purchaseOrder', 'poNo', isReturn),
    }),
    date('poDate', 'PO Date', { ...onOrders, allowNullValue: false, expr: `poDate = if((${isOrder} and poDate == null), today, poDate)` }),
    date('prDate', 'PR Date', {
      ...onReturns,
      allowNullValue: false,
      expr: `prDate = if((${isReturn} and prDate == null), today, prDate)`,
    }),
    text('referenceNo', 'Reference Number', onOrders),
    date('referenceDate', 'Reference Date', { ...onOrders, allowNullValue: false }),
    select('paymentTerm', 'Payment Term', 'paymentTerms', {
      ...choice,
      ...onOrders,
      defaults: 'na',
      validFailMsg: 'Validation failed',
    }),
    date('deliverySchedule', 'Delivery Schedule', { ...onOrders, allowNullValue: false }),
    select('paymentMode', 'Payment Mode', 'paymentModes', { ...choice, ...onOrders }),
    text('returnToLocation', 'Return To Location', onReturns),
    text('shipVia', 'Ship Via', onReturns),
    picker('supplier', 'Supplier', 'suppliers', {
      ...onePicked,
      defaults: [],
      textFields: { name: true },
      primaryFilterId: 'name',
      visibleExpr: `purchaseType.id != null and ${isOrder}`,
    }),
    recordset(
      'items',
      'Items',
      productColumns({
        price: number('productPurchasePrice', 'Purchase Price'),
        sums: [number('tax', 'TAX'), number('amount', 'Amount')],
        leavesStock: isReturn,
      }),
      {
        ...inFiltersAndReports,
        visibleExpr: `(${isOrder}) or (${isReturn} and lengthList(purchaseOrder) > 0)`,
        expr: eachLine(
          takenOver('productPurchasePrice', 'purchasePrice'),
          unitTakenOver,
          stockShown(isOrder, isReturn),
          takenOver('description'),
          takenOver('gst', 'gst.id'),
          takenOver('totalTaxes'),
          'item.tax = ((item.productPurchasePrice * (item.gst + item.totalTaxes)) / 100) * item.productQty',
          'item.amount = (item.productPurchasePrice * item.productQty) + item.tax',
        ),
      },
    ),
    figure('totalQty', 'Total Quantity', {
      ...onBoth,
      expr: 'totalQty = reduce(items, [sum, currentValue2], sum + currentValue2.productQty, 0)',
    }),
    figure('totalTax', 'Total Tax', { ...onBoth, expr: 'totalTax = reduce(items, [sum, iPs], sum + iPs.tax, 0)' }),
    figure('totalAmount', 'Total Amount', { ...onBoth, expr: 'totalAmount = reduce(items, [sum, iMs], sum + iMs.amount, 0)' }),
    text('reasonReturn', 'Reason to Return', onReturns),
    select('orderStatus', 'Order Status', 'purchaseOrderStatus', {
      ...choice,
      ...onOrders,
      defaults: null,
      readonlyExpr: 'true',
      expr: beginsWith('orderStatus', 'review', isOrder, isReturn),
    }),
    select('returnStatus', 'Return Status', 'purchaseReturnStatus', {
      ...choice,
      ...onReturns,
      defaults: null,
      readonlyExpr: 'true',
      expr: beginsWith('returnStatus', 'pending', isReturn, `${isOrder} `),
    }),
  ],

  txns: stockTxns(
    'purchase',
    { is: isOrder, status: 'orderStatus', done: 'received' },
    { is: isReturn, status: 'returnStatus', done: 'approved' },
    [
      step('poApprove', 'Approve', 'orderStatus = "approved"', `${isOrder} and orderStatus.id containedIn ["review", "rejected"]`),
      step('poReject', 'Reject', 'orderStatus = "rejected"', 'orderStatus.id == "review"'),
      step('poReview', 'Review', 'orderStatus = "review"', 'orderStatus.id == "rejected"', { permissions: team }),
      step('poReceive', 'Order Receive', 'orderStatus = "received"', `${isOrder} and orderStatus.id == "approved"`, movesStock),
      step('poReturn', 'Order Return', 'orderStatus = "returned"', `${isOrder} and orderStatus.id == "approved"`),
      step(
        'prApprove',
        'Approve',
        'returnStatus = "approved"',
        `${isReturn} and returnStatus.id containedIn ["pending", "rejected"]`,
        movesStock,
      ),
      step('prReject', 'Reject', 'returnStatus = "rejected"', 'returnStatus.id == "pending"'),
    ],
  ),
}))
