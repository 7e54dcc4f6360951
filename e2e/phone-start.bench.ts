/** How soon the phone app stands on its home screen with the lists that it keeps, in a firm with 300 folders of its own. */
import { existsSync } from 'node:fs'
import { chromium, type Page } from 'playwright-core'
import { openTestServer } from 'server/http/testing'
import { afterAll, bench, describe } from 'vitest'
import settings from '../playwright.config'
import { signIn } from './people'
import { takePhone } from './phone-shell'

if (!existsSync('dist/app/index.html')) throw new Error('Please run `npm start` once: this measures the built app.')

const test = await openTestServer()
const { businessId, ...boss } = await test.signUp('manyfolders')
const [{ bsettings }] = (await boss.post('/shells/business-env-list', {})).body.result
const { blank } = bsettings.folders.folder[businessId]
const folders = Array.from({ length: 300 }, (_, index) => `rounds${index}`)
const edits = Object.fromEntries(folders.map((id) => [`folders.folder.${businessId}.${id}`, { ...blank, id, label: id }]))
await boss.post('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
const url = await test.server.listen({ port: 0, host: '127.0.0.1' })

const browser = await chromium.launch({ ...settings.use?.launchOptions, args: ['--disable-features=LocalNetworkAccessChecks'] })
const phone = await takePhone(browser as never, { url })
/** Looks with each frame; a locator would look twice a second. */
const isHome = (page: Page) =>
  page.waitForFunction(() =>
    [...document.querySelectorAll('ion-content button')].some(({ textContent }) => textContent?.trim() === 'Invoices'),
  )

const first = (await phone.start()) as Page
await signIn(first, { handle: 'manyfolders', admin: 'boss', password: 'secret-1' })
await isHome(first)
await first.waitForTimeout(2000)
await first.close()

/** On a line of 1.6 Mbit/s. The app itself lies on the phone. */
async function start(leave?: (page: Page) => Promise<unknown>) {
  const page = (await phone.context.newPage()) as Page
  const line = await page.context().newCDPSession(page)
  const speed = 1_600_000 / 8
  await line.send('Network.emulateNetworkConditions', { offline: false, latency: 150, downloadThroughput: speed, uploadThroughput: speed })
  await page.goto('https://localhost')
  await isHome(page)
  await leave?.(page)
  await page.close()
}

/** Takes the lists from the phone, so that the next start has to ask for them. */
const forget = (page: Page) =>
  page.evaluate(
    () =>
      new Promise((resolve) => {
        const opening = indexedDB.open('Disc')
        opening.onsuccess = () => {
          const clearing = opening.result.transaction('FileStorage', 'readwrite').objectStore('FileStorage').clear()
          clearing.onsuccess = resolve
        }
      }),
  )

afterAll(async () => {
  await browser.close()
  await test.close()
})

describe("a phone's start", () => {
  const starts = { iterations: 15, warmupIterations: 2, time: 0, warmupTime: 0 }
  bench('from its files', () => start(), starts)
  bench('asking the server', () => start(forget), starts)
})
