import type { Page } from '@playwright/test'
import { readSheet } from 'read-excel-file/node'
import { chooseAction, create, field, openFolder, openSettings, pick, press, type Values } from './folders'
import { type Ask, makeFirm, onTop, readMessage } from './people'
import { expect, test } from './system'
import { hire, type Place, siteAt, track } from './tracked-people'

// The days are those of the business, wherever the device is.
test.use({ timezoneId: 'America/New_York' })

const at = (date: string) => `${date}T00:00:00+05:30`

const today = new Date(Date.now() + 5.5 * 3_600_000)
/** A day of the last month. */
const dayOf = (day: number) => new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - 1, day)).toISOString().slice(0, 10)
const monthName = new Date(dayOf(1)).toLocaleDateString('en', { month: 'long', timeZone: 'UTC' })
const workday = new Date(dayOf(10)).getUTCDay() === 0 ? 11 : 10

/** Guards on duty for four weeks of the last month, of whom the first was absent on one day. */
async function makeGuards(ask: Ask, names: string[]) {
  const guard = await create(ask, 'products', 'Guard')
  const place: Values = { designation: [guard.id], locationCode: 'Dock 4' }
  const customer = await create(ask, 'partners', 'Harbour', {
    locationItems: [{ locationCode: 'Dock 4', state: 'Maharashtra' }],
    shiftItems: [{ locationCode: 'Dock 4', shiftCode: 'E', inTime: '0360', outTime: '0840' }],
  })
  const contract = await create(ask, 'contracts', 'Harbour', {
    customerId: [customer.id],
    contractPeriod: { min: at('2020-01-01'), max: null },
    contractItems: [{ ...place, shiftCode: 'E', qty: 9 }],
  })
  for (const name of names) {
    const employee = await create(ask, 'employees', name, { employeeName: name, groups: ['team', 'guards'] })
    const duty = { ...place, contractId: [contract.id], employeeId: [employee.id] }
    const run = { min: at(dayOf(1)), max: at(dayOf(28)), shiftCode: 'E', shiftType: 'regular' }
    await create(ask, 'allocation', '', { ...duty, allocationPeriod: [run] })
    if (name !== names[0]) continue
    const absence = { ...duty, shiftCode: 'E', attendanceExceptionType: 'dailyAttendance', attendanceType: 'A' }
    const userInput = { name: '', txnDate: at(dayOf(workday)), attributes: { customFields: absence } }
    await ask('/txn/apply', { txnId: 'create', id: null, doctypeId: 'attendance', userInput })
  }
}

/** The figures of the last month by the names of the people. */
async function lastMonth(page: Page): Promise<Values> {
  const table = onTop(page).getByRole('table')
  await expect(table).toBeVisible()
  const names = await table.locator('thead th').allInnerTexts()
  const figures = await table.getByRole('row', { name: monthName }).locator('th, td').allInnerTexts()
  return Object.fromEntries(names.slice(1).map((name, index) => [name, Number(figures[index + 1])]))
}

test('the menu of Attendance leads to who was there, and who was not', async ({ page, system }) => {
  page.on('dialog', () => expect('a script ran').toBe(''))
  const markup = '<img src=x onerror=alert(1)>'
  const firm = await makeFirm(system)
  await makeGuards(firm.ask, ['Ravi Kumar', 'Asha Patil', markup])
  await openFolder(page, firm, 'Attendance', 'Attendance')
  await chooseAction(page, 'Attendance Report')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Attendance Report')
  expect(await lastMonth(page)).toEqual({ 'Ravi Kumar': 23, 'Asha Patil': 24, [markup]: 24 })

  await pick(page, 'employeeId', 'Ravi Kumar')
  await press(page, 'Done')
  await expect(onTop(page).getByRole('columnheader')).toHaveText(['Date', 'Ravi Kumar'])

  await press(page, 'Export')
  const downloading = page.waitForEvent('download')
  await press(page, 'GO')
  const [head, ...lines] = await readSheet(await (await downloading).path())
  expect(head).toEqual(['Date', markup, 'Asha Patil', 'Ravi Kumar'])
  expect(lines.map((line) => line.slice(1))).toContainEqual([24, 24, 23])

  await page.route('**/reports/docs', (route) => route.abort())
  await press(page, '3Md')
  await expect(onTop(page).getByRole('alert')).toContainText('No network connection')
  await expect(onTop(page).getByRole('rowheader').last()).toContainText(/^\d{4}, /)
  await page.unroute('**/reports/docs')
  await press(page, 'Try again')
  await expect(onTop(page).getByRole('rowheader')).toHaveCount(90)

  // Own dates end before the second one.
  await press(page, 'Custom Date range')
  await onTop(page)
    .getByLabel('From:')
    .fill(dayOf(workday - 1))
  await onTop(page)
    .getByLabel('To:')
    .fill(dayOf(workday + 1))
  await press(page, 'Done')
  await expect(onTop(page).getByRole('rowheader')).toHaveCount(2)
  await expect(onTop(page).getByRole('heading', { level: 2 })).toContainText(`${workday - 1} `)
  await press(page, 'Close custom date range')
  await page.goBack()

  await chooseAction(page, 'Leaves Report')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Leaves Report')
  expect(await lastMonth(page)).toEqual({ 'Ravi Kumar': 1, 'Asha Patil': 0, [markup]: 0 })
})

test('somebody makes a chart of visits by team members', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const gate: Place = [73.85, 18.52]
  await create(firm.ask, 'partners', 'Acme', { locationItems: [siteAt(gate, 'Gate')] })
  await track(firm.ask, 'guards', 'enforced')
  const morning = Date.parse(at(new Date(today.getTime() - 86_400_000).toISOString().slice(0, 10))) + 10 * 3_600_000
  for (const [name, minutes] of Object.entries({ Asha: 30, Sunil: 90 })) {
    const guard = await hire(system, firm, name)
    await guard.isAt(gate, ...Array.from({ length: minutes + 1 }, (_, minute) => morning + minute * 60_000))
  }
  await openFolder(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'Reports')
  await onTop(page).getByLabel('Route').check()
  await press(page, 'Configure')
  expect(await readMessage(page)).toBe('Invalid report configuration. Hint: aggregate operator missing')
  await field(page, 'aggBy').getByRole('button').click()
  await field(page, 'route').getByRole('combobox').selectOption({ label: 'Time Spent' })
  await press(page, 'Done')
  await field(page, 'enum1').getByRole('combobox').selectOption({ label: 'Team Members' })
  await press(page, 'Configure')
  await press(page, '1W')
  const bars = onTop(page).locator('.time-chart rect')
  await expect(bars).toHaveCount(2)
  await bars.last().hover()
  await expect(onTop(page).getByText('Sunil: 1.5')).toBeVisible()

  const people = onTop(page).getByRole('list', { name: 'People' })
  await people.getByRole('button', { name: 'Asha' }).click()
  await expect(bars).toHaveCount(1)
  await people.getByRole('button', { name: 'Sunil' }).click()
  await expect(bars).toHaveCount(2)
})
