import { vyxUtility } from 'core/utils/vyx-utility'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { bySeries } from './gstr1'

let test: TestServer
let boss: TestClient & { businessId: number; employeeId: number }
beforeAll(async () => {
  test = await openTestServer()
  boss = await test.signUp('north')
})
afterAll(() => test?.close())

/** The id of a new record. */
const make = async (folder: string, values: object): Promise<number> => {
  const made = await boss.apply(folder, 'create', null, values)
  if (typeof made === 'string') throw new Error(made)
  return made[0].id
}

const saveSettings = (edits: object) => boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })

describe('The GSTR-1 return', () => {
  const period = { reportType: 'gstr1', month: { id: '08', label: 'Aug' }, year: '2026', doctypeId: 'invoices' }
  const read = async (asked: object = {}) => (await boss.post('/reports/getGstr1Report', { ...period, ...asked })).body
  const cells = ({ header, rows }: any, ...ids: string[]) =>
    rows.map((row: unknown[]) => ids.map((id) => row[header.findIndex((column: object) => id in column)]))

  it('puts each line into its section, and tells which numbers were cancelled', async () => {
    const profile = { name: 'North Ltd', state: 'Maharashtra' }
    await saveSettings({ [`resources.profile.${boss.businessId}.profile`]: profile })
    const service = { productType: 'services', taxable: true }
    const guard = await make('products', { ...service, name: 'Guard', gst: '18', sacCode: '998525' })
    const officer = await make('products', { ...service, name: 'Officer', gst: '12', sacCode: '998521' })
    const gunman = await make('products', { ...service, name: 'Gunman', gst: '18', sacCode: '998525' })
    const trainer = await make('products', { ...service, name: 'Trainer', taxable: false })
    const gstInItems = [{ gstIn: '27AAACA1111A1Z1', state: 'Maharashtra' }]
    const acme = await make('partners', { name: 'Acme', state: 'Maharashtra', gstInItems })
    const mills = await make('partners', { name: 'Baroda Mills', state: 'Gujarat' })
    const bill = (customerId: number, ...lines: [designation: number, dailyRate: number][]) =>
      make('invoices', {
        ...{ txnDate: '2026-08-31T06:00:00Z', month: '08', year: '2026', serviceChargeRate: 8, customerId: [customerId] },
        ...(customerId === acme && { cgstIn: gstInItems[0].gstIn, cBillingState: 'Maharashtra' }),
        invoiceItems: lines.map(([designation, dailyRate]) => ({ designation: [designation], dailyRate, attendanceDays: 1, qty: 1 })),
      })
    await bill(acme, [gunman, 10_000], [officer, 5_000])
    await bill(mills, [guard, 300_000])
    const third = await bill(mills, [guard, 5_000])
    await bill(acme, [guard, 5_000], [trainer, 700])

    const report = await read()
    expect(Object.keys(report)).toHaveLength(19)
    expect(cells(report.b2b, 'invoiceNo', 'txnDate', 'state', 'totalPayable', 'gst', 'taxableAmount')).toEqual([
      ['1', '31-Aug-2026', '27-Maharashtra', 18_792, 18, 10_800],
      ['1', '31-Aug-2026', '27-Maharashtra', 18_792, 12, 5_400],
      ['4', '31-Aug-2026', '27-Maharashtra', 7_128, 18, 5_400],
    ])
    expect(cells(report.b2cl, 'state', 'totalPayable')).toEqual([['24-Gujarat', 382_320]])
    expect(cells(report.b2cs, 'type', 'state', 'gst', 'taxableAmount')).toEqual([['OE', '24-Gujarat', 18, 5_400]])
    expect(cells(report.exemp, 'nilRate', 'exempted')).toEqual([
      [0, 0],
      [0, 756],
      [0, 0],
      [0, 0],
    ])
    expect(cells(report.hsn, 'hsnCode', 'description', 'uqc', 'qty', 'taxableAmount', 'igstAmt', 'cgstAmt', 'sgstAmt')).toEqual([
      ['998521', 'Officer', 'NA', 1, 5_400, 0, 324, 324],
      ['998525', 'Guard', 'NA', 4, 345_600, 59_292, 1_458, 1_458],
    ])
    expect(report.docs.rows).toEqual([['Invoices for outward supply', '1', '4', 4, 0]])
    expect(report.cdnr.rows).toEqual([])

    await boss.apply('invoices', 'delete', third)
    const after = await read({ month: '08' })
    expect(after.docs.rows).toEqual([['Invoices for outward supply', '1', '4', 4, 1]])
    expect(after.b2cs.rows).toEqual([])
    expect((await read({ month: '07' })).docs.rows).toEqual([])
  })

  it('has the amount that is printed on the invoice', async () => {
    const dated = { txnDate: '2026-05-10T06:00:00Z', month: '05', year: '2026', cgstIn: '27AAACA1111A1Z1' }
    await make('invoices', { ...dated, invoiceItems: [{ dailyRate: 1180.885, attendanceDays: 1 }] })
    const printed = Number(vyxUtility.applyFormat('%.2f', 1180.885))
    expect(cells((await read({ month: '05' })).b2b, 'totalPayable')).toEqual([[printed]])
  })

  it('has the invoices that are dated in the month, whatever month they are for', async () => {
    const work = { month: '12', year: '2025', invoiceItems: [] }
    const [, late] = [
      await make('invoices', { ...work, txnDate: '2025-12-31T23:50:00+05:30' }),
      await make('invoices', { ...work, txnDate: '2026-01-01T00:10:00+05:30' }),
    ]
    const counts = async (month: string, year: string) => (await read({ month, year })).docs.rows.map((row: unknown[]) => row.slice(3))
    expect([await counts('12', '2025'), await counts('01', '2026')]).toEqual([[[1, 0]], [[1, 0]]])
    await boss.apply('invoices', 'delete', late)
    expect([await counts('12', '2025'), await counts('01', '2026')]).toEqual([[[1, 0]], [[1, 1]]])
  })

  it('has the columns of the business, and refuses what it cannot work with', async () => {
    const { resources }: any = await test.system.settings.treeOf(test.system.db, boss.businessId)
    const { gstr1 } = resources.report[boss.businessId]
    const saveSection = (b2b: object) =>
      saveSettings({ [`resources.report.${boss.businessId}.gstr1`]: { ...gstr1, exprBag: { b2b: { ...gstr1.exprBag.b2b, ...b2b } } } })
    await saveSection({ header: [{ name: 'Customer' }, 'Remarks'] })
    const { b2b, hsn } = await read()
    expect(b2b.rows[0]).toEqual(['Acme', ''])
    expect(hsn.rows).toHaveLength(2)
    expect(await read({ month: '13' })).toEqual({ message: 'Please choose a month and a year.' })
    await saveSection({ b2bBrixel: 'gstNumber != null' })
    expect((await read()).message).toContain('The condition of "b2b" cannot be used.')
  })

  it('counts numbers on behind what they begin with', () => {
    const numbers = { issued: ['A/9', 'A/10', 'B-1', ''], deleted: ['A/11'] }
    expect(bySeries(numbers).map(({ srNoFrom, srNoTo, totalNumber, cancelled }) => [srNoFrom, srNoTo, totalNumber, cancelled])).toEqual([
      ['A/9', 'A/11', 3, 1],
      ['B-1', 'B-1', 1, 0],
    ])
  })
})

describe('The stock register', () => {
  const read = async (asked: object) => (await boss.post('/reports/getInventoryStockRegister', asked)).body

  it('counts back from what is in hand', async () => {
    const boots = await make('products', { name: 'Boots', code: 'B1', productType: 'inventory', openingStock: 25 })
    await make('products', { name: 'Cap', productType: 'inventory' })
    const items = (productQty: number) => ({ items: [{ productId: [boots], productQty }] })
    const order = await make('purchase', { purchaseType: 'purchaseOrder', poNo: 'PO-7', ...items(30) })
    for (const step of ['poApprove', 'poReceive']) await boss.apply('purchase', step, order)
    const issue = await make('inventoryAdjustments', { adjustmentType: 'issue', ...items(12) })
    await boss.apply('inventoryAdjustments', 'issueApprove', issue)
    const back = await make('inventoryAdjustments', { adjustmentType: 'return', inventoryIssue: [issue], ...items(2) })
    await boss.apply('inventoryAdjustments', 'returnApprove', back)
    for (const [day, record] of Object.entries({ '2026-08-04': order, '2026-08-06': issue, '2026-08-09': back }))
      await test.system.db.rows('update applications.stock_moves set moved_on = $1::date where record_id = $2', [day, record])

    const week = { start: '2026-07-31T18:30:00.000Z', end: '2026-08-06T18:30:00.000Z', productId: [] }
    const summary = await read({ ...week, stockRegisterMode: { id: 'summary' } })
    expect(summary).toEqual([
      { productCode: 'B1', productName: 'Boots', start: week.start, end: week.end, openingStock: 25, in: 30, out: 12, balance: 43 },
    ])
    const [{ registerRows, totals }] = await read({ ...week, stockRegisterMode: { id: 'dayWise' } })
    expect(registerRows).toEqual([
      { txnDate: '2026-08-03T18:30:00.000Z', particular: 'Purchase Order PO-7', openingStock: 25, in: 30, out: 0, balance: 55 },
      { txnDate: '2026-08-05T18:30:00.000Z', particular: `Issue ${issue}`, openingStock: 55, in: 0, out: 12, balance: 43 },
    ])
    expect(totals).toMatchObject({ openingStock: 25, in: 30, out: 12, balance: 43 })
    expect(await read({ start: week.start, stockRegisterMode: 'dayWise' })).toEqual([])
    expect(await read({ start: week.start, productId: [{ id: boots }] })).toMatchObject([{ registerRows: [], totals: { balance: 25 } }])
    expect(await read({ start: week.end, end: week.start })).toEqual({ message: 'The register ends before it starts.' })

    const columns = { header: [{ key: 'productName', label: 'P. Name' }] }
    const exported = (dataRows: unknown[]) =>
      boss.post('/tracking/getExportUrl', { dataRows, exportType: 'xls', stockRegisterMode: 'summary', columns })
    expect((await exported(summary)).body.file).toMatch(/^Stock_Register_[\d-]+\.xlsx$/)
    expect(await exported([{ registerRows: Array(20_000).fill({}) }])).toMatchObject({
      status: 422,
      body: { message: expect.stringContaining('up to 20,000 rows') },
    })
  })
})

describe('The site visit report', () => {
  const read = async (asked: object) => (await boss.post('/reports/svr-visit', { reportingModel: 'svrVisit', ...asked })).body

  it('counts the visits of a business day', async () => {
    const [asha, idle] = await store(
      test,
      boss.businessId,
      'employees',
      ['Asha', 'Idle'].map((employeeName) => ({ customFields: { employeeName } })),
    )
    const acme = await make('partners', { name: 'Acme Ltd' })
    const visit = (time: string, ...customerId: number[]) => ({
      txnDate: `2026-08-${time}+05:30`,
      createdBy: asha,
      customFields: { customerId },
    })
    const atAcme = ['20T00:00', '20T12:00', '20T23:50', '21T00:10'].map((time) => visit(time, acme))
    await store(test, boss.businessId, 'SVR', [...atAcme, visit('20T13:00')])

    const customer = [
      { name: 'Acme Ltd', count: 3 },
      { name: '', count: 1 },
    ]
    const date = '2026-08-19T18:30:00.000Z'
    expect(await read({ date })).toEqual([{ name: 'Asha', total: 4, customer }])
    expect(await read({ date, teamIds: [{ id: idle }, { id: asha }] })).toEqual([
      { name: 'Asha', total: 4, customer },
      { name: 'Idle', total: 0, customer: [] },
    ])
    expect(await read({ date: '2026-08-20T18:30:00.000Z' })).toMatchObject([{ total: 1 }])
  })
})

it('Somebody without rights gets none of them', async () => {
  const clerk = await joinAs(test, boss.businessId, 'Ravi', ['team'])
  const ask = async (route: string) => (await clerk.post(route, { month: '08', year: '2026', start: '2026-08-01' })).body.message
  expect(await ask('/reports/getGstr1Report')).toBe('You may not see Invoices.')
  expect(await ask('/reports/svr-visit')).toBe('You may not see site visits.')
  const outsider = await joinAs(test, boss.businessId, 'Asha', ['guards'])
  expect((await outsider.post('/tracking/getExportUrl', {})).body.message).toBe('You may not see the stock register.')
  const list = { id: 'list', label: 'List', permissions: 'env.employee.groups contains "team"' }
  await saveSettings({ [`folders.folder.${boss.businessId}.invoices.txn.list`]: list })
  expect(await ask('/reports/getGstr1Report')).toMatch(/^The return tells more of each invoice than you may see/)
})
