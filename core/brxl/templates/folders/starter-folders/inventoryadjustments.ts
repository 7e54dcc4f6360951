/** Goods handed out to employees, and taken back. Approving an issue takes from the stock, approving a return adds to it. */
import {
  date,
  employeePicker,
  inFiltersAndReports,
  number,
  ordinary,
  picker,
  recordset,
  select,
  starterFolder,
  team,
  text,
  toggle,
} from './starter-folder'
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
    ...ordinary,
    allowOfflineOperation: true,
  },

  fields: [
    select('adjustmentType', 'Adjustment Type', 'adjustmentTypes', { ...choice, ...requiredType('adjustmentType') }),
    text('issueNo', 'Issue Number', {
      ...onBoth,
      expr: takenFrom('inventoryIssue', 'issueNo', isReturn),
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
      expr: beginsWith('issueStatus', 'review', isIssue, isReturn),
    }),
    select('returnStatus', 'Return Status', 'invAdjReturnStatus', {
      ...choice,
      ...onReturns,
      defaults: null,
      readonlyExpr: 'true',
      expr: beginsWith('returnStatus', 'pending', isReturn, `${isIssue} `),
    }),
  ],

  txns: stockTxns(
    'inventoryadjustment',
    { is: isIssue, status: 'issueStatus', done: 'issued' },
    { is: isReturn, status: 'returnStatus', done: 'returned' },
    [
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
    ],
  ),
}))
