import type { Page } from '@playwright/test'
import { configure, create, press, rows, settingsOf } from './folders'
import { type Ask, expectHome, type Firm, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, type Phone, test } from './phone-shell'

/** The lists that lie on the phone, as texts by the names of their files. */
const keptLists = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<Record<string, string>>((resolve) => {
        const opening = indexedDB.open('Disc')
        opening.onsuccess = () => {
          const asking = opening.result.transaction('FileStorage').objectStore('FileStorage').getAll()
          const lists = () => asking.result.filter(({ path }) => path.includes('rowset-'))
          asking.onsuccess = () =>
            resolve(Object.fromEntries(lists().map(({ path, content }) => [path.replace(/.*\//, ''), atob(content)])))
        }
      }),
  )

const shellFiles = ['rowset-businesses.json', 'rowset-employees.json']
const contactFiles = ['rowset-addressbookList_accounts.json', 'rowset-addressbookList_team.json']
const expectKept = (page: Page, ...names: string[]) =>
  expect(async () => expect(Object.keys(await keptLists(page)).sort()).toEqual(names)).toPass()

const expectInSettings = (page: Page, text: string) =>
  expect(async () => expect((await keptLists(page))['rowset-businesses.json']).toContain(text)).toPass()

async function signInOn(phone: Phone, firm: Firm): Promise<Page> {
  const page = await phone.start()
  await signIn(page, firm)
  await expectHome(page)
  return page
}

async function choose(page: Page, entry: 'Settings' | 'Logout') {
  await press(page, 'Settings')
  await page.getByRole('menuitem', { name: entry }).click()
}

async function openContacts(page: Page) {
  await choose(page, 'Settings')
  await press(page, 'Contacts')
}

const addContact = ({ ask }: { ask: Ask }, name: string) =>
  ask('/txn/apply', { txnId: 'createAccount', id: null, userInput: { name }, doctypeId: 'addressbook' })

test('after one start with a connection people and folders are there without one', async ({ phone, system }) => {
  const [firm, owner] = [await makeFirm(system), await makeFirm(system)]
  await shareFolder(owner, firm)
  for (const name of ['Green Mill', 'Harbour (east)', 'Bakery']) await addContact(firm, name)
  let page = await signInOn(phone, firm)
  await openContacts(page)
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
  await openContacts(page)
  await expect(rows(page)).toHaveCount(2)
  await expectKept(page, ...contactFiles, ...shellFiles)

  await press(page, 'Home')
  await choose(page, 'Settings')
  await phone.flightMode(true)
  await press(page, 'Reload')
  expect(await readMessage(page)).toBe('Unable to delete cache in offline mode')
  await phone.flightMode(false)
  await press(page, 'Reload')
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  await press(page, 'Home')
  await expectHome(page)
  await expectKept(page, ...shellFiles)

  await choose(page, 'Logout')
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

async function shareFolder(owner: { ask: Ask }, partner: { ask: Ask; handle: string }) {
  await create(owner.ask, 'partners', 'Partner', { bxhandle: partner.handle, groups: ['customers'] })
  await configure(owner.ask, {
    'holidays.txn': { list: { id: 'list', sharedGroups: ['customers'] }, view: { id: 'view', sharedGroups: ['customers'] } },
  })
  const [offer] = (await partner.ask('/notifications/list')).result
  await partner.ask('/settings/applyTransaction', { txnId: 'subscribeFolder', userInput: offer.attributes })
}
