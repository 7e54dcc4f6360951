import type { FieldDef, FolderRow } from 'core/lib/vyx-doctypes'
import { migrations } from 'server/db/migrate'
import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const customField: Record<string, FieldDef> = {
  reason: { type: 'text', label: 'Reason', readonlyExpr: 'true', visibleExpr: 'false' },
  deadline: { type: 'date', label: 'Deadline', allowNullValue: true },
  parts: {
    type: 'recordset',
    label: 'Parts',
    recordDef: [
      { id: 'part', type: 'text', label: 'Part' },
      { id: 'helperId', type: 'docpicker', label: 'Helper', datasource: 'helpers' },
      { id: 'parts', type: 'recordset', label: 'Parts' },
    ],
  },
  site: { type: 'select', label: 'Site', datasource: 'sites', textField: 'sites.city' },
}

const txn: FolderRow['txn'] = {
  postpone: { id: 'postpone', label: 'Postpone', actions: 'txnDate = userInput; name = userInput; reason = userInput' },
  createNote: { id: 'createNote', label: 'Note', txnClientHandler: 'tracking-details.html' },
  broken: { id: 'broken', label: 'Broken', actions: 'name = = 1' },
}

describe('what is stored', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>

  beforeAll(async () => {
    test = await openTestServer()
    boss = await test.signUp('keeping')
    const datasource = { helpers: { doctypeId: 'partners' }, sites: { doctypeId: 'partners' } }
    const odd = { expr: 5, type: 'text', label: 'Odd' } as unknown as FieldDef
    await configure(test, boss.businessId, { datasource, folders: { visits: { customField: { ...customField, odd }, txn } } })
  })
  afterAll(() => test?.close())

  const values = (customFields: object) => ({ attributes: { customFields } })
  const create = async (doctypeId: string, customFields: object = {}, name = 'One') =>
    (await boss.apply(doctypeId, 'create', null, { name, ...values(customFields) }))[0]
  const stored = async (id: number) =>
    (await test.system.db.rows<any>('select name, txn_date as "txnDate", attributes from applications.docs where id = $1', [id]))[0]

  it('keeps the stock of a product, whatever is edited, also of one that was stored long ago', async () => {
    const [old] = await store(test, boss.businessId, 'products', [
      { name: 'Cap', customFields: { rowCreated: 'true', stockInHand: 7, openingStock: 9 } },
    ])
    const { sql } = migrations().find(({ name }) => name.startsWith('0007'))!
    await test.system.db.rows(sql.split(';\n')[0]!)
    const { id } = await create('products', { productType: 'inventory', openingStock: 40 })
    await boss.apply('products', 'edit', [id, old], values({ openingStock: 55 }))
    const edited = await boss.apply('products', 'edit', [id, old], values({ description: 'Yellow' }))
    expect(edited.map((row: any) => row.attributes.customFields.stockInHand)).toEqual([40, 7])
  })

  it('refuses an entered name that the database cannot find records by, and cuts a computed one', async () => {
    let random = 1
    const letter = () => String.fromCharCode(0x905 + ((random = (random * 48_271) % 2_147_483_647) % 53))
    const name = Array.from({ length: 1500 }, letter).join('')
    const userInput = (each: string) => ({ name: each })
    const batch = ['One', name, 'Two'].map((each) => ({ doctypeId: 'visits', txnId: 'create', userInput: userInput(each) }))
    const { body } = await boss.post('/txn/apply', batch)
    expect(body).toMatchObject([{ name: 'One' }, null, { name: 'Two' }, { message: [{ err: 'Name may have up to 500 letters.' }] }])
    expect((await create('visits', {}, name.slice(0, 500))).name).toHaveLength(500)
    const copyNote = { id: 'copyNote', label: 'Copy', actions: 'name = note' }
    const customField: Record<string, FieldDef> = { note: { type: 'text', label: 'Note' } }
    await configure(test, boss.businessId, { folders: { copies: { customField, txn: { copyNote } } } })
    const { id } = await create('copies', { note: name })
    expect(await boss.apply('copies', 'copyNote', id)).toMatchObject([{ name: name.slice(0, 500) }])

    const [old] = await store(test, boss.businessId, 'visits', [{ name: 'a'.repeat(600) }])
    const edit = (input: object) => boss.apply('visits', 'edit', old, input)
    expect(await edit({ name: 'a'.repeat(600), ...values({ deadline: '2027-01-05' }) })).toMatchObject([{ name: 'a'.repeat(600) }])
    expect(await edit({ name: 'b'.repeat(600) })).toBe('422 Name may have up to 500 letters.')
  })

  it('refuses a record that would keep everybody waiting who opens its list', async () => {
    const [old] = await store(test, boss.businessId, 'visits', [{ customFields: { reason: 'a'.repeat(4_200_000) } }])
    const parts = (letters: number) => values({ parts: Array(Math.ceil(letters / 1e5)).fill({ part: 'a'.repeat(Math.min(letters, 1e5)) }) })
    const refusal = '422 visits: a record may have up to 4 million letters.'
    expect(await boss.apply('visits', 'create', null, parts(4_000_000))).toBe(refusal)
    expect(await boss.apply('visits', 'edit', old, parts(9))).toBe(refusal)
    expect(await boss.apply('visits', 'delete', old)).toEqual([{ id: old }])
  })

  it('takes texts of up to 100,000 letters, and keeps a longer one until somebody changes it', async () => {
    const [long, longer] = ['a'.repeat(100_001), 'b'.repeat(100_001)]
    const refusal = (field: string) => `422 ${field} may have up to 100,000 letters.`
    expect(await boss.apply('visits', 'create', null, values({ reason: long }))).toBe(refusal('Reason'))
    expect(await boss.apply('visits', 'create', null, values({ parts: [{ part: long }] }))).toBe(refusal('Parts'))
    const [old] = await store(test, boss.businessId, 'visits', [{ customFields: { reason: long, parts: [{ part: long }] } }])
    expect(
      await boss.apply('visits', 'edit', old, { name: 'Two', ...values({ reason: long, parts: [{ part: long }, { part: 'new' }] }) }),
    ).toMatchObject([{ name: 'Two', ...values({ reason: long }) }])
    expect(await boss.apply('visits', 'edit', old, values({ reason: longer }))).toBe(refusal('Reason'))
    const layout = { printPreviewTemplate: `<img src="data:image/png;base64,${'A'.repeat(300_000)}">` }
    expect(await boss.apply('printTemplate', 'create', null, { name: 'Letterhead', ...values(layout) })).toMatchObject([values(layout)])
  })

  it('takes from a step all that it asks for, however other forms lock or hide it', async () => {
    const ids = [(await create('visits')).id, (await create('visits')).id]
    const input = { txnDate: '2027-08-05', name: 'Later', ...values({ reason: 'Rain' }) }
    expect(await boss.apply('visits', 'postpone', ids, input)).toHaveLength(2)
    for (const id of ids) {
      expect(await stored(id)).toMatchObject({ name: 'Later', txnDate: new Date('2027-08-04T18:30:00Z'), ...values({ reason: 'Rain' }) })
    }
    expect(await boss.apply('visits', 'postpone', ids, { ...input, txnDate: '0087-08-05' })).toContain('422')
  })

  it("takes the whole form where a firm's own transaction opens it", async () => {
    const { id } = await create('visits')
    await boss.apply('visits', 'createNote', id, { name: 'Two', ...values({ deadline: '2027-01-05' }) })
    expect(await stored(id)).toMatchObject({ name: 'Two', ...values({ deadline: '2027-01-04T18:30:00.000Z' }) })
  })

  it('lets a text that cannot be read stop its own transaction only', async () => {
    const { id } = await create('visits')
    expect(await boss.apply('visits', 'broken', id, {})).toMatch(/^422 The actions of "Broken" cannot be read/)
    const edits = {
      [`folders.folder.${boss.businessId}.visits.txn.count`]: { id: 'count', actions: 'name = seq.nextval("inv", "no = = 1")' },
    }
    const { status } = await boss.post('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
    expect(status).toBe(422)
  })

  it('tells an unknown date from no date', async () => {
    const { id } = await create('visits', { deadline: '2027-01-05' })
    const changedTo = async (deadline: unknown) => {
      const [row] = await boss.apply('visits', 'edit', id, values({ deadline }))
      return row.attributes.customFields.deadline
    }
    expect([await changedTo(null), await changedTo('2027-01-06'), await changedTo('')]).toEqual([
      null,
      '2027-01-05T18:30:00.000Z',
      undefined,
    ])
    expect((await create('visits', { deadline: null })).attributes.customFields).toHaveProperty('deadline', null)
    expect((await create('visits')).attributes.customFields).not.toHaveProperty('deadline')
  })

  it('keeps entries inside of entries, and the position of a chosen line', async () => {
    const helper = await create('partners', {}, 'Asha')
    const parts = [{ part: 'Roof', parts: [{ part: 'Tile', helperId: [helper.id], parts: [{ part: 'Clay' }] }] }]
    const { id, attributes } = await create('visits', { parts, site: 1 })
    expect((await stored(id)).attributes.customFields).toMatchObject({ parts, site: 1 })
    const [{ parts: inner }] = attributes.customFields.parts
    expect([inner[0].helperId[0].name, attributes.customFields.site]).toEqual(['Asha', 1])
  })

  it('takes a picked record from the folder of its picker alone, whatever else the record names', async () => {
    const clerk = await joinAs(test, boss.businessId, 'clerk', ['team'])
    const [asha] = await store(test, boss.businessId, 'employees', [{ name: 'Asha', customFields: { bankAcNo: '50200012345678' } }])
    const items = [{ productId: [asha] }]
    const [{ id }] = await clerk.apply('inventoryAdjustments', 'create', null, { adjustmentType: 'issue', employeeId: [asha] })
    expect(await clerk.apply('inventoryAdjustments', 'edit', id, { items })).toBe('422 Product: this record does not exist.')
    const inside = { doctypeId: 'visits', txnId: 'create', userInput: values({ parts: [{ parts: [{ helperId: [asha] }] }] }) }
    expect((await boss.post('/txn/apply', inside)).body.message).toBe('Helper: this record does not exist.')
    // Everybody may view all of a product.
    const [old] = await store(test, boss.businessId, 'inventoryAdjustments', [{ customFields: { items } }])
    const [{ attributes }] = await clerk.list('inventoryAdjustments', { id: old })
    expect(attributes.customFields.items[0].productId).toEqual([{ id: asha, name: 'Asha' }])
  })

  it('names the line of a stock issue that takes too much', async () => {
    const [boots, socks] = [
      await create('products', { productType: 'inventory', openingStock: 10 }, 'Boots'),
      await create('products', { productType: 'inventory', openingStock: 10 }, 'Socks'),
    ]
    const line = ({ id }: { id: number }, productQty: number) => ({ productId: [id], productQty })
    const issue = (...items: object[]) =>
      boss.apply('inventoryAdjustments', 'create', null, { name: 'Issue', ...values({ adjustmentType: 'issue', items }) })
    expect(await issue(line(socks, 3), line(boots, 12))).toBe('422 Boots: Quantity exceeded than Stock In Hand')
    expect(await issue(line(socks, 3), line(boots, 10))).toHaveLength(1)
  })

  it('lets a locked picker follow the record, and nobody else', async () => {
    const people = [
      await create('employees', { employeeName: 'Ravi' }, 'ravi'),
      await create('employees', { employeeName: 'Asha' }, 'asha'),
    ]
    const belts = []
    for (const { id } of people) belts.push(await create('recruitment', { applicantName: 'Ravi', employeeId: [id] }))
    const { id } = await create('inventoryAdjustments', {
      adjustmentType: 'issue',
      employeeId: [people[0].id],
      beltNoPicker: [belts[0].id],
    })
    const change = (customFields: object) => boss.apply('inventoryAdjustments', 'edit', id, values(customFields))
    expect(await change({ beltNoPicker: [belts[1].id] })).toBe('403 Belt No cannot be changed.')
    const [row] = await change({ employeeId: [people[1].id], beltNoPicker: [belts[1].id] })
    expect(row.attributes.customFields.beltNoPicker[0].id).toBe(belts[1].id)
  })

  it('finds contracts by month, year or both in one line', async () => {
    const items = [
      { month: '05', year: '2025' },
      { month: '06', year: '2026' },
    ]
    await create('contracts', { workingDaysItems: items })
    const count = async (workingDaysItems: object) =>
      (await boss.post('/txn/list', { filters: { doctypeId: 'contracts', ...values({ workingDaysItems }) } })).body.rowCount
    const found = [{ month: '05' }, { year: '2026' }, { month: '06', year: '2026' }, { month: '05', year: '2026' }].map(count)
    expect(await Promise.all(found)).toEqual([1, 1, 1, 0])
  })

  it('knows what a device is, and the person to talk to in a new account', async () => {
    const edits = { [`folders.folder.${boss.businessId}.devices.enabled`]: true }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    const device = await boss.post('/devices/applyTransaction', { txnId: 'create', userInput: { id: 'D1', name: 'Bike' } })
    expect(device.body).toMatchObject([{ id: 'D1', type: 'gpstracker' }])
    const account = { name: 'Mill', contactPerson: 'Asha', mobile: '9845011111', mobileCountryId: 116 }
    expect(await boss.apply('addressbook', 'createAccount', null, account)).toMatchObject([{ name: 'Mill', contactPerson: 'Asha' }])
  })
})
