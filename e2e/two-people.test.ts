import type { Page } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { create, field, lines, openFolder, press, rows, type Values } from './folders'
import { loseAnswer, makeFirm, onTop, readMessage } from './people'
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

test("what was sent without an answer is nobody else's, and a line that is corrected then is stored once", async ({ page, system }) => {
  const firm = await makeFirm(system)
  const line = (description: string, dailyRate: number) => ({ description, dailyRate, attendanceDays: 1 })
  const invoice = await create(firm.ask, 'invoices', 'August', { invoiceItems: [line('Gate', 10_000)] })
  const stored = async () => (await firm.ask('/txn/list', { filters: { doctypeId: 'invoices', id: invoice.id } })).result[0]
  const rates = async () => valuesOf<{ invoiceItems: Values[] }>(await stored()).invoiceItems.map(({ dailyRate }) => dailyRate)
  const type = async (label: string, text: string) => {
    await onTop(page).getByLabel(label, { exact: true }).selectText()
    await page.keyboard.type(text)
  }
  const saveUnanswered = async () => {
    await loseAnswer(page, '**/txn/apply')
    await press(page, 'Save')
    expect(await readMessage(page)).toContain('Nothing is lost')
  }
  await openFolder(page, firm, 'Invoices')
  await rows(page).click()
  await type('Name', 'August, Gate')
  await field(page, 'invoiceItems').getByRole('button', { name: 'Add' }).click()
  for (const [label, text] of Object.entries({ Description: 'Yard', 'Daily Rate': '20000', 'Attendance Days': '1' }))
    await type(label, text)
  await press(page, 'Done')
  await saveUnanswered()
  expect(await rates()).toEqual([10_000, 20_000])

  await type('Name', 'August, Gate and Yard')
  const correct = async (rate: string) => {
    await lines(page, 'invoiceItems').nth(1).click()
    await type('Daily Rate', rate)
    await press(page, 'Done')
  }
  await correct('20500')
  await saveUnanswered()
  const { invoiceItems } = valuesOf<{ invoiceItems: Values[] }>(await stored())
  const userInput = { attributes: { customFields: { invoiceItems: [...invoiceItems, line('Dock', 5000)] } } }
  await firm.ask('/txn/apply', { txnId: 'edit', id: invoice.id, doctypeId: 'invoices', userInput })
  await correct('21000')
  await press(page, 'Save')
  await expect(rows(page)).toContainText('August, Gate and Yard')
  expect(await rates()).toEqual([10_000, 21_000, 5000])

  // What is set back may be stored as well.
  await rows(page).click()
  await type('Name', 'September')
  await saveUnanswered()
  await type('Name', 'August, Gate and Yard')
  await press(page, 'Back')
  await answer(page, 'Save')
  await expect(rows(page)).toContainText('August, Gate and Yard')
  expect((await stored()).name).toBe('August, Gate and Yard')
})

test('a raised rate lands in its own line or nowhere, and the form keeps it', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const guard = await create(firm.ask, 'products', 'Guard', { price: 700 })
  const line = (locationCode: string, monthlyRate: number) => ({ locationCode, designation: [guard.id], qty: 1, monthlyRate })
  const customer = await create(firm.ask, 'partners', 'Mill', {
    locationItems: ['Gate', 'Yard', 'Dock'].map((locationCode) => ({ locationCode })),
  })
  const [gate, yard, dock] = [line('Gate', 100), line('Yard', 200), line('Dock', 300)]
  const contract = await create(firm.ask, 'contracts', 'Yearly', { customerId: [customer.id], contractItems: [gate, yard] })
  const change = (contractItems: Values[]) =>
    firm.ask('/txn/apply', {
      txnId: 'edit',
      id: contract.id,
      doctypeId: 'contracts',
      userInput: { attributes: { customFields: { contractItems } } },
    })
  const rates = async () => {
    const [stored] = (await firm.ask('/txn/list', { filters: { doctypeId: 'contracts' } })).result
    return valuesOf<{ contractItems: Values[] }>(stored).contractItems.map(({ monthlyRate }) => monthlyRate)
  }
  const raise = async () => {
    await lines(page, 'contractItems').nth(1).click()
    await onTop(page).getByLabel('Monthly Rate', { exact: true }).selectText()
    await page.keyboard.type('250')
    await press(page, 'Done')
  }
  await openFolder(page, firm, 'Partners', 'Contracts')
  await rows(page).click()
  await raise()
  await change([yard, dock])
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('Somebody else has changed "Contract Items" meanwhile. Open this once more and repeat your change.')
  await expect(lines(page, 'contractItems').nth(1)).toContainText('250')
  expect(await rates()).toEqual([200, 300])
  await press(page, 'Back')
  await answer(page, 'Discard')

  await change([gate, yard])
  await rows(page).click()
  await raise()
  await change([gate, { ...yard, qty: 3, pfDeduction: true }])
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(1)
  expect(await rates()).toEqual([100, 250])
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
