import { create, openFolder, rows } from './folders'
import { makeFirm, onTop, readMessage, tile } from './people'
import { expect, test } from './system'

test.use({
  permissions: ['geolocation', 'camera'],
  geolocation: { latitude: 19.07, longitude: 72.88, accuracy: 20 },
  launchOptions: async ({ launchOptions }, use) =>
    use({ ...launchOptions, args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'] }),
})

test('a guard shows with a photo that he is there, also on a line that breaks', async ({ page, browser, baseURL, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'ravi', password: firm.password, groups: ['guards'] })
  await openFolder(page, { ...firm, admin: 'ravi' })

  // Whoever goes back has sent nothing.
  await tile(page, 'Attendance Verification').click()
  await onTop(page).getByRole('button', { name: 'Take photo' }).waitFor()
  await page.goBack()
  await expect(tile(page, 'Attendance Verification')).toBeVisible()

  // The answer to the first try is lost, after the record was stored.
  let isCut = true
  await page.route('**/txn/apply', async (route) => {
    if (!isCut) return route.continue()
    isCut = false
    await route.fetch()
    await route.abort()
  })
  await tile(page, 'Attendance Verification').click()
  await onTop(page).getByRole('button', { name: 'Take photo' }).click()
  await expect(onTop(page)).toContainText('No network connection')
  await onTop(page).getByRole('button', { name: 'Try again' }).click()
  expect(await readMessage(page)).toBe('AV Saved !')
  await tile(page, 'Attendance Verification').click()
  expect(await readMessage(page)).toContain('Next AV can be submitted after 30 minutes')

  const office = await browser.newPage({ baseURL })
  await openFolder(office, firm, 'Employees', 'Attendance Verification')
  await expect(rows(office)).toHaveCount(1)
  await expect(rows(office)).toContainText('ravi')
  await expect(rows(office).locator('img')).toHaveJSProperty('complete', true)
  expect(
    await rows(office)
      .locator('img')
      .evaluate((image: HTMLImageElement) => image.naturalWidth),
  ).toBeGreaterThan(0)
  await office.close()
})
