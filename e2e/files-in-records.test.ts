import { mkdtempSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { chooseAction, configure, create, field, lines, openFolder, openSettings, pick, picture, press, rows } from './folders'
import { makeFirm, onTop, readMessage, tile } from './people'
import { expect, test } from './system'

const text = (name: string, content = name) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(content) })
const receipt = picture('रसीद.png')

const attach = (page: Page, id: string, files: Parameters<ReturnType<Page['locator']>['setInputFiles']>[0]) =>
  field(page, id).locator('input[type=file]').setInputFiles(files)

/** Opens a file of the form and gives what its download holds. */
async function contentOf(page: Page, file: ReturnType<Page['locator']>): Promise<string> {
  await file.click()
  const download = page.waitForEvent('download')
  await press(page, 'Download')
  const content = await readFile(await (await download).path(), 'utf8')
  await page.goBack()
  await expect(field(page, 'papers')).toBeVisible()
  return content
}

test('files are attached to a record and its lines, and one that is too large stops the save', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const scan = { id: 'scan', type: 'media', label: 'Scan', allowMultiple: true }
  await configure(firm.ask, {
    'leaves.customField.papers': { id: 'papers', label: 'Papers', type: 'media', allowMultiple: true, displayOrder: 1 },
    'leaves.customField.proofs': { id: 'proofs', label: 'Proofs', type: 'recordset', displayOrder: 2, recordDef: [scan] },
  })
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await chooseAction(page, 'New Leaves')
  await pick(page, 'employeeId', 'admin')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Ravi')
  await attach(page, 'papers', [text('scan.txt', 'first'), text('scan.txt', 'second'), receipt])
  await field(page, 'proofs').getByRole('button', { name: '+ Add' }).click()
  await attach(page, 'scan', [text('ticket.txt')])
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(rows(page)).toContainText('Ravi')

  await page.reload()
  await rows(page).click()
  const scans = field(page, 'papers').getByRole('button', { name: 'scan.txt', exact: true })
  expect(await contentOf(page, scans.first())).toBe('first')
  expect(await contentOf(page, scans.last())).toBe('second')
  await field(page, 'papers').getByRole('button', { name: 'रसीद.png', exact: true }).click()
  await expect(onTop(page).getByRole('img', { name: 'रसीद.png' })).toHaveJSProperty('naturalWidth', 10)
  await page.goBack()
  await lines(page, 'proofs').click()
  await expect(field(page, 'scan')).toContainText('ticket.txt')
  await page.goBack()

  const sent: string[] = []
  page.on('request', (request) => request.method() === 'POST' && sent.push(new URL(request.url()).pathname))
  const large = join(mkdtempSync(join(tmpdir(), 'brixholm-')), 'large.bin')
  writeFileSync(large, Buffer.alloc(51 * 1024 * 1024))
  await attach(page, 'papers', [text('small.txt')])
  await attach(page, 'papers', large)
  await attach(page, 'papers', [text('last.txt')])
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('"large.bin" is too large. A file may have up to 50 MB.')
  expect(sent).toEqual(['/media/upload', '/media/upload'])

  await press(page, 'Remove large.bin')
  await press(page, 'Save')
  await expect(rows(page)).toContainText('Ravi')
  expect(sent.slice(2)).toEqual(['/media/upload', '/txn/apply'])
  await rows(page).click()
  await expect(field(page, 'papers').locator('figure .name')).toHaveText(['scan.txt', 'scan.txt', 'रसीद.png', 'small.txt', 'last.txt'])
})

test('a logo is uploaded where it is picked, and is printed also after it has left the folder Media', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const customer = await create(firm.ask, 'partners', 'North Mill')
  await create(firm.ask, 'invoices', 'One', { month: '08', year: '2026', customerId: [customer.id] })
  await openFolder(page, firm)
  await openSettings(page)
  await onTop(page).getByText('Business Profile').click()
  await field(page, 'logo').getByRole('button').first().click()
  await onTop(page).getByRole('button', { name: 'New Media' }).first().click()
  await attach(page, 'mediaFileAttached', receipt)
  await press(page, 'Save')
  await expect(field(page, 'logo')).toContainText('रसीद.png')
  await press(page, 'Save')
  await expect(onTop(page).getByText('My Profile')).toBeVisible()

  await page.goBack()
  await tile(page, 'Business').click()
  await tile(page, 'Media').click()
  await rows(page).click()
  await expect(onTop(page).getByRole('img', { name: 'रसीद.png' })).toHaveJSProperty('naturalWidth', 10)
  await page.goBack()
  await press(page, 'Select several')
  await rows(page).click()
  await press(page, 'Delete')
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  await expect(onTop(page)).toContainText('No Media yet.')

  await page.goBack()
  await page.goBack()
  await tile(page, 'Invoices').click()
  await rows(page).click()
  await press(page, 'Print')
  await expect(onTop(page).locator('section img').first()).toHaveJSProperty('naturalWidth', 10)
})

test('a document in Media shows its first page and its own name, and is saved under the name of its record', async ({ page, system }) => {
  const letter =
    '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj 3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>endobj trailer<</Root 1 0 R>>'
  await openFolder(page, await makeFirm(system), 'Business', 'Media')
  await onTop(page).getByRole('button', { name: 'New Media' }).first().click()
  await onTop(page).getByLabel('File Name').pressSequentially('Licence 2027')
  await attach(page, 'mediaFileAttached', { name: 'scan 7.pdf', mimeType: 'application/pdf', buffer: Buffer.from(letter) })
  await press(page, 'Save')
  await expect(rows(page)).toContainText('[ scan 7.pdf ]')
  await rows(page).click()
  await expect(onTop(page).getByRole('img', { name: 'Licence 2027' })).toHaveJSProperty('naturalWidth', 1000)
  await expect(onTop(page).getByText('First page. Download the file to read all of it.')).toBeInViewport({ ratio: 1 })
  const download = page.waitForEvent('download')
  await press(page, 'Download')
  expect((await download).suggestedFilename()).toBe('Licence 2027.pdf')
})
