import type { Page } from '@playwright/test'
import { acceptFolder, create, makePartners } from './folders'
import { codeFor, expectHome, loseAnswer, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, type RunningSystem, test } from './system'

let numbers = 0

/** Somebody who is invited by his mobile number and signs in for the first time. */
async function arriveInvited(page: Page, system: RunningSystem, { breaks = false, isActivated = false } = {}) {
  const firm = await makeFirm(system)
  const mobile = String(9_000_000_000 + process.pid * 1000 + ++numbers)
  const apply = (txnId: string, id: number | null, userInput = {}) =>
    firm.ask('/txn/apply', { txnId, id, userInput, doctypeId: 'addressbook' })
  const [{ id }] = await apply('createTeamMember', null, { name: 'Mira', mobile })
  if (isActivated) await apply('teamActivate', id)
  await page.goto('/')
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await onTop(page).getByLabel('Brixholm Handle').fill('brixholm')
  await onTop(page).getByLabel('Employee Id').fill(mobile)
  await onTop(page).getByLabel('Mobile number').fill(mobile)
  await onTop(page).getByRole('button', { name: 'Send code' }).click()
  await onTop(page)
    .getByLabel('Signup Code')
    .fill(await codeFor(system, mobile))
  await onTop(page).getByRole('button', { name: 'Verify' }).click()
  await onTop(page).getByLabel('Password', { exact: true }).fill('my-secret-1')
  const setPassword = onTop(page).getByRole('button', { name: 'Set Password' })
  if (breaks) {
    await loseAnswer(page, '**/setPassword')
    await setPassword.click()
    expect(await readMessage(page)).toBe('No network connection')
  }
  await setPassword.click()
  await onTop(page)
    .getByRole('button', { name: /You have been invited to join Guards of/ })
    .click()
}

test('an invited person joins the team and stands on its home screen, although his line breaks after each step', async ({
  page,
  system,
}) => {
  await arriveInvited(page, system, { breaks: true })
  await loseAnswer(page, '**/txn/apply')
  await onTop(page).getByRole('button', { name: 'Accept' }).click()
  expect(await readMessage(page)).toBe('No network connection')
  await onTop(page).getByRole('button', { name: 'Accept' }).click()
  await expectHome(page)
})

test('who was taken into the team before his first sign-in reads how he comes there', async ({ page, system }) => {
  await arriveInvited(page, system, { isActivated: true })
  await onTop(page).getByRole('button', { name: 'Accept' }).click()
  expect(await readMessage(page)).toContain('gives you your Employee Id and password')
  await expect(onTop(page).getByRole('button', { name: 'Accept' })).toHaveCount(0)
})

test('a person without a business is told what is missing and sets one up without signing in again', async ({ page, system }) => {
  await arriveInvited(page, system)
  await onTop(page).getByRole('button', { name: 'Decline' }).click()
  const setUp = onTop(page).getByRole('button', { name: 'Setup Business' })
  await setUp.click()
  expect(await readMessage(page)).toBe('Business Name can not be empty')
  await onTop(page).getByLabel('Business Name').fill('Miras Guards')
  await setUp.click()
  expect(await readMessage(page)).toBe('User Name can not be empty')
  await onTop(page).getByLabel('User Name').fill('mira')
  await onTop(page).getByLabel('ERP').uncheck()
  await setUp.click()
  expect(await readMessage(page)).toBe('Modules list can not be empty')
  await onTop(page).getByLabel('ERP').check()
  await setUp.click()
  await expectHome(page)
})

test('a folder that another firm shares opens with its records, also after a reload, and the own one keeps its own', async ({
  page,
  system,
}) => {
  const { owner, partner, offer } = await makePartners(system)
  await create(owner.ask, 'holidays', 'Day of the owner')
  await create(partner.ask, 'holidays', 'Day of the partner')
  await offer('holidays')
  await acceptFolder(partner.ask)

  await page.goto('/')
  await signIn(page, partner)
  await tile(page, 'Partners').click()
  const container = onTop(page).getByRole('button', { name: `Guards of ${owner.handle}` })
  await expect(container.getByLabel('Shared with you')).toBeVisible()
  await container.click()
  await onTop(page).getByRole('button', { name: 'Business Holidays' }).click()
  await expect(onTop(page).getByText('Day of the owner')).toBeVisible()
  await page.reload()
  await expect(onTop(page).getByText('Day of the owner')).toBeVisible()

  await page.evaluate(() => localStorage.removeItem('viewStateStack'))
  await page.reload()
  await tile(page, 'Business').click()
  await tile(page, 'Business Holidays').click()
  await expect(onTop(page).getByText('Day of the partner')).toBeVisible()
  await expect(onTop(page).getByText('Day of the owner')).toHaveCount(0)
})
