import type { Page } from '@playwright/test'
import { create, openFolder, rows } from './folders'
import { asksBeforeReload, makeFirm, onTop, readMessage, tile } from './people'
import { expect, type RunningSystem, test } from './system'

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

/** A guard is about to take a photo as evidence. */
async function openCamera(page: Page, system: RunningSystem) {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'ravi', password: firm.password, groups: ['guards'] })
  await openFolder(page, { ...firm, admin: 'ravi' })
  await tile(page, 'Photo Evidence').click()
  await onTop(page).getByRole('button', { name: 'Take photo' }).waitFor()
  return firm
}

test('a photo that is taken when the session has ended is saved once its guard has given his password', async ({ page, system }) => {
  const firm = await openCamera(page, system)
  await page.evaluate(() => localStorage.setItem('ODBSESSID', 'ended'))
  await onTop(page).getByRole('button', { name: 'Take photo' }).click()
  const question = page.getByRole('alertdialog', { name: 'Sign in again' })
  await question.getByLabel('Password').pressSequentially(firm.password)
  await question.getByRole('button', { name: 'Sign In' }).click()
  await expect(page.getByRole('alertdialog', { name: 'Alert' })).toContainText('Photo Evidence Saved !')
  expect((await firm.ask('/txn/list', { filters: { doctypeId: 'photoevidence' } })).result).toHaveLength(1)
})

test('a photo that could not be sent is kept until its guard discards it, and only a new one shows where he is later', async ({
  page,
  system,
}) => {
  const { ask } = await openCamera(page, system)
  const photos = async () => (await ask('/txn/list', { filters: { doctypeId: 'photoevidence' } })).result
  const question = page.getByRole('alertdialog')
  const answer = (name: string) => question.getByRole('button', { name, exact: true }).click()
  const takePhoto = () => onTop(page).getByRole('button', { name: 'Take photo' }).click()
  await page.route('**/media/upload', (route) => route.abort())
  await takePhoto()
  await expect(onTop(page)).toContainText('No network connection')
  expect(await asksBeforeReload(page)).toBe(true)

  await page.goBack()
  await expect(question).toContainText('Your photo is not saved yet.')
  await answer('Try again')
  await expect(question).toBeHidden()
  await expect(onTop(page)).toContainText('No network connection')
  await page.unroute('**/media/upload')
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 6 * 60_000
  })
  await onTop(page).getByRole('button', { name: 'Try again' }).click()
  expect(await readMessage(page)).toBe('Your position was found more than 5 minutes ago. Please take a new photo.')
  expect(await photos()).toEqual([])
  // A question that nobody has answered goes with what it asks about.
  let goOn = () => {}
  const isHeld = new Promise<void>((resolve) => (goOn = resolve))
  await page.route('**/media/upload', (route) => isHeld.then(() => route.continue()), { times: 1 })
  await takePhoto()
  await expect(onTop(page)).toContainText('Saving ...')
  await page.goBack()
  await expect(question).toContainText('Your photo is being saved.')
  goOn()
  await expect(question).toContainText('Photo Evidence Saved !')
  await answer('OK')
  expect(await photos()).toHaveLength(1)

  await page.route('**/media/upload', (route) => route.abort())
  await tile(page, 'Photo Evidence').click()
  await takePhoto()
  await expect(onTop(page)).toContainText('No network connection')
  await page.goBack()
  await answer('Discard')
  await expect(tile(page, 'Photo Evidence')).toBeVisible()
  expect(await photos()).toHaveLength(1)
})

test('a photo on a slow line takes as long as it takes', async ({ page, system }) => {
  await openCamera(page, system)
  await page.evaluate(() => {
    // The camera of tests takes tiny pictures.
    const { toBlob } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.toBlob = function (taken, ...format) {
      toBlob.call(this, (picture) => taken(new Blob([picture!, new Uint8Array(400_000)], { type: picture!.type })), ...format)
    }
    const { send } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.send = function (body) {
      this.upload.addEventListener('progress', ({ loaded }) => Object.assign(window, { loaded }))
      send.call(this, body)
    }
  })
  const loaded = () => page.evaluate(() => (window as { loaded?: number }).loaded ?? 0)
  const line = await page.context().newCDPSession(page)
  await line.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 50_000 })
  await page.clock.install()
  await onTop(page).getByRole('button', { name: 'Take photo' }).click()
  for (let before = 0, times = 0; times < 2; times++) {
    await expect.poll(loaded).toBeGreaterThan(before)
    before = await loaded()
    await page.clock.fastForward(40_000)
  }
  expect(await readMessage(page)).toBe('Photo Evidence Saved !')
})
