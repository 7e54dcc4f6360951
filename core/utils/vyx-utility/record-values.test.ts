import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, it } from 'vitest'

it.each([
  [{ id: 'male', label: 'Male' }, 'male'],
  [[{ id: 7, name: 'Ravi' }, { id: 8 }], 7],
  [[7, 8], 7],
  ['male', 'male'],
  [7, 7],
  [0, 0],
  [[], undefined],
  [null, undefined],
  [undefined, undefined],
])('the id of %j is %j', (value, id) => {
  expect(idOf(value)).toBe(id)
})

it('reads what a record lacks as empty', () => {
  expect(valuesOf(undefined)).toEqual({})
  expect(valuesOf({ attributes: {} })).toEqual({})
  expect(firstPicked(undefined)).toBeUndefined()
  expect(linesOf('not a list')).toEqual([])
  expect(linesOf([{ qty: 1 }, null, 'x'])).toEqual([{ qty: 1 }])
})
