import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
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
  test.setTimeout(180_000)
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
  await expect(page.getByText(`createSession failed: ${message}`)).toBeVisible()
  await page.unroute('**/shells/*')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(onTop(page).getByRole('heading', { name: 'District' })).toBeVisible()
  await system.stop()
  rmSync(data, { recursive: true, force: true })
})
