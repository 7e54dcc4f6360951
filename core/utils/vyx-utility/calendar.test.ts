import { expect, it } from 'vitest'
import { vyxUtility } from '.'

const { formatDate, getDateDiffInDays, getDatesFromDateRange, getMonthsFromDateRange, isDateEqual, makeDate } = vyxUtility

it.each([
  ['getDaysInMonth', ['2', '2024'], 29],
  ['getDaysInMonth', [2, 1900], 28],
  ['getDaysInMonth', [12, 2023], 31],
  ['addMonthsToMonthYear', [1, 2024, -1], { year: 2023, month: 12 }],
  ['addMonthsToMonthYear', ['11', '2023', 14], { year: 2025, month: 1 }],
  ['normalizeMonth', [4], '04'],
  ['normalizeMonth', ['11'], '11'],
  ['normalizeYear', [2024], '2024'],
  ['getMonthName', ['09'], 'September'],
  ['getMonthName', [13], undefined],
  ['getBaseYear', ['03', '2024'], 2023],
  ['getBaseYear', [4, 2024], 2024],
  ['getQuarter', [0], 1],
  ['getQuarter', ['12'], 4],
  ['getQuarter', [13], undefined],
  ['getQuarter', ['x'], null],
  ['getSemester', [9], 1],
  ['getSemester', [3], 2],
  ['getSemester', [13], null],
  ['getMonthsInQuarter', [4], [10, 11, 12]],
  ['getMonthsInQuarter', ['1'], undefined],
  ['getMonthsInQuarter', ['x'], null],
  ['getMonthsInSemester', [2], [10, 11, 12, 1, 2, 3]],
  ['getMonthsInSemester', [3], undefined],
] as [keyof typeof vyxUtility, unknown[], unknown][])('%s of %j is %j', (name, args, result) => {
  expect((vyxUtility[name] as (...args: unknown[]) => unknown)(...args)).toEqual(result)
})

it('calendar days do not depend on the time of day or a change of the clock', () => {
  const noon = (day: number) => new Date(2024, 2, day, 12)
  expect(getDateDiffInDays(noon(9), new Date(2024, 2, 9, 1))).toBe(1)
  expect(getDateDiffInDays(noon(9), new Date(2024, 2, 11, 1))).toBe(3)
  expect(getDateDiffInDays(noon(2), noon(1))).toBe(-1)
  expect(isDateEqual(noon(9), new Date(2024, 2, 9, 23, 59))).toBe(true)
  expect(isDateEqual(noon(9), new Date(2024, 3, 9))).toBe(false)
})

it('makeDate passes dates and empty values on', () => {
  const date = new Date()
  expect([makeDate(date), makeDate(null), makeDate(undefined), makeDate(0)]).toEqual([date, null, undefined, new Date(0)])
  expect(makeDate(date)).toBe(date)
})

it('getDatesFromDateRange steps by 24 hours and includes the end', () => {
  const days = getDatesFromDateRange('2024-02-29T18:30:00.000Z', new Date('2024-03-30T18:30:00.000Z'))
  expect(days).toHaveLength(31)
  expect(days[30]).toEqual({ dt: new Date('2024-03-30T18:30:00.000Z'), dtString: '2024-03-30T18:30:00.000Z' })
  expect(getDatesFromDateRange(2, 1)).toEqual([])
  expect(getDatesFromDateRange('no date', 1)).toEqual([])
})

it('getMonthsFromDateRange cuts the outer months to the range', () => {
  const months = getMonthsFromDateRange(new Date(2024, 0, 31, 9), new Date(2024, 3, 15, 8))
  expect(months.map(({ monthName, daysInMonth }) => [monthName, daysInMonth])).toEqual([
    ['January', 1],
    ['February', 29],
    ['March', 31],
    ['April', 15],
  ])
  expect(months[0].firstDate).toEqual(new Date(2024, 0, 31, 9))
  expect(months[2]).toMatchObject({ month: 3, year: 2024, firstDate: new Date(2024, 2, 1), lastDate: new Date(2024, 2, 31) })
  expect(getMonthsFromDateRange(new Date(2024, 3, 15), new Date(2024, 3, 1))).toEqual([])
})

it.each([
  ['dd-MMM-yyyy', '05-Mar-2017'],
  ['d/M/yy', '5/3/17'],
  ['ddd, dd MMMM yyyy', 'Sun, 05 March 2017'],
  ['dddd', 'Sunday'],
  ['!hh:mm a', '02:07 PM'],
  ['!h', '14'],
  ['HH:m:s', '14:7:9'],
  ['w ww', '9 09'],
  ['Date: dd', 'DPMte: 05'],
  ['', '2017-03-05T14:07:09.040Z'],
  [undefined, '2017-03-05T14:07:09.040Z'],
])('formatDate by %j is %j', (format, text) => expect(formatDate(new Date(2017, 2, 5, 14, 7, 9, 40), format)).toBe(text))

it.each([
  [new Date(2021, 0, 3), '53'],
  [new Date(2021, 0, 4), '1'],
  [new Date(2018, 11, 31), '1'],
])('the ISO week of %s is %s', (date, week) => expect(formatDate(date, 'w')).toBe(week))

it('no date is written as an empty text', () => expect([formatDate(null, 'dd'), formatDate('?', 'dd')]).toEqual(['', '']))
