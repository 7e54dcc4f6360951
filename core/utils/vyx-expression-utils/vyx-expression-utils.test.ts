import type { FieldDef } from 'core/utils/vyx-utility/records'
import type { Db } from 'server/db'
import { openTestDb } from 'server/db/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { vyxExpressionUtils } from '.'
import type { BinaryNode } from './in-order'

const { inOrder, lexprExportFn } = vyxExpressionUtils

const fields: FieldDef[] = [
  { id: 'id', type: 'number', displayOrder: -4 },
  { id: 'name', type: 'text', displayOrder: -3 },
  { id: 'createdBy', type: 'docpicker', displayOrder: -2 },
  { id: 'txnDate', type: 'date', displayOrder: -1 },
  { id: 'status', type: 'select', displayOrder: 1 },
  { id: 'qty', type: 'number', displayOrder: 2 },
  { id: 'site', type: 'docpicker', displayOrder: 3 },
  { id: 'open', type: 'switch' },
]

const queryDoctype = vi.fn(() => fields)
const library = { getDocTemplateId: (doctypeId: string) => (doctypeId === 'people' ? 'addressbook' : 'tracking'), queryDoctype }

it('inOrder visits a node before, between and after its subtrees', () => {
  const visited: string[] = []
  const note = (place: string) => [(node: BinaryNode) => void visited.push(`${place}${node.data}`)]
  inOrder<BinaryNode>({ data: 'a', left: { data: 'b' }, right: { data: 'c' } }, note('<'), note('-'), note('>'))
  expect(visited.join(' ')).toBe('<a <b -b >b -a <c -c >c >a')
  inOrder({}, note('never'))
  expect(visited).toHaveLength(9)
})

it('a combination without exporter gives null', () => {
  for (const [domain, format, target] of [
    ['txnConditions', 'sql'],
    ['txnPermissions', 'jsl', 'docs'],
    ['txnPermissions', 'sql'],
    ['txnPermissions', 'sql', 'team'],
    ['constructor', 'name'],
  ]) {
    expect(lexprExportFn(library, domain, format, target)).toBeNull()
  }
})

it('actions are exported as edits, and name the fields that the user fills', () => {
  const exportEdits = lexprExportFn(library, 'txnActions', 'editObj')
  const actions =
    'createdBy = userInput; remarks = userInput; no = setVal; bill = nextVal; status = "12\\" pipe"; qty = -5; site = null; day = seq.nextval("a")'
  expect(exportEdits(actions, 'orders')).toEqual({
    edits: [
      { action: 'update', field: 'createdBy', path: 'created_by', value: { userInput: 'createdBy' } },
      {
        action: 'update',
        field: 'remarks',
        path: 'attributes.customFields.remarks',
        value: { userInput: 'attributes.customFields.remarks' },
      },
      { action: 'setVal', field: 'no', path: 'attributes.customFields.no', value: { userInput: 'attributes.customFields.no' } },
      { action: 'nextVal', field: 'bill', path: 'attributes.customFields.bill' },
      { action: 'update', field: 'status', path: 'attributes.customFields.status', value: '12" pipe' },
      { action: 'update', field: 'qty', path: 'attributes.customFields.qty', value: '-5' },
      { action: 'update', field: 'site', path: 'attributes.customFields.site', value: 'null' },
      { action: 'update', field: 'day', path: 'attributes.customFields.day' },
    ],
    userInputFields: ['createdBy', 'remarks', 'no'],
  })
  expect(exportEdits('qty == 5', 'orders')).toEqual({ edits: [], userInputFields: [] })
  expect(exportEdits(null, 'orders')).toEqual({ edits: [], userInputFields: [] })
  expect(() => exportEdits('qty =', 'orders')).toThrow(/^Parse Error: /)
})

it('a link fills a record for the destination', () => {
  const exportRecord = lexprExportFn(library, 'txnUserInputs', 'obj')
  const source = { id: 7, name: 'Asha', attributes: { customFields: { sites: ['s1'], note: 'x' } } }
  const inputs = 'site = id; name = sites; createdBy = id; status = "open"; sites = sites; remarks = missing; qty = lengthList(sites)'
  const record = exportRecord(inputs, 'people', 'orders', source)
  expect(record).toEqual({
    name: 's1',
    createdBy: 7,
    attributes: { customFields: { site: [7], status: 'open', sites: ['s1'] } },
  })
  ;(record.attributes as typeof source.attributes).customFields.sites.push('s2')
  expect(source.attributes.customFields.sites).toEqual(['s1'])
  expect(exportRecord('site = "s9"', 'people', 'orders', source)).toEqual({ attributes: { customFields: { site: ['s9'] } } })
  expect(exportRecord(undefined, 'people', 'orders', source)).toEqual({})
})

describe('SQL conditions', () => {
  const env = { 'env.employee.id': 7, 'env.employee.groups': ["it's", 'admin'], 'env.partner.id': undefined, 'env.partner.groups': [] }
  let db: Db

  beforeAll(async () => {
    db = await openTestDb()
    const documents = [
      [1, 7, "O'Neil", { status: 'a"b\\c', qty: 5, site: [30], open: true }],
      [2, 8, 'Asha', { status: "it's", qty: 0.5, site: [31], open: false }],
      [7, 8, '12" pipe', {}],
    ] as const
    for (const [id, createdBy, name, customFields] of documents) {
      await db.rows(
        `insert into applications.docs (id, owner_business_id, type, created_by, name, attributes) values ($1, 1, 'orders', $2, $3, $4)`,
        [id, createdBy, name, JSON.stringify({ customFields })],
      )
    }
  })
  afterAll(() => db.close())

  /** The ids of the records for which the condition holds. The environment's values are columns, as the server supplies them. */
  const findIds = async (condition: string) => {
    const caller = `select 7 as "env.employee.id", '["it''s", "admin"]'::jsonb as "env.employee.groups"`
    const rows = await db.rows<{ id: number }>(`select id from applications.docs, (${caller}) as caller where ${condition} order by id`)
    return rows.map(({ id }) => id)
  }

  it.each([
    ['name == "O\'Neil"', [1]],
    ['name != "Asha"', [1, 7]],
    ['name == "12\\" pipe"', [7]],
    ['name contains "^A"', [2]],
    ['status == "a\\"b\\\\c"', [1]],
    ['status == "it\'s"', [2]],
    ['status contains "s"', [2]],
    ['status == null', [7]],
    ['status != null and open == true', [1]],
    ['qty == .5', [2]],
    ['qty >= 0.5', [1, 2]],
    ['site == 30', [1]],
    ['site containedIn [30, 5]', [1]],
    ['status containedIn ["it\'s", "x"]', [2]],
    ['id == env.employee.id', [7]],
    ['createdBy == env.employee.id', [1]],
    ['not(id == 7) and env.employee.groups contains "admin"', [1, 2]],
    ['status containedIn env.employee.groups', [2]],
    ['env.employee.groups contains "guards" or id == 2', [2]],
    ['true', [1, 2, 7]],
    ['false', []],
  ])('%s', async (text, ids) => {
    for (const [domain, target] of [['filter'], ['txnPermissions', 'docs']]) {
      const condition = lexprExportFn(library, domain, 'sql', target) as ReturnType<typeof exporterOf>
      expect(await findIds(condition(text, env, 'orders') as string)).toEqual(ids)
    }
  })

  const exporterOf = () => lexprExportFn(library, 'filter', 'sql')

  it.each([
    'unknown == 5',
    'site[0].name == "x"',
    'qty + 1 > 2',
    'name beginsWith "A"',
    'txnDate > today',
    'qty == --5',
    'qty > NaN',
    'lengthList(site) > 1',
    'some(site, [x], x == 1)',
    'open',
    'id == env.partner.id and',
  ])('%s has no SQL form: a permission is refused, a filter restricts nothing', (text) => {
    const logged = vi.spyOn(console, 'log').mockReturnValue()
    const permission = lexprExportFn(library, 'txnPermissions', 'sql', 'groups') as ReturnType<typeof exporterOf>
    expect([permission(text, env, 'orders'), exporterOf()(text, env, 'orders')]).toEqual([null, 'true'])
    expect(logged).toHaveBeenCalledWith(['Reached Error ret :', null])
    logged.mockRestore()
  })

  it('several statements restrict nothing, and no text has no condition', () => {
    const permission = lexprExportFn(library, 'txnNotifications', 'sql', 'team') as ReturnType<typeof exporterOf>
    expect([permission('id == 1; id == 2', env, 'orders'), permission(null, env, 'orders')]).toEqual(['true', undefined])
    expect(exporterOf()(null, env, 'orders')).toBe('true')
  })

  it('asks nothing of the folder when only the environment is named', () => {
    queryDoctype.mockClear()
    exporterOf()('env.employee.groups contains "admin"', env, 'orders')
    expect(queryDoctype).not.toHaveBeenCalled()
  })
})
