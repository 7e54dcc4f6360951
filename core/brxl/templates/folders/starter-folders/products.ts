/** What a business buys, stocks and sells, and the designations under which it deploys people. */
import {
  createTxn,
  deleteTxn,
  editTxn,
  inFilters,
  inFiltersAndReports,
  inNeither,
  listTxn,
  number,
  recordset,
  select,
  spreadsheetTxns,
  starterFolder,
  team,
  text,
  toggle,
  unnumbered,
  viewTxn,
} from './starter-folder'

const designation = { ...inFiltersAndReports, defaults: 'false', visibleExpr: 'productCategory.id == "manPower"' }
const goods = { ...inFiltersAndReports, visibleExpr: 'productType.id != null and productType.id != "services"', isAutoIncrement: false }
const stock = { ...goods, defaults: 0, format: '%.2f' }
const taxed = { ...inFiltersAndReports, visibleExpr: 'taxable == true' }

const lowOnStock = '((stockInHand != null and lowStockQty != null) and (stockInHand <= lowStockQty))'

export const products = starterFolder(() => ({
  row: {
    id: 'products',
    label: 'Products',
    canDisable: false,
    canShare: true,
    copyFrom: false,
    allowOfflineOperation: false,
    iconPath: 'products.png',
  },

  fields: [
    text('code', 'Product Code', inFiltersAndReports),
    text('keywords', 'Keywords', inFiltersAndReports),
    text('description', 'Description', inFiltersAndReports),
    select('productType', 'Type Of Product', 'productType', inFiltersAndReports),
    select('productCategory', 'Category', 'category', inFiltersAndReports),
    select('productSubCategory', 'Sub Category', 'subCategory', inFiltersAndReports),
    toggle('pfDeduction', 'Deduct Pf', designation),
    toggle('esiDeduction', 'Deduct Esi', designation),
    select('uom', 'UOM', 'uom', inFiltersAndReports),
    select('currencyId', 'Currency', {
      ...inFiltersAndReports,
      source: { url: '/common/currencies-list' },
      textField: 'description',
      valueField: 'id',
      defaults: 5,
      placeholder: 'Select Currency',
    }),
    number('purchasePrice', 'Purchase Price', goods),
    unnumbered(number('price', 'Sell Price', inFiltersAndReports)),
    toggle('taxable', 'Taxable', { ...inFiltersAndReports, defaults: false }),
    select('gst', 'GST Applicable', 'gst', taxed),
    text('hsnCode', 'HSN Code', {
      ...inFiltersAndReports,
      visibleExpr: '(productType.id == "inventory" or productType.id == "nonInventory") and taxable == true',
    }),
    text('sacCode', 'SAC Code', { ...inFiltersAndReports, visibleExpr: 'productType.id == "services" and taxable == true' }),
    recordset('taxes', 'Other taxes Applicable', [text('taxName', 'Tax Name'), number('taxRate', 'Tax Rate')], taxed),
    number('totalTaxes', 'Total Taxes (except GST)', {
      ...taxed,
      defaults: 0,
      expr: 'totalTaxes = reduce (taxes, [sum, tax], sum + tax.taxRate, 0)',
    }),
    number('openingStock', 'Opening Stock', stock),
    // Follows the opening stock until the product is stored. From then on only approved documents move it.
    number('stockInHand', 'Stock In Hand', {
      ...stock,
      readonlyExpr: 'true',
      expr: 'stockInHand = if(rowCreated != true, openingStock, stockInHand);',
    }),
    number('lowStockQty', 'Low Stock Quantity', { ...stock, expr: `reorder = if(${lowOnStock}, true, false);` }),
    toggle('reorder', 'Reorder', { ...inFiltersAndReports, visibleExpr: goods.visibleExpr, defaults: false, readonly: true }),
    toggle('forSell', 'For Sell', { ...inFiltersAndReports, defaults: true }),
    toggle('forPurchase', 'For Purchase', { ...inFiltersAndReports, defaults: true }),
    recordset('comments', 'Notes', [text('comment', 'Comment')], inFilters),
    text('rowCreated', 'Row Created', {
      ...inNeither,
      visibleExpr: 'false',
      readonly: true,
      expr: 'rowCreated = if(rowCreated == null, null, rowCreated);',
    }),
  ],

  txns: [
    createTxn({ permissions: null, editable: true, actions: 'rowCreated = true', txnWorkerHandler: 'vyx_products_create' }),
    viewTxn({ permissions: team }),
    editTxn({ txnWorkerHandler: 'vyx_products_edit' }),
    listTxn({ permissions: team }),
    deleteTxn(),
    ...spreadsheetTxns(),
  ],
}))
