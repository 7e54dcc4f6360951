/**
 * What the documents that move stock have in common. Each folder holds two kinds of them, a first one and its return, with lines of
 * products and a course of approval each.
 */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import {
  createTxn,
  deleteTxn,
  editTxn,
  inFiltersAndReports,
  listTxn,
  number,
  picker,
  type StarterTxn,
  select,
  team,
  text,
  txn,
  viewTxn,
} from './starter-folder'

/** A number with two decimals that people enter or read. */
export const figure = (id: string, label: string, keys?: FieldDef) =>
  number(id, label, { ...inFiltersAndReports, format: '%.2f', isAutoIncrement: false, ...keys })

/** Picks one document or person. */
export const onePicked = {
  ...inFiltersAndReports,
  valueField: 'id',
  absolute: false,
  allowSelectAll: false,
  allowTextFieldEdit: false,
  allowMultipleSelection: false,
}

export const optionalChoice = { ...inFiltersAndReports, valueField: 'id', notnull: false, absolute: false }

/** A document that is neither the one nor the other could never be changed. */
export const requiredType = (id: string) => ({ validExpr: `${id}.id != null`, validFailMsg: 'Choose a type.' })

/** The columns of a line. `leavesStock` is the condition under which its goods go out, so that there must be enough of them. */
export function productColumns({ price, sums, leavesStock }: { price: FieldDef; sums: FieldDef[]; leavesStock: string }): FieldDef[] {
  const column = { ...inFiltersAndReports, format: '%.2f' }
  return [
    picker('productId', 'Product', 'inventoryProducts', {
      ...inFiltersAndReports,
      textFields: { name: true },
      validExpr: 'map(items, [item], if(item.productQty > 0, lengthList(item.productId) > 0, true))',
      validFailMsg: 'Choose a product.',
    }),
    figure('stockInHand', 'Stock In Hand', { readonlyExpr: 'map(items, [i], true)', validFailMsg: 'Validation failed' }),
    select('uom', 'UOM', 'uom', inFiltersAndReports),
    { ...column, ...price },
    number('productQty', 'Quantity', {
      ...column,
      // Without a product there is no stock to compare with.
      validExpr:
        `map(items, [item], if(${leavesStock} and lengthList(item.productId) > 0, ` +
        'if(item.productQty <= item.stockInHand, true, false), true))',
      validFailMsg: 'Quantity exceeded than Stock In Hand',
    }),
    text('description', 'Description', inFiltersAndReports),
    ...sums.map((sum) => ({ ...column, ...sum })),
  ]
}

/** Works out every line. The statements read the line as `item`. */
export const eachLine = (...statements: string[]) => `map(items, [item], ${statements.join('; ')})`

/** An empty value of the line is taken over from its product and stays, whatever becomes of the product. */
export const takenOver = (column: string, from = column) =>
  `item.${column} = if(item.${column} == null, item.productId[0].${from}, item.${column})`

export const unitTakenOver = `item.uom = if(item.uom == null, {}, item.uom); ${takenOver('uom.id')}`

/** What goes out or is ordered keeps the stock that it found. A return shows the present stock until somebody decides on it. */
export const stockShown = (isFirst: string, isReturn: string) =>
  `item.stockInHand = if((${isFirst} and item.stockInHand == null) or (${isReturn} and returnStatus.id == "pending"), ` +
  'item.productId[0].stockInHand, item.stockInHand)'

/** A return begins with the number of the document that was picked and with copies of its lines, or changing them would change it. */
export const takenFrom = (original: string, number: string, isReturn: string) =>
  `${number} = if(${number} != null, ${number}, if(${isReturn}, ${original}[0].${number}, ${number})); ` +
  `items = if((items == null or lengthList(items) == 0) and ${isReturn}, copy(${original}[0].items), items);`

/** Where a document stands begins with `state`. One of the other kind stands nowhere. */
export const beginsWith = (status: string, state: string, isOwn: string, isOther: string) =>
  `${status} = if (${status} != null, ${status}, {}); ` +
  `${status}.id = if(${isOther}, null, if((${isOwn} and ${status}.id == null), "${state}", ${status}.id));`

/** When each kind of document has moved the stock: `{ is: isOrder, status: 'orderStatus', done: 'received' }`. */
interface Course {
  is: string
  status: string
  done: string
}

/**
 * The team writes documents until somebody decides on them. Everybody may delete what has not moved the stock. `steps` lead from
 * one state to the next.
 */
export function stockTxns(folder: 'purchase' | 'inventoryadjustment', first: Course, back: Course, steps: StarterTxn[]): StarterTxn[] {
  const undecided = `${first.status}.id containedIn ["review","rejected"] or ${back.status}.id containedIn ["pending","rejected"]`
  const isOpen = ({ is, status, done }: Course) => `(${is} and ${status}.id != "${done}")`
  const txns = [
    createTxn({ permissions: team, txnWorkerHandler: `vyx_${folder}_create` }),
    editTxn({ permissions: `${team} and (${undecided})`, txnWorkerHandler: `vyx_${folder}_edit` }),
    deleteTxn({ permissions: null, conditions: `${isOpen(first)} or ${isOpen(back)}` }),
    viewTxn({ permissions: team }),
    listTxn({ permissions: team }),
    ...steps,
    txn('print', 'Print', { permissions: null, txnServerHandler: 'vyx_docs_txn_print_preview' }),
  ]
  return txns.map((each, at) => ({ ...each, editable: true, displayOrder: at + 1 }))
}

/** A step of the approval. Give `movesStock` to those with which the goods come in or go out. */
export const step = (id: string, label: string, actions: string, conditions: string, keys?: Partial<StarterTxn>) =>
  txn(id, label, { system: false, txnServerHandler: 'vyx_tracking_txn_edit', actions, conditions, ...keys })

export const movesStock: Partial<StarterTxn> = { txnPostHandler: 'vyx_inventory_txn_post_handler' }
