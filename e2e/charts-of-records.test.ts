import type { Page } from '@playwright/test'
import { readSheet } from 'read-excel-file/node'
import { chooseAction, configure, create, field, openFolder, pick, press } from './folders'
import { type Ask, makeFirm, onTop } from './people'
import { expect, test } from './system'

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

async function makeInvoice(ask: Ask, customer: { id: number }, workingDays: number, days: number) {
  const customFields = { customerId: [customer.id], workingDays }
  const userInput = { name: '', txnDate: daysAgo(days), attributes: { customFields } }
  await ask('/txn/apply', { txnId: 'create', id: null, doctypeId: 'invoices', userInput })
}

/** Sums by the names of the table's columns. */
async function sums(page: Page) {
  const table = onTop(page).getByRole('table')
  await expect(table).toBeVisible()
  const names = await table.locator('thead th').allInnerTexts()
  const rows = await table.locator('tbody tr').all()
  const figures = await Promise.all(rows.map((row) => row.locator('td').allInnerTexts()))
  return Object.fromEntries(names.slice(1).map((name, index) => [name, figures.reduce((sum, row) => sum + Number(row[index]), 0)]))
}

test('the office charts its invoices, and opens the chart again', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const [acme, harbour] = [await create(firm.ask, 'partners', 'Acme'), await create(firm.ask, 'partners', 'Harbour')]
  await makeInvoice(firm.ask, acme, 20, 2)
  await makeInvoice(firm.ask, acme, 5, 3)
  await makeInvoice(firm.ask, harbour, 26, 3)
  await openFolder(page, firm, 'Invoices')
  await chooseAction(page, 'Reports')
  await chooseAction(page, 'New Chart')
  await onTop(page).getByLabel('Number of Records').uncheck()
  await onTop(page).getByLabel('Working Days').check()
  await field(page, 'enum1').getByRole('combobox').selectOption({ label: 'Customer' })
  await field(page, 'form').getByRole('combobox').selectOption({ label: 'Tabular' })
  await press(page, 'Save Report')
  await onTop(page).getByLabel('Filter Id').pressSequentially('days')
  await onTop(page).getByLabel('Title').pressSequentially('Days by customer')
  await press(page, 'Save')
  await press(page, 'Configure')
  await press(page, '1W')
  expect(await sums(page)).toEqual({ Acme: 25, Harbour: 26 })

  await press(page, 'Export')
  const downloading = page.waitForEvent('download')
  await press(page, 'GO')
  const [head, ...lines] = await readSheet(await (await downloading).path())
  expect([head, lines.length]).toEqual([['Date', 'Acme', 'Harbour'], 7])

  await press(page, 'Configure')
  await field(page, 'form').getByRole('combobox').selectOption({ label: 'Graphical' })
  await field(page, 'enum1').getByRole('combobox').selectOption({ label: 'Created By' })
  await press(page, 'Configure')
  await expect(onTop(page).locator('.time-chart rect')).toHaveCount(2)

  await page.goBack()
  await onTop(page).getByRole('button', { name: 'Days by customer' }).click()
  expect(await sums(page)).toEqual({ Acme: 25, Harbour: 26 })
  await pick(page, 'customerId', 'Harbour')
  await press(page, 'Done')
  await expect(onTop(page).getByRole('columnheader')).toHaveText(['Date', 'Harbour'])
})

test('large sums stand whole beside a chart', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeInvoice(firm.ask, await create(firm.ask, 'partners', 'Acme'), 450_000_000, 2)
  await openFolder(page, firm, 'Invoices')
  await chooseAction(page, 'Reports')
  await chooseAction(page, 'New Chart')
  await onTop(page).getByLabel('Working Days').check()
  await press(page, 'Configure')
  await press(page, '1W')
  const chart = onTop(page).locator('.time-chart')
  const longest = chart.getByText('500,000,000')
  await expect(longest).toBeVisible()
  expect((await longest.boundingBox())!.x).toBeGreaterThanOrEqual((await chart.boundingBox())!.x)
})

test('a clerk charts the invoices that he may see', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const clerk = { ...firm, admin: 'Ravi', password: 'north-gate-2' }
  await create(firm.ask, 'employees', 'Ravi', { employeeName: 'Ravi', password: clerk.password, groups: ['team'] })
  await configure(firm.ask, {
    'invoices.txn.list': { id: 'list', label: 'List', permissions: 'env.employee.groups contains "admin"' },
    'invoices.txn.view': { id: 'view', label: 'View', permissions: 'env.employee.groups contains "admin" or workingDays < 10' },
  })
  const acme = await create(firm.ask, 'partners', 'Acme')
  for (const workingDays of [5, 20]) await makeInvoice(firm.ask, acme, workingDays, 2)
  await openFolder(page, clerk, 'Invoices')
  await chooseAction(page, 'Reports')
  await chooseAction(page, 'New Chart')
  await onTop(page).getByLabel('Working Days').check()
  await field(page, 'form').getByRole('combobox').selectOption({ label: 'Tabular' })
  await press(page, 'Configure')
  await press(page, '1W')
  expect(await sums(page)).toEqual({ 'Number of Records': 1, 'Working Days': 5 })
})
