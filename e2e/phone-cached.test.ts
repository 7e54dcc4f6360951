import type { Page } from '@playwright/test'
import { acceptFolder, configure, create, makePartners, openSettings, press, rows, settingsOf, signOut } from './folders'
import { type Ask, expectHome, type Firm, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, filesOf, type Phone, readFiles, test } from './phone-shell'

const shellFiles = ['rowset-businesses.json', 'rowset-employees.json']
const contactFiles = ['rowset-addressbookList_accounts.json', 'rowset-addressbookList_team.json']
const expectKept = (page: Page, ...names: string[]) => expect.poll(() => filesOf(page, 'rowset-')).toEqual(names)

const expectInSettings = (page: Page, text: string) =>
  expect.poll(async () => (await readFiles(page, 'rowset-'))['rowset-businesses.json']).toContain(text)

async function signInOn(phone: Phone, firm: Firm): Promise<Page> {
  const page = await phone.start()
  await signIn(page, firm)
  await expectHome(page)
  return page
}

const addContact = ({ ask }: { ask: Ask }, name: string) =>
  ask('/txn/apply', { txnId: 'createAccount', id: null, userInput: { name }, doctypeId: 'addressbook' })

test('after one start with a connection people and folders are there without one', async ({ phone, system }) => {
  const { owner, partner: firm, offer } = await makePartners(system)
  await offer('holidays')
  await acceptFolder(firm.ask)
  for (const name of ['Green Mill', 'Harbour (east)', 'Bakery']) await addContact(firm, name)
  let page = await signInOn(phone, firm)
  await openSettings(page, 'Contacts')
  await expect(rows(page)).toHaveCount(4)
  await expectKept(page, ...contactFiles, ...shellFiles)
  await expectInSettings(page, 'partnerEnv')
  await page.close()

  await phone.flightMode(true)
  page = await phone.start()
  await expect(rows(page)).toHaveCount(4)
  await onTop(page).getByRole('searchbox').pressSequentially('(')
  await expect(rows(page)).toContainText(['Harbour (east)'])
  await page.getByRole('tab', { name: 'Team' }).click()
  await expect(rows(page)).toContainText(['admin'])
  await press(page, 'Home')
  await tile(page, 'Partners').click()
  await press(page, `Shared with you Guards of ${owner.handle}`)
  await expect(tile(page, 'Shared with you Business Holidays')).toBeVisible()
})

test('a new folder comes with the next start, while somebody types, and stays without a connection', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  let page = await signInOn(phone, firm)
  await expectKept(page, ...shellFiles)
  await page.close()
  await configure(firm.ask, { rounds: { ...(await settingsOf(firm.ask, 'blank')), id: 'rounds', label: 'Rounds' } }, 'create')

  let answer = () => {}
  await phone.context.route('**/shells/list*', async (route) => {
    await new Promise<void>((resolve) => (answer = resolve))
    await route.continue()
  })
  page = await phone.start()
  await tile(page, 'Invoices').click()
  await onTop(page).getByRole('banner').getByRole('button', { name: 'New Invoices' }).click()
  const name = onTop(page).getByLabel('Name', { exact: true })
  await name.pressSequentially('Half a')
  const settings = page.waitForResponse('**/shells/business-env-list*')
  answer()
  await settings
  await expectInSettings(page, 'Rounds')
  await name.pressSequentially(' name')
  await expect(name).toHaveValue('Half a name')
  await page.close()

  await phone.flightMode(true)
  page = await phone.start()
  await press(page, 'Home')
  await tile(page, 'Custom Folders').click()
  await expect(tile(page, 'Rounds')).toBeVisible()
})

test('who signs out takes his lists along, and "Reload" fetches them anew', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'asha', { employeeName: 'Asha', password: firm.password, groups: ['admin'] })
  await addContact(firm, 'Green Mill')
  const page = await signInOn(phone, firm)
  await openSettings(page, 'Contacts')
  await expect(rows(page)).toHaveCount(2)
  await expectKept(page, ...contactFiles, ...shellFiles)

  await press(page, 'Home')
  await openSettings(page)
  await phone.flightMode(true)
  await press(page, 'Reload')
  expect(await readMessage(page)).toBe('Unable to delete cache in offline mode')
  await phone.flightMode(false)
  await press(page, 'Reload')
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  await press(page, 'Home')
  await expectHome(page)
  await expectKept(page, ...shellFiles)

  await signOut(page)
  await expect(page.getByLabel('Brixholm Handle')).toBeVisible()
  await expectKept(page)
  await signIn(page, { ...firm, admin: 'asha' })
  await expectHome(page)
})

test('nothing stays on the phone of somebody who has left the firm', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  const asha = await create(firm.ask, 'employees', 'asha', { employeeName: 'Asha', password: firm.password, groups: ['admin'] })
  const page = await signInOn(phone, { ...firm, admin: 'asha' })
  await expectKept(page, ...shellFiles)
  await firm.ask('/txn/apply', { doctypeId: 'employees', txnId: 'delete', id: asha.id })
  await tile(page, 'Invoices').click()
  await expect(page.getByLabel('Brixholm Handle')).toBeVisible()
  await expectKept(page)
})
