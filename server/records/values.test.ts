import { filterable } from 'core/brxl/components/resources/filter-fields'
import { expect, it } from 'vitest'
import { fieldTypeOf } from './values'

it('filter pages offer exactly what a list can be filtered by', () => {
  const found = Object.keys(filterable).map((type) => [type, fieldTypeOf({ type }).match !== null])
  expect(Object.fromEntries(found)).toEqual(filterable)
})
