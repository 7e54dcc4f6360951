/** Records that wait on a phone: how long it takes to keep one, and to send many. */
import { existsSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { openTestServer } from 'server/http/testing'
import { afterAll, bench, describe } from 'vitest'
import settings from '../playwright.config'
import { signIn, tile } from './people'
import { servicesOf, takePhone } from './phone-shell'

if (!existsSync('dist/app/index.html')) throw new Error('Please run `npm start` once: this measures the built app.')

const test = await openTestServer()
await test.signUp('waiting')
const url = await test.server.listen({ port: 0, host: '127.0.0.1' })
const browser = await chromium.launch({ ...settings.use?.launchOptions, args: ['--disable-features=LocalNetworkAccessChecks'] })

async function startPhone() {
  const phone = await takePhone(browser, { url })
  const page = await phone.start()
  await signIn(page, { handle: 'waiting', admin: 'boss', password: 'secret-1' })
  await tile(page, 'Business').waitFor()
  return { ...phone, page }
}
type Phone = Awaited<ReturnType<typeof startPhone>>

/** Keeps records, sends what waits, or posts records one by one. */
const run = async ({ page }: Phone, work: 'keep' | 'send' | 'post', count = 1) =>
  (await servicesOf(page)).evaluate(
    async ({ records, vyxPendingtxnsService: waiting }, [work, count]) => {
      const folder = { doctypeId: 'holidays', shared: false }
      if (work === 'send') return void (await waiting.syncTxns())
      for (let made = 0; made < count; made++) {
        const userInput = { name: `Day ${made}`, type: 'holidays', txnDate: new Date().toISOString(), attributes: { customFields: {} } }
        const reqId = performance.now() * 1000 + made
        if (work === 'post') await records.applyTransaction({ folder, txnId: 'create', userInput, reqId: Math.floor(reqId) })
        else await waiting.keep({ folder, folderLabel: 'Holidays', reqId: Math.floor(reqId), userInput })
      }
    },
    [work, count] as const,
  )

const [fresh, full, sending] = [await startPhone(), await startPhone(), await startPhone()]
for (const phone of [fresh, full, sending]) await phone.flightMode(true)
await run(full, 'keep', 1000)
await run(sending, 'keep', 500)

afterAll(async () => {
  await browser.close()
  await test.close()
})

describe('keeping a record on a phone', () => {
  const few = { iterations: 20, time: 0, warmupIterations: 2, warmupTime: 0 }
  bench('while 1,000 wait', () => run(full, 'keep'), few)
  bench('the first ones', () => run(fresh, 'keep'), few)
})

describe('500 records', () => {
  const once = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 }
  bench(
    'that have waited',
    async () => {
      await sending.flightMode(false)
      await run(sending, 'send')
    },
    once,
  )
  bench('posted one by one', () => run(sending, 'post', 500), once)
})
