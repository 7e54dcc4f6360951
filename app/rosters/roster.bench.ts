import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { bench, describe, vi } from 'vitest'
import { allocation, at, contract, openRoster, run } from './testing'

/** From the key to the last cell that is to be drawn anew, with the totals. */
async function openMonth(guards: number) {
  const rows = Array.from({ length: guards }, (_, place) => allocation(place + 1, [run('2026-07-01')]))
  const { grid, press, day } = await openRoster(rows)
  await vi.waitFor(() => grid.totals.textOf(day(3)) === String(guards * 8) || Promise.reject(new Error('not yet')))
  let place = 0
  return async () => {
    place = (place + 1) % 40
    press(place % 2 ? 'Ctrl+Delete' : 'Ctrl+A', Math.floor(place / 2) + 1, 5)
    await Promise.resolve()
    await Promise.resolve()
  }
}

const [few, many] = [await openMonth(50), await openMonth(500)]

describe('one changed day in a roster', () => {
  bench('of 500 guards', many)
  bench('of 50', few)
})

const guards = Array.from({ length: 500 }, (_, place) => allocation(place + 1, [run('2026-07-01')]))
const answer = guards.map(({ id }) => ({ id, attRows: [], leaveRows: [] }))
const { grid, day, services } = await openRoster(guards, (txn: unknown) => (Array.isArray(txn) ? [] : answer))
const showView = (id: string) => grid.footerButtons.find((button) => button.id === id)!.onClick()
const total = () => grid.totals.textOf(day('total'))

describe('attendance of 500 guards', () => {
  bench('entering it', async () => {
    grid.customization.discarded!()
    showView('attendance')
    await vi.waitFor(() => total().startsWith('R: 104000') || Promise.reject(new Error('not yet')), { interval: 1 })
    showView('allocation')
    await vi.waitFor(() => total().startsWith('R: 100000') || Promise.reject(new Error('not yet')), { interval: 1 })
  })
  bench("the engine's own call", () => {
    vyxPayrollEngine.getAttendanceSheet({
      month: 8,
      year: 2026,
      timezone: '+05:30',
      businessRow: { id: services.vyxShell.getEnv().businessId },
      contractRow: contract,
      customerRow: (valuesOf(contract).customerId as unknown[])[0],
      holidays: { [at('2026-08-15')]: {} },
      alcRows: guards,
    } as never)
  })
})
