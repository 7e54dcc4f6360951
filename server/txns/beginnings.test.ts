/** How records begin: in which state, and with what the server adds. */
import { deliveredDefinition, type FieldDef, type FolderRow } from 'core/lib/vyx-doctypes'
import { migrations } from 'server/db/migrate'
import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, store } from 'server/records/testing'
import { completeFolders } from 'server/settings/complete-folders'
import { foldersOf } from 'server/settings/tree'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

describe('a new record', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  beforeAll(async () => {
    // The first minutes of a month, while the world still writes February.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2028-03-01T00:05+05:30') })
    test = await openTestServer()
    boss = await test.signUp('beginnings')
  })
  afterAll(async () => {
    vi.useRealTimers()
    await test?.close()
  })

  const create = async (folder: string, values: object) => {
    const made = await boss.apply(folder, 'create', null, values)
    return typeof made === 'string' ? made : made[0].attributes.customFields
  }

  it('cannot begin where a step does more than to move it there', async () => {
    expect(await create('recruitment', { recruitmentStatus: 'approved' })).toMatch(/^403 .* is changed by/)
    expect(await create('quotations', { quotationStatus: 'approved' })).toMatch(/^403 .* is changed by/)
    const leave = { employeeId: [boss.employeeId], leavePeriod: { min: '2028-03-01', max: '2028-03-02' } }
    expect(await create('leaves', { ...leave, leaveStatus: 'approved' })).toMatchObject({ leaveStatus: { id: 'approved' } })
  })

  it('is a purchase or a return, an issue or a return', async () => {
    expect(await create('purchase', { name: 'Boots' })).toBe('422 Choose a type.')
    expect(await create('inventoryAdjustments', { name: 'Boots' })).toBe('422 Choose a type.')
    expect(await create('purchase', { purchaseType: 'purchaseOrder' })).toMatchObject({ purchaseType: { id: 'purchaseOrder' } })
  })

  it('is for the customer of its contract, and follows it', async () => {
    const [mill, port] = await store(test, boss.businessId, 'partners', [{ name: 'Mill' }, { name: 'Port' }])
    const contracts = await store(
      test,
      boss.businessId,
      'contracts',
      [mill, port].map((id) => ({ customFields: { customerId: [id] } })),
    )
    const [made] = await boss.apply('allocation', 'create', null, { contractId: [contracts[0]] })
    expect(made.attributes.customFields.customerId).toMatchObject([{ id: mill, name: 'Mill' }])
    const [moved] = await boss.apply('allocation', 'edit', made.id, { contractId: [contracts[1]] })
    expect(moved.attributes.customFields.customerId).toMatchObject([{ id: port }])
    expect(await boss.list('allocation', { customerId: [port] })).toMatchObject([{ id: made.id }])
  })

  it('of invoices is of this month, with the taxes of today', async () => {
    const [guard] = await store(test, boss.businessId, 'products', [{ name: 'Guard', customFields: { taxable: true, gst: 18 } }])
    const invoiceItems = [{ designation: [guard], dailyRate: 1000, attendanceDays: 10 }]
    const made = await create('invoices', { invoiceItems })
    expect([made.year.id, made.quarter.id, made.month.id]).toEqual(['2028', '1', '03'])
    expect(made).toMatchObject({ gstAmt: 1800, serviceTax: 0, kkCess: 0, invoiceAmount: 11800 })
  })

  it('of invoices is billed from the state of its location', async () => {
    const locationItems = [
      { locationCode: 'north', state: 'Goa' },
      { locationCode: 'south', state: 'Kerala' },
    ]
    const place = `resources.profile.${boss.businessId}.profile`
    await boss.post('/settings/applyTransaction', {
      txnId: 'edit',
      userInput: { edits: { [place]: { name: 'Beginnings', state: 'Punjab', locationItems } }, scope: 'business' },
    })
    const [made] = await boss.apply('invoices', 'create', null, { businessLocationId: 'north' })
    expect(made.attributes.customFields.state).toEqual({ id: 'Goa' })
    const [moved] = await boss.apply('invoices', 'edit', made.id, { businessLocationId: 'south' })
    expect(moved.attributes.customFields.state).toEqual({ id: 'Kerala' })
  })

  it('of a business from before begins as in a new one', async () => {
    const firm = await test.signUp('veterans')
    const folder = async () => foldersOf(await test.system.settings.treeOf(test.system.db, firm.businessId), firm.businessId).purchase
    const { validExpr: _rule, ...type } = deliveredDefinition('purchase', 'field', 'purchaseType') as FieldDef
    const purchase: FolderRow = {
      ...(await folder()),
      customField: { ...(await folder()).customField, purchaseType: { ...type, label: 'Kind' } },
    }
    await configure(test, firm.businessId, { folders: { purchase } })
    expect(await firm.apply('purchase', 'create')).toHaveLength(1)
    const [customer] = await store(test, firm.businessId, 'partners', [{ name: 'Mill' }])
    const [contractId] = await store(test, firm.businessId, 'contracts', [{ customFields: { customerId: [customer] } }])
    const [allocation] = await store(test, firm.businessId, 'allocation', [{ customFields: { contractId: [contractId] } }])

    const { sql } = migrations().find(({ name }) => name === '0005-records-that-began-wrong')!
    for (const statement of sql.split(/;\n/).filter((text) => text.trim())) await test.system.db.rows(statement)
    await completeFolders(test.system.db)
    expect(await firm.list('purchase')).toEqual([])
    expect(await firm.list('allocation', { customerId: [customer] })).toMatchObject([{ id: allocation }])
    expect(await firm.apply('purchase', 'create')).toBe('422 Choose a type.')
    expect((await folder()).customField?.purchaseType?.label).toBe('Kind')
    expect(Object.keys((await folder()).customField!)).toEqual(Object.keys(purchase.customField!))
  })
})
