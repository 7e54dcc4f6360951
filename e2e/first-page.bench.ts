/** What the app adds to the server's answer when a folder with 50,000 records is opened. */
import { existsSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { openTestServer } from 'server/http/testing'
import { afterAll, bench, describe } from 'vitest'
import settings from '../playwright.config'

if (!existsSync('dist/app/index.html')) throw new Error('Please run `npm start` once: this measures the built app.')

const test = await openTestServer()
const { businessId, employeeId } = await test.signUp('manydays')
await test.system.db.rows(
  `insert into applications.docs (id, owner_business_id, type, name, txn_date, created_by, attributes)
   select nextval('applications.ids'), $1, 'holidays', 'Day ' || n, now(), $2::bigint, '{"customFields": {}}' from generate_series(1, 50000) as n`,
  [businessId, employeeId],
)
await test.system.db.rows('vacuum analyze applications.docs')
const address = await test.server.listen({ port: 0, host: '127.0.0.1' })

const browser = await chromium.launch(settings.use?.launchOptions)
const page = await browser.newPage({ reducedMotion: 'reduce' })
await page.goto(address)
for (const [label, text] of Object.entries({ 'Brixholm Handle': 'manydays', 'Employee Id': 'boss' }))
  await page.getByLabel(label).fill(text)
await page.getByLabel('Password', { exact: true }).fill('secret-1')
await page.keyboard.press('Enter')
await page.getByRole('button', { name: 'Business', exact: true }).click()

async function openFolder() {
  await page.getByRole('button', { name: 'Business Holidays', exact: true }).click()
  await page.getByText('Day 50000').waitFor()
  await page.getByRole('button', { name: 'Back' }).last().click()
  await page.getByText('Day 50000').waitFor({ state: 'hidden' })
}

const askForRows = () =>
  page.evaluate(async () => {
    const headers = { 'content-type': 'application/json', 'x-odbsessid': localStorage.getItem('ODBSESSID')! }
    const body = { filters: { doctypeId: 'holidays' }, controlParams: { offset: 0, limit: 1000 } }
    await (await fetch('/txn/list', { method: 'POST', headers, body: JSON.stringify(body) })).json()
  })

afterAll(async () => {
  await browser.close()
  await test.close()
})

describe('the first page of a folder of 50,000 records', () => {
  bench('from tap to first drawn row and back', openFolder)
  bench('the bare request', askForRows)
})
