import { describe, expect, it } from 'vitest'
import { vyxUtility } from '.'

const {
  checkDateInDateRanges,
  checkDateRangeInDateRanges,
  datesToRanges,
  getDatesFromDateRange,
  getMinAndMaxForDateRanges,
  getMinAndMaxForIntegerRanges,
  getMonthsFromDateRange,
  integersToRanges,
  rangesToDates,
  rangesToIntegers,
} = vyxUtility

const march = (day: number) => new Date(Date.UTC(2024, 2, day))

it.each([
  [
    [5, '1', 2, 3, 9],
    [
      { min: 1, max: 3 },
      { min: 5, max: 5 },
      { min: 9, max: 9 },
    ],
  ],
  [
    [1, 2, 2, 3],
    [
      { min: 1, max: 2 },
      { min: 2, max: 3 },
    ],
  ],
  [[], []],
])('%j as ranges and back', (numbers, ranges) => {
  expect(integersToRanges(numbers, 1)).toEqual(ranges)
  expect(rangesToIntegers(ranges, 1)).toEqual(numbers.map(Number).sort((a, b) => a - b))
})

it('ranges need an interval that leads on', () => {
  const none = undefined as unknown as number
  expect(() => integersToRanges([1], none)).toThrow('interval can not be null')
  expect(() => rangesToIntegers([{ min: 1, max: 2 }], none)).toThrow('interval can not be null')
  expect(() => rangesToIntegers([{ min: 1, max: 2 }], 0)).toThrow()
})

it('days as ranges and back', () => {
  const ranges = [
    { min: march(1), max: march(2) },
    { min: march(5), max: march(5) },
  ]
  expect(datesToRanges([march(5), march(1).toISOString(), march(2).getTime()])).toEqual(ranges)
  expect(rangesToDates(ranges)).toEqual([march(1), march(2), march(5)])
  expect(getMinAndMaxForDateRanges(ranges)).toEqual({ min: march(1), max: march(5) })
  expect(getMinAndMaxForDateRanges([{ min: march(1), max: null }])).toEqual({ min: null, max: null })
})

it('a mistyped year makes no endless list', () => {
  const years = { min: march(1), max: new Date(Date.UTC(202_400, 2, 1, 5)) }
  for (const list of [getDatesFromDateRange, getMonthsFromDateRange]) expect(() => list(years.min, years.max)).toThrow('too long')
  expect(() => rangesToDates([years])).toThrow('too long')
  expect(getMinAndMaxForDateRanges([years])).toEqual({ min: years.min, max: new Date(Date.UTC(202_400, 2, 1)) })
})

it('getMinAndMaxForIntegerRanges looks at ranges that cover a number', () => {
  expect(
    getMinAndMaxForIntegerRanges([
      { min: 4, max: 9 },
      { min: 2, max: 5 },
      { min: 1, max: 0 },
    ]),
  ).toEqual({ min: 2, max: 9 })
  expect(getMinAndMaxForIntegerRanges([{ min: 1, max: 0 }])).toEqual({ min: null, max: null })
})

describe('checkDateInDateRanges', () => {
  const both = [
    { min: march(1), max: march(3).toISOString() },
    { min: march(8), max: null },
  ]
  it.each([
    [march(3), both, true],
    [march(4), both, false],
    [march(31), both, true],
    [march(9), { min: null, max: march(8) }, false],
    [null, { min: null, max: null }, false],
    ['no date', { min: null, max: null }, false],
    [march(1), null, false],
  ])('%s in %j is %j', (date, ranges, inside) => expect(checkDateInDateRanges(date, ranges)).toBe(inside))
})

describe('checkDateRangeInDateRanges', () => {
  it.each([
    [{ min: march(1), max: march(10) }, [{ min: march(1).toISOString(), max: march(31) }], true],
    [{ min: march(1), max: march(10) }, { min: march(2), max: march(31) }, false],
    [{ min: march(1), max: march(10) }, [{ min: march(1), max: null }], false],
    [{ min: march(1), max: null }, [{ min: march(1), max: march(31) }], false],
    [null, [{ min: march(1), max: march(31) }], false],
  ])('%j in %j is %j', (range, ranges, inside) => expect(checkDateRangeInDateRanges(range, ranges)).toBe(inside))

  it('turns the ends into dates and leaves open ones open', () => {
    const range = { min: march(1).toISOString(), max: '' }
    checkDateRangeInDateRanges(range, [])
    expect(range).toEqual({ min: march(1), max: '' })
  })
})
