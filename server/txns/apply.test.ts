import type { FieldDef, TxnDef } from 'core/lib/vyx-doctypes'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

const isAdmin = 'env.employee.groups contains "admin"'
const isTeam = 'env.employee.groups contains "team"'
const txn = (id: string, keys: Omit<TxnDef, 'id'> = {}): [string, TxnDef] => [
  id,
  { id, label: id, system: true, permissions: isTeam, ...keys },
]

const customField: Record<string, FieldDef> = {
  rate: { type: 'number', label: 'Rate', validExpr: 'rate == null or rate > 0', validFailMsg: 'Rate must be above zero.' },
  hours: { type: 'number', label: 'Hours', defaults: 8 },
  total: { type: 'number', label: 'Total', expr: 'total = rate * hours', readonly: true },
  level: { type: 'text', label: 'Level', readonlyExpr: `not (${isAdmin})` },
  gender: { type: 'select', label: 'Gender', datasource: 'gender', defaults: 'male' },
  period: { type: 'range', label: 'Period', rangeType: 'date' },
  customerId: { type: 'docpicker', label: 'Customer', datasource: 'customers', overrideFields: { city: true } },
  lines: { type: 'recordset', label: 'Lines', recordDef: [{ id: 'qty', type: 'number', label: 'Qty' }] },
  remarks: { type: 'text', label: 'Remarks', validExpr: 'remarks != "?"' },
  state: { type: 'select', label: 'State', datasource: 'state1', defaults: 'created', readonly: true },
  secret: { type: 'password', label: 'Secret' },
}

const settings = {
  datasource: {
    gender: {
      data: [
        { id: 'M', label: 'Male' },
        { id: 'F', label: 'Female' },
      ],
    },
    state1: { data: ['created', 'approved', 'rejected'].map((id) => ({ id, label: id.toUpperCase() })) },
    customers: { doctypeId: 'customers' },
  },
  folders: {
    customers: { customField: { city: { type: 'text', label: 'City' }, phone: { type: 'text', label: 'Phone' } } },
    visits: {
      label: 'Visits',
      customField,
      txn: Object.fromEntries([
        txn('create'),
        txn('edit'),
        txn('delete', { permissions: isAdmin }),
        txn('view'),
        txn('list'),
        txn('approve', {
          label: 'Approve',
          system: false,
          permissions: isAdmin,
          conditions: 'state.id == "created"',
          actions: 'state = "approved" ;',
        }),
        txn('reject', { system: false, conditions: 'state.id == "created"', actions: 'state = "rejected"; remarks = userInput' }),
        txn('note', { system: false, actions: 'remarks = userInput' }),
        txn('pay', { label: 'Attendance Summary', txnServerHandler: 'vyx_get_contract_attendance_summary' }),
        txn('strange', { txnServerHandler: 'vyx_groups_txn_create' }),
      ]),
    },
    complaints: {
      customField: { answer: { type: 'text', label: 'Answer' } },
      txn: Object.fromEntries([txn('create'), ...['edit', 'view', 'list'].map((id) => txn(id, { permissions: isAdmin }))]),
    },
    closed: { enabled: false, txn: { list: { id: 'list', permissions: isTeam } } },
  },
}

describe.each(testEngines)('transactions on records on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let ravi: Awaited<ReturnType<typeof joinAs>>
  let mill: number

  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('works')
    ravi = await joinAs(test, boss.businessId, 'Ravi', ['team'])
    await configure(test, boss.businessId, settings)
    ;[mill] = await store(test, boss.businessId, 'customers', [{ name: 'Mill', customFields: { city: 'Pune' } }])
  })
  afterAll(() => test?.close())

  const apply = (txnId: string, id: unknown, values: object = {}, client: TestClient = boss) => client.apply('visits', txnId, id, values)
  const create = async (values: object = {}, client?: TestClient) => (await apply('create', null, values, client))[0]
  const stored = async (id: number) =>
    (await test.system.db.rows<{ attributes: any }>('select attributes from applications.docs where id = $1', [id]))[0].attributes

  it('store a new record with its defaults and what the folder computes, and answer it as a list does', async () => {
    const made = await create({
      rate: '5',
      total: 7,
      customerId: [{ id: mill }],
      period: { min: '2024-01-31' },
      lines: [{ qty: '2', x: 1 }],
      nothing: 1,
    })
    expect(await stored(made.id)).toEqual({
      customFields: {
        rate: 5,
        hours: 8,
        total: 40,
        gender: 'M',
        state: 'created',
        customerId: [mill],
        period: { min: '2024-01-30T18:30:00.000Z' },
        lines: [{ qty: 2 }],
      },
    })
    const [{ rowCount: _count, ...row }] = await boss.list('visits', { id: made.id })
    expect(made).toEqual(row)
    expect(made.attributes.customFields).toMatchObject({ state: { id: 'created', label: 'CREATED' }, customerId: [{ name: 'Mill' }] })
  })

  it('change what was posted, member by member, and leave the rest', async () => {
    const { id } = await create({ rate: 5, period: { min: '2024-01-31' }, gender: null, lines: [{ qty: 1 }, { qty: 2 }] })
    await apply('edit', id, { hours: 10, period: { max: '2024-02-01' }, lines: [{ qty: 3 }], rate: null })
    expect((await stored(id)).customFields).toEqual({
      hours: 10,
      total: 0,
      state: 'created',
      period: { min: '2024-01-30T18:30:00.000Z', max: '2024-01-31T18:30:00.000Z' },
      lines: [{ qty: 3 }],
    })
    await apply('edit', id, { period: { min: null, max: null } })
    expect((await stored(id)).customFields).not.toHaveProperty('period')
  })

  it('keep what overrides a picked record, key by key', async () => {
    const { id } = await create({ customerId: [mill] })
    const key = `attributes.customFields.customerId[0]:${mill}`
    const override = (value: unknown) => apply('edit', id, { attributes: { overrides: { [key]: value } } })
    await override({ attributes: { customFields: { city: 'Goa', phone: '1' } } })
    expect((await stored(id)).overrides).toEqual({ [key]: { attributes: { customFields: { city: 'Goa' } } } })
    await override(null)
    expect(await stored(id)).not.toHaveProperty('overrides')
  })

  it('never answer a password, and store it hashed', async () => {
    const made = await create({ secret: 'open sesame' })
    expect(JSON.stringify(made)).not.toContain('secret')
    expect((await stored(made.id)).customFields.secret).toMatch(/^scrypt\./)
    await apply('edit', made.id, { hours: 1 })
    expect((await stored(made.id)).customFields.secret).toMatch(/^scrypt\./)
  })

  it.each([
    ['a text in a number field', 'create', { rate: 'many' }, '422 Rate is not a number.'],
    ['an invalid value', 'create', { rate: -5 }, '422 Rate must be above zero.'],
    ['one for which nobody wrote a message', 'create', { remarks: '?' }, '422 Remarks is not valid.'],
    ['a customer that does not exist', 'create', { customerId: [999] }, '422 Customer: this record does not exist.'],
    ['a state that only a step gives', 'edit', { state: 'approved' }, '403 "State" is changed by "Approve" or "reject".'],
    ['a transaction that does not exist', 'nothing', {}, '422 This transaction does not exist.'],
    ['a function of another kind', 'strange', {}, '422 This transaction does not exist.'],
    ['a function of another folder', 'pay', {}, '422 This transaction does not exist.'],
  ])('refuse %s', async (_case, txnId, input, refusal) => {
    const { id } = await create()
    expect(await apply(txnId, txnId === 'create' ? null : id, input)).toBe(refusal)
    expect((await stored(id)).customFields.state).toBe('created')
  })

  it('refuse ids that are none, of deleted records and of other folders', async () => {
    const { id } = await create()
    expect(await apply('edit', [])).toBe('422 Choose at least one record.')
    expect(await apply('edit', mill)).toBe('422 This record does not exist.')
    expect(await apply('delete', id)).toEqual([{ id }])
    expect(await apply('delete', id)).toBe('422 This record does not exist.')
    expect(await apply('edit', [(await create()).id, id])).toBe(`422 Visits ${id}: This record does not exist.`)
    expect(await boss.apply('closed', 'create')).toBe('422 "closed" is switched off.')
  })

  it('let nobody change a field that is locked for him', async () => {
    const { id } = await create({ level: 'A' })
    expect(await apply('edit', id, { level: 'B' }, ravi)).toBe('403 Level cannot be changed.')
    expect((await apply('edit', id, { level: 'A', hours: 2 }, ravi))[0].attributes.customFields.hours).toBe(2)
    expect((await apply('edit', id, { level: 'B' }))[0].attributes.customFields.level).toBe('B')
    expect(await apply('delete', id, {}, ravi)).toBe('403 You may not run "delete" on this record.')
  })

  it('move a record by its steps only, once, without computing it anew', async () => {
    const { id } = await create({ rate: 5 })
    await test.system.db.rows(
      `update applications.docs set attributes = jsonb_set(attributes, '{customFields,total}', '1') where id = $1`,
      [id],
    )
    const [moved] = await apply('approve', id, { rate: 9 })
    expect(moved.attributes.customFields).toMatchObject({ state: { id: 'approved', label: 'APPROVED' }, total: 1, rate: 5 })
    const past = '403 "Approve" is not possible on this record as it is now. A colleague may have been faster.'
    expect(await apply('approve', id)).toBe(past)
    expect(await apply('approve', id, {}, ravi)).toBe('403 You may not run "Approve" on this record.')
    const other = await create()
    expect((await apply('reject', other.id, { remarks: 'late', rate: 1 }, ravi))[0].attributes.customFields).toMatchObject({
      remarks: 'late',
      state: { id: 'rejected' },
    })
    expect((await stored(other.id)).customFields).not.toHaveProperty('rate')
  })

  it('let a record begin in a state to which its creator may take it', async () => {
    expect((await create({ state: 'approved' })).attributes.customFields.state.id).toBe('approved')
    expect(await apply('create', null, { state: 'approved' }, ravi)).toBe('403 "State" is changed by "Approve" or "reject".')
    expect((await create({ state: 'created' }, ravi)).attributes.customFields.state.id).toBe('created')
  })

  it('change several records or none', async () => {
    const [first, second] = [await create(), await create({ state: 'approved' })]
    expect(await apply('approve', [first.id, second.id])).toMatch(`on Visits ${second.id} as it is now.`)
    const third = await create({ state: 'approved' })
    expect(await apply('approve', [first.id, second.id, third.id])).toMatch(`on Visits ${second.id} and 1 more as they are now.`)
    expect((await stored(first.id)).customFields.state).toBe('created')
    expect(await apply('note', [first.id, second.id], { remarks: 'both' })).toHaveLength(2)
  })

  it('of a batch keep the good ones, and say what was wrong with the others', async () => {
    const [first, second] = [await create({ hours: 1 }), await create()]
    const request = (txnId: string, id: unknown, customFields: object = {}) => ({
      doctypeId: 'visits',
      txnId,
      id,
      userInput: { attributes: { customFields } },
    })
    const { body } = await boss.post('/txn/apply', [
      request('create', 'new_1', { hours: 3 }),
      request('edit', first.id, { hours: 4 }),
      request('edit', first.id, { rate: 'many' }),
      request('edit', first.id, { remarks: 'kept' }),
      request('delete', second.id),
      request('delete', second.id),
      request('edit', second.id, { hours: 1 }),
      { ...request('create', null), doctypeId: 'nothing' },
    ])
    expect(body.slice(0, -1)).toMatchObject([
      { attributes: { customFields: { hours: 3 } } },
      { id: first.id },
      null,
      { id: first.id },
      { id: second.id },
      { id: second.id },
      null,
      null,
    ])
    expect(body.at(-1)).toEqual({
      status: 'error',
      message: [
        { title: `Visits ${first.id}`, status: 'Failed', err: 'Rate is not a number.' },
        { title: `Visits ${second.id}`, status: 'Failed', err: 'This record does not exist.' },
        { title: 'nothing', status: 'Failed', err: 'This folder does not exist.' },
      ],
      notes: '3 of 8 changes were not saved.',
    })
    expect((await stored(first.id)).customFields).toMatchObject({ hours: 4, remarks: 'kept' })
    expect((await boss.post('/txn/apply', [])).body).toEqual([{ status: 'ok', message: [], notes: '' }])
  })

  it('of a batch reach the records of their own folder alone, whatever the others name', async () => {
    const id = boss.employeeId
    // Everybody may do all of this in "blank".
    const asked = ['view', 'edit', 'delete'].map((txnId) => ({ doctypeId: 'blank', txnId, id, userInput: { name: 'Mine' } }))
    const { body } = await ravi.post('/txn/apply', [...asked, { doctypeId: 'employees', txnId: 'view', id }])
    expect(body.slice(0, -1)).toEqual([null, null, { id }, null])
    expect(await boss.list('employees', { id })).toMatchObject([{ name: 'boss' }])
  })

  it('lose nothing of two edits at the same moment, and survive two batches that want the same records', async () => {
    const [first, second] = [await create(), await create()]
    const request = (id: number, customFields: object) => ({
      doctypeId: 'visits',
      txnId: 'edit',
      id,
      userInput: { attributes: { customFields } },
    })
    const batches = [
      [request(first.id, { hours: 1 }), request(second.id, { hours: 1 })],
      [request(second.id, { remarks: 'x' }), request(first.id, { remarks: 'x' })],
    ]
    const edits = Array.from({ length: 6 }, (_, index) => boss.post('/txn/apply', batches[index % 2]))
    expect((await Promise.all(edits)).map(({ body }) => body.at(-1).status)).toEqual(Array(6).fill('ok'))
    for (const { id } of [first, second]) expect((await stored(id)).customFields).toMatchObject({ hours: 1, remarks: 'x' })
  })

  it('make a record once, however often its request arrives', async () => {
    const request = (reqId: unknown, rate: unknown = 5) => ({
      doctypeId: 'visits',
      txnId: 'create',
      id: null,
      reqId,
      userInput: { reqId, attributes: { customFields: { rate } } },
    })
    const send = async (body: unknown) => (await boss.post('/txn/apply', body)).body
    const [[first], [again]] = await Promise.all([send(request(1700)), send(request('1700'))])
    expect(again.id).toBe(first.id)
    expect(await send([request(1700), request(1701), request(1702, 'many')])).toMatchObject([
      { id: first.id },
      { id: expect.any(Number) },
      null,
      {},
    ])
    expect(await send(request(1702))).toHaveLength(1)
  })

  it('show nobody who sends his own again what others have entered there since', async () => {
    const send = () => ravi.apply('complaints', 'create', null, { name: 'Late pay' }, { reqId: 1800 })
    const [{ id }] = await send()
    await boss.apply('complaints', 'edit', id, { answer: 'He is to go' })
    const [again] = await send()
    expect([again.id, again.attributes.customFields]).toEqual([id, {}])
  })

  it('let others in between where a long batch may arrive twice', async () => {
    const request = { doctypeId: 'visits', txnId: 'create', id: null, userInput: { attributes: { customFields: { rate: 1 } } } }
    const transactions = vi.spyOn(test.system.db, 'transaction')
    const countFor = async (numbered: boolean) => {
      transactions.mockClear()
      const batch = Array.from({ length: 201 }, (_, index) => ({ ...request, reqId: numbered ? 8000 + index : undefined }))
      const { body } = await boss.post('/txn/apply', batch)
      expect([body.length, body.at(-1).status]).toEqual([202, 'ok'])
      return transactions.mock.calls.length
    }
    expect([await countFor(true), await countFor(false)]).toEqual([3, 1])
    transactions.mockRestore()
    const { status } = await boss.post('/txn/apply', Array(2001).fill(request))
    expect(status).toBe(413)
  })

  it('keep texts that PostgreSQL cannot store out of its way', async () => {
    expect((await create({ remarks: 'a\0b\ud800c' })).attributes.customFields.remarks).toBe('abc')
  })

  it('are closed to other businesses, which learn nothing', async () => {
    const { id } = await create()
    const stranger = await test.signUp('strangers')
    expect(await stranger.apply('visits', 'edit', id, {}, { targetBusinessId: boss.businessId })).toBe('422 This folder does not exist.')
    expect(await stranger.apply('employees', 'edit', id)).toBe('422 This record does not exist.')
    expect(await stranger.apply('employees', 'edit', boss.employeeId, { employeeName: 'x' })).toBe('422 This record does not exist.')
  })
})
