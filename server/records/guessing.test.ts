import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { configure, joinAs, store } from './testing'

type Firm = Awaited<ReturnType<TestServer['signUp']>>

const unusable = '422 This filter cannot be used here.'

/** More digits than PostgreSQL knows have the numbers above `limit` times this one, where `large` is a field with 1e300. */
function nearlyEndless(limit: number, large: string): string {
  const times = (factor: string, count: number) => `(${Array(count).fill(factor).join(' * ')})`
  return `(${times(times(large, 20), 21)} * ${times(large, 16)} * 1${'0'.repeat(260)} / ${limit} * 1000000000000)`
}

describe('by asking again and again nobody finds out', () => {
  let test: TestServer
  let owner: Firm
  let guard: TestClient & { employeeId: number }

  beforeAll(async () => {
    test = await openTestServer()
    owner = await test.signUp('owner')
    guard = await joinAs(test, owner.businessId, 'guard', ['guards', 'team'])
  })
  afterAll(() => test?.close())

  it.each(['createdBy[0].bankAcNo beginsWith "77"', 'createdBy[0].panNo == "ABCDE1234F"', 'createdBy[0].birthDate < date("1990-01-01")'])(
    'what stands in the record of who made his own: %s',
    async (brixel) => {
      await owner.apply('employees', 'edit', owner.employeeId, { bankAcNo: '7788', panNo: 'ABCDE1234F', birthDate: '1980-05-04' })
      await test.system.db.rows('update applications.docs set created_by = $1 where id = $2', [owner.employeeId, guard.employeeId])
      expect(await guard.list('employees', { id: guard.employeeId, brixel })).toBe(unusable)
    },
  )

  it.each([true, false])('an amount by which a search fails, where he finds other records: %s', async (isListed) => {
    const step = (id: string, permissions: string) => ({ id, system: true, permissions })
    const view = 'createdBy == env.employee.id or employeeId[0].id == env.employee.id'
    const customField = {
      pay: { type: 'number', label: 'Pay' },
      large: { type: 'number', label: 'Large' },
      employeeId: { type: 'docpicker', label: 'Employee', datasource: 'people' },
    }
    const txn = { view: step('view', view), list: step('list', String(isListed)) }
    const row = { customField, txn, rowTemplate: '<p>{{name}}</p>' }
    await configure(test, owner.businessId, { datasource: { people: { doctypeId: 'employees' } }, folders: { wages: row } })
    await store(test, owner.businessId, 'wages', [
      { name: 'Rao', createdBy: owner.employeeId, customFields: { pay: 54_321, large: 1e300 } },
    ])
    const report = (filters: string) => ({
      config: { reportType: 'list', dataSource: 'wages', filters, projections: { cols: [{ header: 'name', expr: 'name' }] } },
    })
    const answers = [54_320, 54_322].map(async (limit) => {
      const brixel = `pay * ${nearlyEndless(limit, 'large')} < 0`
      return [await guard.list('wages', { brixel }), (await guard.post('/reports/view', report(brixel))).body]
    })
    const [above, below] = await Promise.all(answers)
    expect(above).toEqual(below)
    expect(await owner.list('wages', { brixel: `pay * ${nearlyEndless(54_320, 'large')} < 0` })).toBe(unusable)
    expect(await owner.list('wages', { brixel: `pay * ${nearlyEndless(54_322, 'large')} < 0` })).toEqual([])
  })

  it('the login names of people in a folder that a partner shares', async () => {
    const partner = await test.signUp('partner')
    await owner.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'partner', groups: ['buyers'] })
    const shared = (id: string) => ({ id, system: true, permissions: 'true', sharedGroups: ['buyers'] })
    const txn = { list: shared('list'), view: shared('view') }
    const customField = { employeeId: { type: 'docpicker', label: 'Employee', datasource: 'people' } }
    await configure(test, owner.businessId, {
      datasource: { people: { doctypeId: 'employees' } },
      folders: { visits: { customField, txn } },
    })
    await store(test, owner.businessId, 'visits', [{}])
    const customFields = { employeeName: `1${'0'.repeat(300)}` }
    await store(test, owner.businessId, 'employees', [{ name: '9811122233', customFields }])
    expect(await partner.list(`visits__${owner.businessId}`, { brixel: 'number(employeeId[0].employeeName) < 0' })).toEqual([])
    const answers = [9_811_122_232, 9_811_122_234].map((limit) =>
      partner.list(`visits__${owner.businessId}`, {
        brixel: `number(employeeId[0].name) * ${nearlyEndless(limit, 'number(employeeId[0].employeeName)')} < 0`,
      }),
    )
    expect(await Promise.all(answers)).toEqual([unusable, unusable])
  })
})

it.each([
  ['a word of more than 500 letters', { description: 'a'.repeat(501) }, '422 Description may have up to 500 letters.'],
  [
    'one in a text',
    { brixel: `description contains "${'a'.repeat(501)}"` },
    '422 This filter cannot be read. A text that is searched for may have up to 500 letters.',
  ],
  ['a longer field in a field', { brixel: 'description contains keywords' }, []],
  [
    'loops in loops that have no end',
    { brixel: 'some(comments, [a], some(comments, [b], b.comment contains a.comment + "x"))' },
    '422 This list takes too long. Please search for something simpler.',
  ],
])('a search for %s keeps nobody waiting', async (_what, filters, answer) => {
  const test = await openTestServer()
  const firm = await test.signUp('firm')
  const comments = Array.from({ length: 10_000 }, (_, at) => ({ comment: `a${at}` }))
  await firm.apply(
    'products',
    'create',
    null,
    { name: 'Cap', description: 'a'.repeat(1e5), keywords: `${'a'.repeat(5e4)}b`, comments },
    { name: 'a' },
  )
  expect(await firm.list('products', filters)).toEqual(answer)
  await test.close()
})

it('long words in many long texts keep nobody waiting', async () => {
  const test = await openTestServer()
  const firm = await test.signUp('firm')
  const text = 'a'.repeat(1e5)
  await store(test, firm.businessId, 'products', Array(50).fill({ customFields: { description: text } }))
  const words = Array.from({ length: 90 }, (_, at) => `description contains "${'a'.repeat(450)}b${at}"`)
  const tooSlow = '422 This list takes too long. Please search for something simpler.'
  expect(await firm.list('products', { brixel: words.join(' or ') })).toBe(tooSlow)
  await test.close()
})
