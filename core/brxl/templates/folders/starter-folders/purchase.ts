/** Orders to suppliers, and returns of what was delivered. Receiving an order adds to the stock, approving a return takes from it. */
import {
  createTxn,
  date,
  deleteTxn,
  editTxn,
  inFiltersAndReports,
  listTxn,
  number,
  picker,
  recordset,
  select,
  starterFolder,
  team,
  text,
  txn,
  viewTxn,
} from './starter-folder'
import {
  eachLine,
  figure,
  inMenuOrder,
  movesStock,
  onePicked,
  optionalChoice,
  productColumns,
  step,
  stockShown,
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
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: false,
    enableOfflineOperation: false,
  },

  fields: [
    select('purchaseType', 'Purchase Type', 'purchaseTypes', choice),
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
    // A return begins with copies of the lines, or changing them would change the order.
    text('poNo', 'PO Number', {
      ...onBoth,
      expr:
        `poNo = if(poNo != null, poNo, if(${isReturn}, purchaseOrder[0].poNo, poNo)); ` +
        `items = if((items == null or lengthList(items) == 0) and ${isReturn}, copy(purchaseOrder[0].items), items);`,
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
      expr:
        'orderStatus = if (orderStatus != null, orderStatus, {}); ' +
        `orderStatus.id = if(${isReturn}, null, if((${isOrder} and orderStatus.id == null), "review", orderStatus.id));`,
    }),
    select('returnStatus', 'Return Status', 'purchaseReturnStatus', {
      ...choice,
      ...onReturns,
      defaults: null,
      readonlyExpr: 'true',
      expr:
        'returnStatus = if (returnStatus != null, returnStatus, {}); ' +
        `returnStatus.id = if(${isOrder} , null, if((${isReturn} and returnStatus.id == null), "pending", returnStatus.id));`,
    }),
  ],

  txns: inMenuOrder([
    createTxn({ permissions: team, txnWorkerHandler: 'vyx_purchase_create' }),
    editTxn({
      permissions: `${team} and (orderStatus.id containedIn ["review","rejected"] or returnStatus.id containedIn ["pending","rejected"])`,
      txnWorkerHandler: 'vyx_purchase_edit',
    }),
    deleteTxn({
      permissions: null,
      conditions: `(${isOrder} and orderStatus.id != "received") or (${isReturn} and returnStatus.id != "approved")`,
    }),
    viewTxn({ permissions: team }),
    listTxn({ permissions: team }),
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
    txn('print', 'Print', { permissions: null, txnServerHandler: 'vyx_docs_txn_print_preview' }),
  ]),
}))
