import { frozen } from 'core/utils/vyx-utility/frozen'
import { expect, it } from 'vitest'
import { vyxPayrollEngine } from '.'
import { allocation, attendance, contractRow, guard, march2017, midnight, run, select } from './testing'

const { getContractAttendanceSummary, getAttendanceSheet } = vyxPayrollEngine

const contract = contractRow({
  contractPeriod: { min: midnight('2017-03-01'), max: midnight('2017-04-30') },
  workingDaysItems: [{ month: '03', year: '2017', workingDays: 26 }],
  contractItems: [
    { id: 'day', locationCode: select('gate'), designation: [{ id: 5 }], shiftCode: select('D'), qty: 2 },
    { id: 'night', locationCode: 'gate', designation: ['5'], shiftCode: 'N', qty: 1 },
    { id: 'yard', locationCode: select('yard'), designation: [{ id: 5 }], shiftCode: select('D'), qty: 3 },
  ],
})

const params = march2017({
  contractRow: frozen(contract),
  alcRows: frozen([allocation(guard(1), run('2017-03-01', '2017-03-31')), allocation(guard(2), run('2017-03-06', '2017-03-08'))]),
  attRows: frozen([attendance(2, '2017-03-07', { shiftCode: 'N' })]),
  holidays: { [midnight('2017-03-13')]: {}, [midnight('2017-03-12')]: {} },
})

it('compares what was promised with what was delivered', () => {
  const { contractItemWiseSummary, dailySummary } = getContractAttendanceSummary(params)
  const [day, night, yard] = contractItemWiseSummary
  expect(day).toMatchObject({
    id: 'day',
    designation: 5,
    workingHrs: 8,
    contractDays: 26,
    promisedQty: 2,
    promisedDays: 52,
    promisedHrs: 416,
  })
  // Guard 1 works 31 days less 3 Sundays and 2 holidays, guard 2 on the 6th and 8th.
  expect(day).toMatchObject({ allocatedQty: 2, allocatedDays: 28, allocatedHrs: 224, allocatedOvertimeHrs: 0 })
  // The night shift has 12 hours, the allocated one 8.
  expect(night).toMatchObject({ workingHrs: 12, allocatedQty: 2, allocatedHrs: 12, allocatedWorkingDays: 1, allocatedOvertimeDays: 0.5 })
  expect(yard).toMatchObject({ workingHrs: 0, promisedDays: 78, promisedHrs: 0, allocatedQty: 0 })

  expect(Object.keys(dailySummary)).toHaveLength(31)
  expect(dailySummary[midnight('2017-03-07')]).toMatchObject({
    promisedQty: 6,
    promisedHrs: 28,
    allocatedQty: 2,
    allocatedHrs: 20,
    dayType: 'workday',
  })
  // Rest and holiday count as allocated without hours; the rest day comes first.
  expect(dailySummary[midnight('2017-03-12')]).toMatchObject({ dayType: 'rest', promisedQty: 6, allocatedQty: 1, allocatedHrs: 0 })
  expect(dailySummary[midnight('2017-03-13')].dayType).toBe('holiday')
})

it('takes sheets that were made before, then without a month', () => {
  const attSheets = getAttendanceSheet(params)
  const summary = getContractAttendanceSummary({ ...params, month: undefined, year: undefined, attSheets: frozen(attSheets) })
  expect(summary).toEqual(getContractAttendanceSummary(params))
})

it.each([
  [{ locationCode: select('yard') }, ['yard']],
  [{ locationCode: 'yard', designation: 5 }, ['yard']],
  [{ designation: 6 }, []],
])('keeps only the items of %o', (filter, expected) => {
  expect(getContractAttendanceSummary({ ...params, ...filter }).contractItemWiseSummary.map((item) => item.id)).toEqual(expected)
})

it('is empty outside the contract and passes on what is missing', () => {
  expect(getContractAttendanceSummary({ ...params, month: 5 })).toEqual({ contractItemWiseSummary: [], dailySummary: {} })
  expect(() => getContractAttendanceSummary({ ...params, month: undefined })).toThrow('month can not be null')
})
