/*
 * Checks the rules for rest days, holidays and open periods, together with small helpers for
 * stored values. Rest days are tried through the chain of employee, customer, business and
 * default. The tests for open ends fix the clock, because the end is counted from today.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { vyxPayrollEngine } from '.'
import { guard, midnight, row, select, timezone } from './testing'

const { isWeeklyRestday, fixInfiniteDateRange, isObjectValueEquals, isHoliday, fixAttributesBag, fixLocationCode } = vyxPayrollEngine

afterEach(() => vi.useRealTimers())

/**
 * Built from local fields, since isWeeklyRestday reads the weekday with `getDay`.
 */
const sunday = new Date(2017, 2, 5)
const monday = new Date(2017, 2, 6)
const saturday = new Date(2017, 2, 4)
const rests = (weeklyRestPolicy: unknown) => row({ weeklyRestPolicy })
const employee = (...items: unknown[]) => guard(1, { weeklyRestPolicyItems: items })
/**
 * Stored as business midnights, while the days asked for are local ones. The cases on the first
 * and last day show that dates are compared and not instants.
 */
const halfYear = { min: midnight('2017-01-01'), max: midnight('2017-06-30') }

// The rows come in the order employee, business, customer. An empty policy passes the question on,
// whereas 'none' answers it and matches no weekday. An unknown policy also matches none, and does
// not fall back to Sunday.
it.each([
  ['nobody says anything', sunday, null, null, null, true],
  ['the business rests on Mondays', monday, null, rests('everyMonday'), null, true],
  ['the customer comes before the business', saturday, null, rests('everySunday'), rests(select('everySaturday')), true],
  ['the employee comes first', sunday, employee({ weeklyRestPolicy: 'none' }), null, rests('everySunday'), false],
  ['an employee without a policy', saturday, employee({ weeklyRestPolicy: '' }), null, rests('everySaturday'), true],
  ['the first entry that fits', monday, employee({ employmentPeriod: halfYear, weeklyRestPolicy: 'everyMonday' }), null, null, true],
  ['first day of a period', new Date(2017, 0, 1), employee({ employmentPeriod: halfYear, weeklyRestPolicy: 'none' }), null, null, false],
  [
    'last day of a period',
    new Date(2017, 5, 30),
    employee({ employmentPeriod: halfYear, weeklyRestPolicy: 'everyFriday' }),
    null,
    null,
    true,
  ],
  ['day after a period', new Date(2017, 6, 2), employee({ employmentPeriod: halfYear, weeklyRestPolicy: 'none' }), null, null, true],
  ['an unknown policy', sunday, null, rests('sometimes'), null, false],
])('rest day: %s', (_name, day, employeeRow, businessRow, customerRow, expected) => {
  expect(isWeeklyRestday(day, employeeRow, businessRow, customerRow)).toBe(expected)
})

// The end is the last day of the sixth month on, whatever its length: from 31 August it is 28
// February and does not spill into March.
it.each([
  ['2017-03-15T06:00:00Z', '2017-09-30'],
  ['2017-08-31T06:00:00Z', '2018-02-28'],
  // Already April for the business.
  ['2017-03-31T20:00:00Z', '2017-10-31'],
])('an open end is closed half a year after %s', (now, last) => {
  vi.useFakeTimers({ now: new Date(now) })
  const range = { min: new Date(midnight('2017-01-01')), max: null }
  expect(fixInfiniteDateRange(range, timezone)).toEqual({ min: midnight('2017-01-01'), max: midnight(last) })
  // The range passed in keeps its open end; only the copy is closed.
  expect(range.max).toBeNull()
})

it('reads select values by their ids', () => {
  expect(isObjectValueEquals('0480', select('0480'))).toBe(true)
  expect(isObjectValueEquals(null, undefined)).toBe(true)
  expect(isObjectValueEquals('0480', '0510')).toBe(false)
})

// Missing or unreadable input gives an answer instead of an error. The attributes bag is filled in
// place and the same object comes back.
it('answers questions about incomplete data', () => {
  expect(fixInfiniteDateRange(null, timezone)).toBeUndefined()
  expect(isHoliday('no date', { x: 1 })).toBe(false)
  expect(isHoliday(new Date(midnight('2017-03-13')), { [midnight('2017-03-13')]: {} })).toBe(true)
  expect(isHoliday(sunday, null)).toBe(false)
  expect(fixLocationCode('A/B 1')).toBe('A_B_1')
  const incomplete = { id: 1, attributes: null }
  expect(fixAttributesBag(incomplete)).toBe(incomplete)
  expect(incomplete.attributes).toEqual({ customFields: {} })
})
