import type { Page } from '@playwright/test'
import { chooseAction, configure, create } from './folders'
import { onTop, readMessage } from './people'
import { at, cell, daysOf, makeRoster, openRoster, run, storedPeriods } from './rosters'
import { expect, test } from './system'

const save = (page: Page) => onTop(page).getByRole('button', { name: 'Save', exact: true })

async function saveAll(page: Page) {
  await page.keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
}

/** Asks for the list anew. */
async function filter(page: Page) {
  const press = () => onTop(page).getByRole('button', { name: 'Filter', exact: true }).click()
  const answer = page.waitForResponse((response) => response.url().includes('/txn/list') && response.ok())
  await press()
  await expect(onTop(page).getByRole('button', { name: 'Save Filters' })).toBeVisible()
  await press()
  await answer
  await expect(cell(page, 0, 'employeeId')).toBeVisible()
}

async function free(page: Page, row: number, day: number) {
  await cell(page, row, String(day)).click()
  await page.keyboard.press('Control+Delete')
  await expect(cell(page, row, String(day))).toHaveText('')
}

async function plan(page: Page, row: number, day: number, shift: string) {
  await cell(page, row, String(day)).click()
  await page.keyboard.type(shift)
  await page.keyboard.press('Enter')
  await expect(cell(page, row, String(day))).toHaveText(shift)
}

/** The server stores what is saved, and nobody learns of it. */
async function loseAnswers(page: Page) {
  await page.route('**/txn/apply*', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await page.keyboard.press('Alt+S')
  expect(await readMessage(page)).toBe('No network connection')
  await page.unroute('**/txn/apply*')
}

/** "Ravi Kumar: E R E ...", all that a wide screen shows at once. */
async function monthOn(page: Page): Promise<string[]> {
  const rows = await onTop(page)
    .locator('.ag-row [col-id]')
    .evaluateAll((cells) => {
      const found: Record<string, Record<string, string>> = {}
      for (const each of cells) {
        const row = each.closest('.ag-row')!.getAttribute('row-index')!
        found[row] = { ...found[row], [each.getAttribute('col-id')!]: each.textContent!.trim() }
      }
      return Object.values(found)
    })
  return rows
    .filter(({ employeeId }) => employeeId)
    .map((row) => `${row.employeeId}: ${Array.from({ length: 31 }, (_, at) => row[at + 1] || '-').join(' ')}`)
    .sort()
}

const wide = { width: 1900, height: 650 }

test.beforeEach(async ({ page, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await page.setViewportSize(wide)
})

test('two planners work in one month, and nobody finds a day undone', async ({ page, system, browser }) => {
  test.setTimeout(120_000)
  const firm = await makeRoster(system)
  await firm.allocate(await firm.hire('Sita Rao'), run('2026-08-01', '2026-08-31'))
  const other = await browser.newPage({ baseURL: system.url, viewport: wide })
  for (const planner of [page, other]) await openRoster(planner, firm)
  const [sita, ravi] = [0, 1]
  const raviStored = async () => (await storedPeriods(firm.ask))['Ravi Kumar']

  await free(page, ravi, 4)
  await free(other, ravi, 18)
  await saveAll(other)
  await filter(page)
  await filter(page)
  await saveAll(page)
  expect(await daysOf(page, ravi, 3, 19)).toBe('E - E E E E R E E E E E H R E - E')

  await free(page, ravi, 5)
  await loseAnswers(page)
  await plan(page, ravi, 5, 'E')
  await saveAll(page)
  expect(await raviStored()).toEqual(['2026-07-01 2026-08-03 E', '2026-08-05 2026-08-17 E', '2026-08-19 open E'])

  await free(page, ravi, 6)
  await loseAnswers(page)
  await filter(other)
  await plan(other, ravi, 6, 'N')
  await saveAll(other)
  await saveAll(page)
  await expect(cell(page, ravi, '6')).toHaveText('N')

  await free(page, sita, 10)
  await cell(other, sita, '3').click()
  await other.keyboard.press('Alt+R')
  await saveAll(other)
  await page.keyboard.press('Alt+S')
  await expect(page.getByRole('alertdialog')).toContainText('This record does not exist.')
  await page.keyboard.press('Escape')
  await cell(page, sita, '10').click()
  await page.keyboard.press('Alt+R')
  await saveAll(page)
  await expect(cell(page, 0, 'employeeId')).toHaveText('Ravi Kumar')

  for (const planner of [other, page]) {
    await onTop(planner).getByRole('button', { name: 'Schedule Guards' }).click()
    await readMessage(planner)
  }
  await expect.poll(() => monthOn(page)).toEqual(await monthOn(other))
  await filter(page)
  const fresh = await browser.newPage({ baseURL: system.url, viewport: wide })
  await openRoster(fresh, firm)
  await expect(cell(fresh, 0, 'total')).toBeVisible()
  const stored = await monthOn(fresh)
  expect(stored.length).toBeGreaterThan(1)
  for (const planner of [page, other]) await expect.poll(() => monthOn(planner)).toEqual(stored)
})

test('nobody has two leaves on one day, also when two planners enter them', async ({ page, system, browser }) => {
  const firm = await makeRoster(system)
  const other = await browser.newPage({ baseURL: system.url, viewport: wide })
  for (const planner of [page, other]) {
    await openRoster(planner, firm)
    await showView(planner, 'Attendance')
    await expect(cell(planner, 0, 'total')).toHaveText('R: 208 (26)')
  }
  const leaves = async () => (await firm.ask('/txn/list', { filters: { doctypeId: 'leaves' } })).result.length
  const give = async (day: number, keys: string) => {
    await cell(page, 0, String(day)).click()
    await page.keyboard.press(keys)
  }
  await give(20, 'Control+Shift+S')
  await give(20, 'Control+Shift+A')
  await expect(page.getByText('On leave already. It is not saved yet, and Delete takes it back.')).toBeVisible()
  await page.keyboard.press('Delete')
  await expect(cell(page, 0, '20')).toHaveText('P(E)')
  await expect(save(page)).toBeDisabled()

  for (const day of ['10', '11']) {
    await cell(other, 0, day).click()
    await other.keyboard.press('Control+Shift+S')
  }
  await saveAll(other)
  await give(10, 'Control+Shift+A')
  await cell(page, 0, '11').click()
  await page.keyboard.type('A')
  await page.keyboard.press('Enter')
  const refusal = page.getByRole('alertdialog')
  // Once more is refused once more.
  for (const _try of [1, 2]) {
    await page.keyboard.press('Alt+S')
    await expect(refusal).toContainText('A leave was entered for this day meanwhile.')
    await page.keyboard.press('Escape')
    await expect(refusal).toBeHidden()
    await expect(cell(page, 0, '11')).toHaveText('SL(F)')
  }
  for (const day of ['10', '11']) {
    await cell(page, 0, day).click()
    await page.keyboard.press('Delete')
    await expect(cell(page, 0, day)).toHaveText('SL(F)')
  }
  await expect(save(page)).toBeDisabled()
  await give(10, 'Control+Shift+A')
  await expect(page.getByText('On leave already. It is changed in "Leaves".')).toBeVisible()
  expect(await leaves()).toBe(2)
})

/** Gives the rights to everybody, and makes somebody who has no others. */
async function makePlanner(firm: Awaited<ReturnType<typeof makeRoster>>, rights: Record<string, string[]>) {
  const txns = Object.entries(rights).flatMap(([folder, ids]) =>
    ids.map((id) => [`${folder}.txn.${id}`, { id, label: id, permissions: 'env.employee.groups contains "team"' }]),
  )
  await configure(firm.ask, Object.fromEntries(txns))
  await create(firm.ask, 'employees', 'mina', { employeeName: 'Mina', password: firm.password, groups: ['team'] })
  return { ...firm, admin: 'mina' }
}

const showView = (page: Page, name: string) => onTop(page).locator('.footer').getByRole('button', { name, exact: true }).click()

test('somebody who may open no contracts sees and marks attendance, and nobody who has left', async ({ page, system }) => {
  const firm = await makeRoster(system)
  const left = await firm.hire('Sita Rao', { dateOfLeaving: at('2026-07-20') })
  await firm.allocate(left, run('2026-07-01'))
  const mina = await makePlanner(firm, { allocation: ['edit', 'list', 'attendanceAndLeaves'], attendance: ['create', 'edit'] })
  await openRoster(page, mina)
  await expect(onTop(page).getByText('Total Rows : 1', { exact: true })).toBeVisible()
  await expect(page).toHaveTitle('Allocation - Brixholm')

  await showView(page, 'Attendance')
  await expect(cell(page, 0, 'total')).toHaveText('R: 208 (26)')
  await expect(page).toHaveTitle('Attendance - Brixholm')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Attendance')
  await cell(page, 0, '10').click()
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Control+Shift+S')
  await expect(cell(page, 0, '11')).toHaveText('SL')
  await saveAll(page)
  await page.reload()
  await expect(cell(page, 0, '10')).toHaveText('SL')
  await expect(page).toHaveTitle('Attendance - Brixholm')
  await chooseAction(page, 'Default')
  await expect(page).toHaveTitle('Attendance ( Default ) - Brixholm')
  await expect(cell(page, 0, '10')).toHaveText('SL')
  await showView(page, 'Allocation')
  await expect(page).toHaveTitle('Allocation ( Default ) - Brixholm')
})

test("hours that are entered again after a lost answer are nobody else's", async ({ page, system }) => {
  const firm = await makeRoster(system)
  await openRoster(page, firm)
  await showView(page, 'Attendance')
  const enterHours = async (hours: string) => {
    await cell(page, 0, '5').click()
    await page.keyboard.press('Enter')
    await onTop(page).locator('.cell-form').getByLabel('Working Hrs').selectText()
    await page.keyboard.type(hours)
    await page.keyboard.press('Enter')
    await expect(cell(page, 0, '5')).toHaveText(`P(E)${hours}+0`)
  }
  await enterHours('5')
  await saveAll(page)
  for (const hours of ['6', '6.5']) {
    await enterHours(hours)
    await loseAnswers(page)
  }
  await enterHours('7')
  await saveAll(page)
  await page.reload()
  await expect(cell(page, 0, '5')).toHaveText('P(E)7+0')
})

test('who may not see attendance is told so', async ({ page, system }) => {
  await openRoster(page, await makePlanner(await makeRoster(system), { allocation: ['edit', 'list'] }))
  await showView(page, 'Attendance')
  await expect(onTop(page).getByRole('alert')).toContainText('You may not see attendance.')
})

test('somebody who plans and may open neither contracts nor holidays sees and changes the same month', async ({ page, system }) => {
  const firm = await makeRoster(system)
  const mina = await makePlanner(firm, { allocation: ['create', 'edit', 'delete', 'view', 'list', 'attendanceAndLeaves'] })
  await openRoster(page, mina)
  await expect(cell(page, 0, 'total')).toHaveText('R: 200 (25)')
  await plan(page, 0, 4, 'N')

  await page.keyboard.press('Alt+I')
  for (const text of [String(firm.contract.id), 'D', 'G', 'mina']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Tab')
  }
  await expect(cell(page, 0, 'employeeId')).toHaveText('Mina')
  await expect(cell(page, 0, 'total')).toHaveText('R: 200 (25)')
  await plan(page, 0, 5, 'N')
  await saveAll(page)
  await plan(page, 0, 6, 'N')
  await saveAll(page)
  expect((await storedPeriods(firm.ask)).Mina).toEqual(['2026-08-01 2026-08-04 E', '2026-08-05 2026-08-06 N', '2026-08-07 2027-12-31 E'])
})
