import { createDoctypes, definitionProblem, type FieldDef, keepUnlistedKeys, type TxnDef } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { describe, expect, it } from 'vitest'

const args = sampleBusiness({
  folders: { visits: { customField: { '2nd': { type: 'text', label: 'Second' } } } },
  resources: { datasource: { kinds: { id: 'kinds', data: [] } } },
})
const problem = definitionProblem(createDoctypes(), args)

describe('a field is refused', () => {
  const text = (keys: FieldDef): FieldDef => ({ id: 'city', type: 'text', label: 'City', ...keys })

  it.each([
    ['without a label', text({ label: '' }), /display name of "city" is missing/],
    ['with a digit first', text({ id: '3rd' }), /"3rd" cannot be a name/],
    ['with a reserved word as name', text({ id: 'today' }), /"today" has a meaning/],
    ['with a name that reaches into objects', text({ id: 'constructor' }), /"constructor" has a meaning/],
    ['of an unknown type', text({ type: 'hologram' }), /no field type "hologram"/],
    ['with an unknown data source', text({ type: 'select', datasource: 'gone' }), /no data source "gone"/],
    [
      'with a rule that does not parse',
      text({ visibleExpr: 'a &&' }),
      /^The visibility rule cannot be read\. Line 1, sign 3: "&" cannot stand here/,
    ],
    [
      'with such a rule in a column',
      text({ type: 'recordset', recordDef: [{ id: 'qty', type: 'number', label: 'Qty', expr: '(' }] }),
      /^Column "Qty": The text that computes the value/,
    ],
  ])('%s', (_case, field, sentence) => {
    expect(problem('visits', 'field', field)).toMatch(sentence)
  })

  it('only then', () => {
    expect(problem('visits', 'field', text({ type: 'select', datasource: 'kinds', validExpr: 'city != null', dataExpr: ' ' }))).toBeNull()
    expect(problem('visits', 'field', text({ id: '2nd' }))).toBeNull()
  })
})

it('a transaction is refused for any of its texts', () => {
  const close = (keys: Partial<TxnDef>): TxnDef => ({ id: 'close', label: 'Close', ...keys })
  expect(problem('visits', 'txn', close({ permissions: 'env.employee.id == ' }))).toMatch(/^The text of the permissions/)
  expect(problem('visits', 'txn', close({ actions: { data: 'x = = 1' } }))).toMatch(/^The text of the actions/)
  expect(problem('visits', 'txn', close({ actions: 'city = userInput', conditions: 'id != null;' }))).toBeNull()
})

describe('what an editor does not know stays stored', () => {
  it('for a field that is moved', () => {
    const stored: FieldDef = { label: 'Kind', type: 'select', readonly: true, source: { data: [{ id: 1 }] }, expr: 'kind = 1' }
    expect(keepUnlistedKeys('field', stored, { label: 'Kind', type: 'select', displayOrder: 3, path: 'env' })).toEqual({
      label: 'Kind',
      type: 'select',
      displayOrder: 3,
      readonly: true,
      source: { data: [{ id: 1 }] },
    })
  })

  it('for a transaction that must not be shared', () => {
    const stored: TxnDef = { id: 'close', shareable: false, permissions: 'false' }
    expect(keepUnlistedKeys('txn', stored, { id: 'close', permissions: null, shareable: true })).toEqual({
      id: 'close',
      permissions: null,
      shareable: false,
    })
  })
})
