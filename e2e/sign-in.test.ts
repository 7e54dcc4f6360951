import { openSettings, signOut } from './folders'
import { codeFor, expectHome, makeFirm, newHandle, onTop, otherThan, readMessage, signIn, tile } from './people'
import { expect, test } from './system'

test('a firm signs up, verifies its mail address and stands on its home screen', async ({ page, system, isMobile }) => {
  const taken = await makeFirm(system)
  const handle = newHandle()
  const mail = `${handle}@example.com`
  await page.goto('/')
  // On a phone the keyboard would cover what else one can do.
  await expect(isMobile ? page.getByRole('region', { name: 'Sign in' }) : page.getByLabel('Brixholm Handle')).toBeFocused()
  await page.getByRole('button', { name: 'Sign up' }).click()
  const form = onTop(page)
  await form.getByRole('button', { name: 'Signup' }).click()
  expect(await readMessage(page)).toBe('Brixholm Handle can not be null')
  await expect(form.getByLabel('Brixholm Handle:')).toBeFocused()

  await form.getByLabel('Business Name:').fill('North Gate Security')
  await form.getByLabel('Brixholm Handle:').fill(taken.handle)
  await form.getByLabel('Admin ID:').fill('admin')
  await form.getByLabel('Password:').fill('north-gate-1')
  await page.keyboard.press('Enter')
  expect(await readMessage(page)).toContain('already taken')
  await form.getByLabel('Brixholm Handle:').fill(handle)
  await page.keyboard.press('Enter')

  await onTop(page).getByLabel('Email ID of Administrator').fill(mail)
  await onTop(page).getByRole('button', { name: 'Verify' }).last().click()
  await expect(page).toHaveTitle('Verify Code - Brixholm')
  await expect(onTop(page)).toContainText(`4 digit verification code is in the newest file of the folder ${system.outbox}`)
  const code = await codeFor(system, mail)
  await onTop(page).getByLabel('Signup Code').fill(otherThan(code))
  await page.keyboard.press('Enter')
  expect(await readMessage(page)).toBe('This code is wrong.')
  await onTop(page).getByLabel('Signup Code').fill(code)
  await page.keyboard.press('Enter')

  await expect(onTop(page).getByRole('button', { name: 'Verified' })).toBeDisabled()
  await expect(onTop(page).getByLabel('Email ID of Administrator')).toHaveValue(mail)
  await onTop(page).getByRole('button', { name: 'Next' }).click()
  await expectHome(page)
  await expect(tile(page, 'Employees').locator('ion-icon')).toBeVisible()
})

test('a wrong password gives one sentence; signing in and out reaches every tab and leaves nothing behind', async ({
  page,
  context,
  system,
}) => {
  const firm = await makeFirm(system)
  await page.goto('/')
  await signIn(page, { ...firm, password: 'wrong' })
  expect(await readMessage(page)).toBe('Brixholm Handle, Employee Id or Password is wrong.')
  await expect(page.getByLabel('Employee Id')).toHaveValue(firm.admin)
  const otherTab = await context.newPage()
  await otherTab.goto('/')
  await expect(otherTab.getByRole('button', { name: 'Sign In' })).toBeVisible()
  await signIn(page, firm)
  await expectHome(page)
  await expectHome(otherTab)

  await signOut(page)
  for (const tab of [page, otherTab]) await expect(tab.getByRole('button', { name: 'Sign In' })).toBeVisible()
  expect(await page.evaluate(() => Object.keys(localStorage))).toEqual([])
})

test('a new password replaces the old one, and a code replaces a forgotten one', async ({ page, system }) => {
  const handle = newHandle()
  const mail = `${handle}@example.com`
  const firm = await makeFirm(system, handle, { emailId: mail })
  await page.goto('/')
  await signIn(page, firm)
  await expectHome(page)
  await openSettings(page, 'Change Password')
  await onTop(page).getByRole('button', { name: 'Update' }).click()
  expect(await readMessage(page)).toBe('Invalid input')
  await onTop(page).getByLabel('Password', { exact: true }).fill('south-gate-2')
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByRole('button', { name: 'My Profile' })).toBeVisible()

  await page.evaluate(() => localStorage.clear())
  await page.reload()
  await signIn(page, firm)
  expect(await readMessage(page)).toContain('is wrong')
  await signIn(page, { ...firm, password: 'south-gate-2' })
  await expectHome(page)

  await page.evaluate(() => localStorage.clear())
  await page.reload()
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await onTop(page).getByLabel('Brixholm Handle').fill(handle)
  await onTop(page).getByLabel('Employee Id').fill(firm.admin)
  await onTop(page).getByText('Email', { exact: true }).click()
  await onTop(page).getByLabel('Email address').fill(mail)
  await page.keyboard.press('Enter')
  await onTop(page)
    .getByLabel('Signup Code')
    .fill(await codeFor(system, mail))
  await page.keyboard.press('Enter')
  await onTop(page).getByLabel('Password', { exact: true }).fill('west-gate-3')
  await page.keyboard.press('Enter')
  await expectHome(page)
})

test('a session that ends on the server leads to the login page, which says why; only the same user finds his pages', async ({
  page,
  system,
}) => {
  const firm = await makeFirm(system)
  const other = await makeFirm(system)
  const endSession = () =>
    page.evaluate(() => fetch('/logout', { method: 'POST', headers: { 'x-odbsessid': localStorage.getItem('ODBSESSID')! } }).then(() => {}))
  await page.goto('/')
  await signIn(page, firm)
  await tile(page, 'Attendance').click()
  await tile(page, 'Leaves').click()
  await expect(onTop(page).getByRole('heading', { name: 'Leaves' })).toBeVisible()

  await endSession()
  await page.reload()
  await expect(page.getByText('Your session has ended. Please sign in again.')).toBeVisible()
  await signIn(page, firm)
  await expect(onTop(page).getByRole('heading', { name: 'Leaves' })).toBeVisible()

  await endSession()
  await page.reload()
  await expect(page.getByText('Your session has ended. Please sign in again.')).toBeVisible()
  await signIn(page, other)
  await expectHome(page)
})
