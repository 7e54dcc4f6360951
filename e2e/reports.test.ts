import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { periodName } from 'core/utils/vyx-reports-core'
import { readSheet } from 'read-excel-file/node'
import { create, field, openFolder, press, typeDate } from './folders'
import { type Ask, makeFirm, onTop, readMessage, today } from './people'
import { expect, test } from './system'

async function thisMonth() {
  const [year, month] = (await today()).split('-')
  return { month, year }
}

function monthBefore({ month, year }: Awaited<ReturnType<typeof thisMonth>>) {
  return month === '01' ? { month: '12', year: String(Number(year) - 1) } : { month: String(Number(month) - 1).padStart(2, '0'), year }
}

const report = (page: Page, title: string) => onTop(page).getByRole('listitem').filter({ hasText: title }).first().getByRole('button')

/** A step of the open report. A phone has them behind "More". */
async function choose(page: Page, name: string) {
  const button = onTop(page)
    .locator('.action-bar .line button:not([inert])')
    .filter({ hasText: new RegExp(`^\\s*${name}\\s*$`) })
  await onTop(page).locator('.action-bar').waitFor()
  if ((await button.count()) > 0) return button.click()
  await press(page, 'More')
  await page.getByRole('menuitem', { name, exact: true }).first().click()
}

async function makeInvoices(ask: Ask, count: number) {
  const customers = [await create(ask, 'partners', 'Acme'), await create(ask, 'partners', '<img src=x onerror=alert(1)>')]
  const month = await thisMonth()
  const record = (at: number) => ({
    name: '',
    type: 'invoices',
    attributes: {
      customFields: { customerId: [customers[at % 2]!.id], ...month, invoiceItems: [{ attendanceDays: 1, dailyRate: 100 }] },
    },
  })
  const txns = Array.from({ length: count }, (_, at) => ({ txnId: 'create', id: null, doctypeId: 'invoices', userInput: record(at) }))
  await ask('/txn/apply', txns)
}

test('the return of the provident fund is filed in the month after', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const ravi = await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi Kumar', uanNo: '101234567890' })
  const pay = { payslipType: 'regular', payslipStatus: 'approved', basicSalary: 11870, epsSalary: 13129.62, pf: 1576, ncpDays: 1 }
  const present = await thisMonth()
  const last = monthBefore(present)
  const asha = await create(firm.ask, 'employees', 'asha', { employeeName: 'Asha Rani' })
  await create(firm.ask, 'payslips', '', { employeeId: [ravi.id], ...last, ...pay })
  await create(firm.ask, 'payslips', '', { employeeId: [asha.id], ...last, ...pay, payslipStatus: 'created' })
  await openFolder(page, firm, 'Reports')
  await report(page, 'PF Statutory Report ( ECR )').click()
  await expect(onTop(page)).toContainText(`No approved regular payslips for ${periodName(present)}.`)
  await press(page, periodName(last))
  await expect(onTop(page).getByRole('heading', { level: 1 })).toContainText(`PF Statutory Report ( ECR ), ${periodName(last)}`)
  await expect(onTop(page).getByRole('row').nth(1)).toContainText('Ravi Kumar')
  await expect(onTop(page).getByText('Showing 1 - 1 of 1 records')).toBeVisible()
  const waiting = onTop(page).getByText('Not approved yet, so not in this report: Asha Rani.')
  await expect(waiting).toBeVisible()
  await press(page, 'Export')
  const downloading = page.waitForEvent('download')
  await press(page, 'Submit')
  const file = await downloading
  expect(file.suggestedFilename()).toMatch(/^PF_Statutory_Report_ECR_.*\.txt$/)
  expect(readFileSync(await file.path(), 'utf8')).toMatch(/^101234567890#~#Ravi Kumar#~#\d+#~#13130#~#13130#~#13130#~#1576#~#[^\n]*$/)

  // Whoever looks at another month sees nothing of this one.
  await onTop(page).getByLabel('Year').selectOption('2019')
  await expect(onTop(page)).toContainText(`No approved regular payslips for ${periodName({ ...last, year: '2019' })}.`)
  await expect(onTop(page).getByRole('cell', { name: 'Ravi Kumar' })).toHaveCount(0)
  await expect(waiting).toHaveCount(0)
})

test('a report of a day says when there is nothing for it', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Reports')
  for (const [title, source] of [
    ['GPS Attendance Report', 'GPS attendance'],
    ['Attendance Verification Report', 'attendance verification'],
  ] as const) {
    await report(page, title).click()
    await expect(
      onTop(page)
        .getByRole('status')
        .filter({ hasText: `No ${source} for ` }),
    ).toBeVisible()
    await typeDate(onTop(page).getByLabel('Date :'), '2026-08-05')
    await press(page, 'OK')
    await expect(onTop(page).getByText(`No ${source} for 5 August 2026.`)).toBeVisible()
    await press(page, 'Back')
  }
})

test('whoever may open no report is told so, and sees none', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const clerk = { ...firm, admin: 'Ravi', password: 'north-gate-2' }
  await create(firm.ask, 'employees', 'Ravi', { employeeName: 'Ravi', password: clerk.password, groups: ['team'] })
  await openFolder(page, clerk, 'Reports')
  await expect(onTop(page).getByText('You may not open the reports of your firm. An administrator can.')).toBeVisible()
  await expect(report(page, 'PF Monthly Statement')).toHaveCount(0)
})

test('a report is made, kept and copied, and its pages keep their order on a slow line', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeInvoices(firm.ask, 230)
  await openFolder(page, firm, 'Reports')
  await onTop(page).getByLabel('Filter By Folder:').selectOption('invoices')
  await choose(page, 'Configure New')
  const designer = onTop(page)
  await designer.getByPlaceholder('Report Title').pressSequentially('By customer')
  for (const [searched, path, name] of [
    ['customer', 'customerId.name', 'Customer'],
    ['invoice am', 'invoiceAmount', 'Amount'],
  ] as const) {
    await designer.getByPlaceholder('Enter Field').pressSequentially(searched)
    await designer
      .locator('.found button')
      .filter({ has: page.getByText(path, { exact: true }) })
      .click()
    await page.keyboard.type(name)
    await page.keyboard.press('Enter')
  }
  const amount = designer.locator('.column-line').nth(1)
  if (await amount.getByRole('button', { name: 'Details of Amount' }).isVisible())
    await amount.getByRole('button', { name: 'Details' }).click()
  await amount.getByRole('combobox').selectOption('sum')
  await designer.getByLabel('Set Order').selectOption('Customer')
  await designer.getByLabel('Asc').click()
  await press(page, 'Submit')
  await expect(onTop(page).getByText('Showing 1 - 100 of 230 records')).toBeVisible()
  await expect(onTop(page).getByRole('row').nth(1)).toContainText('<img src=x onerror=alert(1)>')
  const total = await onTop(page).locator('tfoot').innerText()

  expect(total).toContain('23000.00')

  // The answer for page 2 comes last.
  await page.route('**/reports/view', async (route) => {
    const { ctrlParams } = route.request().postDataJSON()
    await new Promise((resolve) => setTimeout(resolve, ctrlParams.offset === 100 ? 900 : 300))
    await route.continue().catch(() => {})
  })
  await press(page, '2')
  await press(page, '3')
  await expect(onTop(page).getByText('Showing 201 - 230 of 230 records')).toBeVisible()
  await page.waitForTimeout(1000)
  await expect(onTop(page).locator('tbody tr').first()).toContainText('201')
  expect(await onTop(page).locator('tfoot').innerText()).toBe(total)
  await page.unroute('**/reports/view')

  await choose(page, 'Save')
  await field(page, 'id').getByRole('textbox').pressSequentially('visits')
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('Field visits already exists.')
  await field(page, 'id').getByRole('textbox').fill('byCustomer')
  await press(page, 'Save')
  // Back on the report.
  await expect(onTop(page).locator('tfoot')).toBeVisible()
  await press(page, 'Back')
  await press(page, 'Back')
  await report(page, 'By customer').click()
  await choose(page, 'Save As New')
  await field(page, 'id').getByRole('textbox').pressSequentially('copy')
  await field(page, 'title').getByRole('textbox').fill('A copy')
  await press(page, 'Save')
  await expect(onTop(page).locator('tfoot')).toBeVisible()
  await press(page, 'Back')
  await expect(report(page, 'A copy')).toBeVisible()

  await page.route('**/reports/view', (route) => route.abort())
  await report(page, 'A copy').click()
  await expect(onTop(page).getByRole('alert')).toContainText('No network connection')
  await page.unroute('**/reports/view')
  await press(page, 'Try again')
  await expect(onTop(page).getByText('Showing 1 - 100 of 230 records')).toBeVisible()
  await choose(page, 'Update')
  await field(page, 'title').getByRole('textbox').selectText()
  await page.keyboard.type('Renamed')
  await press(page, 'Save')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Renamed')
})

test('the office report is set to another year, for everybody once it is saved', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Payslips')
  await choose(page, 'Predefined Reports')
  await report(page, 'DG Office Report').click()
  await choose(page, 'Configure')
  const filter = onTop(page).getByLabel('Filter ( payslips )')
  await filter.fill('year == "2016"')
  await press(page, 'Filter')
  await expect(onTop(page).getByText('Details of total EPF amount')).toBeVisible()
  await press(page, 'Back')
  await report(page, 'DG Office Report').click()
  await choose(page, 'Configure')
  await expect(filter).toHaveValue('year == "2016"')
  await press(page, 'Back')
  await choose(page, 'Save current filters')
  expect(await readMessage(page)).toBe('Saved')
})

test('a folder stands as a table with groups and sums, page by page, and as a file', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeInvoices(firm.ask, 12)
  await openFolder(page, firm, 'Invoices')
  await choose(page, 'Filter')
  await press(page, 'Table')
  await press(page, 'Visible Fields')
  await press(page, 'Customer')
  await press(page, 'Name')
  await field(page, 'visible').getByRole('switch').click()
  await field(page, 'groupBy').getByRole('checkbox').check()
  await press(page, 'Done')
  await press(page, 'Done')
  await press(page, 'Invoice Amount')
  for (const id of ['visible', 'includeInTotal', 'includeInSubTotal']) await field(page, id).getByRole('switch').click()
  await press(page, 'Done')
  await press(page, 'Done')
  await onTop(page).getByLabel('Tabular').click()
  await press(page, 'Display Properties')
  await field(page, 'pageSize').getByRole('spinbutton').pressSequentially('5')
  await press(page, 'Done')
  await press(page, 'Ok')
  await press(page, 'Filter')
  await expect(onTop(page).getByText('1 to 5 of 12 records')).toBeVisible()
  await expect(onTop(page).getByRole('row', { name: 'For <img src=x onerror=alert(1)> :' })).toBeVisible()
  // Names stay in sight when there is no room for the figures beside them.
  const size = page.viewportSize()!
  await page.setViewportSize({ ...size, width: 280 })
  const name = onTop(page).getByRole('cell', { name: '<img src=x onerror=alert(1)>', exact: true }).first()
  const figures = onTop(page).getByRole('region', { name: 'Invoices' })
  await expect.poll(() => figures.evaluate((frame) => frame.scrollWidth > frame.clientWidth)).toBe(true)
  await figures.evaluate((frame) => frame.scrollTo({ left: frame.scrollWidth }))
  expect((await name.boundingBox())!.x).toBeGreaterThanOrEqual(0)
  await page.setViewportSize(size)
  await press(page, '3')
  await expect(onTop(page).getByText('11 to 12 of 12 records')).toBeVisible()
  await expect(onTop(page).locator('tfoot')).toContainText('1200.00')
  await press(page, 'Export')
  const downloading = page.waitForEvent('download')
  await press(page, 'GO')
  const file = await downloading
  expect(file.suggestedFilename()).toMatch(/^Invoices_.*_page_3\.xlsx$/)
  const sheet = await readSheet(await file.path())
  expect(sheet.map((line) => line[0])).toEqual(['S.No.', 'For Acme :', 1, 2, 'Sub Total:', 'Total:'])
  // Numbers, not texts that look like them.
  expect(sheet.map((line) => line.at(-1))).toEqual(['Invoice Amount', null, 100, 100, 600, 1200])
})
