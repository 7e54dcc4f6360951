import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Route } from '@playwright/test'
import { pdfTexts } from 'server/documents/testing'
import { chooseAction, create, createLeave, field, openFolder, pick, press, rows, type Values } from './folders'
import { makeFirm, onTop, readMessage } from './people'
import { expect, test } from './system'

const sites = [
  { locationCode: 'gate', address1: '1 Mill Road', city: 'St. Thomas Mount' },
  { locationCode: 'yard', address1: '7 Canal Street', city: 'Goa' },
]

/** What somebody could write into a layout. */
const hostile = `<style>.page-header { display: none }</style><script>window.ran = true</script><iframe src="https://example.org"></iframe>
  <meta http-equiv="refresh" content="0;url=https://example.org"><img src="https://example.org/x.png" onerror="window.ran = true">
  <form>Password <input name="password"></form><h1>The rest</h1>`

test('invoices are printed together, one for a single city, and a partner gets its link by mail', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const customer = await create(firm.ask, 'partners', '<b>Rao & Söhne</b>', { locationItems: sites, email: 'rao@example.com' })
  await create(firm.ask, 'partners', 'Silent Mill')
  const guard = await create(firm.ask, 'products', 'Guard')
  const line = (locationCode: string): Values => ({ designation: [guard.id], locationCode, qty: 1, monthlyRate: 1000 })
  const values = { month: '08', year: '2026', customerId: [customer.id], invoiceItems: [line('gate'), line('yard')] }
  const layout = await create(firm.ask, 'printTemplate', 'Hostile', { printPreviewTemplate: hostile })
  await create(firm.ask, 'invoices', 'Hostile', { ...values, printPreviewTemplate: [layout.id] })
  for (const name of ['One', 'Two']) await create(firm.ask, 'invoices', name, values)

  await openFolder(page, firm, 'Invoices')
  await onTop(page).getByRole('button', { name: 'Select all' }).click()
  await chooseAction(page, 'Print')
  const sheets = onTop(page).locator('section')
  await expect(sheets).toHaveCount(3)
  await expect(sheets.first()).toContainText('<b>Rao & Söhne</b>')
  await expect(sheets.filter({ hasText: 'The rest' })).toBeVisible()
  await expect(sheets.locator('input, iframe')).toHaveCount(0)
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
  await press(page, '2 Per Page')
  const download = page.waitForEvent('download')
  await press(page, 'Download')
  const file = await download
  expect(file.suggestedFilename()).toMatch(/^invoices_3_\d{14}\.pdf$/)
  expect(readFileSync(await file.path(), 'latin1')).toMatch(/^%PDF/)
  await page.goBack()

  await rows(page).first().click()
  await page.route('**/txn/apply*', (route) => route.abort())
  await press(page, 'Print')
  expect(await readMessage(page)).toBe('Unable to generate print preview\nNo network connection')
  await expect(onTop(page).getByText('Loading preview')).toHaveCount(0)
  await page.unroute('**/txn/apply*')
  await press(page, 'Try again')
  await expect(sheets).toHaveCount(1)
  await press(page, 'Filters')
  await press(page, 'Location Invoice')
  expect(await readMessage(page)).toBe('Please choose a Location / city / Designation')
  await onTop(page).getByLabel('City : St. Thomas Mount').check()
  await press(page, 'Location Invoice')
  await expect(sheets).toContainText('1000.00')
  await expect(sheets.getByText('Guard', { exact: true })).toHaveCount(1)

  await press(page, 'E-mail')
  await pick(page, 'emailTo', 'Silent Mill')
  await press(page, 'Done')
  await press(page, 'Send')
  expect(await readMessage(page)).toContain('Silent Mill has no e-mail address.')
  await press(page, 'Remove')
  await pick(page, 'emailTo', 'Rao')
  await press(page, 'Done')
  // The line breaks once he has left the page.
  const held: Route[] = []
  await page.route('**/sendEmail', (route) => void held.push(route))
  await press(page, 'Send')
  await expect.poll(() => held.length).toBe(1)
  await page.goBack()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Leave' }).click()
  await expect(sheets.first()).toBeVisible()
  await held[0]!.abort()
  expect(await readMessage(page)).toBe('Unable to generate send Email\nNo network connection\nIt may have been sent all the same.')
  await page.unroute('**/sendEmail')
  await expect(field(page, 'emailTo')).toContainText('rao@example.com')
  await press(page, 'Send')
  expect(await readMessage(page)).toContain('The mail to 1 address lies in the outbox')
  const mail = newestMail(system.outbox)
  expect(mail.to).toEqual(['rao@example.com'])
  const [link] = /http\S+\.pdf/.exec(mail.text) ?? []
  expect((await fetch(new URL(new URL(link!).pathname, system.url))).headers.get('content-type')).toBe('application/pdf')
})

test('a frame that its margin makes too wide keeps its size', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const customer = await create(firm.ask, 'partners', 'Mill')
  const frame = '<div style="width: 100%; margin: 10px; padding: 10px; height: 500px">Framed</div>'
  const layout = await create(firm.ask, 'printTemplate', 'Framed', { printPreviewTemplate: frame })
  await create(firm.ask, 'invoices', 'One', { customerId: [customer.id], printPreviewTemplate: [layout.id] })

  await openFolder(page, firm, 'Invoices')
  await rows(page).click()
  await press(page, 'Print')
  const framed = onTop(page).locator('section').getByText('Framed')
  const shapeLater = await framed.evaluate(async (element) => {
    for (let drawn = 0; drawn < 60; drawn++) await new Promise(requestAnimationFrame)
    const { width, height } = element.getBoundingClientRect()
    return height / width
  })
  expect(shapeLater).toBeGreaterThan(0.6)
})

test('a leave, which has no layout, is no white sheet that could be mailed', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'Fever')
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await rows(page).click()
  await chooseAction(page, 'Print')
  expect(await readMessage(page)).toContain('Unable to generate print preview\nThere is no layout.')
  await expect(onTop(page).locator('section')).toHaveCount(0)
})

test('the preview of a long invoice shows where its sheets end', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const customer = await create(firm.ask, 'partners', 'Mill', { locationItems: sites })
  const invoiceItems = Array.from({ length: 60 }, (_, index) => ({ description: `Duty ${index + 1}.`, monthlyRate: 1000 }))
  await create(firm.ask, 'invoices', 'Long', { month: '08', year: '2026', customerId: [customer.id], invoiceItems })

  await openFolder(page, firm, 'Invoices')
  await rows(page).first().click()
  await press(page, 'Print')
  await expect(onTop(page).getByText('Sheet 2', { exact: true })).toHaveCount(1)
  // At one moment, since the page may still be moving.
  const firstBelow = await onTop(page)
    .locator('section')
    .evaluate((section) => {
      const topOf = (element: Element) => element.getBoundingClientRect().top
      const end = topOf([...section.querySelectorAll('p')].find(({ textContent }) => textContent === 'Sheet 2')!)
      const cells = section.querySelector('.stored-markup > div')!.shadowRoot!.querySelectorAll('tbody tbody td')
      return [...cells].find((cell) => cell.textContent!.startsWith('Duty') && topOf(cell) >= end - 1)?.textContent
    })

  const download = page.waitForEvent('download')
  await press(page, 'Download')
  const texts = await pdfTexts(readFileSync(await (await download).path()))
  expect(texts).toHaveLength(2)
  expect(/Duty \d+\./.exec(texts[1])?.[0]).toBe(firstBelow)
  expect(texts[1]).toContain('PARTICULARS')
})

const newestMail = (outbox: string) => JSON.parse(readFileSync(join(outbox, readdirSync(outbox).sort().at(-1)!), 'utf8'))
