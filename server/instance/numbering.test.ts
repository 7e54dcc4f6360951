import type { FieldDef } from 'core/lib/vyx-doctypes'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { findSession } from 'server/accounts/sessions'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { openFolder } from 'server/records/folder'
import { configure, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { fillUniqueValues } from './unique-values'

const customField: Record<string, FieldDef> = {
  no: { type: 'number', label: 'Invoice No' },
  plain: { type: 'number', label: 'Plain', isAutoIncrement: true },
  rate: { type: 'number', label: 'Rate', validExpr: 'rate != 13' },
}
const lines: FieldDef = {
  type: 'recordset',
  label: 'Lines',
  recordDef: [
    { id: 'serial', type: 'number' },
    { id: 'qty', type: 'number' },
  ],
}
const step = (id: string, actions: string) => ({ id, permissions: 'true', actions })
const create = {
  id: 'create',
  system: true,
  permissions: 'true',
  actions: 'no = seq.nextval("invoiceSeq", "no = nextval; cons.unique(\\"no\\")"); plain = nextVal',
}

describe.each(testEngines)('numbers of records on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('numbers')
    await configure(test, boss.businessId, {
      sequence: { invoiceSeq: { value: 0 }, badges: { value: 0 }, lines: { value: 0 } },
      folders: {
        bills: { label: 'Bills', customField, constraints: 'cons.unique("no")', txn: { create } },
        badges: {
          customField: { badge: { type: 'number' }, lines },
          txn: {
            create: { ...create, actions: '' },
            give: step('give', 'badge = if(badge == null, seq.nextval("badges"), badge)'),
            count: step('count', 'lines = map(lines, [line], line.serial = seq.nextval("lines"); line)'),
            countEach: step('countEach', 'map(lines, [line], line.serial = seq.nextval("lines"))'),
          },
        },
        lost: { customField, txn: { create: { ...create, actions: 'no = seq.nextval("nothing")' } } },
      },
    })
  })
  afterAll(() => test?.close())

  const valuesIn = ([row]: any) => valuesOf<any>(row)
  const numbers = async () => {
    const rows = await test.system.db.rows<{ no: number }>(
      `select (attributes #>> '{customFields,no}')::int as no from applications.docs where type = 'bills' and deleted_at is null order by 1`,
    )
    return rows.map(({ no }) => no)
  }

  it('have no gap and no double, whatever was typed, refused or sent at the same moment', async () => {
    const made = await Promise.all(
      Array.from({ length: 12 }, (_, index) => boss.apply('bills', 'create', null, { no: 5, rate: index % 4 ? index : 13 })),
    )
    expect(made.filter((each) => typeof each === 'string')).toHaveLength(3)
    expect(await numbers()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])
    expect(Math.max(...made.map((each) => (typeof each === 'string' ? 0 : valuesIn(each).plain)))).toBe(9)
  })

  it('cannot be taken by another record, and are free again when it is deleted', async () => {
    const create = () => boss.apply('bills', 'create')
    const edit = (id: number, values: object) => boss.apply('bills', 'edit', id, values)
    const [last] = await create()
    expect(await edit(last.id, { no: 3 })).toBe('422 Invoice No 3 is already used.')
    expect(valuesIn(await edit(last.id, { no: 14 })).no).toBe(14)
    expect(valuesIn(await edit(last.id, { rate: 1 })).no).toBe(14)
    const next = []
    for (let count = 0; count < 4; count++) next.push(valuesIn(await create()).no)
    expect(next).toEqual([11, 12, 13, 15])
    await boss.apply('bills', 'delete', last.id)
    const [free] = await create()
    expect(valuesIn(await edit(free.id, { no: 14 })).no).toBe(14)
  })

  it('go on behind a range that was imported', async () => {
    const imported = Array.from({ length: 3000 }, (_, index) => ({ customFields: { no: 17 + index } }))
    await store(test, boss.businessId, 'bills', imported)
    const folder = await openFolder(test.system, (await findSession(test.system, boss.session))!, 'bills')
    await test.system.db.transaction((db) => fillUniqueValues(db, boss.businessId, folder, ['no']))
    expect(valuesIn(await boss.apply('bills', 'create')).no).toBe(3017)
    await store(test, boss.businessId, 'bills', [{ customFields: { no: 20 } }])
    const filling = test.system.db.transaction((db) => fillUniqueValues(db, boss.businessId, folder, ['no']))
    await expect(filling).rejects.toThrow('Invoice No is not unique. Several records have 20.')
  })

  it('within a batch do not meet either', async () => {
    const request = (no?: number) => ({ doctypeId: 'bills', txnId: 'create', userInput: { attributes: { customFields: { rate: no } } } })
    const { body } = await boss.post('/txn/apply', [request(), request(13), request()])
    expect(body.map((row: any) => valuesOf(row).no)).toEqual([3018, undefined, 3019, undefined])
  })

  it('are drawn where a text reaches the call, each time that it does', async () => {
    const visitor = () => boss.apply('badges', 'create', null, { lines: Array.from({ length: 300 }, () => ({ qty: 1 })) })
    const [[{ id: first }], [{ id: second }]] = [await visitor(), await visitor()]
    const given = []
    for (const id of [first, first, second, first, second]) given.push(valuesIn(await boss.apply('badges', 'give', id)).badge)
    expect(given).toEqual([1, 1, 2, 1, 2])
    const serials = async (txnId: string, id: number) =>
      valuesIn(await boss.apply('badges', txnId, id)).lines.map(({ serial }: { serial: number }) => serial)
    expect(await serials('count', first)).toEqual(Array.from({ length: 300 }, (_, index) => index + 1))
    expect(await serials('countEach', second)).toEqual(Array.from({ length: 300 }, (_, index) => index + 301))
  })

  it('need a sequence', async () => {
    expect(await boss.apply('lost', 'create')).toBe('422 There is no sequence "nothing".')
  })
})
