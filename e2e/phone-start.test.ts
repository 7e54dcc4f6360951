import type { Page } from '@playwright/test'
import { chooseAction, createLeave, openSettings, picture, rows, signOut } from './folders'
import { expectHome, makeFirm, onTop, signIn, tile } from './people'
import { announce, expect, pressBack, takePhone, test } from './phone-shell'
import { startSystem } from './system'

test("the phone's Back closes a menu, then a question, then the page, and does nothing at home", async ({ phone, system }) => {
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await expectHome(page)

  await tile(page, 'Invoices').click()
  await onTop(page).getByRole('button', { name: 'More' }).click()
  const menu = page.getByRole('dialog', { name: 'Menu' })
  await expect(menu).toBeVisible()
  await pressBack(page)
  await expect(menu).toBeHidden()

  await onTop(page).getByRole('banner').getByRole('button', { name: 'New Invoices' }).click()
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Half a')
  await pressBack(page)
  const question = page.getByRole('alertdialog')
  await expect(question).toBeVisible()
  await pressBack(page)
  await expect(question).toBeHidden()
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Half a')
  await pressBack(page)
  await question.getByRole('button', { name: 'Discard' }).click()
  await pressBack(page)
  await expectHome(page)
  await pressBack(page)
  await expectHome(page)
})

test('"Reload" asks once what becomes of a half-written record', async ({ phone, system }) => {
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await tile(page, 'Invoices').click()
  await chooseAction(page, 'New Invoices')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Half a')
  await openSettings(page, 'Reload')
  const question = page.getByRole('alertdialog')
  await question.getByRole('button', { name: 'OK' }).click()
  await expect(question).toContainText('Do you want to save your changes ?')
  // The browser would ask first, and nobody answers it here.
  const isLoaded = page.waitForEvent('load')
  await question.getByRole('button', { name: 'Discard' }).click()
  await isLoaded
})

test('stored pictures are shown, though the page is not of the server', async ({ phone, system }) => {
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await tile(page, 'Business').click()
  await tile(page, 'Media').click()
  await onTop(page).getByRole('button', { name: 'New Media' }).first().click()
  await onTop(page).locator('input[type=file]').setInputFiles(picture('gate.png'))
  await onTop(page).getByRole('button', { name: 'Save' }).click()
  await expect(rows(page).locator('img')).toHaveJSProperty('naturalWidth', 10)
  await rows(page).click()
  await expect(onTop(page).getByRole('img', { name: 'gate.png' })).toHaveJSProperty('naturalWidth', 10)
})

test('a link opens its page above the present one, and also when it starts the app', async ({ browser, phone, system }) => {
  const url = `${system.url}/privacy-policy`
  const heading = (page: Page) => onTop(page).getByRole('heading', { name: 'Privacy Policy' }).first()
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await expectHome(page)
  await announce(page, 'App', 'appUrlOpen', { url })
  await expect(heading(page)).toBeVisible()
  await pressBack(page)
  await expectHome(page)

  const other = await takePhone(browser, system, { plugins: { App: { getLaunchUrl: { url } } } })
  await expect(heading(await other.start())).toBeVisible()
  await other.context.close()
})

test('the next person on the phone does not get the report by whose link it was opened', async ({ browser, system }) => {
  const url = `${system.url}/map-report?payload=${encodeURIComponent('{}')}`
  const phone = await takePhone(browser, system, { plugins: { App: { getLaunchUrl: { url } } } })
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await expect(onTop(page).getByRole('heading', { name: 'Report', exact: true })).toBeVisible()
  await pressBack(page)
  await expectHome(page)
  await signOut(page)
  await signIn(page, await makeFirm(system))
  await expectHome(page)
  await phone.context.close()
})

test('a build that the server no longer takes is led to the store, but opens without a connection', async ({ browser }) => {
  const system = await startSystem({ MIN_APP_VERSION: '4000', ANDROID_STORE_URL: 'https://store.example/app' })
  const phone = await takePhone(browser, system)
  const page = await phone.start()
  await expect(page.getByRole('alert')).toHaveText('A new version of brixholm application is available. Please update from app store')
  await phone.context.route('https://store.example/**', (route) => route.fulfill({ body: '' }))
  const store = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Update' }).click()
  expect((await store).url()).toBe('https://store.example/app')
  await phone.flightMode(true)
  await expect((await phone.start()).getByLabel('Brixholm Handle')).toBeVisible()
  await phone.context.close()
  await system.stop()
})

test('what is done is asked again only after more than an hour in the background', async ({ phone, system }) => {
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await expectHome(page)
  const asked: string[] = []
  page.on('request', (request) => request.method() === 'POST' && asked.push(new URL(request.url()).pathname))
  const comeBackAfter = async (minutes: number) => {
    await page.waitForTimeout(500)
    asked.length = 0
    await announce(page, 'App', 'pause')
    await page.evaluate((milliseconds) => {
      const { now } = Date
      Date.now = () => now() + milliseconds
    }, minutes * 60_000)
    await announce(page, 'App', 'resume')
  }
  await comeBackAfter(50)
  await page.waitForTimeout(500)
  expect(asked).toEqual([])
  await comeBackAfter(70)
  await expect.poll(() => asked).toContain('/auth/verifySession')
})

test('help and information open without a connection', async ({ phone, system }) => {
  const page = await phone.start()
  await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
  await phone.flightMode(true)
  for (const link of ['ERP', 'Field Automation', 'About', 'Contact', 'Terms', 'Privacy', 'More..']) {
    await onTop(page)
      .getByRole('button', { name: new RegExp(`^${link}`) })
      .click()
    await expect(onTop(page).getByRole('article')).toHaveText(/^(?!.*No network connection).{150,}/s)
    await pressBack(page)
  }
  await phone.flightMode(false)
  await signIn(page, await makeFirm(system))
  await expectHome(page)
  await phone.flightMode(true)
  await openSettings(page, 'Help', 'FAQ')
  await expect(onTop(page).getByRole('heading', { name: 'I have forgotten my password.' })).toBeVisible()
})

test('a list that could not be had comes as soon as the connection is back', async ({ phone, system }) => {
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await expectHome(page)
  await phone.flightMode(true)
  await tile(page, 'Invoices').click()
  await expect(onTop(page)).toContainText('No network connection')
  await phone.flightMode(false)
  await expect(onTop(page)).toContainText('No Invoices yet.')
})

test('a picture in a saved view tells no other site what a colleague sees', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  const { businessId } = (await firm.ask('/shells/list')).result[0].env
  await createLeave(firm.ask, 'Ravi')
  const previewTemplate = '<img src="https://elsewhere.example/{{ row.name }}"> {{ row.name }}'
  const edits = {
    [`resources.filter.${businessId}.usual`]: { title: 'Usual', doctypeId: 'leaves', default: true, template: 'list', previewTemplate },
  }
  await firm.ask('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
  const told: string[] = []
  await phone.context.route('https://elsewhere.example/**', (route) => {
    told.push(route.request().url())
    return route.abort()
  })
  const page = await phone.start()
  await signIn(page, firm)
  for (const name of ['Attendance', 'Leaves']) await tile(page, name).click()
  await expect(rows(page)).toContainText('Ravi')
  await expect
    .poll(() =>
      rows(page)
        .locator('img')
        .evaluate((picture: HTMLImageElement) => picture.complete),
    )
    .toBe(true)
  expect(told).toEqual([])
})
