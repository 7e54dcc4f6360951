import { expect, it } from 'vitest'
import { changedPlaces, hasWrongPlaces, inOrder } from './order'

const at = (...places: (number | null)[]) => places.map((displayOrder, index) => ({ id: 'abcdef'[index], displayOrder }))
const ids = (entries: { id?: string }[]) => entries.map(({ id }) => id).join('')

it('an entry without a place stands where it is listed', () => {
  expect(ids(inOrder(at(null, 3, null, 1, 2)))).toBe('adebc')
})

it('places repeat, are missing or no places', () => {
  const link = { id: 'x', type: 'link', displayOrder: -32 }
  expect([at(null, null), at(1, null, 7), [link, { ...link }, ...at(1)]].map(hasWrongPlaces)).toEqual([false, false, false])
  expect([at(4, 4, 7), at(0, 1), at(1, 2.5), at(-1, 1)].map(hasWrongPlaces)).toEqual([true, true, true, true])
})

it('only places that change are written', () => {
  expect(changedPlaces(at(1, 3, 2))).toEqual({ b: 2, c: 3 })
  expect(changedPlaces(at(null, null))).toEqual({ a: 1, b: 2 })
})
