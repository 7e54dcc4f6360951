import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { expectHome, makeFirm, signIn } from './people'
import { expect, filesOf, servicesOf, takePhone, test } from './phone-shell'
import { startSystem } from './system'

const wanted = 1000
const starts = 20

/** Until the page is closed. Tells of each record that is safe. */
const keepOn = async (page: Page, start: number) =>
  (await servicesOf(page)).evaluate(async ({ vyxPendingtxnsService: waiting }, start) => {
    const folder = { doctypeId: 'holidays', shared: false }
    for (let made = 0; ; made++) {
      const name = `${start}.${made}`
      const userInput = { name, type: 'holidays', txnDate: new Date().toISOString(), attributes: { customFields: {} } }
      await waiting.keep({ folder, folderLabel: 'Holidays', reqId: Date.now() * 1000 + made, userInput })
      await (window as any).noteKept(name)
    }
  }, start)

test('of a thousand records each arrives once, whatever happens to line, phone and server', async ({ browser }) => {
  test.setTimeout(900_000)
  const DATA_DIR = mkdtempSync(join(tmpdir(), 'brixholm-thousand-'))
  let system = await startSystem({ DATA_DIR })
  const PORT = new URL(system.url).port
  const firm = await makeFirm(system)
  const phone = await takePhone(browser, system)
  const kept: string[] = []
  await phone.context.exposeFunction('noteKept', (name: string) => void kept.push(name))
  let page = await phone.start()
  await signIn(page, firm)
  await expectHome(page)

  let requests = 0
  await phone.context.route('**/txn/apply', async (route) => {
    const fate = ++requests % 9
    if (fate === 5) await route.fetch().catch(() => {})
    return fate === 3 || fate === 5 ? route.abort() : route.continue()
  })
  for (let start = 0; start < starts || kept.length < wanted; start++) {
    const keeping = keepOn(page, start).catch(() => {})
    await phone.flightMode(start % 3 === 1)
    await page.waitForTimeout(400)
    await phone.flightMode(start % 3 === 0)
    await page.waitForTimeout(200)
    const isServerCut = start % 4 === 3
    if (isServerCut) await system.stop('SIGKILL')
    await page.close()
    await keeping
    if (isServerCut) system = await startSystem({ DATA_DIR, PORT })
    await phone.flightMode(false)
    page = await phone.start()
    await expectHome(page)
  }
  await phone.context.unroute('**/txn/apply')
  await page.reload()
  await expect.poll(() => filesOf(page), { timeout: 600_000 }).toEqual([])

  const { result } = await firm.ask('/txn/list', { filters: { doctypeId: 'holidays' }, controlParams: { offset: 0, limit: 100_000 } })
  const arrived = new Set(result.map(({ name }: { name: string }) => name))
  expect(arrived.size).toBe(result.length)
  expect(kept.filter((name) => !arrived.has(name))).toEqual([])
  await phone.context.close()
  await system.stop()
  rmSync(DATA_DIR, { recursive: true, force: true })
})
