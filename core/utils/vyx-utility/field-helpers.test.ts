import { describe, expect, it } from 'vitest'
import { vyxUtility } from '.'
import type { FieldDef } from './records'

const { alterBrixelByAst, applyOverridesOnFields, normalizeReferencedRows } = vyxUtility

describe('normalizeReferencedRows', () => {
  const fields = (): FieldDef[] => [
    { id: 'employeeId', type: 'docpicker', path: 'attributes.employeeId' },
    { id: 'shift', type: 'select' },
    { id: 'code', type: 'select', valueField: 'code' },
    { id: 'stale', type: 'select' },
    { id: 'zero', type: 'select' },
    { id: 'note', type: 'text' },
    { type: 'propertysheet', data: [{ id: 'site', type: 'docpicker' }] },
    {
      id: 'lines',
      type: 'recordset',
      recordDef: [
        { id: 'item', type: 'docpicker' },
        { id: 'unit', type: 'select' },
      ],
    },
  ]
  const picked = () => ({
    attributes: { employeeId: [{ id: 'e1', name: 'North Gate' }, 'e2'] },
    shift: { attributes: { customFields: { value: 'N' } } },
    code: { code: 'X', value: 'Y' },
    stale: { label: 'Gone' },
    zero: { value: 0 },
    note: { id: 1 },
    site: [{ id: 's1' }],
    lines: [{ item: [{ id: 'i1' }], unit: { value: 0, label: 'Zero' } }, { unit: { value: 'kg' } }, null],
  })
  const plain = {
    attributes: { employeeId: ['e1', 'e2'] },
    shift: 'N',
    code: 'X',
    zero: 0,
    note: { id: 1 },
    site: ['s1'],
    lines: [{ item: ['i1'], unit: { value: 0, label: 'Zero' } }, { unit: 'kg' }, null],
  }

  it('leaves plain ids and values, and changes nothing a second time', () => {
    const values = picked()
    normalizeReferencedRows(fields(), values)
    expect(values).toEqual(plain)
    normalizeReferencedRows(fields(), values)
    expect(values).toEqual(plain)
  })

  it('gives the fields that it reads a path', () => {
    const definitions = fields()
    normalizeReferencedRows(definitions, {})
    expect(definitions.map(({ path }) => path)).toEqual([
      'attributes.employeeId',
      'shift',
      'code',
      'stale',
      'zero',
      undefined,
      undefined,
      'lines',
    ])
  })
})

it('applyOverridesOnFields opens only what the override names', () => {
  const fields: FieldDef[] = [
    { id: 'rate' },
    { id: 'name' },
    { id: 'lines', type: 'recordset', recordDef: [{ id: 'qty' }, { id: 'item' }] },
    { id: 'days', type: 'recordset', recordDef: [{ id: 'date' }] },
  ]
  applyOverridesOnFields(fields, { rate: true, lines: { qty: true }, days: true })
  const texts = (list: FieldDef[]): unknown[] => list.flatMap((field) => [field.readonlyExpr, ...texts(field.recordDef ?? [])])
  expect(texts(fields)).toEqual([
    'false',
    'true',
    'true',
    'map(lines, [item], false)',
    'map(lines, [item], true)',
    'false',
    'map(days, [item], true)',
  ])
})

it('alterBrixelByAst rewrites a text through its tree', () => {
  expect(alterBrixelByAst('qty*rate')).toBe('(qty * rate)')
  const renamed = alterBrixelByAst('qty', ([name]) => Object.assign(name, { value: 'lines[0].qty' }))
  expect(renamed).toBe('lines[0].qty')
  expect(alterBrixelByAst(null)).toBeNull()
  expect(() => alterBrixelByAst('qty *')).toThrow(/^Parse Error: /)
})

it('dataToView knows four types', () => {
  expect([vyxUtility.dataToView(5, 'number'), vyxUtility.dataToView(5, 'text')]).toEqual([5, undefined])
})
