import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { create, makePartners, press } from './folders'
import { expectHome, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { announce, expect, takePhone, test } from './phone-shell'
import type { RunningSystem } from './system'

const appId = '123456789012'
const plugin = (receive: string) => ({
  PushNotifications: { checkPermissions: { receive }, requestPermissions: { receive: 'granted' }, register: {} },
})

/** What the system has sent to a phone. */
const sentTo = ({ outbox }: RunningSystem, pushId: string) =>
  readdirSync(outbox)
    .filter((name) => name.includes('-push-') && name.endsWith('.json'))
    .map((name) => JSON.parse(readFileSync(join(outbox, name), 'utf8')))
    .filter(({ to }) => to === pushId)

/** The push service gives the phone its id, and the server is told. */
async function register(page: Page, pushId: string) {
  const told = page.waitForResponse((reply) => reply.url().endsWith('/updateAppRegistration'))
  const giving = setInterval(() => announce(page, 'PushNotifications', 'registration', { value: pushId }), 200)
  expect((await told).status()).toBe(200)
  clearInterval(giving)
}

let taps = 0
const tap = (page: Page, deepLink: unknown) => {
  const notification = { id: `message-${++taps}`, data: { deepLink } }
  return announce(page, 'PushNotifications', 'pushNotificationActionPerformed', { actionId: 'tap', notification })
}

test('a message for the locked screen opens the offer, and "Yes" brings the folder', async ({ browser, system }) => {
  const { owner, partner, offer } = await makePartners(system)
  const phone = await takePhone(browser, system, { plugins: plugin('prompt'), settings: { appId } })
  const page = await phone.start()
  await signIn(page, partner)
  expect(await readMessage(page)).toContain('invitations')
  await register(page, 'push-1')

  await offer('holidays', { label: 'Feast Days' })
  await expect.poll(() => sentTo(system, 'push-1')).toHaveLength(1)
  const [{ title, text, deepLink }] = sentTo(system, 'push-1')
  expect([title, text]).toEqual([
    `Guards of ${owner.handle}`,
    `Guards of ${owner.handle} has shared "Feast Days" folder with your business.`,
  ])

  const { id } = JSON.parse(deepLink)
  await announce(page, 'PushNotifications', 'pushNotificationReceived', { title, body: text, data: { deepLink } })
  for (const damaged of ['{', { serviceName: 'http', doctypeId: 'notifications', txnId: 'view', id }]) await tap(page, damaged)
  await expectHome(page)
  await tap(page, deepLink)
  await expect(onTop(page)).toContainText('Would you like to see this folder in your folders list ?')
  await press(page, 'Yes')
  await expectHome(page)
  await tap(page, deepLink)
  await expect(onTop(page)).toContainText('Would you like to see this folder')
  await expect(onTop(page).getByRole('button', { name: 'Yes' })).toHaveCount(0)
  await press(page, 'Back')
  await tile(page, 'Partners').click()
  await press(page, `Shared with you Guards of ${owner.handle}`)
  await expect(tile(page, 'Shared with you Feast Days')).toBeVisible()
  await phone.context.close()
})

test('a guard finds his home screen without a question, and is asked in his inbox', async ({ browser, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'ravi', password: firm.password, groups: ['guards'] })
  const phone = await takePhone(browser, system, { plugins: plugin('prompt'), settings: { appId } })
  const page = await phone.start()
  const isPast = page.waitForResponse('**/common/getMinSupportedAppVersion')
  await signIn(page, { ...firm, admin: 'ravi' })
  await isPast
  await tile(page, 'Attendance Verification').waitFor()
  await expect(page.getByRole('alertdialog')).toBeHidden()
  await press(page, 'Notifications')
  expect(await readMessage(page)).toContain('invitations')
  await register(page, 'push-2')
  await phone.context.close()
})
