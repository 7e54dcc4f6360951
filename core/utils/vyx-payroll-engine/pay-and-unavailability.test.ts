/*
 * Checks the sum of salary heads with its overtime rate, and the times at which a guard cannot be
 * scheduled.
 */
import { expect, it } from 'vitest'
import { vyxPayrollEngine } from '.'
import { midnight } from './testing'

const { getPayRate, getUnavailabilityHrs, getUnavailabilityHrsDueToOtherReasons } = vyxPayrollEngine

// The first row pays 500 + 100, as bonus, hours and month are no pay heads. In the second only
// 500.5 and the text '500' count; empty, unreadable and object values add 0.
it.each([
  [{ basicSalary: 500, hra: 100, bonus: 83, workingHrs: 8, month: '04' }, 600],
  [{ basicSalary: 500.5, conveyance: '500', da: null, food: '', tea: 'x', wagesOn: { id: 'MonthlyBasis' }, uniform: [5] }, 1000.5],
  [undefined, 0],
])('pay rate of %o', (salaryRow, regular) => {
  expect(getPayRate(salaryRow)).toEqual({ regular, overtime: regular * 1.5 })
})

it('blocks leaves, other allocations and days outside the employment', () => {
  const day = midnight('2017-04-01')
  const guard = {
    schedulingConstraints: {
      leaves: { [day]: { minsList: [480, 510] } },
      otherAllocations: { [day]: { minsList: [480, 540] } },
      dateOfJoining: day,
      dateOfLeaving: new Date(midnight('2017-04-03')),
    },
  }
  // 480 is blocked twice but listed once.
  expect(getUnavailabilityHrs(guard, new Date(day))).toEqual([480, 510, 540])
  expect(getUnavailabilityHrs(guard, midnight('2017-04-03'))).toEqual([])
  // One date is asked twice, so a result changed by an earlier call would show.
  for (const outside of ['2017-03-31', '2017-04-04', '2017-03-31']) {
    expect(getUnavailabilityHrsDueToOtherReasons(guard, midnight(outside))).toHaveLength(48)
  }
  expect(getUnavailabilityHrs({}, day)).toEqual([])
  expect(getUnavailabilityHrs(null, day)).toEqual([])
})
