import { describe, expect, it } from 'vitest'
import type { DeployedContract, Deployment } from './deployment'
import { daysIn, dutiesOf, payrollDaysOf } from './duty'
import { monthOfNumber } from './pay-month'
import { day } from './testing'

type Values = Record<string, unknown>

const record = (id: number, customFields: Values, own: Values = {}): any => ({ id, ...own, attributes: { customFields } })
const guard = record(1, {})
const customerRow = record(2, { shiftItems: [{ locationCode: 'gate', shiftCode: 'E', inTime: '0360', outTime: '0840' }] })
const dateOf = (month: string, date: number) => `${month}-${String(date).padStart(2, '0')}`

interface Case {
  month?: string
  policy?: string
  /** First and last day of each contract under which he works. */
  spans?: [number, number][]
  leaves?: [number, number][]
  holidays?: number[]
  attendance?: Values[]
  terms?: Values
}

const lastDay = (month: string) => new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5)), 0)).getUTCDate()

function dutyIn({ month = '2026-08', policy, spans, leaves = [], holidays = [], attendance = [], terms }: Case) {
  const end = lastDay(month)
  const range = ([first, last]: [number, number]) => ({ min: day(dateOf(month, first)), max: day(dateOf(month, Math.min(last, end))) })
  const place = { employeeId: [guard], designation: [{ id: 5 }], locationCode: 'gate' }
  const contracts = (spans ?? [[1, end]]).map((span, index): DeployedContract => {
    const run = { ...range(span), shiftCode: 'E', shiftType: 'regular' }
    return {
      contractRow: record(10 + index, { contractPeriod: range([1, end]), payrollDaysPolicy: policy, ...terms }),
      customerRow,
      alcRows: [record(20 + index, { ...place, allocationPeriod: [run] })],
      attRows: attendance.map(({ date, ...values }, at) =>
        record(30 + at, { ...place, shiftCode: 'E', shiftType: 'regular', ...values }, { txnDate: day(dateOf(month, date as number)) }),
      ),
      leaveRows: leaves.map((leave, at) => record(60 + at, { employeeId: [guard], leaveType: 'PL', leavePeriod: range(leave) })),
    }
  })
  const [year, number] = month.split('-')
  const deployment = {
    ...monthOfNumber(Number(year) * 12 + Number(number) - 1),
    timezone: '+05:30',
    businessRow: record(3, {}),
    holidays: Object.fromEntries(holidays.map((date) => [day(dateOf(month, date)), {}])),
    contracts,
  } as Deployment
  const [duty] = dutiesOf(deployment)
  return { ...duty, paid: duty.allocations.map(({ days }) => daysIn(days)), payrollDays: payrollDaysOf(duty.allocations[0], duty) }
}

const policies = [
  'daysOfMonthExceptFourRestDaysAndHolidays',
  'daysOfMonthExceptWeeklyRestDaysAndHolidays',
  'daysOfMonthExceptFourRestDays',
  'daysOfMonthExceptWeeklyRestDays',
  'daysOfMonth',
]

describe.each(policies)('under the policy %s', (policy) => {
  it('somebody who is never absent is paid for exactly the payroll days', () => {
    const months = Array.from({ length: 24 }, (_, index) => monthOfNumber(2026 * 12 + index)).map(({ month, year }) => `${year}-${month}`)
    for (const month of months) {
      for (const spans of [
        undefined,
        [
          [1, 15],
          [16, 31],
        ],
        [
          [1, 1],
          [2, 29],
          [30, 31],
        ],
      ] as Case['spans'][]) {
        for (const leaves of [
          [],
          [[7, 10]],
          [
            [1, 20],
            [26, 31],
          ],
        ] as [number, number][][]) {
          for (const holidays of [[], [15], [1, 8, 9, 26]]) {
            const { paid, payrollDays, ncpDays } = dutyIn({ month, policy, spans, leaves, holidays })
            const sum = paid.reduce((all, days) => all + days, 0)
            expect([sum, ncpDays], JSON.stringify({ month, spans, leaves, holidays })).toEqual([payrollDays, 0])
          }
        }
      }
    }
  })

  it('work on a rest day or holiday is a day more, and a rest day that was only moved is none', () => {
    const normal = dutyIn({ policy, holidays: [15] })
    const extra = (attendance: Values[]) => {
      const { paid, payrollDays } = dutyIn({ policy, holidays: [15], attendance })
      return [paid[0] - normal.paid[0], payrollDays - normal.payrollDays]
    }
    expect(extra([{ date: 9, attendanceType: 'P' }])).toEqual([1, 0])
    expect(extra([{ date: 15, attendanceType: 'P' }])).toEqual([1, 0])
    expect(
      extra([
        { date: 9, attendanceType: 'P' },
        { date: 12, attendanceType: 'R' },
      ]),
    ).toEqual([0, 0])
    expect(extra([{ date: 12, attendanceType: 'A' }])).toEqual([-1, 0])
  })
})

it('a flat number of days counts work, holidays and leave on workdays', () => {
  const terms = { payrollDays: 26 }
  const { paid, payrollDays } = dutyIn({ policy: 'flatNumberOfPayrollDaysEveryMonth', terms, holidays: [15], leaves: [[7, 10]] })
  expect([paid, payrollDays]).toEqual([[26], 26])
})

it('somebody who never came has earned no rest, and half a shift is half a day', () => {
  const absent = dutyIn({ terms: { attendancePolicy: 'absentUnlessMarkedPresent' } })
  expect([absent.paid, absent.ncpDays]).toEqual([[0], 31])
  const half = dutyIn({ attendance: [{ date: 12, attendanceType: 'P', inTime: '0360', outTime: '0600' }] })
  expect([half.paid, half.ncpDays]).toEqual([[26.5], 0])
})
