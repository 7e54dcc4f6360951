import { frozen } from 'core/utils/vyx-utility/frozen'
import { describe, expect, it } from 'vitest'
import { type AttendanceSheet, type AttendanceSheetParams, vyxPayrollEngine } from '.'
import { allocation, attendance, contractRow, customer, guard, leave, march2017, midnight, row, run, select } from './testing'

const { getAttendanceSheet } = vyxPayrollEngine

const wholeMarch = run('2017-03-01', '2017-03-31')
const holidays = { [midnight('2017-03-13')]: { name: 'Holi' } }

function sheetOf(rows: Partial<AttendanceSheetParams>): AttendanceSheet {
  const sheets = getAttendanceSheet(march2017({ alcRows: [allocation(guard(1), wholeMarch)], ...rows }))
  expect(sheets).toHaveLength(1)
  return sheets[0]
}

function dayOf(sheet: AttendanceSheet, date: string) {
  return sheet.days[midnight(date)]
}

describe('a month of three guards', () => {
  const [whole, joining, away] = [
    guard(1),
    guard(2, { dateOfJoining: midnight('2017-03-15'), weeklyRestPolicyItems: [{ weeklyRestPolicy: 'everyMonday' }] }),
    guard(3, { dateOfLeaving: midnight('2017-02-28') }),
  ]
  const params = march2017({
    alcRows: frozen([allocation(whole, wholeMarch), allocation(joining, run('2017-01-01', null)), allocation(away, wholeMarch)]),
    attRows: frozen([
      attendance(1, '2017-03-09', { attendanceType: 'A', inTime: '0480', outTime: '0960' }),
      attendance(1, '2017-03-10', { inTime: select('0480'), outTime: select('1080') }),
      attendance(1, '2017-03-12', { shiftType: select('overtime'), inTime: '0480', outTime: '0720' }),
      attendance(1, '2017-03-07', {}),
      attendance(2, '2017-03-16', { shiftCode: 'N' }),
      attendance(2, '2017-03-17', { designation: [{ id: 6 }], attendanceType: 'A' }),
    ]),
    leaveRows: frozen({ x: leave(1, '2017-03-07', '2017-03-08', 'PL'), y: leave(1, '2017-03-13', '2017-03-13', 'LWP') }),
    holidays: frozen(holidays),
    businessRow: frozen(row({})),
    contractRow: frozen(contractRow()),
    customerRow: frozen(customer),
  })
  const sheets = getAttendanceSheet(params)
  const [first, second] = sheets

  it('has a sheet for each guard who was employed', () => {
    expect(sheets.map((sheet) => sheet.employeeId)).toEqual([1, 2])
    expect(params.contractMonth?.monthName).toBe('March')
    expect(Object.keys(first.days)).toHaveLength(31)
  })

  it('adds up codes, hours and days', () => {
    // 31 days less 2 of leave, 2 absent, 3 Sundays (the 12th was worked); the holiday of the 13th was taken as leave without pay.
    expect(first).toMatchObject({ present: 24, absent: 2, rest: 3, holiday: 0, leave: 2, payrollDays: 27, daysInMonth: 31 })
    // 23 full shifts, 2 hours more on the 10th and 4 on the 12th.
    expect(first).toMatchObject({ workingHrs: 184, workingDays: 23, overtimeHrs: 6, overtimeDays: 0.75, contractHrs: 8 })
    expect(first).toMatchObject({ contractId: 90, locationCode: 'gate', designation: 5, month: '03', timezone: '+05:30' })
    // 17 days from the 15th on, two Mondays.
    expect(second).toMatchObject({ present: 15, rest: 2, workingHrs: 15 * 8, overtimeHrs: 4, payrollDays: 27 })
  })

  it('knows why a day has its code', () => {
    expect(dayOf(first, '2017-03-07')).toMatchObject({
      attType: 'PL',
      leaveRecId: 'leave-2017-03-07',
      attRecId: null,
      projectedAttType: 'P',
    })
    expect(dayOf(first, '2017-03-09')).toMatchObject({ attType: 'A', attRecId: 'att-2017-03-09', inTime: null, workingHrs: 0 })
    expect(dayOf(first, '2017-03-10')).toMatchObject({ workingHrs: 8, overtimeHrs: 2, workingDays: 1, overtimeDays: 0.25, outTime: '1080' })
    expect(dayOf(first, '2017-03-12')).toMatchObject({ dayType: 'workday', projectedAttType: 'R', workingHrs: 0, overtimeHrs: 4 })
    expect(dayOf(first, '2017-03-13')).toMatchObject({ dayType: 'holiday', attType: 'LWP', projectedAttType: 'H' })
    expect(dayOf(first, '2017-03-14')).toMatchObject({
      alcRecId: 1001,
      inTime: '0480',
      outTime: '0960',
      shiftCode: 'D',
      shiftType: 'regular',
    })
  })

  it('takes the times of the shift that was worked', () => {
    expect(dayOf(second, '2017-03-16')).toMatchObject({ inTime: '1200', outTime: '0480', workingHrs: 8, overtimeHrs: 4, alcShiftCode: 'D' })
  })

  it('leaves days without allocation empty', () => {
    const free = dayOf(second, '2017-03-14')
    expect(free).toMatchObject({
      dayType: 'workday',
      attType: null,
      alcRecId: null,
      workingHrs: 0,
      weeklyRestPolicy: 'everyMonday',
      dow: 2,
    })
    expect([free.dtbz.getDate(), free.dtbzMonth, free.dtbzYear]).toEqual([14, 3, 2017])
    expect(free.shiftCode).toBeUndefined()
  })
})

/** April 2017 has 30 days and five Sundays; the 14th is a holiday. */
it.each([
  ['daysOfMonthExceptFourRestDaysAndHolidays', 4, 25],
  ['daysOfMonthExceptWeeklyRestDaysAndHolidays', 5, 24],
  ['daysOfMonthExceptFourRestDays', 4, 26],
  ['daysOfMonthExceptWeeklyRestDays', 5, 25],
  ['daysOfMonth', 5, 30],
  ['flatNumberOfPayrollDaysEveryMonth', 5, 27],
  ['unknown', 5, undefined],
  ['', 4, 25],
])('payroll days by %s', (policy, rest, payrollDays) => {
  const sheet = sheetOf({
    month: 4,
    alcRows: [allocation(guard(1), run('2017-04-01', '2017-04-30'))],
    contractRow: contractRow({ payrollDaysPolicy: select(policy).id && select(policy), payrollDays: 27 }),
    holidays: { [midnight('2017-04-14')]: {} },
  })
  expect([sheet.rest, sheet.payrollDays]).toEqual([rest, payrollDays])
  expect(sheet.workingHrs).toBe((30 - 1 - rest) * 8)
  const fifthSunday = dayOf(sheet, '2017-04-30')
  expect([fifthSunday.attType, fifthSunday.dayType]).toEqual(rest === 4 ? ['P', 'workday'] : ['R', 'rest'])
})

it('takes flat payroll days from the business when the contract sets no policy', () => {
  const businessRow = row({ payrollDaysPolicy: 'flatNumberOfPayrollDaysEveryMonth', payrollDays: 26 })
  expect(sheetOf({ businessRow, contractRow: contractRow({ payrollDays: 27 }) }).payrollDays).toBe(26)
})

it('counts nobody as present unless marked when the contract says so', () => {
  const sheet = sheetOf({
    contractRow: contractRow({ attendancePolicy: select('absentUnlessMarkedPresent') }),
    attRows: [attendance(1, '2017-03-10', { shiftType: null })],
  })
  expect(sheet).toMatchObject({ present: 1, absent: 26, rest: 4, workingHrs: 8 })
})

it('has hours but no days where the customer has no such shift', () => {
  const sheet = sheetOf({ customerRow: null, alcRows: [allocation(guard(1), { ...wholeMarch, inTime: '0480', outTime: '0960' })] })
  expect(sheet).toMatchObject({ workingHrs: 0, overtimeHrs: 27 * 8, workingDays: 0, overtimeDays: 0, contractHrs: 0 })
})

it('lets the first of two runs decide a day', () => {
  const sheet = sheetOf({ alcRows: [allocation(guard(1), run('2017-03-10', '2017-03-10', { shiftCode: 'N' }), wholeMarch)] })
  expect([dayOf(sheet, '2017-03-10').shiftCode, dayOf(sheet, '2017-03-11').shiftCode]).toEqual(['N', 'D'])
})

it('takes employee rows that are handed in instead of those of the allocation', () => {
  const employeeRow = [guard(1, { dateOfLeaving: midnight('2017-03-10') }), guard(7)]
  const sheet = sheetOf({ employeeRow, alcRows: frozen([allocation(guard(1), wholeMarch)]) })
  expect(sheet.present).toBe(9)
  expect(sheet.employeeRow).toBe(employeeRow[0])
})

describe('a regular employee', () => {
  it('needs no contract, and the same request serves the next one', () => {
    const attRows = frozen([attendance(2, '2017-03-08', { locationCode: 'office', shiftCode: null, attendanceType: 'A' })])
    const request: AttendanceSheetParams = march2017({ contractRow: null, customerRow: null, attRows })
    const sheets = [guard(1), guard(2)].map((employeeRow) => getAttendanceSheet(Object.assign(request, { employeeRow }))[0])
    expect(sheets[0]).toMatchObject({ employeeId: 1, present: 27, rest: 4, workingHrs: 27 * 7, contractId: null, locationCode: 'DEFAULT' })
    expect(sheets[1]).toMatchObject({ employeeId: 2, present: 26, absent: 1 })
    expect(request.contractRow).toBeNull()
  })
})

describe('requests without an answer', () => {
  it.each([
    [{ month: '', year: '' }, 'month can not be null'],
    [{ year: undefined }, 'year can not be null'],
    [{ timezone: null }, 'business timezone can not be null'],
    [{ businessRow: null }, 'business row can not be null'],
  ])('%o fails', (rows, message) => {
    expect(() => getAttendanceSheet(march2017(rows as never))).toThrow(message)
  })

  it('are empty outside the contract, without a contract, and for incomplete allocations', () => {
    const alcRows = [allocation(guard(1), wholeMarch)]
    expect(getAttendanceSheet(march2017({ alcRows, year: 2021 }))).toEqual([])
    expect(getAttendanceSheet(march2017({ alcRows, contractRow: null }))).toEqual([])
    expect(
      getAttendanceSheet(march2017({ alcRows: [row({}), allocation(guard(1)), allocation(guard(1), run('2017-04-01', null))] })),
    ).toEqual([])
  })
})
