import type { FieldDef } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { describe, expect, test } from 'vitest'
import { createBrixelBuilder } from './brixel-builder'
import { createBusinessDoctypes } from './business-doctypes'

const customField = Object.fromEntries(
  (['number', 'text', 'switch', 'date', 'select'] as const).map((type) => [`${type}1`, { id: `${type}1`, label: type, type }]),
)
const args = sampleBusiness({
  folders: {
    visits: {
      customField: { ...customField, alike: { id: 'alike', label: 'text', type: 'text' } },
      txn: { close: { id: 'close', actions: 'text1 = userInput; number1 = 4' } },
    },
  },
})
const bsettings = { groups: { groups: { list: ['admin', 'guards'] } } }

const asked: FieldDef[] = []
const builder = createBrixelBuilder(
  {
    vyxShell: { getEnv: () => ({ businessId: 42 }), getBsettings: () => bsettings },
    vyxDoctypeService: { forBusiness: () => createBusinessDoctypes()(args) },
  } as never,
  async (field) => {
    asked.push(field)
    if (field.id === 'broken') throw new Error('No network connection')
    return [{ id: 3, name: 'Ravi' }]
  },
)

test.each([
  ['number', 'filter', 14],
  ['number', 'value', 4],
  ['text', 'filter', 8],
  ['switch', 'txnPermissions', 4],
  ['date', 'filter', 0],
  ['switch', 'txnConditions', 4],
  ['number', 'nothing', 0],
])('a %s has its operators in %s', (type, domain, count) => {
  expect(builder.getOperatorsList({ type }, domain)).toHaveLength(count)
})

test('assignments offer what can be assigned there', () => {
  const targets = (field: FieldDef, domain: string) => builder.getOperatorsList(field, domain).map(({ target }) => target)
  expect(targets({ type: 'number', isAutoIncrement: true }, 'txnActions')).toEqual(['values', 'userInput', 'nextVal'])
  expect(targets({ type: 'number' }, 'txnActions')).toEqual(['values', 'userInput'])
  expect(targets({ type: 'text' }, 'txnUserInputs')).toEqual(['values', 'fields'])
})

describe('fields', () => {
  const own = ['alike', 'number1', 'select1', 'switch1', 'text1']
  test.each([
    ['filter', {}, ['envAddressbookId', 'envGroups'], true],
    ['txnActions', {}, [], false],
    ['txnUserInputs', { targetDoctypeId: 'visits', txnId: 'close' }, ['text1'], false],
  ])('for %s', (domain, options, expected, hasId) => {
    const ids = builder.getFieldsList('visits', domain, options).map(({ id }) => id)
    expect(ids.slice(0, expected.length)).toEqual(expected)
    expect(ids.includes('id')).toBe(hasId)
    if (domain !== 'txnUserInputs') expect(ids.filter((id) => own.includes(id!)).sort()).toEqual(own)
  })

  test('without a purpose all, by label and then by id', () => {
    const ids = builder.getFieldsList('visits').map(({ id }) => id)
    expect(ids).toContain('date1')
    expect(ids.slice(-2)).toEqual(['alike', 'text1'])
  })
})

test('values come from the user, the business or the folder, and a failure gives none', async () => {
  const values = (field: FieldDef, target: 'values' | 'userInput' = 'values') => builder.getValuesList({ target }, field)
  expect((await values({ type: 'number', isAutoIncrement: true }, 'userInput')).data).toEqual([{ id: 'setVal', label: 'Input from user' }])
  expect((await values({ id: 'envGroups' })).data.map(({ id }) => id)).toEqual(['admin', 'guards'])
  expect((await values({ type: 'switch' })).data.map(({ id }) => id)).toEqual(['true', 'false'])
  expect(await values({ id: 'envAddressbookId' })).toMatchObject({ textField: 'name', valueField: 'id', data: [{ id: 3 }] })
  await values({ type: 'docpicker', doctypeId: 'sites', source: { filters: 'open == true' } })
  expect(asked.at(-1)!.source!.filters).toEqual({ brixel: 'open == true', doctypeId: 'sites' })
  expect(await values({ id: 'broken', type: 'select' })).toEqual({ data: [], textField: 'label', valueField: 'id' })
})

test('a stored tree prints with its brackets', () => {
  const root = { data: 'and', type: 'lop' }
  const compare = (left: string, right: string, parent: unknown) => ({
    data: '==',
    parent,
    left: { data: left, parent },
    right: { data: right, parent },
  })
  const or = { data: 'or', type: 'lop', parent: root, left: compare('y', '2', root), right: compare('z', '3', root) }
  expect(builder.prettyPrint({ ...root, left: compare('x', '1', root), right: or })).toBe('x == 1 and ( y == 2 or z == 3 ) ')
  expect(builder.prettyPrint({})).toBe('')
})
