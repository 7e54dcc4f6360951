import { newRecord } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'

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
