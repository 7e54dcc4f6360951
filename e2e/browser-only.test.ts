import { openFolder, rows } from './folders'
import { makeFirm } from './people'
import { expect, test } from './system'

test('a browser stays a browser: it registers nothing and keeps no list', async ({ page, system }) => {
  const asked: string[] = []
  page.on('request', (request) => asked.push(new URL(request.url()).pathname))
  await openFolder(page, await makeFirm(system), 'Employees', 'Employees')
  await expect(rows(page).first()).toBeVisible()
  expect(asked).toContain('/txn/list')
  expect(asked).not.toContain('/registerDevice')
  const kept = await page.evaluate(async () => [
    ...(await navigator.serviceWorker.getRegistrations()),
    ...(await indexedDB.databases()),
    ...(await caches.keys()),
  ])
  expect(kept).toEqual([])
})
