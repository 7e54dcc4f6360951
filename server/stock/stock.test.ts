import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { configure } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

describe.each(testEngines)('documents about goods on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let boots: number

  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('stores')
    ;[{ id: boots }] = await boss.apply('products', 'create', null, {
      name: 'Boots',
      productType: 'inventory',
      openingStock: 10,
      lowStockQty: 12,
    })
  })
  afterAll(() => test?.close())

  const product = async () => valuesOf((await boss.list('products', { id: boots }))[0])
  const order = (productQty: number) =>
    boss.apply('purchase', 'create', null, { purchaseType: 'purchaseOrder', items: [{ productId: [boots], productQty }] })
  const issue = (productQty: number) =>
    boss.apply('inventoryAdjustments', 'create', null, { adjustmentType: 'issue', items: [{ productId: [boots], productQty }] })

  it('move the stock once, and never below what is there', async () => {
    expect(await product()).toMatchObject({ stockInHand: 10, reorder: true })
    const [{ id }] = await order(30)
    await boss.apply('purchase', 'poApprove', id)
    const received = await Promise.all([1, 2].map(() => boss.apply('purchase', 'poReceive', id)))
    expect(received.filter((answer) => typeof answer === 'string')).toHaveLength(1)
    expect(await product()).toMatchObject({ stockInHand: 40, reorder: false })

    expect(await issue(41)).toBe('422 Boots: Quantity exceeded than Stock In Hand')
    const [[small], [large]] = [await issue(12), await issue(30)]
    await boss.apply('inventoryAdjustments', 'issueApprove', small.id)
    expect(await boss.apply('inventoryAdjustments', 'issueApprove', large.id)).toBe('422 Boots: Quantity exceeded than Stock In Hand')
    expect(idOf(valuesOf((await boss.list('inventoryAdjustments', { id: large.id }))[0]).issueStatus)).toBe('review')
    await boss.apply('products', 'edit', boots, { description: 'Black' })
    expect(await product()).toMatchObject({ stockInHand: 28, description: 'Black' })

    const moves = await test.system.db.rows('select product_id, quantity, doctype_id, record_id from applications.stock_moves order by id')
    expect(moves).toEqual([
      { product_id: boots, quantity: 30, doctype_id: 'purchase', record_id: id },
      { product_id: boots, quantity: -12, doctype_id: 'inventoryAdjustments', record_id: small.id },
    ])
  })

  it('never turn round: nothing is issued, returned or received without a quantity above 0', async () => {
    const before = await product()
    for (const quantity of [-5, 0]) {
      const [{ id }] = await issue(quantity)
      expect(await boss.apply('inventoryAdjustments', 'issueApprove', id)).toBe('422 Boots: Enter a quantity above 0.')
    }
    const [{ id }] = await order(-5)
    await boss.apply('purchase', 'poApprove', id)
    expect(await boss.apply('purchase', 'poReceive', id)).toBe('422 Boots: Enter a quantity above 0.')
    const unnamed = { purchaseType: 'purchaseOrder', items: [{ productQty: 10 }] }
    expect(await boss.apply('purchase', 'create', null, unnamed)).toMatch(/^422 .*Choose a product/)
    expect(await product()).toEqual(before)
  })

  it('bring back no more than went out, however many returns there are', async () => {
    const [{ id: caps }] = await boss.apply('products', 'create', null, { name: 'Caps', productType: 'inventory', openingStock: 10 })
    const stock = async () => valuesOf((await boss.list('products', { id: caps }))[0]).stockInHand
    const enter = async (folder: string, values: object, productQty: number) => {
      const [{ id }] = await boss.apply(folder, 'create', null, { ...values, items: [{ productId: [caps], productQty }] })
      return id
    }
    const adjust = (values: object, productQty: number) => enter('inventoryAdjustments', values, productQty)
    const issue = await adjust({ adjustmentType: 'issue' }, 4)
    await boss.apply('inventoryAdjustments', 'issueApprove', issue)
    const returned = { adjustmentType: 'return', inventoryIssue: [issue] }
    const [part, all, rest] = [await adjust(returned, 3), await adjust(returned, 4), await adjust(returned, 1)]
    const approve = (id: number) => boss.apply('inventoryAdjustments', 'returnApprove', id)
    await approve(part)
    expect(await approve(all)).toBe('422 Caps: 7 would be returned, but only 4 were issued.')
    expect(await stock()).toBe(9)
    await approve(rest)
    expect(await stock()).toBe(10)

    const order = await enter('purchase', { purchaseType: 'purchaseOrder' }, 5)
    for (const step of ['poApprove', 'poReceive']) await boss.apply('purchase', step, order)
    const back = await enter('purchase', { purchaseType: 'purchaseReturn', purchaseOrder: [order] }, 6)
    expect(await boss.apply('purchase', 'prApprove', back)).toBe('422 Caps: 6 would be returned, but only 5 were ordered.')
    expect(await stock()).toBe(15)
  })

  it('bring back nothing that never went out', async () => {
    const [{ id: gloves }] = await boss.apply('products', 'create', null, { name: 'Gloves', productType: 'inventory', openingStock: 10 })
    const before = await product()
    const enter = async (folder: string, values: object, lines: [number, number][]) => {
      const items = lines.map(([id, productQty]) => ({ productId: [id], productQty }))
      return (await boss.apply(folder, 'create', null, { ...values, items }))[0].id
    }
    const issued = await enter('inventoryAdjustments', { adjustmentType: 'issue' }, [[gloves, 4]])
    const returned = (lines: [number, number][]) =>
      enter('inventoryAdjustments', { adjustmentType: 'return', inventoryIssue: [issued] }, lines)
    const approve = async (id: number) => boss.apply('inventoryAdjustments', 'returnApprove', id)
    expect(await approve(await returned([[gloves, 4]]))).toBe('422 Gloves: 4 would be returned, but none were issued.')
    await boss.apply('inventoryAdjustments', 'issueApprove', issued)
    expect(await approve(await returned([[boots, 50]]))).toBe('422 Boots: 50 would be returned, but none were issued.')
    expect(await approve(await returned([[gloves, 4]]))).toHaveLength(1)

    const ordered = await enter('purchase', { purchaseType: 'purchaseOrder' }, [[boots, 5]])
    await boss.apply('purchase', 'poApprove', ordered)
    const back = await enter('purchase', { purchaseType: 'purchaseReturn', purchaseOrder: [ordered] }, [[boots, 5]])
    const refused = '422 Boots: 5 would be returned, but none were received.'
    expect(await boss.apply('purchase', 'prApprove', back)).toBe(refused)
    await boss.apply('purchase', 'delete', ordered)
    expect(await boss.apply('purchase', 'prApprove', back)).toBe(refused)

    // Whoever takes the original out of the form sends the lines that came with it.
    const unnamed = await returned([[boots, 50]])
    await boss.apply('inventoryAdjustments', 'edit', unnamed, { inventoryIssue: [] })
    expect(await approve(unnamed)).toMatch(/^422 Return \d+ has no "Inventory Issue"/)
    await boss.apply('purchase', 'edit', back, { purchaseOrder: [] })
    expect(await boss.apply('purchase', 'prApprove', back)).toMatch(/^422 Return \d+ has no "Purchase Order"/)
    expect(await product()).toEqual(before)
  })

  it('tell what a distributor owes, also after an order changed hands or was deleted', async () => {
    const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
    await configure(test, boss.businessId, {
      folders: { orders: { ...(tree.folders.folder as any)[boss.businessId].orders, enabled: true } },
    })
    const create = async (name: string) => (await boss.apply('partners', 'create', null, { name, groups: ['distributors'] }))[0].id
    const [mill, yard] = [await create('Mill'), await create('Yard')]
    const owing = async (id: number) => (await boss.list('partners', { id }))[0].attributes.ordersSummary?.outstandingAmount
    const [{ id: shirt }] = await boss.apply('products', 'create', null, { name: 'Shirt', price: 250 })
    const [order] = await boss.apply('orders', 'create', null, {
      distributorId: [mill],
      orderItems: [{ productId: [shirt], productQty: 6 }],
      payments: [{ paymentAmount: 500 }],
    })
    expect([await owing(mill), valuesOf(order).outstandingAmount]).toEqual([1000, 1000])
    await boss.apply('orders', 'edit', order.id, { distributorId: [yard] })
    expect([await owing(mill), await owing(yard)]).toEqual([0, 1000])
    await boss.apply('orders', 'delete', order.id)
    expect(await owing(yard)).toBe(0)
  })
})
