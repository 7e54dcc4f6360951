import { frozen } from 'core/utils/vyx-utility/frozen'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { type AllocationPeriodRecord, vyxPayrollEngine } from '.'
import { changedDays, setDays } from './allocation-period'
import { allocation, contractRow, customer, guard, midnight, row, run, select } from './testing'

const {
  addDateToAllocationPeriod,
  allocationPeriodToDates,
  datesToAllocationPeriod,
  deleteDateFromAllocationPeriod,
  getProjectedAllocationShift,
  isAttendanceChanged,
} = vyxPayrollEngine

afterEach(() => vi.useRealTimers())

const day = (date: string) => new Date(midnight(date))
const dayShift = () => ({ shiftCode: 'D', shiftType: 'regular', inTime: '', outTime: '' })

/** "10-12 D": days of April 2017 and their shift. */
function summary(runs: AllocationPeriodRecord[]): string[] {
  const date = (value: unknown) => (value ? new Date(new Date(value as string).getTime() + 5.5 * 3_600_000).getUTCDate() : '')
  return runs.map(({ min, max, shiftCode }) => `${date(min)}-${date(max)} ${shiftCode}`)
}

describe('days and runs', () => {
  it('join over the end of a month and part where the shift changes', () => {
    const period = [run('2017-05-01', '2017-05-03'), run('2017-04-29', '2017-04-30', { shiftType: select('regular') })]
    const dates = allocationPeriodToDates(period)
    expect(dates.map((date) => date.dtString)).toEqual(['2017-05-01', '2017-05-02', '2017-05-03', '2017-04-29', '2017-04-30'].map(midnight))
    dates[2].shiftType = 'overtime'
    const runs = datesToAllocationPeriod(dates)
    expect(runs.map(({ min, max, shiftType }) => [min, max, shiftType])).toEqual([
      [day('2017-04-29'), day('2017-05-02'), 'regular'],
      [day('2017-05-03'), day('2017-05-03'), 'overtime'],
    ])
    expect(dates[0].dtString).toBe(midnight('2017-04-29'))
  })

  it('end an open run six months after the current one', () => {
    vi.useFakeTimers({ now: new Date('2017-03-31T20:00:00Z') })
    const dates = allocationPeriodToDates([run('2017-10-30', null), { ...run('2017-01-01', null), min: null }])
    expect(dates.map((date) => date.dtString)).toEqual(['2017-10-30', '2017-10-31'].map(midnight))
  })
})

describe('changing one day', () => {
  it.each([
    ['frees a day within a run', [run('2017-04-10', '2017-04-20')], '2017-04-15', ['10-14 D', '16-20 D']],
    ['leaves the runs alone when the day is free', [run('2017-04-10', '2017-04-20')], '2017-04-21', ['10-20 D']],
    ['keeps an open run open', [run('2017-04-10', null)], '2017-04-15', ['10-14 D', '16- D']],
    ['removes a run of one day', [run('2017-04-10', '2017-04-10')], '2017-04-10', []],
  ])('%s', (_name, period, date, expected) => {
    expect(summary(deleteDateFromAllocationPeriod(day(date), frozen(period)))).toEqual(expected)
  })

  it.each([
    ['joins two runs', [run('2017-04-16', '2017-04-20'), run('2017-04-10', '2017-04-14')], '2017-04-15', 'D', ['10-20 D']],
    ['changes the shift within a run', [run('2017-04-10', '2017-04-20')], '2017-04-15', 'N', ['10-14 D', '15-15 N', '16-20 D']],
    ['changes the shift within an open run', [run('2017-04-10', null)], '2017-04-15', 'N', ['10-14 D', '15-15 N', '16- D']],
    ['adds the first day', [], '2017-04-15', 'D', ['15-15 D']],
  ])('%s', (_name, period, date, shiftCode, expected) => {
    expect(summary(addDateToAllocationPeriod(day(date), { ...dayShift(), shiftCode }, frozen(period)))).toEqual(expected)
  })

  it('gives the first list again when a day is taken out and put back', () => {
    const undated = { ...run('2017-01-01', '2017-01-05'), min: null }
    const period = [undated, run('2017-04-01', '2017-04-05', { shiftTime: 'x' }), run('2017-04-10', null)]
    const without = deleteDateFromAllocationPeriod(day('2017-04-15'), period)
    const shift = dayShift()
    expect(JSON.parse(JSON.stringify(addDateToAllocationPeriod(day('2017-04-15'), shift, without)))).toEqual(period)
    expect(shift.inTime).toBeNull()
  })

  it('gives the same runs as the way through single days', () => {
    const periods = [
      [run('2017-04-01', '2017-04-05'), run('2017-04-07', '2017-04-12', { shiftCode: 'N' }), run('2017-04-13', '2017-04-14')],
      [run('2017-04-03', '2017-04-09'), run('2017-04-01', '2017-04-05'), run('2017-04-08', '2017-04-12', { shiftCode: 'N' })],
      [run('2017-04-04', '2017-04-04'), run('2017-04-04', '2017-04-04', { inTime: select('0480') }), run('2017-04-05', '2017-04-02')],
    ]
    for (const period of periods) {
      for (let date = 1; date <= 15; date++) {
        const dt = day(`2017-04-${String(date).padStart(2, '0')}`)
        const days = allocationPeriodToDates(period)
        const at = days.findIndex((entry) => entry.dt.getTime() === dt.getTime())
        const without = datesToAllocationPeriod(days.filter((_, place) => place !== at))
        expect(deleteDateFromAllocationPeriod(dt, period)).toEqual(without)

        const changed = { dt, dtString: dt.toISOString(), shiftCode: 'N', shiftType: 'regular', inTime: null, outTime: null }
        const added = datesToAllocationPeriod(at < 0 ? [...days, changed] : days.map((entry, place) => (place === at ? changed : entry)))
        expect(addDateToAllocationPeriod(dt, { ...dayShift(), shiftCode: 'N' }, period)).toEqual(added)
      }
    }
  })

  it('keeps an open run open where another one overlaps it', () => {
    const period = [run('2017-04-10', null), run('2017-04-11', '2017-04-12', { shiftCode: 'N' })]
    const runs = deleteDateFromAllocationPeriod(day('2017-04-20'), period)
    expect(summary(runs)).toEqual(['10-11 D', '11-11 N', '12-12 D', '12-12 N', '13-19 D', '21- D'])
  })
})

describe('changing many days', () => {
  const night = { ...dayShift(), shiftCode: 'N' }

  it.each([
    ['frees days within an open run', [run('2017-04-10', null)], '12', '14', null, ['10-11 D', '15- D']],
    ['frees everything from a day on', [run('2017-04-10', null), run('2017-04-02', '2017-04-05')], '04', null, null, ['2-3 D']],
    [
      'gives days over several runs one shift',
      [run('2017-04-02', '2017-04-05'), run('2017-04-07', null)],
      '04',
      '08',
      night,
      ['2-3 D', '4-8 N', '9- D'],
    ],
    ['joins what it continues', [run('2017-04-02', '2017-04-05'), run('2017-04-09', null)], '06', '08', dayShift(), ['2- D']],
    ['begins a run without an end', [], '06', null, night, ['6- N']],
  ])('%s', (_name, period, first, last, shift, expected) => {
    const end = last && day(`2017-04-${last}`)
    const changed = setDays(frozen(period), day(`2017-04-${first}`), end, shift)
    expect(summary(changed)).toEqual(expected)

    // What differs, carried over to the first period, gives the second one.
    const replayed = changedDays(period, JSON.parse(JSON.stringify(changed))).reduce(
      (runs, part) => setDays(runs, part.first, part.last, part.shift),
      period as AllocationPeriodRecord[],
    )
    expect(summary(replayed)).toEqual(expected)
  })

  it('names only the days that differ, in as few runs as possible', () => {
    const before = [run('2017-04-01', null)]
    const after = [run('2017-04-01', '2017-04-09'), run('2017-04-12', '2017-04-14', { shiftCode: 'N' }), run('2017-04-15', null)]
    const parts = changedDays(before, after).map(({ first, last, shift }) => [first, last, shift?.shiftCode])
    expect(parts).toEqual([
      [day('2017-04-10'), day('2017-04-11'), undefined],
      [day('2017-04-12'), day('2017-04-14'), 'N'],
    ])
    expect(changedDays(before, [run('2017-04-01', '2017-04-20'), run('2017-04-21', null)])).toEqual([])
  })
})

describe('projected shift', () => {
  const runs = [run('2017-04-05', '2017-04-10'), run('2017-04-15', '2017-04-20', { shiftCode: 'N' })]

  it.each([
    ['2017-04-01', 'D'],
    ['2017-04-12', 'D'],
    ['2017-04-16', 'D'],
    ['2017-04-25', 'N'],
  ])('on %s is %s', (date, shiftCode) => {
    expect(getProjectedAllocationShift(day(date), allocation(guard(1), ...runs))).toEqual(runs.find((item) => item.shiftCode === shiftCode))
  })

  it('comes from the contract when nothing is allocated, with the times of the customer', () => {
    const contractItems = [{ locationCode: select('gate'), designation: [{ id: 5 }], shiftCode: select('N'), shiftType: 'regular' }]
    const fields = { locationCode: 'gate', designation: [{ id: 5 }], contractId: [contractRow({ contractItems })], customerId: [customer] }
    expect(getProjectedAllocationShift(day('2017-04-01'), row(fields))).toEqual({
      shiftCode: 'N',
      shiftType: 'regular',
      inTime: '1200',
      outTime: '0480',
      defaultShift: true,
    })
    expect(getProjectedAllocationShift(day('2017-04-01'), row({ ...fields, contractId: null }))).toBeNull()
  })
})

it('compares the attendance of two days', () => {
  const worked = {
    attType: 'P',
    shiftType: select('regular'),
    shiftCode: 'D',
    inTime: '0480',
    outTime: '0960',
    workingHrs: 8,
    overtimeHrs: 0,
  }
  expect(isAttendanceChanged(worked, { ...worked, shiftType: 'regular' })).toBe(false)
  expect(isAttendanceChanged(worked, { ...worked, workingHrs: 8.5 })).toBe(true)
  expect(isAttendanceChanged(worked, { ...worked, attType: 'A' })).toBe(true)
  expect(isAttendanceChanged(null, worked)).toBe(true)
})
