/*
 * Checks the shifts between the machine's clock and a business's, from reading an offset, through
 * moving instants there and back, to counting months, days and years. Expected instants are
 * written in UTC and local dates are built from their parts, so that the expectations don't name
 * the timezone of the machine that runs them.
 */
import { describe, expect, it } from 'vitest'
import { vyxUtility } from '.'

const {
  formatDate,
  getDayBoundary,
  getDiffYear,
  getFirstDateOfMonth,
  getLastDateOfMonth,
  getNumberOfYears,
  setDateToBusinessTimezone,
  setDateToLocalTimezone,
  timezoneToOffset,
  translateDateToBusinessTimezone,
} = vyxUtility

/** What the machine's clock shows. */
const shown = (date: Date) => formatDate(date, 'yyyy-MM-dd HH:mm')

// 'own' is the fallback that comes back for what is no offset: hours end at 23, and names of
// places are not looked up. The colon and a leading zero may be missing, so "+545" is 5 * 60 + 45
// = 345 minutes.
it.each([
  ['+05:30', -330],
  ['-04:00', 240],
  ['+545', -345],
  ['-03:30', 210],
  ['UTC', 0],
  ['Z', 0],
  ['+25:00', 'own'],
  ['Asia/Kolkata', 'own'],
  ['', new Date(1970, 0, 1).getTimezoneOffset()],
])('timezoneToOffset of %j is %j', (timezone, offset) => expect(timezoneToOffset(timezone, 'own')).toBe(offset))

/** The days around both changes of New York's clocks are among them. */
const instants = ['2017-02-12T20:00:00Z', '2024-03-10T06:59:00Z', '2024-03-10T20:00:00Z', '2024-11-03T05:30:00Z', '2024-11-03T20:00:00Z']

// Each reading belongs to the instant at the same place in `instants`. None falls into the hour
// that New York's clocks skip (from 02:00 on 10 March) or repeat (from 01:00 on 3 November), where
// a reading has no single instant to return to.
describe.each([
  ['+05:30', ['2017-02-13 01:30', '2024-03-10 12:29', '2024-03-11 01:30', '2024-11-03 11:00', '2024-11-04 01:30']],
  ['+05:45', ['2017-02-13 01:45', '2024-03-10 12:44', '2024-03-11 01:45', '2024-11-03 11:15', '2024-11-04 01:45']],
  ['-03:30', ['2017-02-12 16:30', '2024-03-10 03:29', '2024-03-10 16:30', '2024-11-03 02:00', '2024-11-03 16:30']],
])('a business at %s', (timezone, clock) => {
  it.each(instants.map((instant, at) => [instant, clock[at]]))('reads %s as %s', (instant, reading) => {
    const date = new Date(instant)
    const translated = translateDateToBusinessTimezone(date, timezone)
    expect(shown(translated)).toBe(reading)
    expect(shown(setDateToLocalTimezone(date, timezone))).toBe(reading)
    expect(shown(translateDateToBusinessTimezone(date, timezone, true))).toBe(`${reading.slice(0, 10)} 00:00`)
    expect(setDateToBusinessTimezone(translated, timezone)).toEqual(date)
    // Without `snap` on the given date, no shift may change it; the `true` above snaps only the
    // result.
    expect(date.toISOString()).toBe(new Date(instant).toISOString())
  })
})

it('a timezone that cannot be read shifts nothing', () => {
  for (const instant of instants) {
    const date = new Date(instant)
    for (const shift of [setDateToBusinessTimezone, setDateToLocalTimezone, translateDateToBusinessTimezone]) {
      expect(shift(date, 'India')).toEqual(date)
      expect(shift(date, undefined)).toEqual(date)
    }
  }
})

it('snapping sets the given date to local midnight, which becomes the business midnight of that day', () => {
  const date = new Date(2024, 2, 10, 17, 45)
  // Midnight of 10 March less 5:30 hours is 18:30 UTC on 9 March.
  expect(setDateToBusinessTimezone(date, '+05:30', true).toISOString()).toBe('2024-03-09T18:30:00.000Z')
  expect(shown(date)).toBe('2024-03-10 00:00')
})

it('months begin and end with the business day', () => {
  expect(getFirstDateOfMonth('03', '2024', '+05:30').toISOString()).toBe('2024-02-29T18:30:00.000Z')
  // The last day is 29 February, which begins for the business at 18:30 UTC on the 28th.
  expect(getLastDateOfMonth(2, 2024, '+05:30').toISOString()).toBe('2024-02-28T18:30:00.000Z')
  expect(getFirstDateOfMonth(3, 2024, '-03:30').toISOString()).toBe('2024-03-01T03:30:00.000Z')
  expect(getFirstDateOfMonth(3, 2024, null)).toEqual(new Date(2024, 2, 1))
  expect(getFirstDateOfMonth(undefined as unknown as number, 2024, '+05:30').getTime()).toBeNaN()
})

it('getDayBoundary gives the business day of the local date', () => {
  const date = new Date(2024, 10, 3, 22)
  const { start, end } = getDayBoundary(date, '+05:30')
  // The end is 24 hours after the start, even where the machine's own day has 25 hours.
  expect([start, end].map((each) => each.toISOString())).toEqual(['2024-11-02T18:30:00.000Z', '2024-11-03T18:30:00.000Z'])
  expect(shown(date)).toBe('2024-11-03 00:00')
})

it('years are completed on the business clock', () => {
  // For the business this is already 1 March 1990, so the twentieth year is complete on 1 March
  // 2010 but not on 1 February.
  const firstOfMarch = '1990-02-28T18:30:00.000Z'
  expect(getNumberOfYears(firstOfMarch, 3, 2010, '+05:30')).toBe(20)
  expect(getNumberOfYears(firstOfMarch, 2, 2010, '+05:30')).toBe(19)
  expect(getNumberOfYears('1990-03-01T18:30:00.000Z', 3, 2010, '+05:30')).toBe(19)
})

it('getDiffYear counts months of 30 days, for an expression on the clock of its record', () => {
  // 1 - 31 is -30 days, so a month is borrowed and 0 days remain; the month, now -1, borrows a
  // year and becomes 11.
  expect(getDiffYear(new Date(2000, 2, 31), new Date(2024, 2, 1))).toEqual({ day: 0, month: 11, year: 23 })
  expect(getDiffYear(null, new Date(1971, 1, 3))).toEqual({ day: 2, month: 1, year: 1 })
  const row = { env: { employee: { timezone: '+05:30' } } }
  // At +05:30 these are 1 March 2000 and 29 February 2024, 23:59.
  expect(getDiffYear('2000-02-29T18:30:00.000Z', '2024-02-29T18:29:00.000Z', row)).toEqual({ day: 28, month: 11, year: 23 })
})
