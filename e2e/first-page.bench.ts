/** How soon something stands on the screen: the login page on a slow line, and a folder with 50,000 records. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import compress from '@fastify/compress'
import serveFiles from '@fastify/static'
import fastify from 'fastify'
import { chromium } from 'playwright-core'
import { openTestServer } from 'server/http/testing'
import { build } from 'vite'
import { afterAll, bench, describe } from 'vitest'
import settings from '../playwright.config'
import appSettings from '../vite.config'
import { signIn } from './people'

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
await signIn(page, { handle: 'manydays', admin: 'boss', password: 'secret-1' })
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

const bareFiles = join(process.cwd(), 'dist', 'bare-page')
await build({
  configFile: false,
  root: 'e2e/bare-page',
  logLevel: 'error',
  build: { ...appSettings.build, outDir: bareFiles },
})
const bareServer = fastify()
await bareServer.register(compress)
await bareServer.register(serveFiles, { root: bareFiles })
const bareAddress = await bareServer.listen({ port: 0, host: '127.0.0.1' })

/** For somebody who comes for the first time, on a line of 1.6 Mbit/s. */
async function openOnSlowLine(url: string, text: string) {
  const visitor = await browser.newContext()
  const page = await visitor.newPage()
  const line = await visitor.newCDPSession(page)
  const speed = 1_600_000 / 8
  await line.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 150,
    downloadThroughput: speed,
    uploadThroughput: speed,
  })
  await page.goto(url, { waitUntil: 'commit' })
  await page.getByText(text, { exact: true }).waitFor()
  await visitor.close()
}

afterAll(async () => {
  await browser.close()
  await bareServer.close()
  await test.close()
})

describe('the first page of a folder of 50,000 records', () => {
  bench('from tap to first drawn row and back', openFolder)
  bench('the bare request', askForRows)
})

describe('the first visit on a line of 1.6 Mbit/s', () => {
  const visits = { iterations: 9, warmupIterations: 1, time: 0, warmupTime: 0 }
  bench('the login page', () => openOnSlowLine(address, 'Sign In'), visits)
  bench('a bare page of the framework', () => openOnSlowLine(bareAddress, 'Nothing else.'), visits)
})
