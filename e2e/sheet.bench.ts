/** What the sheet adds to the server's answers when a folder with 5,000 records is opened in it. */
import { existsSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { openTestServer } from 'server/http/testing'
import { afterAll, bench, describe } from 'vitest'
import settings from '../playwright.config'
import { signIn } from './people'

if (!existsSync('dist/app/index.html')) throw new Error('Please run `npm start` once: this measures the built app.')

const test = await openTestServer()
const boss = await test.signUp('manycells')
const { businessId, employeeId } = boss
await test.system.db.rows(
  `insert into applications.docs (id, owner_business_id, type, name, txn_date, created_by, attributes)
   select nextval('applications.ids'), $1, 'holidays', 'Day ' || n, now(), $2::bigint, '{"customFields": {}}' from generate_series(1, 5000) as n`,
  [businessId, employeeId],
)
await test.system.db.rows('vacuum analyze applications.docs')
const view = { title: 'Sheet', doctypeId: 'holidays', default: true, template: 'vgrid' }
const edits = { [`resources.filter.${businessId}.sheet`]: view }
await boss.post('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
const address = await test.server.listen({ port: 0, host: '127.0.0.1' })

const browser = await chromium.launch(settings.use?.launchOptions)
const page = await browser.newPage({ reducedMotion: 'reduce' })
await page.goto(address)
await signIn(page, { handle: 'manycells', admin: 'boss', password: 'secret-1' })
await page.getByRole('button', { name: 'Business', exact: true }).click()

/** The word about the progress goes with the last row. */
async function openSheet() {
  await page.getByRole('button', { name: 'Business Holidays', exact: true }).click()
  await page.locator('.ag-row').first().waitFor()
  await page.locator('.grid-layout .progress').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Back' }).last().click()
  await page.locator('.ag-row').first().waitFor({ state: 'detached' })
}

const askForRows = () =>
  page.evaluate(async () => {
    const headers = { 'content-type': 'application/json', 'x-odbsessid': localStorage.getItem('ODBSESSID')! }
    for (let offset = 0; offset < 5000; offset += 1000) {
      const body = { filters: { doctypeId: 'holidays' }, controlParams: { offset, limit: 1000 } }
      await (await fetch('/txn/list?shared=1', { method: 'POST', headers, body: JSON.stringify(body) })).json()
    }
  })

afterAll(async () => {
  await browser.close()
  await test.close()
})

describe('a sheet of 5,000 records', () => {
  bench('from tap to last row and back', openSheet)
  bench('the bare requests', askForRows)
})
