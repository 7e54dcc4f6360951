import { objectHash } from 'app/data/object-hash'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { getCheckboxValues } from 'core/utils/vyx-template/checkbox-values'
import { chosenOptions, findOption } from 'core/utils/vyx-template/options'
import { describe, expect, it } from 'vitest'
import { fromBox, timeSpan, toBox } from './business-clock'
import { fillDefaults } from './default-values'
import { nameTreePaths, removeLine } from './lines'
import { createRecordForm, type Row } from './record-form'
import { dropOtherSections } from './sections'
import { shownOptions } from './select-options'
import { fillTimeVarying, lookupTimeVaryingVal } from './time-varying'
import { searchCondition } from './type-ahead'
import { cleanText } from './typed-text'

describe('dates on the business clock', () => {
  it.each([
    ['date', '2027-01-05', '2027-01-04T18:30:00.000Z'],
    ['datetime-local', '2027-01-05T06:15', '2027-01-05T00:45:00.000Z'],
    ['time', '08:00', '1970-01-01T02:30:00.000Z'],
    ['month', '2027-03', '2027-02-28T18:30:00.000Z'],
    ['week', '2026-W53', '2026-12-27T18:30:00.000Z'],
    // The first digits of a year that is being typed.
    ['date', '0002-08-05', '0002-08-04T18:30:00.000Z'],
    ['datetime-local', '0020-01-05T06:15', '0020-01-05T00:45:00.000Z'],
    ['week', '0202-W05', '0202-01-31T18:30:00.000Z'],
  ])('%s %s', (type, text, stored) => {
    expect(fromBox(type, text, '+05:30')).toBe(stored)
    expect(toBox(type, stored, '+05:30')).toBe(text)
  })

  it('reads an empty box as no date', () => expect(fromBox('date', '')).toBeNull())

  it.each([
    ['22:00', '06:00', 8, true],
    ['09:00', '17:30', 8.5, false],
    ['08:00', '08:00', 24, true],
  ])('a range from %s to %s', (from, to, hours, isNextDay) => {
    const range = { min: fromBox('time', from, '+05:30'), max: `2027-02-03${fromBox('time', to, '+05:30')!.slice(10)}` }
    expect(timeSpan(range, '+05:30')).toEqual({ hours, isNextDay })
    expect(timeSpan({ min: range.min }, '+05:30')).toBeUndefined()
  })
})

describe('options', () => {
  const field: FieldDef = { type: 'select', textField: 'label' }
  const options = [
    { id: 5, label: '5%' },
    { id: '007', label: '007' },
    { id: 0, value: 'none', label: 'None' },
    { id: 'M', label: 'Male' },
  ]

  it.each([
    [{ id: 5, label: 'old' }, '5%'],
    ['5', '5%'],
    ['none', 'None'],
    ['male', 'Male'],
    ['gone', undefined],
    ['', undefined],
  ])('%j finds %s', (value, label) => expect(findOption(field, options, value)?.label).toBe(label))

  it('keeps what has no option, and hands out copies', () => {
    const chosen = chosenOptions(field, options, ['5', 'gone']) as Row[]
    expect(chosen).toEqual([options[0], 'gone'])
    expect(chosen[0]).not.toBe(options[0])
  })

  it('labels options as their value reads in a list, and markup in them as text', () => {
    const cell = { ...field, id: 'rate', cellTemplate: '<b>{{ row.${path}.${textField} }}</b>' }
    const name = '"><b onclick=alert(1)>{{ 6 * 7 }}</b>'
    const [group] = shownOptions(cell, [...options, { id: 9, label: name }])
    expect(group!.options.map(({ label }) => label)).toEqual(['5%', '007', 'None', 'Male', name])
  })

  it('offers the lines of a list inside the first row by their position', () => {
    const rows = [{ attributes: { customFields: { sites: [{ city: 'Pune' }, { city: 'Goa' }] } } }]
    const [group] = shownOptions({ type: 'select', textField: 'sites.city' }, rows)
    expect(group!.options).toEqual([
      { key: '0', label: 'Pune', value: 0 },
      { key: '1', label: 'Goa', value: 1 },
    ])
  })
})

const units = {
  type: [
    { value: 'unit', conversionFactor: 1 },
    { value: 'pair', conversionFactor: 2 },
    { value: 'dozen', conversionFactor: 12 },
    { value: 'date' },
  ],
}
const choices = { data: [{ id: 'a' }, { id: 'b' }] }
describe('defaults', () => {
  const cases: [FieldDef, Row, unknown][] = [
    [{ type: 'text', defaults: 'x' }, {}, 'x'],
    [{ type: 'text', defaults: 'x' }, { at: null }, null],
    [{ type: 'select', defaults: 'b', source: choices }, {}, { id: 'b' }],
    [{ type: 'select', notnull: true, source: choices }, {}, { id: 'a' }],
    [{ type: 'select', notnull: true, allowMultiple: true, source: choices }, {}, [{ id: 'a' }]],
    [{ type: 'checkboxgroup', defaults: ['p', 'q.r'] }, {}, { p: true, 'q.r': true }],
    [{ type: 'checkboxgroup', defaults: ['p'] }, { at: { z: false } }, { z: false }],
    [{ type: 'range', defaults: { rangeType: null, min: 1 } }, {}, undefined],
    [{ type: 'range', defaults: { rangeType: 'number', min: 1, max: 9 } }, { at: { max: 5 } }, { rangeType: 'number', min: 1, max: 5 }],
    [{ type: 'typedrange', data: units, defaults: { type: 'pair', min: 100, max: 200 } }, {}, { type: 'pair', userMin: 50, userMax: 100 }],
    [{ type: 'typedrange', data: units, defaults: { type: 'dozen', min: 100 } }, {}, { type: 'dozen', userMin: 8 }],
  ]
  it.each(cases)('%j in %j', (field, record, value) => {
    fillDefaults([{ ...field, id: 'at' }], record)
    expect(record.at).toEqual(value)
  })
})

it.each([
  ['1a-b c', ['alphanumeric'], 'abc', 'abc'],
  ['12ab', ['alphanumeric'], 'ab', 'ab'],
  [' a b ', ['nowhitespace'], 'ab', 'ab'],
  ['  ', ['forceNull'], '  ', null],
  ['', undefined, '', null],
])('%j typed under %j', (text, constraints, shown, stored) => expect(cleanText(text, constraints)).toEqual({ shown, stored }))

it('searches with the typed text as a literal', () => {
  expect(searchCondition('contracts', 'id', '735')).toBe('id == 735 or customerId[0].name icontains "735"')
  expect(searchCondition('contracts', 'id', '1 or 1')).toBe('id == 0 or customerId[0].name icontains "1 or 1"')
  expect(searchCondition('employees', 'employeeName', 'a"b')).toBe(
    'employeeName icontains "a\\"b" or beltNoPicker[0].beltNo icontains "a\\"b"',
  )
  expect(searchCondition('employees', 'employeeName', '735')).toMatch(/^id == 735 or employeeName /)
})

it('takes a line out of its list, with what differed for it', () => {
  const row = {
    items: [{ n: 1 }, { n: 2 }, { n: 3 }],
    attributes: { overrides: { 'items[0].p[0]:1': { a: 1 }, 'items[2].p[0]:1': { a: 3 } } },
  }
  const form = createRecordForm({ fields: [{ id: 'items', type: 'recordset' }], row })
  removeLine(form, 'items', 0)
  expect(form.changes()).toEqual({
    items: [{ n: 2 }, { n: 3 }],
    attributes: { overrides: { 'items[0].p[0]:1': null, 'items[1].p[0]:1': { a: 3 }, 'items[2].p[0]:1': null } },
  })
})

it('names the entries of a tree by their way', () => {
  const tree = [{ code: 'A', kids: [{ code: 'B' }] }]
  nameTreePaths(tree, 'code')
  expect(tree).toEqual([{ code: 'A', path: 'A', kids: [{ code: 'B', path: 'A~$~B' }] }])
})

it('drops what the other sections hold, and nothing whose name only begins alike', () => {
  const section = (id: string) => ({ id, data: [{ id: 'words' }] })
  const fields = [{ id: 'kind', type: 'propertysheet-radio', data: [section('a'), section('b')] }, { id: 'kindOf' }]
  const form = createRecordForm({ fields, row: { id: 1, type: 'x', kind: { a: { words: 'A' }, b: { words: 'B' } }, kindOf: 'C' } })
  const [a, b] = form.fields[0]!.data as FieldDef[]
  dropOtherSections(form, [a!, b!], b!)
  expect(form.changes()).toEqual({ kind: { a: { words: null } } })
})

it('drops a shared value of the section that was open before', () => {
  const section = (id: string) => ({ id, type: 'propertysheet', data: [{ id: 'source', path: 'source' }] })
  const form = createRecordForm({
    fields: [{ id: 'kind', type: 'propertysheet-radio', data: [section('a'), section('b')] }],
    row: { source: 'of a' },
  })
  const [a, b] = form.fields[0]!.data as FieldDef[]
  dropOtherSections(form, [a!, b!], a!)
  expect(form.record.source).toBe('of a')
  dropOtherSections(form, [a!, b!], b!, a)
  expect(form.record.source).toBeNull()
})

it.each([
  ['Yes', 'Yes', 'Yes', ''],
  [{ value: 'Y', text: 'Agree' }, 'Agree', 'Y', ''],
  [{ value: { trueValue: 1, falseValue: 0 }, text: 'One' }, 'One', 1, 0],
  [{ text: 'Plain', trueValue: 'Y' }, 'Plain', 'Y', false],
  [undefined, undefined, true, false],
])('a box defined by %j', (data, text, trueValue, falseValue) => {
  expect(getCheckboxValues(data)).toEqual({ text, value: { trueValue, falseValue } })
})

it('finds the value that counts at a day, and begins a list with that of the document', () => {
  const rates = [
    { effectiveDate: '2027-02-01', value: 2 },
    { effectiveDate: '2027-01-01', value: 1 },
  ]
  const at = (day: string) => lookupTimeVaryingVal(rates, new Date(day))
  expect([at('2026-12-31'), at('2027-01-20'), at('2027-02-01')]).toEqual([null, 1, 2])
  const values = {}
  fillTimeVarying([{ id: 'rate', timeVarying: true }], values, { rate: rates }, new Date('2027-01-20'))
  expect(values).toEqual({ rate: [{ effectiveDate: '2027-01-20T00:00:00.000Z', value: 1 }] })
})

it('gives equal filters the same digest, in whatever order they were written', () => {
  const digest = objectHash({ city: 'Pune', at: { from: 1, to: [2, 3] } })
  expect(objectHash({ at: { to: [2, 3], from: 1 }, city: 'Pune' })).toBe(digest)
  expect(objectHash({ at: { to: [3, 2], from: 1 }, city: 'Pune' })).not.toBe(digest)
  expect(digest).toMatch(/^[a-z\d]+$/)
})
