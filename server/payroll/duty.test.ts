import { describe, expect, it } from 'vitest'
import type { DeployedContract, Deployment } from './deployment'
import { daysIn, dutiesOf, overtimeIn, payrollDaysOf } from './duty'
import { monthOfNumber } from './pay-month'
import { day } from './testing'

type Values = Record<string, unknown>

const record = (id: number, customFields: Values, own: Values = {}): any => ({ id, ...own, attributes: { customFields } })
const guard = record(1, {})
const shift = (shiftCode: string, inTime: string, outTime: string) => ({ locationCode: 'gate', shiftCode, inTime, outTime })
const shiftItems = [shift('E', '0360', '0840'), shift('L', '0840', '1080'), shift('N', '1320', '0360')]
const dateOf = (month: string, date: number) => `${month}-${String(date).padStart(2, '0')}`

interface Case {
  month?: string
  policy?: string
  /** First and last day of each contract under which he works. */
  spans?: [number, number][]
  leaves?: [number, number][]
  holidays?: number[]
  unpaid?: boolean
  attendance?: Values[]
  terms?: Values
  customer?: Values
  /** What differs in the runs of the first contract. */
  run?: Values
  /** Further allocations under the first contract, each by what differs in its run. */
  besides?: Values[]
}

const lastDay = (month: string) => new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5)), 0)).getUTCDate()

function dutyIn({
  month = '2026-08',
  policy,
  spans,
  leaves = [],
  holidays = [],
  attendance = [],
  terms,
  customer,
  unpaid,
  ...given
}: Case) {
  const end = lastDay(month)
  const range = ([first, last]: [number, number]) => ({ min: day(dateOf(month, first)), max: day(dateOf(month, Math.min(last, end))) })
  const place = { employeeId: [guard], designation: [{ id: 5 }], locationCode: 'gate' }
  const contracts = (spans ?? [[1, end]]).map((span, index): DeployedContract => {
    const run = { ...range(span), shiftCode: 'E', shiftType: 'regular', ...given.run }
    const runs = [run, ...(index === 0 ? (given.besides ?? []) : []).map((other) => ({ ...run, ...other }))]
    return {
      contractRow: record(10 + index, { contractPeriod: range([1, end]), payrollDaysPolicy: policy, ...terms }),
      customerRow: record(2, { shiftItems, ...customer }),
      alcRows: runs.map((own, at) => record(20 + index + 100 * at, { ...place, allocationPeriod: [own] })),
      attRows: attendance.map(({ date, ...values }, at) =>
        record(30 + at, { ...place, shiftCode: 'E', shiftType: 'regular', ...values }, { txnDate: day(dateOf(month, date as number)) }),
      ),
      leaveRows: leaves.map((leave, at) =>
        record(60 + at, { employeeId: [guard], leaveType: unpaid ? 'LWP' : 'PL', leavePeriod: range(leave) }),
      ),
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
    // It has four Sundays, from the 2nd on.
    const given = { month: '2025-02', policy, holidays: [15] }
    const normal = dutyIn(given)
    const extra = (attendance: Values[]) => {
      const { paid, payrollDays } = dutyIn({ ...given, attendance })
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

const sunday = { min: day('2026-08-09'), max: day('2026-08-09'), shiftCode: 'L', shiftType: 'overtime' }
const late = { date: 9, attendanceType: 'P', shiftCode: 'L', shiftType: 'overtime', inTime: '0840', outTime: '1080' }

describe.each<[string, Case]>([
  ['of an ordinary month', {}],
  ['with holidays, one of them on a rest day', { holidays: [5, 16, 26] }],
  ['with overtime on a Sunday', { besides: [sunday] }],
  ['with overtime on a Sunday, recorded with its times', { besides: [sunday], attendance: [late] }],
  ['at a customer whose guards rest on Mondays', { customer: { weeklyRestPolicy: 'everyMonday' }, holidays: [6, 24] }],
])('a salary stands for the same days %s, whenever somebody comes or leaves', (_name, given) => {
  it.each(policies)('%s', (policy) => {
    const payrollDays = (...spans: [number, number][]) => dutyIn({ policy, spans, ...given }).payrollDays
    const all = payrollDays([1, 31])
    const parts = [payrollDays([1, 10]), payrollDays([11, 31]), payrollDays([1, 10], [20, 25])]
    expect(parts).toEqual([all, all, all])
  })
})

it.each(policies)('who comes for overtime alone has the payroll days of all others: %s', (policy) => {
  const given: Case = { policy, holidays: [5, 26] }
  expect(dutyIn({ ...given, spans: [[3, 7]], run: { shiftType: 'overtime' } }).payrollDays).toBe(dutyIn(given).payrollDays)
})

it('staff that joins within the month has its payroll days as well', () => {
  const businessRow = record(3, { payrollDaysPolicy: 'daysOfMonthExceptWeeklyRestDaysAndHolidays' })
  const deployment = { month: '08', year: '2026', timezone: '+05:30', businessRow, holidays: { [day('2026-08-05')]: {} }, contracts: [] }
  const staff = [record(1, {}), record(2, { dateOfJoining: day('2026-08-20') })].map((employeeRow) => ({ employeeRow }))
  const duties = dutiesOf(deployment as unknown as Deployment, staff)
  expect(duties.map((duty) => [daysIn(duty.allocations[0].days), payrollDaysOf(duty.allocations[0], duty)])).toEqual([
    [25, 25],
    [10, 25],
  ])
})

it('overtime on a rest day takes nothing from the salary', () => {
  const { allocations } = dutyIn({ policy: 'daysOfMonth', besides: [sunday], attendance: [late] })
  expect(allocations.map(({ days }) => [daysIn(days), overtimeIn(days)])).toEqual([
    [31, 0],
    [0, 4],
  ])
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

describe('of five Sundays in August 2026 the last is a workday', () => {
  const five = { month: '2026-08' }
  const fifth = { date: 30, attendanceType: 'P' }

  it.each<[string, Case, number, number]>([
    ['it is worked once, as the roster keeps it', { attendance: [fifth] }, 27, 0],
    ['an absence costs a day', { attendance: [{ date: 12, attendanceType: 'A' }, fifth] }, 26, 1],
    ['another Sunday worked is a day more', { attendance: [{ date: 9, attendanceType: 'P' }, fifth] }, 28, 0],
    ['paid leave covers it', { leaves: [[24, 31]] }, 27, 0],
    ['so does leave that was entered as attendance', { attendance: [{ date: 30, attendanceType: 'CL' }] }, 27, 0],
    ['with a holiday on one of them nobody has to work on a Sunday', { holidays: [16], attendance: [fifth] }, 28, 0],
    ['leave without pay costs it too', { leaves: [[24, 31]], unpaid: true }, 19, 8],
    [
      'who has to be marked present has to come',
      { terms: { attendancePolicy: 'absentUnlessMarkedPresent' }, attendance: [{ date: 3, attendanceType: 'P' }] },
      1,
      26,
    ],
  ])('%s', (_name, given, paid, ncpDays) => {
    const duty = dutyIn({ ...five, ...given })
    expect([duty.paid[0], duty.ncpDays, duty.payrollDays]).toEqual([paid, ncpDays, 27])
  })

  it.each<[string, Case, number]>([
    ['without any leave', {}, 27],
    ['with a week of leave that covers the last', { leaves: [[24, 31]] }, 20],
  ])('who works on an earlier one instead has 27 days, and his customer pays for the work: %s', (_name, given, worked) => {
    const { paid, ncpDays, allocations } = dutyIn({ ...five, ...given, attendance: [{ date: 9, attendanceType: 'P' }] })
    const billed = allocations[0].days.filter(({ kind }) => kind === 'work')
    expect([paid, daysIn(billed), ncpDays]).toEqual([[27], worked, 0])
  })

  it('the sheets of who has changed the site show it as well', () => {
    const moved: Case['spans'] = [
      [1, 15],
      [16, 31],
    ]
    const { paid, allocations } = dutyIn({ ...five, spans: moved })
    const present = allocations.map(({ sheet }) => Object.values(sheet.days).filter(({ attType }) => attType === 'P').length)
    expect([present, paid]).toEqual([
      [13, 14],
      [13, 14],
    ])
  })

  const evening = { shiftCode: 'L', shiftType: 'overtime' }

  it.each<[string, Values[]]>([
    ['planned', []],
    ['kept by the roster', [fifth]],
  ])('overtime of every day is paid on it as well: %s', (_name, attendance) => {
    const { allocations } = dutyIn({ ...five, attendance, besides: [evening] })
    expect(allocations.map(({ days }) => [daysIn(days), overtimeIn(days)])).toEqual([
      [27, 0],
      [0, 108],
    ])
  })
})

it.each<[string, Values, number[]]>([
  ['a posting that was prolonged is one shift', {}, [27, 0]],
  ['another shift is another day', { shiftCode: 'N' }, [27, 27]],
])('of two allocations: %s', (_name, run, paid) => {
  expect(dutyIn({ besides: [run] }).paid).toEqual(paid)
})

it('halves with times of their own stay halves', () => {
  const halves = { run: { inTime: '0360', outTime: '0600' }, besides: [{ inTime: '0600', outTime: '0840' }] }
  expect(dutyIn(halves).paid).toEqual([13.5, 13.5])
})
