/*
 * Builds a firm with a site, a contract and guards through the server's interface, and gives tests
 * the means to open the roster and read it. makeRoster puts makeFirm, makeSite and one allocation
 * together; a test that needs an empty month calls makeSite by itself. Dates are written as
 * midnight at +05:30 and turned back into plain days by the same offset, so expected periods do
 * not depend on the machine's time zone.
 */
import type { Page } from '@playwright/test'
import type { RecordOf } from 'core/brxl/records'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { create, type Values } from './folders'
import { type Ask, makeFirm, onTop, signIn, tile } from './people'
import type { RunningSystem } from './system'

export const at = (date: string) => `${date}T00:00:00+05:30`
export const site = 'Dock 4'

/** "Dock 4" has an early shift from 06:00 to 14:00 and a night shift from 22:00 to 06:00. The 15th of August 2026 is a holiday. */
export async function makeSite(ask: Ask) {
  const guard = await create(ask, 'products', 'Guard')
  // Times are minutes since midnight in four digits: "0360" is 06:00 and "1320" is 22:00. The
  // night shift ends at a smaller number than it begins, which means the next morning.
  const customer = await create(ask, 'partners', 'Harbour', {
    locationItems: [{ locationCode: site, state: 'Maharashtra' }],
    shiftItems: [
      { locationCode: site, shiftCode: 'E', inTime: '0360', outTime: '0840' },
      { locationCode: site, shiftCode: 'N', inTime: '1320', outTime: '0360' },
    ],
  })
  // The quantity is 3 for the early shift and 2 for the night shift. The end of this period also
  // bounds the runs of guards planned in the page.
  const contract = await create(ask, 'contracts', 'Harbour', {
    customerId: [customer.id],
    contractPeriod: { min: at('2026-01-01'), max: at('2027-12-31') },
    contractItems: ['E', 'N'].map((shiftCode, index) => ({ locationCode: site, designation: [guard.id], shiftCode, qty: 3 - index })),
  })
  const holiday = { name: 'Independence Day', type: 'holidays', txnDate: at('2026-08-15'), attributes: { customFields: {} } }
  await ask('/txn/apply', { txnId: 'create', id: null, doctypeId: 'holidays', userInput: holiday })

  // Further fields come last, so they can also replace the groups given here.
  const hire = (employeeName: string, fields: Values = {}) =>
    create(ask, 'employees', employeeName, { employeeName, groups: ['team', 'guards'], ...fields })
  // Several periods go into one allocation, not into one for each.
  const allocate = (employee: { id: number }, ...allocationPeriod: Values[]) =>
    create(ask, 'allocation', '', {
      contractId: [contract.id],
      employeeId: [employee.id],
      designation: [guard.id],
      locationCode: site,
      allocationPeriod,
    })
  return { contract, customer, guard, hire, allocate }
}

/**
 * Without an end the key is left out altogether, and dayOf later shows such a run as "open".
 */
export const run = (min: string, max?: string, shiftCode = 'E') => ({
  min: at(min),
  ...(max && { max: at(max) }),
  shiftCode,
  shiftType: 'regular',
})

/** Ravi works on the early shift from 1 July and has no end. */
export async function makeRoster(system: RunningSystem) {
  const firm = await makeFirm(system)
  const place = await makeSite(firm.ask)
  const ravi = await place.hire('Ravi Kumar')
  const row = await place.allocate(ravi, run('2026-07-01'))
  return { ...firm, ...place, ravi, row }
}

export async function openRoster(page: Page, firm: Parameters<typeof signIn>[1], month = 'August') {
  await page.goto('/')
  await signIn(page, firm)
  await tile(page, 'Attendance').click()
  await tile(page, 'Allocation').click()
  // The heading of the 1st has to exist but need not be visible, as on a narrow screen it may lie
  // outside the view.
  await onTop(page).locator('.ag-header-cell[col-id="1"]').waitFor({ state: 'attached' })
  await showMonth(page, month, '2026')
}

export async function showMonth(page: Page, month: string, year: string) {
  await onTop(page).getByLabel('Year').selectOption(year)
  // A phone shows "Aug".
  await onTop(page)
    .getByLabel('Month')
    .selectOption(String(new Date(`${month} 1, ${year}`).getMonth() + 1))
}

/**
 * Rows count from 0 in the order shown, so a number can mean another guard in another month. A
 * column is a field's name or the day as text.
 */
export const cell = (page: Page, row: number, column: string) => onTop(page).locator(`.ag-row[row-index="${row}"] [col-id="${column}"]`)

/** What the days of a row show: "E E R -". */
export async function daysOf(page: Page, row: number, from: number, to: number) {
  // The grid may draw just the columns near the view, so the days are scrolled to and read one by
  // one.
  const texts: string[] = []
  for (let day = from; day <= to; day++) {
    await cell(page, row, String(day)).scrollIntoViewIfNeeded()
    // A line break inside a cell becomes a space, and an empty day becomes "-", so that positions
    // in the result still match the days.
    texts.push((await cell(page, row, String(day)).innerText()).replace(/\s+/g, ' ') || '-')
  }
  return texts.join(' ')
}

/**
 * The names are the keys: if a guard had two allocations, the later one would replace the first. A
 * period reads like "from to shift", followed by its own start time if it has one.
 */
export async function storedPeriods(ask: Ask): Promise<Record<string, Values[]>> {
  const { result } = await ask('/txn/list', { filters: { doctypeId: 'allocation' } })
  return Object.fromEntries(
    result.map((row: RecordOf<'allocation'>) => [
      valuesOf(firstPicked(valuesOf(row).employeeId)).employeeName,
      (valuesOf(row).allocationPeriod ?? []).map(({ min, max, shiftCode, inTime }) =>
        [dayOf(min), dayOf(max), shiftCode, idOf(inTime)].filter((part) => part !== undefined).join(' '),
      ),
    ]),
  )
}

/**
 * Midnight at +05:30 is 18:30 UTC on the day before. Adding 5.5 hours before the date is cut off
 * gives the local day back.
 */
const dayOf = (instant: unknown) => (instant ? new Date(Date.parse(String(instant)) + 5.5 * 3_600_000).toISOString().slice(0, 10) : 'open')
