import type { Page } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { create, field, openFolder, press, rows, type Values } from './folders'
import { makeFirm, onTop, readMessage } from './people'
import { cell, makeRoster, openRoster, run, showMonth, storedPeriods } from './rosters'
import { expect, test } from './system'

const question = (page: Page) => page.getByRole('alertdialog')
const answer = (page: Page, name: string) => question(page).getByRole('button', { name, exact: true }).click()
const showView = (page: Page, name: string) => onTop(page).locator('.footer').getByRole('button', { name, exact: true }).click()

async function save(page: Page) {
  await page.keyboard.press('Alt+S')
  await expect(onTop(page).getByRole('button', { name: 'Save', exact: true })).toBeDisabled()
}

test('a record opens as it is now, and nobody replaces what a colleague has entered without a word', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const [ravi, sita] = [
    await create(firm.ask, 'employees', 'Ravi', { employeeName: 'Ravi', city: 'Pune' }),
    await create(firm.ask, 'employees', 'Sita', { employeeName: 'Sita' }),
  ]
  const change = (txnId: string, { id }: { id: number }, customFields: Values = {}) =>
    firm.ask('/txn/apply', { txnId, id, doctypeId: 'employees', userInput: { attributes: { customFields } } })
  const stored = async () => valuesOf<Values>((await firm.ask('/txn/list', { filters: { doctypeId: 'employees', id: ravi.id } })).result[0])
  const box = (id: string) => field(page, id).locator('input')
  const type = async (id: string, text: string) => {
    await box(id).selectText()
    await page.keyboard.type(text)
  }
  await openFolder(page, firm, 'Employees', 'Employees')
  await expect(rows(page).filter({ hasText: 'Ravi' })).toBeVisible()
  await change('edit', ravi, { city: 'Goa' })
  await change('delete', sita)

  await rows(page).filter({ hasText: 'Ravi' }).click()
  await expect(box('city')).toHaveValue('Goa')
  await type('city', 'Nasik')
  await type('address1', '4 Mill Road')
  await change('edit', ravi, { city: 'Delhi' })
  await press(page, 'Save')
  await expect(question(page)).toContainText('City: Delhi')
  await answer(page, 'Cancel')
  await expect(question(page)).toBeHidden()
  await expect(box('city')).toHaveValue('Nasik')
  await press(page, 'Save')
  await answer(page, 'Theirs')
  await expect(rows(page).filter({ hasText: 'Ravi' })).toBeVisible()
  expect(await stored()).toMatchObject({ city: 'Delhi', address1: '4 Mill Road' })

  await rows(page).filter({ hasText: 'Ravi' }).click()
  await expect(box('city')).toHaveValue('Delhi')
  await type('city', 'Nasik')
  await change('edit', ravi, { city: 'Agra' })
  await press(page, 'Save')
  await answer(page, 'Mine')
  await expect(rows(page).filter({ hasText: 'Sita' })).toBeVisible()
  expect(await stored()).toMatchObject({ city: 'Nasik' })

  await rows(page).filter({ hasText: 'Sita' }).click()
  expect(await readMessage(page)).toBe('This record is not there any more.')
  await expect(rows(page).filter({ hasText: 'Ravi' })).toBeVisible()
  await expect(rows(page).filter({ hasText: 'Sita' })).toHaveCount(0)
})

test('a planner sees what his colleague has planned with the next month or view, and deletes no days unseen', async ({
  page,
  system,
  browser,
  isMobile,
}) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const firm = await makeRoster(system)
  await firm.allocate(await firm.hire('Sita Rao'), run('2026-08-01', '2026-08-05'))
  const other = await browser.newPage({ baseURL: system.url, viewport: { width: 1366, height: 650 } })
  for (const planner of [page, other]) await openRoster(planner, firm)
  const total = cell(page, 0, 'total')
  await expect(total).toHaveText('R: 32 (4)')
  await cell(other, 0, '1').click()
  await other.keyboard.press('Control+a')
  await save(other)
  await showView(page, 'Attendance')
  await expect(total).toHaveText('R: 208 (26)')

  await cell(other, 0, '3').click()
  await other.keyboard.press('Control+Delete')
  await save(other)
  await showMonth(page, 'September', '2026')
  await showMonth(page, 'August', '2026')
  await expect(total).toHaveText('R: 200 (25)')
  await showView(page, 'Allocation')
  await expect(cell(page, 0, '3')).toHaveText('')

  await cell(other, 0, '4').click()
  await other.keyboard.press('Control+Delete')
  await save(other)
  await cell(page, 0, '1').click()
  await page.keyboard.press('Alt+R')
  await page.keyboard.press('Alt+S')
  await expect(question(page)).toContainText('Somebody else has changed this meanwhile.')
  await answer(page, 'OK')
  await expect(cell(page, 0, '4')).toHaveText('')
  expect(Object.keys(await storedPeriods(firm.ask))).toContain('Sita Rao')
  await cell(page, 0, '1').click()
  await page.keyboard.press('Alt+R')
  await save(page)
  expect(Object.keys(await storedPeriods(firm.ask))).toEqual(['Ravi Kumar'])
})
