/** What the documents that move stock have in common: lines of products, and two courses of approval. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { inFiltersAndReports, number, picker, type StarterTxn, select, text, txn } from './starter-folder'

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

/** The columns of a line. `leavesStock` is the condition under which its goods go out, so that there must be enough of them. */
export function productColumns({ price, sums, leavesStock }: { price: FieldDef; sums: FieldDef[]; leavesStock: string }): FieldDef[] {
  const column = { ...inFiltersAndReports, format: '%.2f' }
  return [
    picker('productId', 'Product', 'inventoryProducts', { ...inFiltersAndReports, textFields: { name: true } }),
    figure('stockInHand', 'Stock In Hand', { readonlyExpr: 'map(items, [i], true)', validFailMsg: 'Validation failed' }),
    select('uom', 'UOM', 'uom', inFiltersAndReports),
    { ...column, ...price },
    number('productQty', 'Quantity', {
      ...column,
      validExpr: `map(items, [item], if(${leavesStock}, if(item.productQty <= item.stockInHand, true, false), true))`,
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

/** A step of the approval. Give `movesStock` to those with which the goods come in or go out. */
export const step = (id: string, label: string, actions: string, conditions: string, keys?: Partial<StarterTxn>) =>
  txn(id, label, { system: false, txnServerHandler: 'vyx_tracking_txn_edit', actions, conditions, ...keys })

export const movesStock: Partial<StarterTxn> = { txnPostHandler: 'vyx_inventory_txn_post_handler' }

export const inMenuOrder = (txns: StarterTxn[]) => txns.map((each, at) => ({ ...each, editable: true, displayOrder: at + 1 }))
