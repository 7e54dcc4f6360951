import { objectToPaths } from 'core/utils/vyx-utility/record-paths'
import { Expression } from 'expressions/run/expression'
import { describe, expect, test, vi } from 'vitest'
import { lib } from './lib'

const value = (text: string, record: Record<string, unknown> = {}, table = lib) => new Expression(text).compile()(record, table)

test.each<[text: string, record: Record<string, unknown>, value: unknown]>([
  // paths
  ['a.b', { a: 0 }, 0],
  ['a.b', {}, null],
  ['a.b', { a: {} }, null],
  ['a[1].c', { a: [{}, { c: 5 }] }, 5],
  ['route[0][1]', { route: [[7, 8]] }, 8],
  ['a[at.row].c', { a: [{}, { c: 5 }], at: { row: 1 } }, 5],
  ['map(list, [i], list[i])', { list: [7, 8], i: 1 }, [8, 8]],
  ['name.length', { name: 'abc' }, null],
  ['list.length', { list: [1] }, null],
  ['a.constructor', { a: {} }, null],
  ['__proto__.toString', {}, null],
  // literals
  ['"a \\"b\\" \\\\"', {}, 'a "b" \\'],
  ['[1, -2.5, "x,\\"y\\""]', {}, [1, -2.5, 'x,"y"']],
  ['--5 - +2', {}, 3],
  ['if(1 > 2, 1, Infinity)', {}, Number.POSITIVE_INFINITY],
  // values and operators
  ['"text" + null_', {}, 'textnull'],
  ['1 + x', {}, 1],
  ['x + "!"', { x: new Date(0) }, '1970-01-01T00:00:00.000Z!'],
  ['x + "!"', { x: { a: [1] } }, '{"a":[1]}!'],
  ['x == "1"', { x: 1 }, true],
  ['x == 0', {}, false],
  ['x == ""', { x: 0 }, true],
  ['x == "1,2"', { x: [1, 2] }, true],
  ['{} == {}', {}, false],
  ['a < b', { a: '10', b: '9' }, true],
  ['a < b', { a: 10, b: '9' }, false],
  ['a > b', { a: 1, b: 'x' }, false],
  ['7 % 4 * 2', {}, 7],
  ['a / 0', { a: 1 }, Number.POSITIVE_INFINITY],
  ['a and b', { a: 0, b: 1 }, 0],
  ['a or b', { a: 0, b: 'x' }, 'x'],
  ['not(a)', {}, true],
  ['a contains 5', { a: [5, 6] }, true],
  ['"5" containedIn a', { a: [5] }, false],
  ['"b" containedIn "abc"', {}, true],
  // choices and picked records, beside texts and numbers
  ['state == "open"', { state: { id: 'open', label: 'Open' } }, true],
  ['state != "open"', { state: { id: 'open', label: 'Open' } }, false],
  ['state == "5"', { state: { id: 5 } }, true],
  ['state == "open"', { state: { label: 'open' } }, false],
  ['state contains "pe"', { state: { id: 'open' } }, true],
  ['state containedIn ["late", "open"]', { state: { id: 'open' } }, true],
  ['driver == 7', { driver: [{ id: 7, name: 'Ravi' }] }, true],
  ['7 == driver', { driver: [{ id: 7 }, { id: 8 }] }, false],
  ['driver contains 8', { driver: [{ id: 7 }, { id: 8 }] }, true],
  ['driver contains "8"', { driver: [{ id: 7 }, { id: 8 }] }, false],
  ['driver containedIn [7, 8, 9]', { driver: [{ id: 7 }, { id: 8 }] }, true],
  ['driver containedIn [7]', { driver: [{ id: 7 }, { id: 8 }] }, false],
  ['a == b', { a: { id: 7 }, b: { id: 7 } }, false],
  // who is signed in
  ['envGroups contains "sales"', { env: { employee: { groups: ['sales'] } } }, true],
  ['envAddressbookId == driver', { env: { employee: { id: 7 } }, driver: [{ id: 7 }] }, true],
  ['map(list, [envGroups], envGroups)', { list: [1], env: { employee: { groups: ['sales'] } } }, [1]],
  // loops
  ['map(missing, [x], x)', {}, []],
  ['filter(list, [x, i], i > 0)', { list: [4, 5] }, [5]],
  ['some(list, [x], x > 4)', { list: [4, 5] }, true],
  ['some(list, [x], x)', { list: [] }, false],
  ['every(list, [x], x)', { list: [] }, true],
  ['reduce(lines, [sum, l, i], sum + l.qty * i, 0)', { lines: [{ qty: 2 }, { qty: 3 }] }, 3],
  ['map(a, [x], y = map(x, [z], map(x, [z], z + x[0])); y)', { a: [[1]] }, [[[2]]]],
  ['map(a, [x], reduce(x.list, [sum, y], sum + y * x.rate, 0) * x.rate)', { a: [{ list: [1, 2], rate: 3 }] }, [27]],
  ['map(list, [x], x = x + 1; x)', { list: [1] }, [2]],
  // runtime table
  ['round(2.5) - 1 * round(-2.5)', {}, 6],
  ['round(1.005, 2)', {}, 1],
  ['round(3.14159, 2)', {}, 3.14],
  ['lengthList(x)', {}, 0],
  ['square("3")', {}, 9],
  ['copy(x)', { x: { at: new Date(0) } }, { at: '1970-01-01T00:00:00.000Z' }],
])('%s with %j', (text, record, expected) => {
  expect(value(text, { y: null, ...record })).toEqual(expected)
})

test.each<[text: string, record: Record<string, unknown>]>([
  ['x contains 5', {}],
  ['map(x, [a], a)', { x: 'text' }],
  ['map(x, [a], a.b)', { x: [null] }],
  ['x.y = 1', {}],
  ['x.constructor = 1', { x: {} }],
  ['__proto__ = 1', {}],
  ['env.employee.groups = "admin"', { env: { employee: {} } }],
  ['round("5")', {}],
  ['round(5, -1)', {}],
  ['date(x) == null', {}],
  ['unknown(1)', {}],
  ['round.constructor("return 1")', {}],
  ['constructor.constructor("return 1")', {}],
  ['toString()', {}],
  ['seq.nextval("a")', {}],
  ['interval.x(1)', {}],
])('evaluating %s fails', (text, record) => {
  const fn = new Expression(text).compile()
  expect(() => fn(record, lib)).toThrow()
})

test('a statement writes into the record, which the next one reads', () => {
  const record = { lines: [{ qty: 2 }, { qty: 3 }], total: null }
  expect(value('total = reduce(lines, [sum, l], l.double = l.qty * 2; sum + l.double, 0); total + 1', record)).toBe(11)
  expect(record).toEqual({
    lines: [
      { qty: 2, double: 4 },
      { qty: 3, double: 6 },
    ],
    total: 10,
  })
})

test('a call passes the record last, to functions of the table and of its namespaces alone', () => {
  const utils = { join: (...args: unknown[]) => args }
  const record = { a: 1 }
  expect(value('utils.join(a, "b")', record, { utils })).toEqual([1, 'b', record])
  expect(() => value('utils.join.call(a)', record, { utils })).toThrow('there is no function "utils.join.call"')
})

test('nested loops that would never end are stopped', () => {
  const list = Array.from({ length: 3000 }, (_, index) => index)
  expect(() => value('map(list, [a], some(list, [b], b < 0))', { list })).toThrow('5000000 list elements')
  const utils = { days: () => list }
  expect(() => value('map(list, [a], utils.days())', { list }, { utils })).toThrow('5000000 list elements')
})

describe('a text that would hold up everybody', () => {
  const hundred = JSON.stringify(Array.from({ length: 100 }, (_, index) => index))
  const pairs = `reduce(${hundred}, [list, x], map([1, 2], [y], list), [1, 2])`
  const doubled = (text: string) => `reduce([1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16], [s, x], s + s, "${text}")`

  test.each([
    ['lists that are written', `map(${hundred}, [a], map(${hundred}, [b], map(${hundred}, [c], ${hundred})))`],
    ['a text that doubles', `reduce(${hundred}, [s, x], s + s, "abc")`],
    ['a long text that is searched', `s = ${doubled('aaaa')}; some(${hundred}, [a], some(${hundred}, [b], s contains "b"))`],
    ['a long text that almost fits', `s = ${doubled('aaaaaaaa')}; t = ${doubled('aaa')}; s contains (t + "b" + t)`],
    [
      'long texts that are compared',
      `s = ${doubled('aaaa')}; t = ${doubled('aaaa')}; some(${hundred}, [a], some(${hundred}, [b], s == (t + "b")))`,
    ],
    [
      'a long rule in loops',
      `some(${hundred}, [a], some(${hundred}, [b], some([1,2,3,4,5,6,7,8,9], [c], (${Array(1000).fill('a').join(' + ')}) < 0)))`,
    ],
    ['the text of lists that hold each other', `x = ${pairs}; x + "x"`],
    ['a copy of lists that hold each other', `x = ${pairs}; copy(x)`],
    ['the paths of lists that hold each other', `x = ${pairs}; utils.objectToPaths(x)`],
  ])('%s', (_, text) => {
    expect(() => value(text, {}, { ...lib, utils: { objectToPaths } })).toThrow('an expression may')
  })

  test('leaves no endless list in the record', () => {
    const record = { fields: { lines: [{ qty: 1 }] } }
    expect(() => value(`fields.lines = ${pairs}`, record)).toThrow('5000000 list elements')
    expect(record).toEqual({ fields: { lines: [{ qty: 1 }] } })
  })
})

test.each([
  ['map(list, [x, i], x * i + y)', 2, 35],
  ['y = 10; map(filter(list, [x], x > 5), [x], x + y)', 1, 25],
  ['map(list, [x], x)', 3, undefined],
  ['map(missing, [x], x)', 0, undefined],
])('%s at position %s is %s', (text, position, expected) => {
  const fn = new Expression(text).compile()
  const record = () => ({ list: [5, 10, 15], y: 5 })
  expect(fn.elementAt?.(record(), lib, position)).toBe(expected)
  expect((fn(record(), lib) as unknown[])[position]).toBe(expected)
})

test.each([
  ['name beginsWith "a"', 'error in execution of transpiled fn: '],
  ['a union b', 'error in execution of transpiled fn: '],
  ['map(list, [a.b], 1)', 'error in execution of transpiled fn: '],
  ['a +', 'error in parsing the expression: Parse Error: '],
])('%s does not compile', (text, message) => {
  const expression = new Expression(text)
  expect(() => expression.compile()).toThrow(message)
  expect(expression.result).toBeUndefined()
})

describe('dates', () => {
  const india = { env: { employee: { timezone: '+05:30' } } }
  const nepal = { env: { employee: { timezone: '+05:45' } } }

  test.each<[text: string, record: Record<string, unknown>, iso: string]>([
    ['date(missing)', {}, '1970-01-01T00:00:00.000Z'],
    ['date("2024-01-31") + interval("1 day")', india, '2024-02-01T00:00:00.000Z'],
    ['date("2024-01-31 10:00:00")', india, '2024-01-31T04:30:00.000Z'],
    ['date("2024-01-31 10:00:00")', nepal, '2024-01-31T04:15:00.000Z'],
    ['date(at)', { at: '2024-01-31T10:00:00+01:00' }, '2024-01-31T09:00:00.000Z'],
    ['joinDate + interval("1 month")', { ...india, joinDate: '2024-01-30T18:30:00.000Z' }, '2024-02-28T18:30:00.000Z'],
    ['joinDate - interval("1 year")', { ...india, joinDate: '2024-02-28T18:30:00.000Z' }, '2023-02-27T18:30:00.000Z'],
    [
      'joinDate + interval("1 quarter") + interval("2 hours")',
      { ...india, joinDate: '2024-03-10T05:00:00.000Z' },
      '2024-06-10T07:00:00.000Z',
    ],
  ])('%s is %s', (text, record, iso) => {
    expect(value(text, record)).toEqual(new Date(iso))
  })

  test('without a business timezone the machine decides about months and times of day', () => {
    expect(value('date("2024-01-31 10:00:00") + interval("1 month")')).toEqual(new Date(2024, 1, 29, 10))
    expect(value('date(d) + interval("5 months")', { d: new Date(2024, 0, 15, 8).toISOString() })).toEqual(new Date(2024, 5, 15, 8))
  })

  test.each([
    ['2024-03-09T18:30:00.000Z', true],
    ['2024-03-10T18:30:00.000Z', false],
    ['soon', false],
  ])('the stored date %s lies before today: %s', (dueDate, before) => {
    vi.useFakeTimers({ now: new Date('2024-03-10T05:00:00Z') })
    expect(value('dueDate < today', { dueDate })).toBe(before)
    expect(value('today >= dueDate', { dueDate })).toBe(before)
    vi.useRealTimers()
  })

  test('yesterday and tomorrow are a day away from now', () => {
    vi.useFakeTimers({ now: new Date('2024-03-10T05:00:00Z') })
    expect(value('yesterday')).toEqual(new Date('2024-03-09T05:00:00Z'))
    expect(value('tomorrow > today and today == date(now)', { now: '2024-03-10T05:00:00Z' })).toBe(true)
    vi.useRealTimers()
  })

  test.each([
    ['2 hours', 7_200_000],
    ['1 WEEK', 604_800_000],
    ['x days', Number.NaN],
    ['2  hours', undefined],
    [' 2 hours', undefined],
    ['2 moons', undefined],
  ])('the interval "%s"', (text, milliseconds) => {
    expect((lib.getIntervalTimestamp as (text: string) => unknown)(text)).toBe(milliseconds)
  })

  test('two invalid dates are never the same', () => {
    expect(value('date(x) == date(x)', { x: 'soon' })).toBe(false)
    expect(value('date(x) != date(x)', { x: 'soon' })).toBe(true)
    expect(String(value('date(x) + interval(y)', { x: 0, y: '3 moons' }))).toBe('Invalid Date')
  })
})
