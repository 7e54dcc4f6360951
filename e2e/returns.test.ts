import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import readSheets from 'read-excel-file/node'
import { chooseAction, configure, create, field, openFolder, pick, press, typeDate, type Values } from './folders'
import { type Ask, makeFirm, onTop } from './people'
import { expect, test } from './system'

/** Saves what a press of the button makes. */
async function download(page: Page, button: string) {
  const download = page.waitForEvent('download')
  await press(page, button)
  const file = await download
  return { name: file.suggestedFilename(), content: readFileSync(await file.path()) }
}

async function makeInvoices(ask: Ask, count: number) {
  const guard = await create(ask, 'products', 'Guard', { productType: 'services', taxable: true, gst: '18', sacCode: '998525' })
  const gstInItems = [{ gstIn: '27AAACA1111A1Z1', state: 'Maharashtra' }]
  const acme = await create(ask, 'partners', '=Acme <b>&', { state: 'Maharashtra', gstInItems })
  const invoice: Values = { month: '08', year: '2026', customerId: [acme.id], cgstIn: gstInItems[0]!.gstIn, cBillingState: 'Maharashtra' }
  const invoiceItems = [{ designation: [guard.id], dailyRate: 10_000, attendanceDays: 1 }]
  const userInput = { txnDate: '2026-08-31T06:00:00Z', attributes: { customFields: { ...invoice, invoiceItems } } }
  for (let each = 0; each < count; each++) await ask('/txn/apply', { txnId: 'create', id: null, doctypeId: 'invoices', userInput })
}

test('the GST return of a month is chosen, read section by section and exported', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeInvoices(firm.ask, 2)
  // A browser packs large files in another way than small ones.
  await page.route('**/reports/getGstr1Report', async (route) => {
    const response = await route.fetch()
    const report = await response.json()
    report.hsn.rows = Array(3000).fill(report.hsn.rows[0])
    await route.fulfill({ response, json: report })
  })
  await openFolder(page, firm, 'Invoices')
  await chooseAction(page, 'GSTR 1')
  await field(page, 'month').getByRole('combobox').selectOption('Aug')
  await field(page, 'year').getByRole('combobox').selectOption('2026')
  await press(page, 'Configure')

  const section = onTop(page).getByRole('region')
  await expect(section).toContainText('Summary for B2B')
  await expect(section.getByRole('cell', { name: '=Acme <b>&' })).toHaveCount(2)
  await press(page, 'docs')
  await expect(section).toContainText('Invoices for outward supply')

  await press(page, 'Export')
  for (const _time of [1, 2]) {
    const { name, content } = await download(page, 'GO')
    expect(name).toBe('GSTR1_Aug_2026.xlsx')
    const sheets = await readSheets(content)
    expect(sheets).toHaveLength(20)
    expect(sheets[0]).toEqual({ sheet: 'Help Instruction', data: [] })
    expect(sheets[18]!.data).toHaveLength(3002)
    expect(sheets[1]!.data.slice(2).map((row) => [row[1], row[4]])).toEqual(Array(2).fill(['=Acme <b>&', 11_800]))
  }
  await onTop(page).getByLabel('Format').selectOption('CSV')
  const text = (await download(page, 'GO')).content.toString()
  expect(text.match(/Summary for ,/g)).toHaveLength(19)
  // A spreadsheet program would run what begins with "=".
  expect(text).toContain("27AAACA1111A1Z1,'=Acme <b>&,1,")

  await press(page, 'Filters')
  await expect(field(page, 'month').getByRole('combobox')).toHaveValue('08')
  await press(page, 'Configure')
  await press(page, 'Back')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Invoices')
})

test('the stock register counts what came in and went out, and is exported as it stands', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const boots = await create(ask, 'products', 'Boots', { code: 'B1', productType: 'inventory', openingStock: 25 })
  const move = async (doctypeId: string, values: Values, ...steps: string[]) => {
    const { id } = await create(ask, doctypeId, '', values)
    for (const txnId of steps) await ask('/txn/apply', { doctypeId, txnId, id, userInput: {} })
  }
  const items = (productQty: number) => [{ productId: [boots.id], productQty }]
  await move('purchase', { purchaseType: 'purchaseOrder', poNo: 'PO-7', items: items(30) }, 'poApprove', 'poReceive')
  await move('inventoryAdjustments', { adjustmentType: 'issue', issueNo: 'I-1', items: items(12) }, 'issueApprove')

  await openFolder(page, firm, 'Products', 'Purchase')
  await chooseAction(page, 'Stock Register')
  const register = onTop(page).getByRole('region', { name: 'Stock Register' })
  await expect(register.getByRole('row').filter({ hasText: 'PO-7' })).toContainText('2530055')
  await expect(register.getByRole('row').filter({ hasText: 'I-1' })).toContainText('5501243')

  await press(page, 'Filters')
  await typeDate(field(page, 'start').locator('input'), '2026-01-02')
  await typeDate(field(page, 'end').locator('input'), '2040-01-31')
  await pick(page, 'productId', 'Boots')
  await press(page, 'Done')
  await field(page, 'stockRegisterMode').getByRole('combobox').selectOption('Summary')
  await press(page, 'Configure')
  await expect(onTop(page)).toContainText('Stock Register(Summary)')
  await expect(onTop(page)).toContainText('From : 02-01-2026 - To : 31-01-2040')
  await expect(register.getByRole('row').last()).toContainText('B1Boots25301243')
  const { name, content } = await download(page, 'Export')
  expect(name).toMatch(/^Stock_Register_[\d-]+\.xlsx$/)
  const [{ data }] = await readSheets(content)
  expect(data.at(-1)).toEqual(['B1', 'Boots', 25, 30, 12, 43])
})

test('site visits are counted for a chosen team, and the choice is kept as a report of the folder', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  await configure(ask, { 'SVR.enabled': true })
  const acme = await create(ask, 'partners', 'Acme')
  for (const customerId of [[acme.id], [acme.id], []]) await create(ask, 'SVR', '', { customerId })
  await create(ask, 'employees', 'asha', { employeeName: 'Asha' })

  await openFolder(page, firm, 'Field Automation', 'SVR', 'Site Visit Reports')
  await chooseAction(page, 'SVR Report')
  const report = onTop(page).getByRole('region', { name: 'SVR Report' })
  await expect(report.getByRole('row').last()).toContainText('admin3Acme(2)\n (1)')

  await press(page, 'Filters')
  await pick(page, 'teamIds', 'Asha')
  await press(page, 'Done')
  await press(page, 'Save Report')
  await field(page, 'name').getByRole('textbox').pressSequentially('asha')
  await field(page, 'title').getByRole('textbox').pressSequentially('Visits of Asha')
  await press(page, 'Save')
  await press(page, 'Configure')
  await expect(report.getByRole('row').last()).toContainText('Asha0')

  await page.reload()
  await chooseAction(page, 'Visits of Asha')
  await expect(report.getByRole('row').last()).toContainText('Asha0')
})
