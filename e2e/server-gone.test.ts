import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chooseAction, create, field, openFolder, pick } from './folders'
import { expectHome, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, startSystem, test } from './system'

/** A free port that stays the same when the server comes back. */
function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address() as { port: number }
      probe.close(() => resolve(port))
    })
  })
}

test('while the server is away every page says so, and works again when it is back', async ({ page }) => {
  const data = mkdtempSync(join(tmpdir(), 'brixholm-data-'))
  const env = { PORT: String(await freePort()), DATA_DIR: data }
  let system = await startSystem(env)
  const firm = await makeFirm(system)
  const message = 'No network connection'
  await page.goto(system.url)
  await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()

  await system.stop()
  await signIn(page, firm)
  expect(await readMessage(page)).toBe(message)
  system = await startSystem(env)
  await signIn(page, firm)
  await expectHome(page)
  await tile(page, 'Business').click()
  await tile(page, 'District').click()
  await expect(onTop(page).getByRole('heading', { name: 'District' })).toBeVisible()
  await onTop(page).getByRole('button', { name: 'Back' }).click()

  await system.stop()
  await tile(page, 'District').click()
  await expect(onTop(page).getByText(message)).toBeVisible()
  await expect(page.getByText('Loading...')).toBeHidden()
  system = await startSystem(env)
  await onTop(page).getByRole('button', { name: 'Try again' }).click()
  await expect(onTop(page).getByText(message)).toBeHidden()

  // The page itself is there, but nothing that the start asks for.
  await page.route('**/shells/*', (route) => route.abort())
  await page.reload()
  await expect(page.getByText(message, { exact: true })).toBeVisible()
  await page.unroute('**/shells/*')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(onTop(page).getByRole('heading', { name: 'District' })).toBeVisible()
  // A link by which somebody comes is still known at the second try.
  await page.route('**/shells/*', (route) => route.abort())
  await page.goto(`${system.url}/privacy-policy`)
  await expect(page.getByText(message, { exact: true })).toBeVisible()
  await page.unroute('**/shells/*')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(onTop(page).getByRole('heading', { name: 'Privacy Policy' })).toBeVisible()
  await system.stop()
  rmSync(data, { recursive: true, force: true })
})

test('code that has not come yet shows that it is coming, and after an outage it comes without a loss', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'partners', 'North Mill', { groups: ['customers'] })
  // What is fetched ahead stops here.
  await page.route('**/assets/docpicker*', (route) => route.abort())
  await openFolder(page, firm, 'Partners')
  const line = await page.context().newCDPSession(page)
  const setLine = (bytes: number, offline = false) =>
    line.send('Network.emulateNetworkConditions', { offline, latency: 100, downloadThroughput: bytes, uploadThroughput: bytes })
  await setLine(50_000)
  await tile(page, 'Contracts').click()
  await expect(page.getByText('Loading...')).toBeVisible()
  await setLine(-1)

  await chooseAction(page, 'New Contracts')
  const name = onTop(page).getByLabel('Name', { exact: true })
  await name.fill('Yearly')
  await page.waitForTimeout(5000)
  await setLine(0, true)
  await field(page, 'customerId').getByRole('button').first().click()
  expect(await readMessage(page)).toBe('No network connection')
  await setLine(-1)
  await page.unroute('**/assets/docpicker*')
  await pick(page, 'customerId', 'North Mill')
  await expect(field(page, 'customerId').getByRole('button', { name: 'North Mill' })).toBeFocused()
  await expect(name).toHaveValue('Yearly')
})

test('after a while on the first screen every page opens without the network', async ({ page, system }) => {
  // The browser notes 250 files, and the app has more.
  await page.addInitScript(() => performance.setResourceTimingBufferSize(2000))
  await openFolder(page, await makeFirm(system), 'Attendance')
  await page.waitForFunction(() => {
    const loaded = performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname)
    return JSON.parse(document.getElementById('code-ahead')!.textContent!).every((name: string) => loaded.includes(name))
  })
  await page.context().setOffline(true)
  await tile(page, 'Leaves').click()
  await expect(onTop(page).getByText('No network connection')).toBeVisible()
  await page.context().setOffline(false)
  await expect(onTop(page)).toContainText('No Leaves yet.')
})

test('a tab that was open during an upgrade says which part is missing, and "Try again" brings it', async ({ page, system }) => {
  await openFolder(page, await makeFirm(system), 'Attendance')
  const files = '**/assets/grid-layout*.js'
  await page.route(files, (route) => route.fulfill({ status: 404 }))
  await tile(page, 'Allocation').click()
  await expect(onTop(page).getByRole('alert')).toContainText('This part of the app could not be loaded.')
  await page.unroute(files)
  await onTop(page).getByRole('button', { name: 'Try again' }).click()
  await expect(onTop(page)).toContainText('Total Rows : 0')
})
