import { chooseAction, configure, create, openSettings, press, rows, signOut } from './folders'
import { makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, filesOf, type Phone, takePhone, test } from './phone-shell'

const asha = {
  contactId: '7',
  name: { display: 'Asha Rao', given: 'Asha', family: 'Rao' },
  organization: { company: 'Acme', jobTitle: 'Manager' },
  phones: [{ type: 'mobile', number: '9876543210' }],
  postalAddresses: [{ type: 'work', street: '4 Dock Road', city: 'Pune' }],
}

/** Everything that the app asks a plugin for. */
async function askedOf(phone: Phone) {
  const asked: unknown[] = []
  await phone.context.exposeFunction('noteAsked', (method: string, options: unknown) => void asked.push([method, options]))
  await phone.context.addInitScript(() => {
    const { Capacitor: shell, noteAsked } = window as any
    const answer = shell.nativePromise
    shell.nativePromise = (plugin: string, method: string, options: unknown) => {
      noteAsked(method, options)
      return answer(plugin, method)
    }
  })
  return asked
}

test('a contact chosen on the phone becomes an account', async ({ browser, system }) => {
  const firm = await makeFirm(system)
  const phone = await takePhone(browser, system, { plugins: { Contacts: { pickContact: { contact: asha } } } })
  const page = await phone.start()
  await signIn(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'Import As Accounts')
  await press(page, 'Add Contact')
  await expect(onTop(page).getByRole('listitem')).toContainText('Acme 9876543210')
  await press(page, 'Back')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click()
  await expect(rows(page).filter({ hasText: 'Acme' })).toContainText('4 Dock Road')
  const { result } = await firm.ask('/txn/list', { filters: { doctypeId: 'addressbook' } })
  expect(result[0]).toMatchObject({ name: 'Acme', type: 'accounts', mobile: '9876543210', city: 'Pune', contactPerson: 'Asha Rao' })
  await phone.context.close()
})

test('a download opens in the program that the phone has for it, and leaves the phone with the person', async ({ browser, system }) => {
  const phone = await takePhone(browser, system, { plugins: { FileViewer: { openDocumentFromLocalPath: null } } })
  const asked = await askedOf(phone)
  const page = await phone.start()
  await signIn(page, await makeFirm(system))
  await tile(page, 'Employees').click()
  await tile(page, 'Employees').click()
  await chooseAction(page, 'Download Template')
  const download = page.waitForRequest(/\/files\//)
  await press(page, 'Download Template')
  expect(await (await download).headerValue('x-odbsessid')).toBeTruthy()
  await expect.poll(() => asked).toContainEqual(['openDocumentFromLocalPath', { path: expect.stringMatching(/\/download\.xlsx$/) }])
  expect(await filesOf(page, 'opened/')).toEqual(['download.xlsx'])
  await signOut(page)
  await expect(page.getByLabel('Brixholm Handle')).toBeVisible()
  expect(await filesOf(page, 'opened/')).toEqual([])
  await phone.context.close()
})

test('a scanned code stands in the form', async ({ browser, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, { 'devices.enabled': true })
  const phone = await takePhone(browser, system, { plugins: { CapacitorBarcodeScanner: { scanBarcode: { ScanResult: 'GATE-7' } } } })
  const page = await phone.start()
  await signIn(page, firm)
  await tile(page, 'Custom Folders').click()
  await tile(page, 'Devices').click()
  await onTop(page).getByRole('button', { name: 'New Devices' }).first().click()
  await press(page, 'Scan')
  await expect(onTop(page).getByLabel('id', { exact: true })).toHaveValue('GATE-7')
  await phone.context.close()
})

test('a map opens in the phone app, too', async ({ phone, system }) => {
  const firm = await makeFirm(system)
  const page = await phone.start()
  await signIn(page, firm)
  await openSettings(page, 'Contacts')
  await chooseAction(page, 'Location Dashboard')
  await expect(onTop(page).locator('.leaflet-container')).toBeVisible()
})

test('a guard whose phone does not give its camera learns where to allow it', async ({ browser, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password, groups: ['guards'] })
  const phone = await takePhone(browser, system, { plugins: { BackgroundGeolocation: { checkPermissions: { location: 'granted' } } } })
  await phone.context.grantPermissions(['geolocation'])
  await phone.context.setGeolocation({ latitude: 19.07, longitude: 72.88 })
  const page = await phone.start()
  await signIn(page, { ...firm, admin: 'ravi' })
  await tile(page, 'Attendance Verification').click()
  expect(await readMessage(page)).toContain('Allow "Camera" for Brixholm in the settings of your phone')
  await expect(tile(page, 'Attendance Verification')).toBeVisible()
  await phone.context.close()
})
