import type { Page, Route } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import {
  acceptFolder,
  chooseAction,
  configure,
  create,
  field,
  lines,
  makePartners,
  pick,
  picture,
  press,
  signOut,
  type Values,
} from './folders'
import { type Ask, type Firm, loseAnswer, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { announce, expect, filesOf, test as onPhone, type Phone, pressBack, servicesOf, takePhone } from './phone-shell'

/** The form of a visit looks for its place. This phone has nothing against it. */
const plugins = { BackgroundGeolocation: { checkPermissions: { location: 'prompt' } } }
const test = onPhone.extend({
  phone: async ({ browser, system }, use) => {
    const phone = await takePhone(browser, system, { plugins })
    await use(phone)
    await phone.context.close()
  },
})

const visits = {
  'SVR.enabled': true,
  'SVR.customField.photos': { id: 'photos', label: 'Photos', type: 'media', allowMultiple: true, displayOrder: 1 },
}
/** A field that may get a rule after the phone has read the settings. */
const site = (rule: Values = {}) => ({ 'SVR.customField.site': { id: 'site', label: 'Site', type: 'text', displayOrder: 2, ...rule } })

const minute = 60_000

const open = async (page: Page, ...tiles: string[]) => {
  for (const name of tiles) await tile(page, name).click()
}

async function openVisits(phone: Phone, firm: Firm): Promise<Page> {
  const page = await phone.start()
  await signIn(page, firm)
  await open(page, 'Field Automation', 'SVR', 'Site Visit Reports')
  return page
}

async function writeVisit(page: Page, name: string, photos: string[] = []) {
  await chooseAction(page, 'New Site Visit Reports')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially(name)
  if (photos.length > 0) await field(page, 'photos').locator('input[type=file]').setInputFiles(photos.map(picture))
}

async function save(page: Page) {
  await press(page, 'Save')
  await expect(onTop(page).getByRole('button', { name: 'New Site Visit Reports' }).first()).toBeVisible()
}

async function openWaiting(page: Page) {
  await onTop(page).getByRole('button', { name: 'Home' }).click()
  await open(page, 'ERP', 'Business', 'Pending Txns')
}

/** What the office reads, oldest first. */
async function inOffice(ask: Ask): Promise<Values[]> {
  const { result } = await ask('/txn/list', { filters: { doctypeId: 'SVR' } })
  return result.reverse()
}
const namesInOffice = async (ask: Ask) => (await inOffice(ask)).map(({ name }) => name)

const line = (page: Page, name: string) => onTop(page).getByRole('listitem').filter({ hasText: name })

/** Cuts the file of a waiting record. */
const damage = (page: Page, name: string) =>
  page.evaluate(
    (name) =>
      new Promise<void>((resolve) => {
        const opening = indexedDB.open('Disc')
        opening.onsuccess = () => {
          const files = opening.result.transaction('FileStorage', 'readwrite').objectStore('FileStorage')
          const asking = files.getAll()
          asking.onsuccess = () => {
            const file = asking.result.find(({ path, content }) => path.includes('PendingTxn.') && atob(content).includes(name))
            const content = btoa(atob(file.content).slice(0, file.content.length / 3))
            files.put({ ...file, content }).onsuccess = () => resolve()
          }
        }
      }),
    name,
  )

test('a visit that is written in flight mode waits, also after a restart, and is in the office seconds after the connection is back', async ({
  phone,
  system,
}) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  let page = await openVisits(phone, firm)
  await expect.poll(() => filesOf(page, 'rowset-')).toHaveLength(2)
  await phone.flightMode(true)
  const begun = Date.now()
  await writeVisit(page, 'Broken gate', ['gate.png', 'lock.png'])
  await save(page)
  await expect(page.getByText('Saved on this phone. It is sent by itself.')).toBeVisible()
  await page.close()

  page = await phone.start()
  await openWaiting(page)
  await expect(line(page, 'Broken gate').getByRole('button')).toHaveCount(2)
  expect(await inOffice(firm.ask)).toEqual([])

  const landed = Date.now()
  await phone.flightMode(false)
  await expect(onTop(page).getByText('Nothing waits on this phone.')).toBeVisible()
  const [visit] = (await inOffice(firm.ask)) as any[]
  expect(valuesOf(visit).photos).toHaveLength(2)
  expect(Date.parse(visit.txnDate)).toBeGreaterThanOrEqual(begun)
  expect(Date.parse(visit.txnDate)).toBeLessThan(landed)
  expect(await filesOf(page)).toEqual([])
})

test('the state of the line at "Save" counts, and an answer that never comes makes no second record', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const page = await openVisits(phone, firm)
  await phone.flightMode(true)
  await writeVisit(page, 'Opened without a line')
  await phone.flightMode(false)
  // The phone corrects its clock with the connection.
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() - 600_000
  })
  await save(page)
  expect(await namesInOffice(firm.ask)).toEqual(['Opened without a line'])
  expect(await filesOf(page)).toEqual([])

  await writeVisit(page, 'Answer lost')
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  await page.route('**/txn/apply', loseAnswer, { times: 1 })
  await save(page)
  await expect.poll(() => filesOf(page)).toEqual([])
  expect(await namesInOffice(firm.ask)).toEqual(['Opened without a line', 'Answer lost'])

  // Who presses Back now cannot discard it any more.
  let goOn = () => {}
  const isHeld = new Promise<void>((resolve) => (goOn = resolve))
  await page.route('**/txn/apply', (route) => isHeld.then(() => route.continue()))
  await writeVisit(page, 'On its way')
  await press(page, 'Save')
  await expect(page.getByText('Saving ...')).toBeVisible()
  await pressBack(page)
  await expect(page.getByRole('alertdialog')).toContainText('Your changes are being saved.')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Leave' }).click()
  goOn()
  await expect.poll(() => namesInOffice(firm.ask)).toContain('On its way')
})

test('a visit that waits is still in its folder after a look at the folder beside it', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const page = await openVisits(phone, firm)
  await phone.flightMode(true)
  for (const name of ['One', 'Two', 'Three', 'Broken gate']) {
    await writeVisit(page, name)
    await save(page)
  }
  const waiting = onTop(page).getByRole('region', { name: 'Waits on this phone' })
  for (const folder of ['Employees', 'Site Visit Reports']) await chooseAction(page, folder)
  await expect(waiting).toContainText('Broken gate')

  // The list of all that waits opens above itself, too.
  await openWaiting(page)
  await expect(line(page, 'Broken gate')).toBeVisible()
  await (await servicesOf(page)).evaluate(({ navigator }) => navigator.push('partials/pendingtxns-list.html'))
  await expect(line(page, 'Broken gate')).toBeVisible()
  await press(page, 'Back')
  await expect(line(page, 'Broken gate')).toBeVisible()
})

test('a refused visit names its reason, and goes out with the others once it is corrected', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const page = await openVisits(phone, firm)
  await phone.flightMode(true)
  for (const name of ['Damaged', 'First', 'Second', 'Third']) {
    await writeVisit(page, name)
    await save(page)
  }
  await damage(page, 'Damaged')
  await configure(firm.ask, site({ validExpr: 'name != "Second" or site != null', validFailMsg: 'A site is needed.' }))
  await openWaiting(page)
  await expect(line(page, 'damaged')).toBeVisible()
  await phone.flightMode(false)
  await expect(line(page, 'Second')).toContainText('A site is needed.')
  await expect(line(page, 'First')).toBeHidden()
  await expect(line(page, 'Third')).toBeVisible()
  expect(await namesInOffice(firm.ask)).toEqual(['First'])
  await press(page, 'Sync')
  expect(await readMessage(page)).toBe('Unable to sync txns\nA site is needed.')

  await line(page, 'Second').getByRole('button', { name: 'Correct' }).click()
  await field(page, 'site').getByRole('textbox').pressSequentially('Gate 4')
  await press(page, 'Save')
  await expect.poll(() => namesInOffice(firm.ask)).toEqual(['First', 'Second', 'Third'])
  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  await line(page, 'damaged').click()
  await press(page, 'Delete')
  expect(await readMessage(page)).toContain('Are you sure you want to delete 1 Site Visit Reports')
  await expect(onTop(page).getByText('Nothing waits on this phone.')).toBeVisible()
})

test('on one phone everybody sends his own visits, and one for another firm reaches that firm', async ({ phone, system }) => {
  const { owner, partner: firm, offer } = await makePartners(system)
  await configure(firm.ask, visits)
  const [ravi, asha] = ['Ravi', 'Asha'].map((admin) => ({ ...firm, admin }))
  for (const { admin, password } of [ravi!, asha!])
    await create(firm.ask, 'employees', admin, { employeeName: admin, password, groups: ['team', 'admin'] })
  await configure(owner.ask, { 'SVR.enabled': true })
  await offer('SVR', { txns: ['list', 'view', 'create'] })
  await acceptFolder(firm.ask)

  let page = await openVisits(phone, ravi!)
  await phone.flightMode(true)
  await writeVisit(page, 'Of Ravi')
  await save(page)
  await configure(firm.ask, site({ validExpr: 'name != "Of Ravi"' }))
  await phone.flightMode(false)
  await expect(page.getByText('a record was refused')).toBeVisible()
  await signOut(page)
  await expect(onTop(page)).toContainText('1 record waits on this phone. It is sent when you sign in here again.')

  await signIn(page, asha!)
  await open(page, 'ERP', 'Partners', `Shared with you Guards of ${owner.handle}`, 'Shared with you Site Visit Reports')
  await phone.flightMode(true)
  await writeVisit(page, 'Of Asha')
  await save(page)
  await openWaiting(page)
  await expect(onTop(page).getByRole('listitem')).toHaveText([/Of Asha/])
  await page.close()
  await phone.flightMode(false)
  page = await phone.start()
  await expect.poll(() => namesInOffice(owner.ask)).toEqual(['Of Asha'])
  expect(await namesInOffice(firm.ask)).toEqual([])

  await configure(firm.ask, site())
  await signOut(page)
  await signIn(page, ravi!)
  await expect.poll(() => namesInOffice(firm.ask)).toEqual(['Of Ravi'])
  expect((await inOffice(firm.ask))[0]!.createdBy).toMatchObject([{ name: 'Ravi' }])
})

/** From now on nothing more can be written. */
async function fillUp(phone: Phone, page: Page) {
  const refuse = () => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('There is no room left.', 'QuotaExceededError')
    }
  }
  await phone.context.addInitScript(refuse)
  await page.evaluate(refuse)
}

test('three photos, a new password, a full phone and a line that comes and goes: the office has the visit once, and nobody writes it twice', async ({
  phone,
  system,
}) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const ravi = { ...firm, admin: 'Ravi' }
  const values = { employeeName: 'Ravi', password: firm.password, groups: ['team', 'admin'] }
  const { id } = await create(firm.ask, 'employees', 'Ravi', values)
  const page = await openVisits(phone, ravi)
  await expect(onTop(page)).toContainText('No Site Visit Reports yet.')
  await phone.flightMode(true)
  const photos = ['gate.png', 'lock.png', 'key.png']
  await writeVisit(page, 'Broken gate', photos)
  await save(page)
  await expect(onTop(page).getByRole('region', { name: 'Waits on this phone' })).toContainText('Broken gate')
  await expect(onTop(page)).toContainText('No other Site Visit Reports yet.')
  await writeVisit(page, 'Half written', photos)
  const password = 'west-gate-7'
  await firm.ask('/txn/apply', { txnId: 'edit', id, doctypeId: 'employees', userInput: { attributes: { customFields: { password } } } })

  await phone.flightMode(false)
  await expect(onTop(page)).toContainText('2 records wait on this phone. They are sent when you sign in here again.')
  await fillUp(phone, page)
  let tries = 0
  let uploads = 0
  page.on('requestfinished', (request) => request.method() === 'POST' && request.url().endsWith('/media/upload') && uploads++)
  await page.route('**/media/upload', (route) => (++tries % 2 === 0 ? route.abort() : route.continue()))
  await signIn(page, { ...ravi, password })
  await expect(async () => {
    await phone.flightMode(true)
    await phone.flightMode(false)
    await expect.poll(() => filesOf(page), { timeout: 2000 }).toEqual([])
  }).toPass()
  const inOrder = await inOffice(firm.ask)
  expect(inOrder.map(({ name }) => name)).toEqual(['Broken gate', 'Half written'])
  for (const visit of inOrder) expect(valuesOf(visit).photos).toHaveLength(3)
  // None of the six goes once more after it has arrived.
  expect(uploads).toBe(6)
})

test('a record that cannot be read is named, and goes when nobody wants it', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const page = await openVisits(phone, firm)
  await phone.flightMode(true)
  await writeVisit(page, 'Damaged')
  await save(page)
  await damage(page, 'Damaged')
  await phone.flightMode(false)
  await openWaiting(page)
  const question = page.getByRole('alertdialog')
  await press(page, 'Sync')
  await expect(question).toContainText(/A record of Site Visit Reports from \d+ \w+ \d{4}, .* is damaged/)
  await question.getByRole('button', { name: 'Keep' }).click()
  await expect(line(page, 'damaged')).toBeVisible()
  await press(page, 'Sync')
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => filesOf(page)).toEqual([])
})

test('a phone whose battery was empty says so before anybody writes, until its clock is set', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const page = await openVisits(phone, firm)
  await phone.flightMode(true)
  const setClock = (time: number) =>
    page.evaluate((time) => {
      const behind = Date.now() - time
      const { now } = Date
      // biome-ignore lint/suspicious/noGlobalAssign: the page's clock is what is set
      Date = class extends Date {
        constructor(...given: []) {
          super(...((given.length > 0 ? given : [now() - behind]) as []))
        }
        static override now = () => now() - behind
      } as DateConstructor
    }, time)
  await setClock(Date.parse('2020-01-03T06:00:00Z'))
  await chooseAction(page, 'New Site Visit Reports')
  await expect(onTop(page).getByRole('alert')).toHaveText('This phone says 3 January 2020. Please set its clock.')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Gate')
  await setClock(Date.now())
  await phone.flightMode(false)
  await expect(onTop(page).getByRole('alert')).toBeHidden()
  await save(page)
  await expect.poll(() => namesInOffice(firm.ask)).toEqual(['Gate'])
  expect(Math.abs(Date.parse(String((await inOffice(firm.ask))[0]!.txnDate)) - Date.now())).toBeLessThan(25 * 3600_000)
})

test('a visit that is saved after the session has ended goes out when its writer signs in again', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, visits)
  const page = await openVisits(phone, firm)
  await writeVisit(page, 'Late', ['gate.png'])
  await page.evaluate(() => localStorage.setItem('ODBSESSID', 'ended'))
  await press(page, 'Save')
  await signIn(page, firm)
  await expect.poll(() => namesInOffice(firm.ask)).toEqual(['Late'])
})

test('a leave that is half written when the phone ends the app comes back when its writer signs in, and to nobody else', async ({
  phone,
  system,
}) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, { 'leaves.customField.photos': { ...visits['SVR.customField.photos'] } })
  const [ravi, asha] = ['Ravi', 'Asha'].map((admin) => ({ ...firm, admin }))
  for (const { admin, password } of [ravi!, asha!])
    await create(firm.ask, 'employees', admin, { employeeName: admin, password, groups: ['team', 'admin'] })
  const name = (page: Page) => onTop(page).getByLabel('Name', { exact: true })

  let page = await phone.start()
  await signIn(page, ravi!)
  await open(page, 'Attendance', 'Leaves')
  await chooseAction(page, 'New Leaves')
  await pick(page, 'employeeId', 'Ravi')
  await name(page).pressSequentially('To my village')
  await field(page, 'photos').locator('input[type=file]').setInputFiles(picture('ticket.png'))
  await page.evaluate(() => localStorage.setItem('ODBSESSID', 'ended'))
  await press(page, 'Save')
  await expect(page.getByRole('alertdialog')).toContainText('Your session has ended, Ravi.')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(2)
  await page.close()

  page = await phone.start()
  await signIn(page, asha!)
  await expect(tile(page, 'Attendance')).toBeVisible()
  await expect(name(page)).toHaveCount(0)
  await signOut(page)
  await signIn(page, ravi!)
  await expect(name(page)).toHaveValue('To my village')
  await press(page, 'Save')
  await expect.poll(async () => (await firm.ask('/txn/list', { filters: { doctypeId: 'leaves' } })).result).toHaveLength(1)
  const [leave] = (await firm.ask('/txn/list', { filters: { doctypeId: 'leaves' } })).result
  expect(leave.name).toBe('To my village')
  expect(valuesOf(leave).photos).toHaveLength(1)
  expect(await filesOf(page, 'LeftPage')).toEqual([])
})

test('a leave whose answer never comes is still in its form after the phone has ended the app, and is stored once', async ({
  phone,
  system,
}) => {
  const firm = await makeFirm(system)
  let page = await phone.start()
  await signIn(page, firm)
  await open(page, 'Attendance', 'Leaves')
  await chooseAction(page, 'New Leaves')
  await pick(page, 'employeeId', 'admin')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('To my village')
  await page.clock.install()
  const isStored = new Promise((resolve) => page.route('**/txn/apply', (route) => void route.fetch().then(resolve), { times: 1 }))
  await press(page, 'Save')
  await isStored
  await page.clock.fastForward(minute)
  expect(await readMessage(page)).toContain('Nothing is lost')
  await announce(page, 'App', 'pause')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(1)
  await announce(page, 'App', 'resume')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(0)
  await announce(page, 'App', 'pause')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(1)
  await page.close()

  page = await phone.start()
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('To my village')
  // What is saved while nobody looks does not open again.
  let goOn = () => {}
  const isHeld = new Promise<void>((resolve) => (goOn = resolve))
  await page.route('**/txn/apply', (route) => isHeld.then(() => route.continue()))
  await press(page, 'Save')
  await announce(page, 'App', 'pause')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(1)
  goOn()
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(0)
  await expect(line(page, 'To my village')).toHaveCount(1)
  expect((await firm.ask('/txn/list', { filters: { doctypeId: 'leaves' } })).result).toHaveLength(1)
})

test('a line that is corrected after a lost answer is stored once, also when the phone has ended the app meanwhile', async ({
  phone,
  system,
}) => {
  const firm = await makeFirm(system)
  const invoiceItems = [{ description: 'Gate', dailyRate: 10_000, attendanceDays: 1 }]
  await create(firm.ask, 'invoices', 'August', { invoiceItems })
  const type = async (page: Page, label: string, text: string) => {
    await onTop(page).getByLabel(label, { exact: true }).selectText()
    await page.keyboard.type(text)
  }
  let page = await phone.start()
  await signIn(page, firm)
  await open(page, 'Invoices')
  await line(page, 'August').click()
  await field(page, 'invoiceItems').getByRole('button', { name: 'Add' }).click()
  for (const [label, text] of Object.entries({ 'Daily Rate': '20000', 'Attendance Days': '1' })) await type(page, label, text)
  await press(page, 'Done')
  await loseAnswer(page, '**/txn/apply')
  await press(page, 'Save')
  expect(await readMessage(page)).toContain('Nothing is lost')
  await announce(page, 'App', 'pause')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(1)
  await page.close()

  page = await phone.start()
  await lines(page, 'invoiceItems').nth(1).click()
  await type(page, 'Daily Rate', '21000')
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(line(page, 'August')).toBeVisible()
  const [invoice] = (await firm.ask('/txn/list', { filters: { doctypeId: 'invoices' } })).result
  expect(valuesOf<{ invoiceItems: object[] }>(invoice).invoiceItems).toMatchObject([{ dailyRate: 10_000 }, { dailyRate: 21_000 }])
})

test('a site that was taken out of a new customer stays out when the phone has ended the app', async ({ phone, system }) => {
  let page = await phone.start()
  await signIn(page, await makeFirm(system))
  await open(page, 'Partners', 'Customers')
  await chooseAction(page, 'New Partners')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('North Mill')
  for (const site of ['Gate', 'Yard']) {
    await field(page, 'locationItems').getByRole('button', { name: '+ Add' }).click()
    await onTop(page).getByLabel('Location Code').pressSequentially(site)
    await press(page, 'Done')
  }
  await lines(page, 'locationItems').filter({ hasText: 'Yard' }).getByRole('button', { name: 'Remove' }).click()
  await expect(lines(page, 'locationItems')).toHaveText([/Gate/])
  await announce(page, 'App', 'pause')
  await expect.poll(() => filesOf(page, 'LeftPage')).toHaveLength(1)
  await page.close()

  page = await phone.start()
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('North Mill')
  await expect(lines(page, 'locationItems')).toHaveText([/Gate/])
})
