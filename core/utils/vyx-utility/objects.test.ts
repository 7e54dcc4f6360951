/*
 * Runs the record and list helpers on small literal values through the vyxUtility object, as their
 * callers get them. Helpers that change their argument are checked twice: for what they return and
 * for the state in which they leave the record. Identity checks with toBe stand beside content
 * checks with toEqual, because sharing or keeping an object is part of the contract here. Tables
 * hold the cases that differ only in their data, and the tests share no mutable state.
 */
import { describe, expect, it } from 'vitest'
import { vyxUtility } from '.'
import type { RecalcRequest } from './objects'

const { applyChanges, applyRecalc, clone, extend, isEqual, merge } = vyxUtility

describe('merge', () => {
  // A list merges by position and then takes the other's length: [1, 2, 3] with [9] becomes [9, 2,
  // 3] and is cut to [9]. A list against an object is replaced as a whole. The last row needs
  // JSON.parse, because `__proto__` in an object literal would set the prototype instead of making
  // an own member.
  it.each([
    [{ lines: [1, 2, 3] }, { lines: [9] }, { lines: [9] }],
    [[1, 2, 3], [9], [9]],
    [{ a: { b: 1, c: 2 } }, { a: { c: 3 } }, { a: { b: 1, c: 3 } }],
    [
      { a: { b: 1 }, d: [1] },
      { a: [1], d: null },
      { a: [1], d: null },
    ],
    [
      [{ a: 1 }, { a: 1 }],
      [{ b: 2 }, 5],
      [{ a: 1, b: 2 }, 5],
    ],
    [{ a: 1 }, null, { a: 1 }],
    [{}, JSON.parse('{"__proto__":{"admin":true},"constructor":{"prototype":{"admin":true}}}'), {}],
  ])('%j with %j', (a, b, merged) => {
    expect(merge(a, b)).toBe(a)
    expect(a).toEqual(merged)
    // A write that reached Object.prototype would show up on this fresh object.
    expect(({} as Record<string, unknown>).admin).toBeUndefined()
  })

  it('shares what the first one lacks', () => {
    const theirs = { z: 2 }
    expect(merge<Record<string, unknown>>({ x: 1 }, { y: theirs }).y).toBe(theirs)
  })
})

// File extends Blob, so isStructured turns it down: clone hands over the same file, and isEqual
// compares files by identity, not by name or bytes.
it('a file is a value, like a date', () => {
  const [scan, other] = ['scan.pdf', 'other.pdf'].map((name) => new File(['paper'], name))
  const record = { photo: [{ obj: scan }] }
  expect(clone(record).photo[0].obj).toBe(scan)
  expect([isEqual(record, clone(record)), isEqual(record, { photo: [{ obj: other }] })]).toEqual([true, false])
  expect(merge({ photo: [{ obj: other }] }, record).photo[0].obj).toBe(scan)
})

// `b` is a list on both sides and is filled in place, while `kind` changes from list to object and
// is replaced. `a` goes because the source lacks it; `c` arrives in the second loop, even as null.
it('extend mirrors the content and keeps its own lists', () => {
  const list = [1, 2, 3]
  const target: Record<string, unknown> = { a: 1, b: list, at: new Date(0), kind: [1] }
  extend(target, { b: [9], c: null, at: new Date(5), kind: { x: 1 } })
  expect(target).toEqual({ b: [9], c: null, at: new Date(5), kind: { x: 1 } })
  expect(target.b).toBe(list)
})

describe('clone', () => {
  it('copies sharing and cycles, and shares functions', () => {
    const shared = [new Date(0)]
    const source: Record<string, unknown> = { one: shared, two: shared, run: () => 1 }
    source.self = source
    const copy = clone(source)
    expect(copy).toEqual(source)
    // The copy is noted in the map before its members are copied, so the cycle finds it instead of
    // recursing without end.
    expect(copy.self).toBe(copy)
    expect(copy.one).toBe(copy.two)
    expect(copy.one).not.toBe(shared)
    expect((copy.one as Date[])[0]).not.toBe(shared[0])
    expect(copy.run).toBe(source.run)
  })

  // The identity check has to run before the destination is emptied, otherwise the refused call
  // would already have wiped the record. The last expectation guards that order.
  it('empties a destination first and refuses the source itself', () => {
    const destination = { old: 1 }
    expect(clone({ a: [1] }, destination)).toBe(destination)
    expect(destination).toEqual({ a: [1] })
    expect(() => clone(destination, destination)).toThrow("Can't copy! Source and destination are identical.")
    expect(destination).toEqual({ a: [1] })
  })
})

// An empty object equals an empty list because neither has member names to compare. The hole of
// new Array(1) reads as undefined, which differs from 1. Both directions are checked, since the
// list and boolean branches look at the two sides separately.
it.each([
  [{}, {}, true],
  [{}, [], true],
  [null, undefined, false],
  ['false', false, true],
  ['true', false, false],
  [1, '1', false],
  [Number.NaN, null, true],
  [new Date(0), '1970-01-01T00:00:00.000Z', true],
  [new Date(Number.NaN), null, true],
  [{ a: [1, { b: 2 }] }, { a: [1, { b: 2 }] }, true],
  [{ a: [1, { b: 2 }] }, { a: [1, { b: 3 }] }, false],
  [[1, 2], [1], false],
  [new Array(1), [1], false],
  [{ a: 1 }, { b: 1 }, false],
])('isEqual of %j and %j is %j', (a, b, equal) => {
  expect(isEqual(a, b)).toBe(equal)
  expect(isEqual(b, a)).toBe(equal)
})

// Null counts as no value, so `none` is clean from the start and the record is clean after the
// reset. The date is a value and becomes null, while the list keeps its two positions.
it('a record is dirty while it holds a value, and reset clears them all', () => {
  const record = { a: { b: 1 }, list: ['x', null], at: new Date(0), none: {} }
  expect(vyxUtility.isObjectDirty(record)).toBe(true)
  expect(vyxUtility.isObjectDirty(record, 'none')).toBe(false)
  vyxUtility.resetObject(record, 'a')
  expect(record.a).toEqual({ b: null })
  vyxUtility.resetObject(record)
  expect(record).toEqual({ a: { b: null }, list: [null, null], at: null, none: {} })
  expect(vyxUtility.isObjectDirty(record)).toBe(false)
})

describe('applyChanges', () => {
  const compiled = () => 1

  // Only scalars that change are counted. Cutting the list, dropping `gone`, writing null over
  // `old` and swapping a list for an object all happen uncounted. A new id also drops `path`. Null
  // leaves the list [1] alone, and a function missing from the changes stays.
  it.each([
    [
      [{ id: 'a' }, { id: 'b', label: 'B' }, { id: 'c' }],
      [{ id: 'a' }, { id: 'b', label: 'New' }],
      1,
      [{ id: 'a' }, { id: 'b', label: 'New' }],
    ],
    [{ id: 1, path: 'p' }, { id: 2 }, 1, { id: 2 }],
    [{ list: [1], old: 5 }, { list: null, old: null }, 0, { list: [1], old: null }],
    [{ a: 1, run: compiled, gone: 2 }, { a: 1 }, 0, { a: 1, run: compiled }],
    [{ at: new Date(0) }, { at: new Date(0) }, 0, { at: new Date(0) }],
    [{ at: new Date(0) }, { at: new Date(5) }, 1, { at: new Date(5) }],
    [{ data: [1] }, { data: { a: 1 } }, 0, { data: { a: 1 } }],
  ])('%j takes over %j', (target, changed, count, result) => {
    expect(applyChanges(target, changed)).toBe(count)
    expect(target).toEqual(result)
  })
})

describe('applyRecalc', () => {
  // Edits run first, then deletes, then inserts. An insert fills gaps only: `min` is added, `max`
  // stays 5 rather than 9, and 'rate.no.x' is lost because the item has no parent `no`. The first
  // batch of value edits takes plock from nothing to 1.
  it('writes values and control definitions, then forgets the edits', () => {
    const request: RecalcRequest = {
      valueDiffs: { 'a.b': 1 },
      values: {},
      sourceDiffs: {
        'rate.data.label': 'Rate',
        deletes: { 'rate.data.old': 1 },
        inserts: { 'rate.data.min': 0, 'rate.data.max': 9, 'rate.no.x': 1 },
      },
      source: [{ id: 'rate', data: { old: 1, max: 5 } } as { id: string }, { id: 'name' }],
    }
    applyRecalc(request)
    expect(request).toEqual({
      valueDiffs: {},
      values: { a: { b: 1 } },
      sourceDiffs: { inserts: {}, deletes: {} },
      source: [{ id: 'rate', data: { label: 'Rate', min: 0, max: 5 } }, { id: 'name' }],
      plock: 1,
    })
  })

  it('refuses edits without their target', () => {
    expect(() => applyRecalc({ valueDiffs: { a: 1 } })).toThrow('valueDiffs requested but values object not supplied')
    // Even an empty `inserts` counts as a member of sourceDiffs, so the source is demanded
    // although there is nothing to write.
    expect(() => applyRecalc({ sourceDiffs: { inserts: {} } })).toThrow('sourceDiffs requested but source object not supplied')
    expect(() => applyRecalc({})).not.toThrow()
  })
})

it('metaDiff finds the entry of a path or of the one above', () => {
  const metadata = { 'a.b': 1, c: 2, none: null }
  // The result is keyed by the path in the metadata: 'c.d' is found as `c`. 'c.d.e' looks up only
  // itself and 'c.d', so it finds nothing, and a null entry counts as none.
  expect(vyxUtility.metaDiff({ 'a.b': 0, 'c.d': 0, 'c.d.e': 0, none: 0 }, metadata)).toEqual({ 'a.b': 1, c: 2 })
})

// Math.round takes halves upwards, so -3.5 gives -3. Sets compare without conversion, which keeps
// '1' apart from 1. For lists of equal length, intersection follows the first one. Whole-number
// keys come first in objToArr, and snakeToCamel leaves `_2` because it replaces an underscore only
// before a small letter.
it.each([
  ['divide', [7, 2], 4],
  ['divide', [-7, 2], -3],
  ['divide', [1, 0], null],
  ['divide', ['8', 2], null],
  [
    'subset',
    [
      [1, 1],
      [2, 1],
    ],
    true,
  ],
  ['subset', [['1'], [1]], false],
  ['subset', [null, [1]], undefined],
  ['difference', [[3, 1, 3], [1]], [3]],
  [
    'union',
    [
      [2, 1],
      [1, 3],
    ],
    [2, 1, 3],
  ],
  ['union', [[1], null], undefined],
  [
    'intersection',
    [
      [1, 2],
      [2, 3, 2, 1],
    ],
    [2, 1],
  ],
  [
    'intersection',
    [
      [2, 1],
      [1, 2],
    ],
    [2, 1],
  ],
  ['intersection', [[1], null], []],
  [
    'equal',
    [
      [1, 2],
      [2, 1, 1],
    ],
    true,
  ],
  ['equal', [[1], [1, 2]], false],
  ['unique', [[null, 1, '1', 1, undefined]], [1, '1']],
  ['getObjById', [[{ id: '1' }, { id: 1, a: 2 }], 1], { id: 1, a: 2 }],
  ['getObjById', [[{ key: 'x' }], 'x', 'key'], { key: 'x' }],
  ['getObjById', [[{ id: 1 }], 2], null],
  ['objToArr', [{ b: 1, 2: 'two', a: 3 }], ['two', 1, 3]],
  [
    'arrToObj',
    [
      [
        { id: 'a', n: 1 },
        { id: 'a', n: 2 },
      ],
    ],
    { a: { id: 'a', n: 2 } },
  ],
  ['isObject', [new Date()], true],
  ['isObject', [null], false],
  ['camelToSnake', ['txnDate'], 'txn_date'],
  ['snakeToCamel', ['txn_date_2'], 'txnDate_2'],
  ['getUniqueID', [{ id: 'c12', name: '_Main Gate (North)' }], 'c12__Main__Gate__North'],
  ['getUniqueID', [{ id: 'c12' }], undefined],
] as [keyof typeof vyxUtility, unknown[], unknown][])('%s of %j is %j', (name, args, result) => {
  expect((vyxUtility[name] as (...args: unknown[]) => unknown)(...args)).toEqual(result)
})
