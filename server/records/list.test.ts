import type { FieldDef } from 'core/lib/vyx-doctypes'
import { findSession } from 'server/accounts/sessions'
import { testEngines } from 'server/db/testing'
import { type Answer, openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { nameQueries, queryName } from './running-queries'
import { configure, joinAs, store } from './testing'

const isAdmin = 'env.employee.groups contains "admin"'
const isTeam = 'env.employee.groups contains "team"'

const customField: Record<string, FieldDef> = {
  rate: { type: 'number', label: 'Rate' },
  urgent: { type: 'switch', label: 'Urgent' },
  due: { type: 'date', label: 'Due' },
  period: { type: 'range', label: 'Period', rangeType: 'date' },
  status: { type: 'select', label: 'Status', datasource: 'status' },
  gear: { type: 'categories', label: 'Gear' },
  tags: { type: 'select', label: 'Tags', datasource: 'status', allowMultiple: true },
  customerId: { type: 'docpicker', label: 'Customer', datasource: 'customers', textFields: { name: true, city: true } },
  lines: {
    type: 'recordset',
    label: 'Lines',
    recordDef: [
      { id: 'qty', type: 'number', label: 'Qty', includeInFilters: true },
      { id: 'siteId', type: 'docpicker', label: 'Site', datasource: 'customers', includeInFilters: true },
    ],
  },
  runs: {
    type: 'recordset',
    label: 'Runs',
    recordDef: [
      { id: 'min', type: 'date', label: 'From' },
      { id: 'max', type: 'date', label: 'To' },
    ],
  },
}

const tens = '[0, 1, 2, 3, 4, 5, 6, 7, 8, 9]'
/** True for every record, after many steps. */
const slowRule = `some(${[tens, tens, tens, tens, tens].map((list, depth) => `${list}, [x${depth}], `).join('some(')}x0 + x1 + x2 + x3 + x4 == 45${')'.repeat(5)}`

const settings = {
  datasource: {
    status: {
      data: [
        { id: 'open', label: 'Open' },
        { id: 'done', label: 'Done' },
      ],
    },
    customers: { doctypeId: 'customers' },
  },
  folders: {
    visits: {
      customField,
      txn: {
        list: { id: 'list', system: true, permissions: isTeam },
        view: { id: 'view', system: true, permissions: `${isAdmin} or createdBy[0].id == env.employee.id` },
      },
      rowTemplate: '<b>{{ row.attributes.customFields.rate }}</b>',
    },
    customers: {
      customField: {
        city: { type: 'text', label: 'City' },
        account: { type: 'text', label: 'Account' },
        managerId: { type: 'docpicker', label: 'Manager', datasource: 'customers' },
        banks: { type: 'recordset', label: 'Banks', recordDef: [{ id: 'number', type: 'text', label: 'Number' }] },
      },
      txn: { view: { id: 'view', system: true, permissions: isAdmin }, list: { id: 'list', system: true, permissions: isAdmin } },
      referencedBy: [{ type: 'docpicker' as const, path: 'attributes.customFields.customerId', doctypeId: 'visits' }],
    },
    slow: {
      customField: { lines: customField.lines, note: { type: 'text', label: 'Note' } },
      rowTemplate: '{{ row.name }}',
      txn: {
        list: { id: 'list', system: true, permissions: isAdmin },
        view: { id: 'view', system: true, permissions: slowRule },
      },
    },
    secrets: { txn: { list: { id: 'list', system: true, permissions: isAdmin } } },
    own: {
      txn: {
        list: { id: 'list', system: true, permissions: isAdmin },
        view: { id: 'view', system: true, permissions: 'createdBy[0].id == env.employee.id' },
      },
    },
    cheap: { customField, txn: { view: { id: 'view', system: true, permissions: 'rate < 10' } } },
  },
}

describe.each(testEngines)('the list of a folder on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let guard: Awaited<ReturnType<typeof joinAs>>
  let mill: number
  let visits: number[]

  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('lists')
    guard = await joinAs(test, boss.businessId, 'Ravi', ['team'])
    await configure(test, boss.businessId, settings)
    const [owner] = await store(test, boss.businessId, 'customers', [{ name: 'Holding' }])
    ;[mill] = await store(test, boss.businessId, 'customers', [
      { name: 'Mill', customFields: { city: 'Pune', account: '0012', managerId: [owner] } },
    ])
    visits = await store(test, boss.businessId, 'visits', [
      {
        name: '100% done',
        txnDate: '2024-01-30T18:30:00.000Z',
        createdBy: guard.employeeId,
        customFields: {
          rate: 5,
          urgent: true,
          due: '2024-01-30T18:30:00.000Z',
          period: { min: '2024-01-30T18:30:00.000Z' },
          status: 'open',
          gear: ['Clothes', 'Boots'],
          tags: ['open', 'done'],
          customerId: [mill],
          lines: [{ qty: 1 }, { qty: 2, siteId: [mill] }],
          runs: [{ min: '2024-01-30T18:30:00.000Z', max: '2024-02-02T18:30:00.000Z' }],
        },
      },
      {
        name: "O'Neil",
        txnDate: '2024-02-28T18:30:00.000Z',
        createdBy: boss.employeeId,
        customFields: { rate: 49.99999999999999, status: 'gone', customerId: [owner] },
      },
      {
        name: '100 done',
        txnDate: '2024-02-28T18:30:00.000Z',
        createdBy: boss.employeeId,
        customFields: { urgent: false, tags: ['done'], gear: ['Clothes', 'Caps'] },
      },
    ])
  })
  afterAll(() => test?.close())

  const found = async (filters: object, client: TestClient = boss) => {
    const answer = await client.list('visits', filters)
    return Array.isArray(answer) ? answer.map(({ id }) => visits.indexOf(id)) : answer
  }

  it('has the newest record first, each with all that a screen shows of it', async () => {
    const controlParams = { offset: 0, limit: 10, rowCount: null, clientQueryId: 1 }
    const { body } = await boss.post('/txn/list', { filters: { doctypeId: 'visits' }, controlParams })
    expect(body.rowCount).toBe(3)
    expect(body.result.map(({ id }: { id: number }) => id)).toEqual([...visits].reverse())
    const customer = { id: mill, name: 'Mill', attributes: { customFields: { city: 'Pune', account: '0012' } } }
    expect(body.result[2]).toMatchObject({
      type: 'visits',
      txnDate: '2024-01-30T18:30:00.000Z',
      createdByUserName: 'Ravi',
      createdBy: [{ id: guard.employeeId, attributes: { customFields: { employeeName: 'Ravi' } } }],
      ownerBusinessId: boss.businessId,
      rowCount: 3,
      attributes: {
        customFields: {
          status: { id: 'open', label: 'Open' },
          tags: ['open', 'done'],
          customerId: [customer],
          lines: [{ qty: 1 }, { siteId: [customer] }],
        },
      },
    })
    expect(body.result[1].attributes.customFields.status).toEqual({ id: 'gone', label: 'gone' })
  })

  it.each([
    [{ name: '100%' }, [0]],
    [{ name: "o'n" }, [1]],
    [{ rate: '5' }, [0]],
    [{ rate: 50 }, [1]],
    [{ rate: 49.999 }, []],
    [{ attributes: { customFields: { urgent: false } } }, [2, 1]],
    [{ 'attributes.customFields.urgent': 'true' }, [0]],
    [{ due: '2024-01-31T10:00:00.000Z' }, [0]],
    [{ due: '2024-01-31' }, [0]],
    [{ due: { min: '2024-02-01' } }, []],
    [{ txnDate: '2024-02-29' }, [2, 1]],
    [{ txnDate: { max: '2024-02-01' } }, [0]],
    [{ period: { min: '2025-01-01', max: '2025-02-01' } }, [0]],
    [{ period: { max: '2024-01-01' } }, []],
    [{ period: { min: null, max: '' } }, [2, 1, 0]],
    [{ status: ['open', 'gone'] }, [1, 0]],
    [{ attributes: { customFields: { status: { id: 'open', label: 'Open' } } } }, [0]],
    [{ tags: ['done'] }, [2, 0]],
    [{ gear: ['Clothes'] }, [2, 0]],
    [{ gear: ['Clothes', 'Boots'] }, [0]],
    [{ customerId: [{ id: 0 }], name: '' }, []],
    [{ 'lines.qty': 2 }, [0]],
    [{ attributes: { customFields: { lines: { qty: 3 } } } }, []],
    [{ attributes: { customFields: { runs: { month: '02', year: 2024 } } } }, [0]],
    [{ runs: { month: 3, year: 2024 } }, []],
    [{ brixel: 'customerId[0].city == "Pune"' }, [0]],
    [{ brixel: 'rate > 10' }, [1]],
    [{ brixel: 'some(lines, [a], some(lines, [b], a.qty + b.qty > 3))' }, [0]],
    [{ brixel: 'every(lines, [a], a.qty > 0)' }, [0]],
    [{ brixel: `${'rate == 1 or '.repeat(500)}rate == 5` }, [0]],
    [{ brixel: ' ', status: null, tags: [], gridCols: [1], template: 'vgrid' }, [2, 1, 0]],
    [{ orderBy: 'rate' }, [0, 1, 2]],
    [{ orderBy: 'rate', orderDir: 'desc' }, [1, 0, 2]],
    [{ orderBy: 'name' }, [2, 0, 1]],
    [{ orderBy: 'attributes.customFields.lines.qty' }, [0, 1, 2]],
    [{ orderBy: 'customerId' }, [1, 0, 2]],
    [{ orderBy: 'createdBy' }, [1, 2, 0]],
    [{ orderBy: 'status' }, [0, 1, 2]],
    [{ orderBy: 'tags' }, [0, 2, 1]],
    [{ orderBy: 'nothing' }, '422 This list cannot be ordered by "nothing".'],
    [{ orderBy: { id: 1 } }, '422 This list cannot be ordered by a record.'],
    [{ rate: 'many' }, '422 Rate is not a number.'],
    [{ due: 'soon' }, '422 Due is not a date.'],
    [{ due: '2024-02-30' }, '422 Due is not a date.'],
    [{ id: 'x' }, '422 This id is not a number.'],
    [{ brixel: 'rate >' }, expect.stringMatching(/^422 This filter cannot be read. /)],
    [
      { brixel: 'some(lines, [a], some(lines, [b], some(lines, [c], a.qty + b.qty + c.qty > 5)))' },
      '422 This filter cannot be read. Only one "some" or "every" can stand inside another.',
    ],
    ...['(rate > 1 or '.repeat(400), '('.repeat(20_000)].map((open): [object, string] => [
      { brixel: `${open}rate > 1${')'.repeat(open.split('(').length - 1)}` },
      '422 This filter cannot be read. It has too many brackets inside each other.',
    ]),
    [{ brixel: `rate > 1${' '.repeat(49_993)}` }, '422 This filter is too long. Please search for less at once.'],
    [{ brixel: 'rate' }, '422 This filter cannot be read. It must be one condition.'],
    [{ doctypeId: 'nothing' }, '422 This folder does not exist.'],
    [{ doctypeId: '__proto__' }, '422 This folder does not exist.'],
    [{ doctypeId: 'folders' }, '422 This folder does not exist.'],
  ])('%j finds %j', async (filters, expected) => {
    expect(await found(filters)).toEqual(expected)
  })

  it('finds by picked record, creator and id, whatever form they are sent in', async () => {
    for (const customerId of [mill, String(mill), [mill], [{ id: mill, name: 'Mill' }]]) expect(await found({ customerId })).toEqual([0])
    expect(await found({ 'lines.siteId': [mill] })).toEqual([0])
    expect(await found({ createdBy: [{ id: guard.employeeId }] })).toEqual([0])
    expect(await found({ id: [String(visits[1]), visits[0]] })).toEqual([1, 0])
  })

  it('shows colleagues what its rows show, and whole only what they may view', async () => {
    const rows = await guard.list('visits')
    expect(rows.map((row: any) => row.attributes.customFields)).toEqual([
      {},
      { rate: 49.99999999999999 },
      expect.objectContaining({
        rate: 5,
        customerId: [expect.objectContaining({ name: 'Mill', attributes: { customFields: { city: 'Pune' } } })],
      }),
    ])
  })

  it('finds nothing by what its caller does not see', async () => {
    const ask = (filters: object) => found(filters, guard)
    expect(await ask({ rate: 50 })).toEqual([1])
    expect(await ask({ txnDate: '2024-01-31', due: '2024-01-31' })).toEqual([0])
    expect(await ask({ brixel: 'due == null' })).toEqual([])
    expect(await ask({ brixel: 'customerId[0].city == "Pune"' })).toEqual([0])
    expect(await ask({ brixel: 'customerId[0].account beginsWith "0"' })).toBe('422 This filter cannot be used here.')
    expect(await ask({ brixel: 'customerId[0].banks[0].number beginsWith "5"' })).toBe('422 This filter cannot be used here.')
    expect(await ask({ brixel: 'some(lines, [l], l.siteId[0].account == "0012")' })).toBe('422 This filter cannot be used here.')
  })

  it('says so when a filter does not fit what is stored', async () => {
    await store(test, boss.businessId, 'odd', [{ customFields: { rate: 'many' } }])
    await configure(test, boss.businessId, { folders: { odd: { customField } } })
    expect(await boss.list('odd', { brixel: 'rate > 1' })).toBe('422 This filter cannot be used here.')
    expect(await boss.list('odd', { orderBy: 'rate' })).toHaveLength(1)
  })

  it('gives only records that its caller may view where he may not list', async () => {
    const [own] = await store(test, boss.businessId, 'own', [{ createdBy: guard.employeeId }, { createdBy: boss.employeeId }])
    expect(await guard.list('own')).toMatchObject([{ id: own, rowCount: 1 }])
    expect(await guard.list('secrets')).toEqual([])
  })

  it('takes an empty number for 0 where a rule asks, like a form, and leaves it out where somebody searches', async () => {
    const [five, none] = await store(test, boss.businessId, 'cheap', [{ customFields: { rate: 5 } }, {}, { customFields: { rate: 50 } }])
    expect(await guard.list('cheap')).toMatchObject([{ id: none }, { id: five }])
    expect(await guard.list('cheap', { brixel: 'rate < 10' })).toMatchObject([{ id: five }])
  })

  it('names colleagues where no folder is asked for', async () => {
    const { body } = await guard.post('/txn/list', {})
    expect(body.result).toContainEqual({ id: guard.employeeId, name: 'Ravi', rowCount: 2 })
  })

  it('is nothing to another business', async () => {
    const stranger = await test.signUp('stranger')
    const refusal = '422 This folder does not exist.'
    expect(await stranger.list('visits', { targetBusinessId: boss.businessId })).toBe(refusal)
    expect(await stranger.list(`visits__${boss.businessId}`)).toBe(refusal)
    expect(await stranger.list('visits__99999')).toBe(refusal)
    expect(await stranger.list('employees', { id: [boss.employeeId] })).toEqual([])
  })

  it('comes page by page without a gap, whatever the order', async () => {
    const many = Array.from({ length: 250 }, (_, index) => ({
      name: `same ${index % 3}`,
      customFields: { rate: index % 4 ? index % 5 : undefined },
    }))
    await store(test, boss.businessId, 'pages', many)
    await configure(test, boss.businessId, { folders: { pages: { customField, txn: {} } } })
    for (const order of [{}, { orderBy: 'name' }, { orderBy: 'rate', orderDir: 'desc' }, { orderBy: 'txnDate' }]) {
      const ids: number[] = []
      let rowCount: number | null = null
      for (let offset = 0; offset < 250; offset += 70) {
        const page: object = { filters: { doctypeId: 'pages', ...order }, controlParams: { offset, limit: 70, rowCount } }
        const { body }: Answer = await boss.post('/txn/list', page)
        rowCount = body.rowCount
        ids.push(...body.result.map(({ id }: { id: number }) => id))
      }
      expect(rowCount).toBe(250)
      expect(new Set(ids).size).toBe(250)
    }
  })

  it.skipIf(engine === 'embedded')('does not keep the database busy for ever', async () => {
    const limit = await test.system.db.transaction(async (db) => {
      await nameQueries(db, undefined)
      return db.rows("select current_setting('statement_timeout') as limit")
    })
    expect(limit).toEqual([{ limit: '10s' }])
  })

  it('end in time when the right to see their records is slow', async () => {
    await store(
      test,
      boss.businessId,
      'slow',
      Array.from({ length: 500 }, () => ({ name: 'a', customFields: { note: 'b' } })),
    )
    const rows = await boss.list('slow')
    expect(rows).toHaveLength(500)
    const viewed = rows.filter(({ attributes }: any) => attributes.customFields.note)
    expect(viewed.length).toBeLessThan(500)
  })

  it('can be told to stop, by its own session', async () => {
    const stop = async (client: Pick<typeof boss, 'post'>) =>
      (await client.post('/control/dbq', { command: 'cancel', params: { clientQueryId: 'slow' } })).body
    expect(await stop(boss)).toEqual({})
    if (engine === 'embedded') return
    const name = queryName((await findSession(test.system, boss.session))!, 'slow')
    const running = test.system.db.transaction(async (db) => {
      await nameQueries(db, name)
      return db.rows('select pg_sleep(300)')
    })
    const outcome = running.then(
      () => 'done',
      ({ code }) => code,
    )
    const sleepers = `select pid from pg_stat_activity where datname = current_database() and query = 'select pg_sleep(300)'`
    await vi.waitFor(async () => expect(await test.system.db.rows(sleepers)).toHaveLength(1))
    await stop(guard)
    expect(await test.system.db.rows(sleepers)).toHaveLength(1)
    await stop(boss)
    expect(await outcome).toBe('57014')
  })
})
