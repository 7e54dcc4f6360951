import type { Page } from '@playwright/test'
import { makePartners } from './folders'
import { makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, test } from './system'

const messages = (page: Page) => onTop(page).getByRole('main').getByRole('listitem')
const press = (page: Page, name: string) => onTop(page).getByRole('button', { name, exact: true }).click()
const trick = '<img src=x onerror=alert(1)>'

test('a folder that is offered is taken from the inbox, and lies among the tiles', async ({ page, system }) => {
  const { owner, partner, offer } = await makePartners(system)
  await offer('holidays', { label: trick })
  const marks: unknown[] = []
  page.on('request', (request) => request.url().endsWith('/notifications/applyTransaction') && marks.push(request.postDataJSON().userInput))
  page.on('dialog', () => marks.push('a script ran'))
  await page.goto('/')
  await signIn(page, partner)
  await tile(page, 'Business').click()
  await tile(page, 'Notifications').click()
  await expect(messages(page)).toContainText([`has shared "${trick}" folder with your business.`])
  await expect(messages(page)).toContainText('not read')
  await messages(page).focus()
  await page.keyboard.press('Enter')
  await expect(onTop(page)).toContainText('Would you like to see this folder in your folders list ?')

  await page.route('**/settings/applyTransaction', (route) => route.abort(), { times: 1 })
  await press(page, 'Yes')
  expect(await readMessage(page)).toBe('No network connection')
  await press(page, 'Yes')
  await expect(messages(page)).not.toContainText('not read')
  expect(marks).toEqual([{ attributes: { read: true } }, { attributes: { allowUserAction: false } }])

  await messages(page).getByRole('button').click()
  await expect(onTop(page)).toContainText('Would you like to see this folder')
  await expect(onTop(page).getByRole('button', { name: 'Yes' })).toHaveCount(0)
  await press(page, 'Back')
  await press(page, 'Back')
  await tile(page, 'Partners').click()
  await press(page, `Shared with you Guards of ${owner.handle}`)
  await expect(tile(page, `Shared with you ${trick}`)).toBeVisible()
})

test('a message stays until its confirmation has arrived', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await page.goto('/')
  await signIn(page, firm)
  await press(page, 'Notifications')
  await expect(onTop(page)).toContainText('No messages yet.')
  const userInput = { srcAccountContainerAddressbookId: '' }
  await firm.ask('/txn/apply', { txnId: 'applyPartnership', id: null, userInput, doctypeId: 'addressbook' })
  await page.reload()
  await messages(page).getByRole('button').click()
  await expect(onTop(page)).toContainText('Your partnership code is')

  await page.route('**/notifications/applyTransaction', (route) => route.abort(), { times: 1 })
  await press(page, 'Ok')
  expect(await readMessage(page)).toBe('No network connection')
  await press(page, 'Ok')
  await messages(page).getByRole('button').click()
  await expect(onTop(page)).toContainText('Your partnership code is')
  await expect(onTop(page).getByRole('button', { name: 'Ok' })).toHaveCount(0)
})
