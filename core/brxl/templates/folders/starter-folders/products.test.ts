import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { openForm } from 'core/brxl/testing/open-form'
import { createDoctypes, type TxnDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'

it.each([
  ['new, nothing entered', { openingStock: 0, lowStockQty: 0 }, { stockInHand: 0, reorder: true }],
  ['new, with an opening stock', { openingStock: 10, lowStockQty: 4 }, { stockInHand: 10, reorder: false }],
  [
    'stored, opening stock changed',
    { openingStock: 20, stockInHand: 3, lowStockQty: 4, rowCreated: true },
    { stockInHand: 3, reorder: true },
  ],
  ['stored, without a low stock quantity', { stockInHand: 0, lowStockQty: null, rowCreated: true }, { reorder: false }],
  ['with other taxes', { taxes: [{ taxRate: 2 }, { taxRate: 3 }, {}] }, { totalTaxes: 5 }],
])('a product: %s', (_name, values, computed) => {
  expect(openForm('products', { totalTaxes: 0, ...values }).values).toMatchObject(computed)
})

it.each([
  ['services', ['sacCode']],
  ['inventory', ['hsnCode', 'purchasePrice', 'stockInHand', 'reorder']],
  [undefined, []],
])('a taxable product of type %s shows %j', (id, shown) => {
  const { field } = openForm('products', { productType: id && { id }, taxable: true })
  expect(['sacCode', 'hsnCode', 'purchasePrice', 'stockInHand', 'reorder'].filter((key) => field(key).visible)).toEqual(shown)
})

it('anybody may add a product', () => {
  const args = newBusinessArgs({ employeeId: 7, groups: ['guards'] })
  const txns = createDoctypes().queryDoctype(args)<TxnDef[]>('products', [{ permittedTxns: 1 }]) ?? []
  expect(txns.map(({ id }) => id)).toEqual(['create'])
})
