import { newRecord, startValue } from 'core/lib/vyx-doctypes'
import { afterEach, expect, it, vi } from 'vitest'

afterEach(() => vi.useRealTimers())

it('has the places that texts write into, and the defaults of what is not given', () => {
  const kinds = ['a']
  const record = newRecord(
    [
      { id: 'id' },
      { id: 'name' },
      { id: 'code', expr: 'concat(city, "x")' },
      { id: 'city', path: 'attributes.customFields.city', defaults: 'Pune', expr: 'name = city; 1' },
      { id: 'kinds', path: 'attributes.customFields.kinds', defaults: kinds },
      { id: 'active', path: 'attributes.customFields.active', defaults: false },
    ],
    { attributes: { customFields: { city: null } } },
  )
  expect(record).toEqual({ name: null, code: null, attributes: { customFields: { city: null, kinds: ['a'], active: false } } })
  expect((record.attributes as { customFields: typeof record }).customFields.kinds).not.toBe(kinds)
  expect(newRecord([])).toEqual({ attributes: { customFields: {} } })
})

it.each([
  ['month', '01', '04'],
  ['arrearMonth', '12', '04'],
  ['year', '2017', '2027'],
  // Somebody has chosen these.
  ['year', '2020', '2020'],
  ['month', '07', '07'],
  ['rounds', '12', '12'],
])('a choice from the list "%s" that starts with %s begins with %s', (id, defaults, expected) => {
  // In India April has begun.
  vi.setSystemTime('2027-03-31T19:00:00Z')
  expect(startValue({ source: { id }, defaults }, '+05:30')).toBe(expected)
})
