import { expect, test } from 'vitest'
import { monthAt, monthNote } from './month-note'

// 1 January for the business, still 31 December in London.
const newYear = new Date('2026-12-31T20:00:00Z')

test('a run begins with the month of the business', () => {
  expect([monthAt('+05:30', newYear), monthAt('+00:00', newYear)]).toEqual([
    { month: '01', year: '2027' },
    { month: '12', year: '2026' },
  ])
})

test.each([
  ['01', '2027', newYear, 'January 2027 is not over. 30 days to come count as worked.'],
  ['02', '2027', newYear, 'February 2027 is not over. 28 days to come count as worked.'],
  ['12', '2026', newYear, undefined],
  ['12', '2026', new Date('2026-12-30T12:00:00Z'), 'December 2026 is not over. 1 day to come counts as worked.'],
  ['12', '2026', new Date('2026-12-31T12:00:00Z'), undefined],
  ['', '2026', newYear, undefined],
])('a run for %s/%s says what it does with the days to come', (month, year, now, note) => {
  expect(monthNote(month, year, '+05:30', now)).toBe(note)
})
