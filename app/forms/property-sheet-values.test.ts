import { expect, test } from 'vitest'
import { vyxTransform } from './property-sheet-values'

const { toPropSheetValues, fromPropSheetValues, setProperty } = vyxTransform

test('wraps scalars, and brings numbers back as texts', () => {
  const list = [{ qty: 1 }, 2]
  const wrapped = toPropSheetValues({ a: 5, b: true, c: null, tags: ['x', 7], list, price: { _xtl: 1 }, inner: { d: 1 } })
  expect(wrapped).toEqual({
    ___vyx: null,
    a: { value: '5' },
    b: { value: true },
    c: { value: null },
    tags: [{ value: 'x' }, { value: 7 }],
    list,
    price: { value: { _xtl: 1 } },
    inner: { d: 1 },
  })
  expect(fromPropSheetValues(wrapped)).toEqual({ a: '5', b: true, c: null, tags: ['x', 7], list, price: { _xtl: 1 }, inner: { d: 1 } })
  expect([toPropSheetValues([1]), fromPropSheetValues(null)]).toEqual([undefined, undefined])
})

test.each([
  [{ tags: [{ value: 'x' }, { value: '' }, null] }, { tags: ['x'] }],
  [{ tags: [{ value: 'x', more: 1 }] }, { tags: [{ value: 'x', more: 1 }] }],
  [{ inner: {} }, { inner: null }],
  [{ inner: { a: { value: 1 }, b: { value: 2 } } }, { inner: { a: 1, b: 2 } }],
  [{ at: new Date(0), gone: undefined }, { at: '1970-01-01T00:00:00.000Z' }],
])('%j is %j', (kept, plain) => expect(fromPropSheetValues(kept)).toEqual(plain))

test('a target without the mark takes members as they are', () => {
  expect(setProperty({ a: 1 }, { b: 2 })).toEqual({ a: 1, b: 2 })
  expect(setProperty('a', { b: 2 })).toBe('a')
})
