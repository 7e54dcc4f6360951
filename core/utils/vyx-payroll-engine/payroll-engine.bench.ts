/*
 * Measures how the time for month sheets grows with the number of guards, and whether freeing a
 * day depends on the length of the allocation. The inputs are built outside the measured
 * functions, so only the engine's calls are timed.
 */
import { bench, describe } from 'vitest'
import { vyxPayrollEngine } from '.'
import { allocation, attendance, guard, march2017, midnight, run } from './testing'

/** Five days of attendance for each guard. */
function monthOf(guards: number) {
  const ids = Array.from({ length: guards }, (_, id) => id)
  const days = ['2017-03-06', '2017-03-07', '2017-03-08', '2017-03-09', '2017-03-10']
  // The allocations are open and began before the month, so each guard is allocated throughout
  // March.
  return march2017({
    alcRows: ids.map((id) => allocation(guard(id), run('2015-01-01', null))),
    attRows: ids.flatMap((id) => days.map((date) => attendance(id, date, {}))),
  })
}

describe('month sheets: ten times the guards take about ten times as long', () => {
  for (const guards of [500, 50]) {
    const request = monthOf(guards)
    bench(`${guards} guards`, () => void vyxPayrollEngine.getAttendanceSheet(request))
  }
})

describe('freeing one day: the length of the allocation does not matter', () => {
  // Lies inside both runs, so both cases have to cut a run.
  const day = new Date(midnight('2017-03-15'))
  const allocations = { 'five years': [run('2014-03-01', '2019-02-28')], 'one month': [run('2017-03-01', '2017-03-31')] }
  for (const [length, period] of Object.entries(allocations)) {
    bench(length, () => void vyxPayrollEngine.deleteDateFromAllocationPeriod(day, period))
  }
})
