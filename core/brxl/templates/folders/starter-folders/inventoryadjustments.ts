/** Goods handed out to employees, and taken back. Approving an issue takes from the stock, approving a return adds to it. */
import {
  createTxn,
  date,
  deleteTxn,
  editTxn,
  employeePicker,
  inFiltersAndReports,
  listTxn,
  number,
  picker,
  recordset,
  select,
  starterFolder,
  team,
  text,
  toggle,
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

const isIssue = 'adjustmentType.id == "issue"'
const isReturn = 'adjustmentType.id == "return"'

const onIssues = { ...inFiltersAndReports, visibleExpr: isIssue }
const onReturns = { ...inFiltersAndReports, visibleExpr: isReturn }
const onBoth = { ...inFiltersAndReports, visibleExpr: 'adjustmentType.id != null' }

const choice = { ...optionalChoice, textField: 'label' }

export const inventoryAdjustments = starterFolder(() => ({
  row: {
    id: 'inventoryAdjustments',
    label: 'Inventory Adjustments',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: true,
    enableOfflineOperation: false,
  },

  fields: [
    select('adjustmentType', 'Adjustment Type', 'adjustmentTypes', choice),
    // A return begins with copies of the lines, or changing them would change the issue.
    text('issueNo', 'Issue Number', {
      ...onBoth,
      expr:
        `issueNo = if(issueNo != null, issueNo, if(${isReturn}, inventoryIssue[0].issueNo, issueNo)); ` +
        `items = if((items == null or lengthList(items) == 0) and ${isReturn}, copy(inventoryIssue[0].items), items);`,
    }),
    date('issueDate', 'Issue Date', { ...onIssues, allowNullValue: false, expr: 'issueDate = if(issueDate == null, today, issueDate)' }),
    picker('inventoryIssue', 'Inventory Issue', 'inventoryIssues', {
      ...onePicked,
      defaults: [],
      textFields: { id: true },
      primaryFilterId: 'id',
      visibleExpr: `adjustmentType.id != null and ${isReturn}`,
    }),
    text('returnNo', 'Return Number', onReturns),
    toggle('recoverable', 'Recoverable', onIssues),
    figure('recoverableMonths', 'Recovery Months', { visibleExpr: 'recoverable == true' }),
    date('returnDate', 'Return Date', {
      ...onReturns,
      allowNullValue: false,
      expr: 'returnDate = if(returnDate == null, today, returnDate)',
    }),
    employeePicker('employeeId', 'Employee', { ...onePicked, ...onIssues }),
    picker('beltNoPicker', 'Belt No', 'invAdjBeltNoPicker', {
      ...onePicked,
      ...onIssues,
      preload: true,
      readonlyExpr: 'true',
      textFields: { beltNo: true },
      primaryFilterId: 'beltNo',
    }),
    recordset(
      'items',
      'Items',
      productColumns({
        price: number('productSellPrice', 'Sell Price'),
        sums: [number('amount', 'Amount')],
        leavesStock: isIssue,
      }),
      {
        ...inFiltersAndReports,
        visibleExpr: `(${isIssue}) or (${isReturn} and lengthList(inventoryIssue) > 0)`,
        expr: eachLine(
          takenOver('productSellPrice', 'price'),
          stockShown(isIssue, isReturn),
          unitTakenOver,
          takenOver('description'),
          'item.amount = item.productSellPrice * item.productQty',
        ),
      },
    ),
    figure('totalAmount', 'Total Amount', { ...onBoth, expr: 'totalAmount = reduce(items, [sum, aAj], sum + aAj.amount, 0)' }),
    figure('totalQty', 'Total Quantity', { ...onBoth, expr: 'totalQty = reduce(items, [sum, aDj], sum + aDj.productQty, 0)' }),
    text('resaonToReturn', 'Reason To Return', onReturns),
    select('issueStatus', 'Issue Status', 'invAdjIssueStatus', {
      ...choice,
      ...onIssues,
      defaults: null,
      readonlyExpr: 'true',
      expr:
        'issueStatus = if (issueStatus != null, issueStatus, {}); ' +
        `issueStatus.id = if(${isReturn}, null, if((${isIssue} and issueStatus.id == null), "review", issueStatus.id));`,
    }),
    select('returnStatus', 'Return Status', 'invAdjReturnStatus', {
      ...choice,
      ...onReturns,
      defaults: null,
      readonlyExpr: 'true',
      expr:
        'returnStatus = if (returnStatus != null, returnStatus, {}); ' +
        `returnStatus.id = if(${isIssue} , null, if((${isReturn} and returnStatus.id == null), "pending", returnStatus.id));`,
    }),
  ],

  txns: inMenuOrder([
    createTxn({ permissions: team, txnWorkerHandler: 'vyx_inventoryadjustment_create' }),
    editTxn({
      permissions: `${team} and (issueStatus.id containedIn ["review","rejected"] or returnStatus.id containedIn ["pending","rejected"])`,
      txnWorkerHandler: 'vyx_inventoryadjustment_edit',
    }),
    deleteTxn({
      permissions: null,
      conditions: `(${isIssue} and issueStatus.id != "issued") or (${isReturn} and returnStatus.id != "returned")`,
    }),
    viewTxn({ permissions: team }),
    listTxn({ permissions: team }),
    step(
      'issueApprove',
      'Approve Issue',
      'issueStatus = "issued"',
      `${isIssue} and issueStatus.id containedIn ["review", "rejected"]`,
      movesStock,
    ),
    step('issueReject', 'Reject Issue', 'issueStatus = "rejected"', 'issueStatus.id == "review"'),
    step('issueReview', 'Review', 'issueStatus = "review"', 'issueStatus.id == "rejected"', { permissions: team }),
    step(
      'returnApprove',
      'Approve Return',
      'returnStatus = "returned"',
      `${isReturn} and returnStatus.id containedIn ["pending", "rejected"]`,
      movesStock,
    ),
    step('returnReject', 'Reject Return', 'returnStatus = "rejected"', 'returnStatus.id == "pending"'),
    txn('print', 'Print', { permissions: null, txnServerHandler: 'vyx_docs_txn_print_preview' }),
  ]),
}))
