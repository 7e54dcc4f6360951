/*
 * Checks how contracts and allocations are cut into business months, and how a customer's shift is
 * found by its code. Contract cases go through the `months` helper, which wraps the fields into a
 * row and passes the month and year asked for. Expected dates are written with `midnight`, so they
 * are business midnights and not those of the device. Cases with an open end depend on today and
 * therefore set the clock.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { vyxPayrollEngine } from '.'
import { allocation, contractRow, customer, guard, midnight, run, select, timezone } from './testing'

const { getMonthsListFromContractPeriod, getMonthsListFromAllocationPeriod, getShiftItem } = vyxPayrollEngine

// A fixed clock left running would change the tests after it.
afterEach(() => vi.useRealTimers())

/**
 * A null end stays null, which is how an open period is stored.
 */
const period = (min: string | null, max: string | null) => ({ min: min && midnight(min), max: max && midnight(max) })
const spring = { contractPeriod: period('2017-03-10', '2017-05-20') }

function months(fields: Record<string, unknown>, month?: number | string, year?: number | string) {
  return getMonthsListFromContractPeriod({ contractRow: contractRow(fields), timezone, month, year })
}

describe('months of a contract', () => {
  it('are whole months that know the days of the contract', () => {
    const [march, april, may] = months(spring)
    // The contract covers 10 to 31 March, 22 days with both ends, and 1 to 20 May, 20 days.
    // Invoice days count the whole month.
    expect([march, april, may].map(({ monthName, contractDays, invoiceDays }) => [monthName, contractDays, invoiceDays])).toEqual([
      ['March', 22, 31],
      ['April', 30, 30],
      ['May', 20, 31],
    ])
    expect(march).toMatchObject({ month: 3, year: 2017, daysInMonth: 22, timezone })
    // `firstDate` and `lastDate` bound the calendar month, the contract dates are clipped to the
    // period.
    expect([march.firstDate, march.contractFirstDate, march.lastDate, may.contractLastDate].map((date) => date.toISOString())).toEqual([
      midnight('2017-03-01'),
      midnight('2017-03-10'),
      midnight('2017-03-31'),
      midnight('2017-05-20'),
    ])
    expect(march.daysList).toHaveLength(31)
    expect(march.daysList.filter((day) => day.isContractDay)[0].dtString).toBe(midnight('2017-03-10'))
    // The clock of New York moved on the 12th.
    expect(march.daysList.map(({ dtbz, dow }) => [dtbz.getDate(), dtbz.getHours(), dow])).toEqual(
      march.daysList.map((_, at) => [at + 1, 0, (at + 3) % 7]),
    )
  })

  // A year alone gives those of its months that the contract touches. Months may be texts with a
  // leading zero, and a month outside the contract gives an empty list.
  it.each([
    [undefined, undefined, ['3', '4', '5']],
    ['04', '2017', ['4']],
    [4, 2017, ['4']],
    [undefined, 2017, ['3', '4', '5']],
    [6, 2017, []],
    [3, 2018, []],
  ])('asked for month %s of %s', (month, year, expected) => {
    expect(months(spring, month, year).map((entry) => String(entry.month))).toEqual(expected)
  })

  it('takes agreed working days, the last entry first', () => {
    // Both March entries fit, one with select values and one with plain numbers, and the later 26
    // wins. April has an entry without days, so its 30 calendar days stand.
    const workingDaysItems = [
      { month: select('03'), year: select('2017'), workingDays: 25 },
      { month: 3, year: 2017, workingDays: 26 },
      { month: '04', year: 2017, workingDays: null },
    ]
    const [march, april] = months({ ...spring, workingDaysItems })
    expect([march.contractDays, march.invoiceDays, march.daysInMonth]).toEqual([26, 26, 22])
    expect([april.contractDays, april.invoiceDays]).toEqual([30, 30])
  })

  it('begin with what was asked for when the contract has no start', () => {
    const open = { contractPeriod: period(null, '2017-03-20') }
    expect(months(open, 3, 2017).map((month) => month.contractDays)).toEqual([20])
    expect(months(open, undefined, 2017).map((month) => month.contractDays)).toEqual([31, 28, 20])
    // With neither a start nor a year there is no month to begin with.
    expect(months(open)).toEqual([])
  })

  it('end six months after the current one when the contract has no end', () => {
    // For the business it is already April at this instant, so the open end falls on 31 October
    // and November is outside.
    vi.useFakeTimers({ now: new Date('2017-03-31T20:00:00Z') })
    const open = { contractPeriod: period('2017-03-31', null) }
    expect(months(open).map(({ month }) => month)).toEqual([3, 4, 5, 6, 7, 8, 9, 10])
    expect(months(open, 11, 2017)).toEqual([])
    expect(months({ contractPeriod: null })).toEqual([])
  })
})

it('groups allocated days by month', () => {
  // The runs are given out of order and the second crosses into April, so the days must be sorted
  // before they are grouped.
  const alcRow = allocation(guard(1), run('2017-04-03', '2017-04-04'), run('2017-03-30', '2017-04-01'))
  const { 2017: year } = getMonthsListFromAllocationPeriod({ alcRow, timezone })
  expect(Object.keys(year)).toEqual(['3', '4'])
  expect(year[4].daysList.map((day) => day.dtString)).toEqual(['2017-04-01', '2017-04-03', '2017-04-04'].map(midnight))
  expect([year[4].firstDate, year[4].lastDate].map((date) => date.toISOString())).toEqual(['2017-04-01', '2017-04-04'].map(midnight))
  expect(getMonthsListFromAllocationPeriod({ alcRow: allocation(guard(1)), timezone })).toEqual({})
})

it('finds the last of the customer shifts with a code', () => {
  // The site is stored once as plain text and once as a select value; both match, and the last one
  // is taken.
  const shiftItems = [
    { locationCode: 'gate', shiftCode: 'D', inTime: '0480' },
    { locationCode: select('gate'), shiftCode: 'D', inTime: '0540' },
  ]
  expect(getShiftItem({ attributes: { customFields: { shiftItems } } }, 'gate', 'D')?.inTime).toBe('0540')
  expect(getShiftItem(customer, 'yard', 'D')).toBeNull()
  expect(getShiftItem(null, 'gate', 'D')).toBeNull()
})
