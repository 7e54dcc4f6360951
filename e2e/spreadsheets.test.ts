import { readFile } from 'node:fs/promises'
import type { Route } from '@playwright/test'
import readSheets from 'read-excel-file/node'
import writeExcelFile from 'write-excel-file/node'
import { chooseAction, openFolder, press, rows } from './folders'
import { asksBeforeReload, makeFirm, onTop, readMessage } from './people'
import { expect, test } from './system'

const xlsx = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** A workbook with the template's headings and a line for each of the records. */
async function filled(headings: string[], records: Record<string, string | undefined>[]): Promise<Buffer> {
  const text = (value = '') => ({ value, type: String })
  const lines = records.map((record) => headings.map((heading) => text(record[heading])))
  return writeExcelFile([headings.map(text), ...lines]).toBuffer()
}

test('colleagues come from the filled template, and the faulty ones are named first', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Employees', 'Employees')
  await chooseAction(page, 'Download Template')
  const downloading = page.waitForEvent('download')
  await onTop(page).getByRole('main').getByRole('button', { name: 'Download Template' }).click()
  const download = await downloading
  expect(download.suggestedFilename()).toMatch(/\.xlsx$/)
  const [{ data }] = await readSheets(await readFile(await download.path()))
  const headings = data[0]!.map(String)

  await chooseAction(page, 'Upload Data')
  await press(page, 'Upload')
  expect(await readMessage(page)).toBe('Please select file')
  const people = [
    { 'Employee Name': 'आशा राव', 'PF No': '00417' },
    { 'Employee Name': 'Ravi', Gender: 'Mail' },
  ]
  await onTop(page)
    .locator('input[type=file]')
    .setInputFiles({ name: 'people.xlsx', mimeType: xlsx, buffer: await filled(headings, people) })
  await page.route('**/upload/getUploadResult', (route) => route.abort())
  await press(page, 'Upload')
  expect(await readMessage(page)).toBe('No network connection')
  await page.unroute('**/upload/getUploadResult')
  const held: Route[] = []
  await page.route('**/upload/uploadData/*', (route) => void held.push(route))
  await press(page, 'Upload')
  await expect.poll(() => held.length).toBe(1)
  expect(await asksBeforeReload(page)).toBe(true)
  await held.pop()!.continue()
  await expect(onTop(page).getByText('Remaining : 0')).toBeVisible()
  await expect(onTop(page).getByText('Correct the rows in red in your file, then upload it again.')).toBeVisible()
  await expect(onTop(page).getByRole('main').getByRole('listitem')).toHaveText(['Row 3: Gender: there is no "Mail".', 'Row 2: आशा राव'])
  await expect(onTop(page).getByText('Successful : 1')).toBeVisible()
  await press(page, 'Back')
  await expect(rows(page).filter({ hasText: 'आशा राव' })).toBeVisible()

  await page.context().clearCookies()
  await page.evaluate(() => localStorage.clear())
  await openFolder(page, firm, 'Business', 'Upload Data')
  await rows(page).filter({ hasText: 'people.xlsx' }).click()
  await chooseAction(page, 'Roll Back')
  await rows(page).filter({ hasText: '1 deleted, 0 kept.' }).waitFor()
  expect((await firm.ask('/txn/list', { filters: { doctypeId: 'employees' } })).result).toHaveLength(1)
})

test('a file of another kind is refused and leaves the page', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Employees', 'Employees')
  await chooseAction(page, 'Upload Data')
  await onTop(page)
    .locator('input[type=file]')
    .setInputFiles({ name: 'people.txt', mimeType: 'text/plain', buffer: Buffer.from('Ravi') })
  await press(page, 'Upload')
  expect(await readMessage(page)).toBe('Inviald file format')
  await expect(onTop(page).locator('.preview-row').first()).toBeVisible()
})
