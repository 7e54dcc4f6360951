/*
 * Pins the exact texts that values turn into, with a field definition, without one, as picked
 * records and as a one-line summary. Tables of field, value and expected text run through one
 * assertion each, and the two longer tests call their function directly. The dated cases depend on
 * the zone +05:30 passed by the assertions: 18:30 UTC on 4 January is midnight there, so the
 * expected day is the 5th.
 */
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { expect, it } from 'vitest'
import { displayText, pickedTexts, summaryText, valueText } from './display-text'

/**
 * The name lies on the record itself and the code under its custom fields, so both places of a
 * lookup are used. The tags in the code must come out unchanged: these functions return text and
 * do not escape it.
 */
const product = { id: 7, name: 'Supervisor for the night shift', attributes: { customFields: { code: '<b>S1</b>' } } }
const columns: FieldDef[] = [
  { id: 'qty', label: 'Qty', type: 'number' },
  { id: 'rate', label: 'Rate', type: 'number' },
  { id: 'kids', type: 'recordset' },
]

const cases: [string, FieldDef, unknown, string][] = [
  ['no value', { type: 'range' }, null, ''],
  ['a date on the business clock', { type: 'date' }, '2027-01-04T18:30:00.000Z', '05-01-2027'],
  ['a range with one end', { type: 'range', rangeType: 'date' }, { min: '2027-01-04T18:30:00.000Z' }, '2027-01-05'],
  ['an option by its text field', { type: 'select', textField: 'name' }, { id: 'x', name: 'Day', label: 'no' }, 'Day'],
  ['a stored key', { type: 'select', textField: 'label', source: { data: [{ id: 'M', label: 'Male' }] } }, 'M', 'Male'],
  ['an option that is not offered any more', { type: 'select', source: { data: [], retired: [{ id: 'b', label: 'Bad' }] } }, ['b'], 'Bad'],
  ['a formatted number', { type: 'number', format: '%.2f' }, 12.5, '12.50'],
  ['a list of lines', { type: 'recordset', recordDef: columns }, [{ qty: 2, rate: 5, kids: [] }], 'Qty:2, Rate:5'],
  ['picked records', { type: 'docpicker', textFields: { code: true, name: true } }, [product], '<b>S1</b>/Supervisor for the night shift'],
  [
    'choices and dates of picked records',
    { type: 'docpicker', textFields: { state: true, since: true } },
    [{ id: 7, attributes: { customFields: { state: { id: 'GA', label: 'Goa' }, since: '2027-01-04T18:30:00.000Z' } } }],
    'Goa/05-01-2027',
  ],
  ['files', { type: 'media' }, [4, 5], '2 files'],
  ['a password', { type: 'password' }, 'secret', '••••••'],
]
// The zone goes to every case, also to those whose type ignores it.
it.each(cases)('shows %s', (_name, field, value, text) => {
  expect(displayText(field, value, '+05:30')).toBe(text)
})

// Twenty characters stay whole and the twenty-first brings the dots. A single record with a single
// text has nothing beside it and keeps its full length.
it('shortens names that stand beside each other, each value by itself', () => {
  expect(pickedTexts({}, [{ name: 'x'.repeat(20) }, { name: 'x'.repeat(21) }])).toEqual(['x'.repeat(20), `${'x'.repeat(20)}...`])
  expect(pickedTexts({ textFields: { code: true, name: true } }, [product])).toEqual(['<b>S1</b>/Supervisor for the n...'])
  expect(pickedTexts({}, [product])).toEqual([product.name])
})

// A null end still marks a range, and a 0 counts as a filled end. The string "false" is text,
// unlike the boolean, which reads Yes or No.
it.each([
  [{ id: 'M', label: 'Male' }, 'Male'],
  [[{ id: 4, name: 'Mill' }, { id: 5 }], 'Mill, 5'],
  ['2027-01-04T18:30:00.000Z', '05-01-2027'],
  [{ min: '2027-01-04T18:30:00.000Z', max: null }, '2027-01-05'],
  [{ min: 0, max: 5 }, '0 - 5'],
  [{ latitude: 18.5, longitude: 73 }, '18.5, 73'],
  [true, 'Yes'],
  ['false', 'false'],
])('%j reads without its field', (value, text) => expect(valueText(value, '+05:30')).toBe(text))

it('sums up what a sheet holds', () => {
  // `d` is an empty sheet and must leave no trace, not even its label.
  const values = { a: 'abcdefghijklmnopqrst', b: true, c: { x: false, y: true }, d: {}, e: { id: 1, value: 'one' } }
  const fields = [
    { id: 'a', label: 'A', type: 'text' },
    { id: 'b', label: 'B', type: 'switch' },
    { id: 'c', label: 'C', type: 'checkboxgroup' },
    { id: 'd', label: 'D', type: 'propertysheet' },
    { id: 'e', label: 'E', type: 'select' },
  ]
  expect(summaryText(values, fields)).toBe('A : abcdefghij.. | B | C: y | E : one')
})
