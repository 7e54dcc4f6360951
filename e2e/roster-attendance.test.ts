import type { Page } from '@playwright/test'
import type { RecordOf } from 'core/brxl/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type Ask, onTop, readMessage } from './people'
import { cell, makeRoster, openRoster, run, showMonth } from './rosters'
import { expect, test } from './system'

const markup = '<img src=x onerror=alert(1)>'
const save = (page: Page) => onTop(page).getByRole('button', { name: 'Save', exact: true })
const showView = (page: Page, name: string) => onTop(page).locator('.footer').getByRole('button', { name, exact: true }).click()

/** Fills a box of the open form. */
async function enter(page: Page, label: string, text: string) {
  const box = onTop(page)
    .locator('.cell-form .controlset > div', { has: page.getByText(label, { exact: true }) })
    .locator('input, select')
  if (await box.evaluate((element) => element.matches('select'))) return box.selectOption({ label: text })
  await box.focus()
  await page.keyboard.press('Control+a')
  await page.keyboard.type(text)
}

async function stored(ask: Ask) {
  const { result } = await ask('/txn/list', { filters: { doctypeId: 'attendance' }, controlParams: { limit: 100, offset: 0 } })
  const values = result.map((row: RecordOf<'attendance'>) => {
    const { attendanceType, inTime, outTime } = valuesOf(row)
    const date = new Date(Date.parse(row.txnDate!) + 5.5 * 3_600_000).getUTCDate()
    return [date, ...[attendanceType, inTime, outTime].map((choice) => idOf(choice))].filter((part) => part !== undefined).join(' ')
  })
  return values.sort((one: string, other: string) => Number.parseInt(one, 10) - Number.parseInt(other, 10))
}

/** Only the columns on the screen are there. */
const scrollToEnd = (page: Page) =>
  onTop(page)
    .locator('.ag-body-horizontal-scroll-viewport')
    .evaluate((element) => element.scrollTo({ left: element.scrollWidth }))

// The office stands in India, this clock does not.
test.use({ timezoneId: 'America/New_York' })

test.beforeEach(async ({ page, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await page.setViewportSize({ width: 1366, height: 650 })
})

test('days and months of attendance are entered, and nothing impossible', async ({ page, system }) => {
  const firm = await makeRoster(system)
  await openRoster(page, firm)
  await showView(page, 'Attendance')
  await expect(cell(page, 0, 'total')).toHaveText('R: 208 (26)')
  const { keyboard } = page
  await cell(page, 0, '5').click()
  await keyboard.press('Enter')
  await keyboard.press('Enter')
  await cell(page, 0, 'total').click()
  await keyboard.press('Enter')
  await keyboard.press('Enter')
  await expect(save(page)).toBeDisabled()

  for (const [working, overtime] of [
    ['0', '0'],
    ['8', '17'],
  ] as const) {
    await cell(page, 0, '5').click()
    await keyboard.press('Enter')
    await enter(page, 'Working Hrs', working)
    await enter(page, 'Overtime Hrs', overtime)
    await keyboard.press('Enter')
    expect(await readMessage(page)).toBe('A present day has more than 0 and at most 24 hours.')
  }
  await keyboard.press('Enter')
  await enter(page, 'Working Hrs', '5')
  await keyboard.press('Enter')
  await expect(cell(page, 0, '5')).toHaveText('P(E)5+0')
  await cell(page, 0, '6').click()
  await keyboard.type('A')
  await keyboard.press('Enter')
  await expect(cell(page, 0, '6')).toHaveText('A')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  // The fifth Sunday is worked by the policy; with the first record of the month it is one of its own.
  expect(await stored(firm.ask)).toEqual(['5 P 0540 0840', '6 A', '30 P'])

  await cell(page, 0, 'total').click()
  await keyboard.press('Enter')
  await enter(page, 'P', '22')
  await enter(page, 'OT', '100')
  await enter(page, 'OT/Day', '4')
  await keyboard.press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  await expect(page.getByText('12 overtime hours did not fit.')).toBeVisible()
  await expect(cell(page, 0, 'total')).toHaveText('R: 176 (22)O: 88 (11)')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  await page.reload()
  await showView(page, 'Attendance')
  await expect(cell(page, 0, 'total')).toHaveText('R: 176 (22)O: 88 (11)')
  await scrollToEnd(page)
  for (const day of ['28', '29', '30', '31']) await expect(cell(page, 0, day)).toHaveText('A')
})

test('what stands in an open cell is saved, and nobody leaves a day that was refused', async ({ page, system }) => {
  const firm = await makeRoster(system)
  await openRoster(page, firm)
  await showView(page, 'Attendance')
  const total = cell(page, 0, 'total')
  await expect(total).toHaveText('R: 208 (26)')
  const { keyboard } = page
  await total.click()
  await keyboard.press('Enter')
  await expect(page.getByRole('dialog', { name: 'Total Hrs (Days)' })).toBeVisible()
  await enter(page, 'P', '20')
  await save(page).click()
  await expect(total).toHaveText('R: 160 (20)')
  await expect(save(page)).toBeDisabled()
  const kept = await stored(firm.ask)
  expect(kept).toContain('31 A')

  await total.click()
  await keyboard.press('Enter')
  await enter(page, 'P', '')
  await keyboard.press('Backspace')
  await keyboard.press('Enter')
  await expect(onTop(page).locator('.cell-form')).toHaveCount(0)
  await expect(total).toHaveText('R: 160 (20)')

  await cell(page, 0, '5').click()
  await keyboard.press('Enter')
  await enter(page, 'Working Hrs', '30')
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  expect(await readMessage(page)).toBe('A present day has more than 0 and at most 24 hours.')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Attendance')
  await expect(save(page)).toBeDisabled()
  expect(await stored(firm.ask)).toEqual(kept)
})

test('a leave covers the last day of a run, and a slow answer never shows another month', async ({ page, system }) => {
  const firm = await makeRoster(system)
  await firm.allocate(await firm.hire(markup), run('2026-08-01', '2026-08-31'))
  await openRoster(page, firm)
  await expect(cell(page, 0, 'employeeId')).toHaveText(markup)
  await showView(page, 'Attendance')
  await expect(cell(page, 0, 'total')).toHaveText('R: 208 (26)')
  const { keyboard } = page
  await scrollToEnd(page)
  await cell(page, 0, '29').click()
  await keyboard.press('Shift+ArrowRight')
  await keyboard.press('Shift+ArrowRight')
  await keyboard.press('Control+Shift+C')
  for (const day of ['29', '30', '31']) await expect(cell(page, 0, day)).toHaveText('CL(F)')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  for (const day of ['29', '30', '31']) await expect(cell(page, 0, day)).toHaveText('CL(F)')

  await showMonth(page, 'September', '2026')
  await expect(cell(page, 0, 'total')).toHaveText('R: 208 (26)')
  await cell(page, 0, '24').click()
  await keyboard.type('A')
  await keyboard.press('Enter')
  await expect(cell(page, 0, '24')).toHaveText('A')
  let release = () => {}
  const held = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/txn/apply*', async (route) => {
    if (route.request().postData()?.includes('"month":8')) await held
    await route.continue()
  })
  await showMonth(page, 'August', '2026')
  await expect(onTop(page).locator('.roster-total ion-spinner').first()).toBeVisible()
  await showMonth(page, 'September', '2026')
  await expect(cell(page, 0, '24')).toHaveText('A')
  release()
  await page.waitForTimeout(300)
  await expect(cell(page, 0, '24')).toHaveText('A')
  await expect(cell(page, 0, '29')).toHaveText('P(E)')
  await page.unroute('**/txn/apply*')

  await page.context().setOffline(true)
  await showMonth(page, 'August', '2026')
  await expect(onTop(page).getByRole('alert')).toContainText('No network connection')
  await page.context().setOffline(false)
  await onTop(page).getByRole('button', { name: 'Try again' }).click()
  await expect(cell(page, 0, '29')).toHaveText('CL(F)')
})

test('two planners change one guard, and both changes stand', async ({ page, system, browser }) => {
  const firm = await makeRoster(system)
  const other = await browser.newPage({ baseURL: system.url, viewport: { width: 1366, height: 650 } })
  await openRoster(page, firm)
  await openRoster(other, firm, 'October')
  for (const planner of [page, other]) {
    await cell(planner, 0, '6').click()
    await planner.keyboard.press('Control+Delete')
  }
  for (const planner of [page, other]) {
    await planner.keyboard.press('Alt+S')
    await expect(save(planner)).toBeDisabled()
  }
  // The answer shows what the colleague has planned.
  await showMonth(other, 'August', '2026')
  await expect(cell(other, 0, '5')).toHaveText('E')
  await expect(cell(other, 0, '6')).toHaveText('')
  await showMonth(other, 'October', '2026')
  await expect(cell(other, 0, '6')).toHaveText('')
})
