import { openForm, picked } from 'core/brxl/testing/open-form'
import { describe, expect, it } from 'vitest'

type Values = Record<string, unknown>

const boots = { purchasePrice: 100, price: 250, gst: { id: 18 }, totalTaxes: 2, uom: { id: 'piece' }, stockInHand: 5, description: 'Black' }
const line = (productQty: number | undefined, product: Values = boots): Values => ({ productId: picked(product), productQty })

const kinds = {
  order: { doctypeId: 'purchase', values: { purchaseType: { id: 'purchaseOrder' } } },
  purchaseReturn: { doctypeId: 'purchase', values: { purchaseType: { id: 'purchaseReturn' } } },
  issue: { doctypeId: 'inventoryAdjustments', values: { adjustmentType: { id: 'issue' } } },
  issueReturn: { doctypeId: 'inventoryAdjustments', values: { adjustmentType: { id: 'return' } } },
}
const fill = (kind: keyof typeof kinds, values: Values, editIdx?: number) =>
  openForm(kinds[kind].doctypeId, { ...kinds[kind].values, ...values }, { editIdx })

describe('a line', () => {
  it('of an order takes price, unit and taxes from its product', () => {
    const { values } = fill('order', { items: [line(3)] })
    const taken = { productPurchasePrice: 100, uom: { id: 'piece' }, stockInHand: 5, description: 'Black', gst: 18, totalTaxes: 2 }
    expect(values.items).toMatchObject([{ ...taken, tax: 60, amount: 360 }])
    expect(values).toMatchObject({ totalQty: 3, totalTax: 60, totalAmount: 360, orderStatus: { id: 'review' }, returnStatus: { id: null } })
  })

  it('of an issue is priced for sale, without tax', () => {
    const { values } = fill('issue', { items: [line(2), line(1, { price: 100 })] })
    expect(values).toMatchObject({ totalAmount: 600, totalQty: 3, issueStatus: { id: 'review' }, returnStatus: { id: null } })
  })

  it('keeps what it took when its product changes', () => {
    const items = [line(1)]
    fill('order', { items })
    items[0].productId = picked({ purchasePrice: 7, gst: { id: 5 }, stockInHand: 90 })
    fill('order', { items })
    expect(items).toMatchObject([{ productPurchasePrice: 100, stockInHand: 5, amount: 120 }])
  })

  it('costs nothing while it has no quantity or product', () => {
    const { values } = fill('order', { items: [line(undefined), {}] })
    expect(values).toMatchObject({ totalQty: 0, totalTax: 0, totalAmount: 0 })
  })

  it.each([
    ['issue', 6, false],
    ['issue', 5, true],
    ['issueReturn', 6, true],
    ['purchaseReturn', 6, false],
    ['purchaseReturn', 5, true],
    ['order', 6, true],
  ] as const)('of an %s with %s of 5 in stock is valid: %s', (kind, productQty, valid) => {
    const items = [
      { ...line(1), stockInHand: 5 },
      { ...line(productQty), stockInHand: 5 },
    ]
    const quantity = fill(kind, { items }, 1).field('items.productQty')
    expect(quantity).toMatchObject({ valid, validFailMsg: 'Quantity exceeded than Stock In Hand' })
  })

  it.each(['issue', 'purchaseReturn'] as const)('of an %s without a product lacks nothing else', (kind) => {
    const { field } = fill(kind, { items: [{ productId: [], productQty: 3 }] }, 0)
    expect([field('items.productId').valid, field('items.productQty').valid]).toEqual([false, true])
  })
})

it.each(['order', 'issue'] as const)('an %s of ten pieces says of what', (kind) => {
  const isValid = (line: Values) => fill(kind, { items: [line] }, 0).field('items.productId').valid
  expect([{ productQty: 10 }, { productQty: 10, productId: [] }, line(10), {}].map(isValid)).toEqual([false, false, true, true])
})

describe('a return', () => {
  it.each([
    ['purchaseReturn', 'purchaseOrder', 'poNo'],
    ['issueReturn', 'inventoryIssue', 'issueNo'],
  ] as const)('(%s) begins with the number and the lines of the %s, which stays as it was', (kind, pickerId, number) => {
    const original = { [number]: 'N-7', items: [{ ...line(3), stockInHand: 1, amount: 1 }] }
    const before = structuredClone(original)
    const { values, field } = fill(kind, { [pickerId]: picked(original) })
    expect(values).toMatchObject({ [number]: 'N-7', totalQty: 3, returnStatus: { id: 'pending' } })
    expect(field('items').visible).toBe(true)

    const [own] = values.items as Values[]
    own.productQty = 2
    fill(kind, values)
    // Undecided, it shows the stock of today.
    expect(own.stockInHand).toBe(5)
    expect(original).toEqual(before)

    fill(kind, { ...values, [pickerId]: picked({ [number]: 'N-8', items: [line(9)] }) })
    expect(values).toMatchObject({ [number]: 'N-7', items: [{ productQty: 2 }] })
  })

  it('shows no lines before a document is picked', () => {
    const { values, field } = fill('purchaseReturn', { purchaseOrder: [] })
    expect(field('items').visible).toBe(false)
    expect(values).toMatchObject({ totalQty: 0, prDate: expect.any(Date) })
    expect(values.poDate ?? null).toBeNull()
  })
})

it('months of recovery are asked for only where the goods are paid back', () => {
  const shown = (recoverable: unknown) => fill('issue', { recoverable }).field('recoverableMonths').visible
  expect([true, false, null].map(shown)).toEqual([true, false, false])
})
