import type { Page } from '@playwright/test'
import { pressAtOnce } from './fast-keys'
import {
  acceptFolder,
  chooseAction,
  configure,
  create,
  field,
  lines,
  makeFolder,
  openFolder,
  openSettings,
  pick,
  press,
  rows,
  settingsOf,
  type Values,
} from './folders'
import { loseAnswer, makeFirm, onTop, readMessage, tile } from './people'
import { expect, test } from './system'

/** Types like a person, key by key. */
async function type(page: Page, label: string, text: string) {
  await onTop(page).getByLabel(label, { exact: true }).click()
  await page.keyboard.press('End')
  await page.keyboard.type(text)
}

const choose = (page: Page, id: string, option: string) => field(page, id).locator('select').selectOption({ label: option })

const answer = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()

const goHome = (page: Page) => onTop(page).getByRole('button', { name: 'Home' }).first().click()

async function addField(page: Page, id: string, label: string, kind: string, options?: () => Promise<unknown>) {
  await press(page, 'Add Field')
  await type(page, 'Name', id)
  await type(page, 'Display Name', label)
  await choose(page, 'type', kind)
  await options?.()
  await press(page, 'Save')
  await expect(onTop(page).locator('.ordered-list')).toContainText(label)
}

test('whoever saves a new field again after a lost answer has it once', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Leaves', 'Fields', 'Add Field')
  await type(page, 'Name', 'gate')
  await type(page, 'Display Name', 'Gate')
  await choose(page, 'type', 'Text')
  await loseAnswer(page, '**/settings/applyTransaction')
  await press(page, 'Save')
  expect(await readMessage(page)).toContain('No network connection')
  await press(page, 'Save')
  await expect(onTop(page).locator('.ordered-list').getByText('Gate', { exact: true })).toHaveCount(1)
})

test('an administrator makes a folder of his own, and a record in it reads the same after a reload', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi' })
  await openFolder(page, firm)
  await openSettings(page, 'Data sources', 'Add datasource')
  await type(page, 'Name', 'results')
  await press(page, '+ Add')
  await page.keyboard.type('Good')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Bad')
  await press(page, 'Save')
  await expect(onTop(page)).toContainText('Results')
  await press(page, 'Back')

  await press(page, 'Folder Settings')
  await press(page, 'New Folder')
  await type(page, 'Name', 'visits')
  await type(page, 'Display Name', 'Visits')
  await press(page, 'Create')
  await press(page, 'Visits')
  await press(page, 'Fields')
  await expect(onTop(page)).toContainText('Visits has no fields yet')
  await addField(page, 'day', 'Day', 'Date')
  await addField(page, 'result', 'Result', 'Picker', async () => {
    await onTop(page).getByRole('button', { name: 'Simple Dropdown' }).click()
    await choose(page, 'datasource', 'Results')
    await press(page, 'Done')
  })
  await addField(page, 'who', 'Who', 'Picker', async () => {
    await onTop(page).getByRole('button', { name: 'Documents' }).click()
    await choose(page, 'datasource', 'EmployeeId')
    await press(page, 'Done')
  })
  await addField(page, 'items', 'Items', 'Recordset', async () => {
    await onTop(page).locator('.section-line').first().click()
    await press(page, '+ Add')
    await type(page, 'Name', 'qty')
    await type(page, 'Display Name', 'Qty')
    await choose(page, 'type', 'Number')
    await press(page, 'Save')
    await press(page, 'Done')
  })

  await goHome(page)
  await tile(page, 'Custom Folders').click()
  await tile(page, 'Visits').click()
  await chooseAction(page, 'New Visits')
  await type(page, 'Name', 'First')
  await field(page, 'day').locator('input').fill('2027-01-05')
  await choose(page, 'result', 'Bad')
  await pick(page, 'who', 'Ravi')
  await field(page, 'items').getByRole('button', { name: '+ Add' }).click()
  await type(page, 'Qty', '12')
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(rows(page).filter({ hasText: 'First' })).toBeVisible()
  await page.reload()
  await rows(page).filter({ hasText: 'First' }).click()
  await expect(field(page, 'day').locator('input')).toHaveValue('2027-01-05')
  await expect(field(page, 'result').getByRole('combobox')).toContainText('Bad')
  await expect(field(page, 'who')).toContainText('ravi')
  await expect(lines(page, 'items')).toContainText('12')
})

/** What the browser posts to change settings, from now on. */
function settingsWrites(page: Page): { txnId: string; userInput: { edits: Values } }[] {
  const posted: { txnId: string; userInput: { edits: Values } }[] = []
  page.on('request', (request) => request.url().endsWith('/settings/applyTransaction') && posted.push(request.postDataJSON()))
  return posted
}

const entry = (page: Page, name: string) =>
  onTop(page)
    .getByRole('listitem')
    .filter({ has: page.getByRole('button', { name, exact: true }) })

test('fields are hidden and moved, and a changed right is put back', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'recruitment', 'Old', { religion: 'x' })
  const posted = settingsWrites(page)
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Recruitment', 'Fields')
  const labels = () => onTop(page).locator('.ordered-list .label').allInnerTexts()
  await expect(onTop(page).locator('.ordered-list .label')).toHaveCount(85)
  const before = await labels()
  const moved = before[20]!
  await entry(page, moved)
    .getByRole('button', { name: 'Move up' })
    .evaluate(async (button: HTMLElement) => {
      for (let taps = 0; taps < 4; taps++) {
        button.click()
        await new Promise(requestAnimationFrame)
      }
    })
  expect((await labels())[16]).toBe(moved)
  await expect.poll(() => posted.length).toBe(1)
  expect(Object.keys(posted[0]!.userInput.edits)).toHaveLength(5)
  expect(Object.keys(posted[0]!.userInput.edits).every((path) => path.endsWith('.displayOrder'))).toBe(true)

  await entry(page, moved).getByRole('button', { name: moved }).click()
  await onTop(page).locator('.section-line').first().click()
  await onTop(page).getByRole('button', { name: 'Visible' }).click()
  await onTop(page).getByLabel('Visible', { exact: true }).press('Control+a')
  await page.keyboard.type('false')
  await press(page, 'Done')
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(entry(page, moved).getByRole('button', { name: 'Restore' })).toBeVisible()
  await expect(onTop(page).getByRole('button', { name: 'Delete' })).toHaveCount(0)
  await entry(page, moved).getByRole('button', { name: 'Restore' }).click()
  await answer(page, 'OK')
  await expect(entry(page, moved).getByRole('button', { name: 'Restore' })).toHaveCount(0)
  expect((await labels())[16]).toBe(moved)
})

test('a folder is switched on with its module, and off again', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Orders')
  await onTop(page).getByLabel('App enabled for business').check()
  await press(page, 'Apply')
  await goHome(page)
  await tile(page, 'Channel Automation').click()
  await tile(page, 'Orders').click()
  await onTop(page).locator('#orders').click()
  await create(firm.ask, 'orders', 'Boots')
  await expect(onTop(page).getByRole('button', { name: 'New Orders' }).first()).toBeVisible()

  await goHome(page)
  await openSettings(page, 'Module Settings')
  await onTop(page).getByLabel('Field Automation').check()
  await press(page, 'Update')
  await press(page, 'Folder Settings')
  await press(page, 'Orders')
  await onTop(page).getByLabel('App enabled for business').uncheck()
  await press(page, 'Apply')
  await goHome(page)
  await expect(tile(page, 'Field Automation')).toBeVisible()
  await expect(tile(page, 'Channel Automation')).toHaveCount(0)
  await openSettings(page, 'Module Settings')
  for (const label of ['ERP', 'Field Automation']) await onTop(page).getByLabel(label).uncheck()
  await press(page, 'Update')
  expect(await readMessage(page)).toBe('Invalid input')
})

test('options that are taken out stay where they were chosen, and numbers begin where one says', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const write = await makeFolder(ask, 'visits', 'Visits')
  const data = ['Good', 'Bad'].map((label) => ({ id: label.toLowerCase(), label }))
  await write({ 'resources.datasource.results': { id: 'results', data } })
  await write({ 'resources.sequence.visitNo': { id: 'visitNo', value: 0 } })
  await configure(ask, {
    'visits.customField.kind': { id: 'kind', label: 'Kind', type: 'select', datasource: 'results', textField: 'label', displayOrder: 1 },
    'visits.customField.no': { id: 'no', label: 'No', type: 'number', format: '%d', displayOrder: 2 },
  })
  await configure(ask, {
    'visits.txn.create': { id: 'create', label: 'Create', permissions: 'true', actions: 'no = seq.nextval("visitNo")' },
  })
  for (const name of ['One', 'Two', 'Three']) await create(ask, 'visits', name, { kind: 'bad' })

  await openFolder(page, firm)
  await openSettings(page, 'Sequences', 'VisitNo')
  await expect(onTop(page).getByLabel('Value')).toHaveValue('3')
  await onTop(page).getByLabel('Value').click()
  await page.keyboard.type('500')
  await press(page, 'Save')
  await expect(onTop(page)).toContainText('Add sequence')
  await press(page, 'Back')
  await press(page, 'Data sources')
  await press(page, 'Leave Status')
  await press(page, 'Remove Approved')
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('"Approved" is needed by "Approve" in Leaves.')
  await press(page, 'Back')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await press(page, 'Results')
  await press(page, 'Remove Bad')
  // A colleague adds one meanwhile.
  await write({ 'resources.datasource.results': { id: 'results', data: [...data, { id: 'fair', label: 'Fair' }] } })
  await press(page, 'Save')
  await expect(onTop(page)).toContainText('Add datasource')
  await press(page, 'Back')

  await press(page, 'Folder Settings')
  await press(page, 'Visits')
  await press(page, 'Fields')
  await press(page, 'Kind')
  await onTop(page).locator('.section-line').first().click()
  await field(page, 'allowMultiple').getByRole('switch').or(field(page, 'allowMultiple').getByRole('checkbox')).click()
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(onTop(page).locator('.ordered-list')).toContainText('Kind')

  await goHome(page)
  await tile(page, 'Custom Folders').click()
  await tile(page, 'Visits').click()
  await expect(rows(page).filter({ hasText: 'Three' })).toContainText('Bad')
  await rows(page).filter({ hasText: 'Three' }).click()
  await expect(field(page, 'kind').getByLabel('Bad')).toBeChecked()
  await press(page, 'Back')
  await chooseAction(page, 'New Visits')
  for (const label of ['Good', 'Fair']) await expect(field(page, 'kind').getByLabel(label)).toBeVisible()
  await expect(field(page, 'kind').getByRole('checkbox')).toHaveCount(2)
  await type(page, 'Name', 'Four')
  await press(page, 'Save')
  await expect(rows(page).filter({ hasText: 'Four' })).toContainText('501')
})

test('two administrators add a column each to one list', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeFolder(firm.ask, 'visits', 'Visits')
  const column = (id: string, label: string) => ({ id, label, type: 'text' })
  const columns = (...recordDef: object[]) =>
    configure(firm.ask, { 'visits.customField.items': { id: 'items', label: 'Items', type: 'recordset', displayOrder: 1, recordDef } })
  await columns(column('what', 'What'), column('size', 'Size'))
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Visits', 'Fields', 'Items')
  await onTop(page).locator('.section-line').first().click()
  await press(page, '+ Add')
  await type(page, 'Name', 'qty')
  await type(page, 'Display Name', 'Qty')
  await choose(page, 'type', 'Number')
  await press(page, 'Save')
  await press(page, 'Done')
  await columns(column('what', 'Thing'), column('size', 'Size'), column('colour', 'Colour'))
  await press(page, 'Save')
  await expect(onTop(page).locator('.ordered-list')).toContainText('Items')
  const { customField } = await settingsOf(firm.ask, 'visits')
  expect(customField.items.recordDef.map(({ label }: { label: string }) => label)).toEqual(['Thing', 'Size', 'Qty', 'Colour'])
})

test('a tap beside a name deletes nothing, half-written work is asked about, and what steps change is closed in forms', async ({
  page,
  system,
}) => {
  test.setTimeout(120_000)
  const firm = await makeFirm(system)
  const { ask } = firm
  const write = await makeFolder(ask, 'vehicles', 'Vehicles')
  await write({ 'resources.sequence.vehicleNo': { id: 'vehicleNo', value: 100 } })
  const no = { id: 'no', label: 'Vehicle Number', type: 'number', format: '%.2f', displayOrder: 1 }
  await configure(ask, { 'vehicles.customField.no': no })
  await configure(ask, { 'vehicles.customField.seats': { id: 'seats', label: 'Seats', type: 'number', displayOrder: 2 } })
  const approve = { id: 'approve', label: 'Approve', permissions: 'true', actions: 'no = seq.nextval("vehicleNo")' }
  await configure(ask, { 'vehicles.txn.approve': approve }, 'create')
  await create(ask, 'vehicles', 'Jeep')

  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Vehicles', 'Fields')
  await entry(page, 'Seats').click()
  await expect(onTop(page).getByLabel('Display Name')).toHaveValue('Seats')
  await press(page, 'Back')
  await press(page, 'Add Field')
  await expect(onTop(page).getByLabel('Display Name')).toBeVisible()
  await press(page, 'Back')
  await entry(page, 'Seats').click()
  await type(page, 'Display Name', ' inside')
  await press(page, 'Back')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await expect(entry(page, 'Seats')).toBeVisible()

  await press(page, 'Back')
  await press(page, 'Back')
  await press(page, 'Back')
  await press(page, 'Data sources')
  await press(page, 'Add datasource')
  await type(page, 'Name', 'bigVehicles')
  await choose(page, 'doctypeId', 'Vehicles')
  const rule = onTop(page).locator('.lexpr')
  for (const word of ['Seats', 'greater than (value)']) await rule.getByRole('button', { name: word, exact: true }).click()
  await page.keyboard.type('4')
  await press(page, 'Save')
  await expect(onTop(page)).toContainText('BigVehicles')

  await goHome(page)
  await tile(page, 'Custom Folders').click()
  await tile(page, 'Vehicles').click()
  await rows(page).filter({ hasText: 'Jeep' }).click()
  await expect(field(page, 'seats').locator('input')).toBeVisible()
  await expect(field(page, 'no').locator('input')).toHaveCount(0)
  await chooseAction(page, 'Approve')
  await expect(rows(page).filter({ hasText: 'Jeep' })).toContainText(/Vehicle Number:\s*101(?!\.)/)
})

test('an open tab learns that a field became obligatory, and keeps what was typed', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeFolder(firm.ask, 'visits', 'Visits')
  await configure(firm.ask, { 'visits.customField.zone': { id: 'zone', label: 'Zone', type: 'text', displayOrder: 1 } })
  await openFolder(page, firm, 'Custom Folders', 'Visits')
  await chooseAction(page, 'New Visits')
  await type(page, 'Name', 'First')
  const must = { id: 'guard', label: 'Guard', type: 'text', displayOrder: 2, validExpr: 'guard != null', validFailMsg: 'Who was there?' }
  await configure(firm.ask, { 'visits.customField.guard': must })
  await press(page, 'Save')
  expect(await readMessage(page)).toContain('Who was there?')
  await type(page, 'Zone', 'North')
  await type(page, 'Guard', 'Ravi')
  await press(page, 'Save')
  await expect(rows(page).filter({ hasText: 'First' })).toContainText('Ravi')
})

test('who becomes an administrator finds his settings in the tab that he has open', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { id } = await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password, groups: ['team'] })
  await openFolder(page, { ...firm, admin: 'ravi' })
  await openSettings(page)
  await expect(onTop(page).getByRole('button', { name: 'My Profile' })).toBeVisible()
  await expect(onTop(page).getByRole('button', { name: 'Folder Settings' })).toHaveCount(0)
  await press(page, 'Back')
  const userInput = { attributes: { customFields: { groups: ['team', 'admin'] } } }
  await firm.ask('/txn/apply', { doctypeId: 'employees', txnId: 'edit', id, userInput })
  await openSettings(page, 'Folder Settings')
  await expect(onTop(page).getByRole('button', { name: 'New Folder' })).toBeVisible()
})

test('two administrators change the profile of the business, and what both have entered stays', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { businessId } = (await firm.ask('/shells/list')).result[0].env
  const place = `resources.profile.${businessId}.profile`
  const write = (values: Values) =>
    firm.ask('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: { [place]: values }, scope: 'business' } })
  const sites = (...codes: string[]) => ({ locationItems: codes.map((locationCode) => ({ locationCode, city: 'Pune' })) })
  await write({ email: 'old@example.com', panNo: 'AAAAA', ...sites('Gate') })
  await openFolder(page, firm)
  await openSettings(page, 'Business Profile')
  await type(page, 'Website URL', 'guards.example')
  await onTop(page).getByLabel('PAN No', { exact: true }).fill('')
  await field(page, 'locationItems').getByRole('button', { name: '+ Add' }).click()
  await type(page, 'Location Code', 'Yard')
  await press(page, 'Done')
  await write({ name: 'South Gate', email: 'new@example.com', ...sites('Gate', 'Dock') })
  await press(page, 'Save')
  await expect(onTop(page).getByRole('heading', { name: 'Settings South Gate' })).toBeVisible()
  const { profile } = (await firm.ask('/shells/business-env-list')).result[0].bsettings.resources.profile[businessId]
  expect(profile).toMatchObject({ name: 'South Gate', email: 'new@example.com', websiteUrl: 'guards.example' })
  expect(profile.panNo ?? null).toBeNull()
  expect(profile.locationItems.map(({ locationCode }: Values) => locationCode)).toEqual(['Gate', 'Dock', 'Yard'])
})

test('a site of the profile that is corrected or removed after a lost answer is stored so', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm)
  await openSettings(page, 'Business Profile')
  const saveUnanswered = async () => {
    await loseAnswer(page, '**/settings/applyTransaction')
    await press(page, 'Save')
    expect(await readMessage(page)).toContain('Nothing is lost')
  }
  for (const code of ['Gate', 'Dock']) {
    await field(page, 'locationItems').getByRole('button', { name: '+ Add' }).click()
    await type(page, 'Location Code', code)
    await press(page, 'Done')
    await saveUnanswered()
  }
  await lines(page, 'locationItems').filter({ hasText: 'Dock' }).getByRole('button', { name: 'Remove' }).click()
  await lines(page, 'locationItems').click()
  await type(page, 'Location Code', 'way')
  await press(page, 'Done')
  await press(page, 'Save')
  await expect(onTop(page).getByRole('heading', { name: 'Business Settings' })).toBeVisible()
  const [{ id, bsettings }] = (await firm.ask('/shells/business-env-list')).result
  expect(bsettings.resources.profile[id].profile.locationItems).toMatchObject([{ locationCode: 'Gateway' }])
})

test('partners get what is ticked for their group', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const partner = await makeFirm(system)
  await create(firm.ask, 'partners', 'Partner', { bxhandle: partner.handle, groups: ['customers'] })
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Leaves', 'Sharing')
  for (const txn of ['List', 'Create']) await onTop(page).getByRole('group', { name: txn, exact: true }).getByLabel('Customers').check()
  // A colleague shares another step meanwhile.
  await configure(firm.ask, { 'leaves.txn': { edit: { id: 'edit', sharedGroups: ['suppliers'] } } })
  await press(page, 'SAVE')
  await press(page, 'Sharing')
  await expect(onTop(page).getByRole('group', { name: 'View', exact: true }).getByLabel('Customers')).toBeChecked()
  expect((await settingsOf(firm.ask, 'leaves')).txn.edit.sharedGroups).toEqual(['suppliers'])
  const { result } = await partner.ask('/notifications/list', { filters: { type: 'publishFolder' } })
  expect(result).toHaveLength(1)

  // The partner can only switch it off, and on again.
  await acceptFolder(partner.ask)
  await page.context().clearCookies()
  await page.evaluate(() => localStorage.clear())
  await openFolder(page, partner)
  await openSettings(page, 'Folder Settings')
  const taken = onTop(page).locator('section').getByRole('button', { name: 'Leaves' })
  await taken.click()
  await expect(onTop(page).getByRole('button', { name: 'Fields' })).toHaveCount(0)
  await onTop(page).getByLabel('App enabled for business').uncheck()
  await press(page, 'Apply')
  await expect(taken).toHaveClass(/pale/)
})

test('two who change one field keep what both have entered, and keys that follow at once are for the page below', async ({
  page,
  system,
  isMobile,
}) => {
  const firm = await makeFirm(system)
  await makeFolder(firm.ask, 'visits', 'Visits')
  const rate = { id: 'rate', label: 'Rate', type: 'number', displayOrder: 1 }
  await configure(firm.ask, { 'visits.customField.rate': rate })
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Visits', 'Fields', 'Rate')
  await onTop(page).locator('.section-line').first().click()
  await press(page, 'Visible')
  if (!isMobile) await expect(onTop(page).getByLabel('Visible', { exact: true })).toBeFocused()
  await type(page, 'Visible', 'id > 0')
  await press(page, 'Done')
  await configure(firm.ask, { 'visits.customField.rate': { ...rate, label: 'Daily Rate' } })
  await onTop(page).getByRole('button', { name: 'Done' }).focus()
  await pressAtOnce(page, 'Enter', 'Enter', 'Control+s')
  await expect(entry(page, 'Daily Rate')).toBeVisible()
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Visits')
  const { customField } = await settingsOf(firm.ask, 'visits')
  expect(customField.rate).toMatchObject({ label: 'Daily Rate', visibleExpr: 'id > 0' })

  await entry(page, 'Daily Rate').getByRole('button', { name: 'Daily Rate' }).click()
  await type(page, 'Display Name', '!')
  await firm.ask('/settings/applyTransaction', {
    txnId: 'delete',
    userInput: {
      path: `folders.folder.${(await firm.ask('/shells/list')).result[0].env.businessId}.visits.customField.rate`,
      scope: 'business',
    },
  })
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('"Daily Rate!" does not exist any more. Somebody else has deleted it.')
})

test('names are shown as they were typed, and what was typed outlives a server that is gone', async ({ page, context, system }) => {
  const firm = await makeFirm(system)
  const name = '<img src=x onerror=alert(1)>{{ 7 * 6 }}'
  page.on('dialog', () => expect(name).toBe('never run'))
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Leaves', 'Fields')
  await addField(page, 'odd', name, 'Text')
  await entry(page, name).getByRole('button', { name }).click()
  await type(page, 'Display Name', '!')
  await context.setOffline(true)
  await press(page, 'Save')
  await readMessage(page)
  await expect(onTop(page).getByLabel('Display Name')).toHaveValue(`${name}!`)
  await context.setOffline(false)
  await press(page, 'Save')
  // One wrong touch takes no field away.
  await entry(page, `${name}!`).getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('alertdialog')).toContainText(`Are you sure you want to delete ${name}! ?`)
  await answer(page, 'Cancel')
  await entry(page, `${name}!`).getByRole('button', { name: 'Delete' }).click()
  await answer(page, 'OK')
  await expect(onTop(page).getByRole('listitem').filter({ hasText: 'onerror' })).toHaveCount(0)

  await press(page, 'Back')
  await press(page, 'Properties')
  // A layout has thousands of letters: 20 lines are in sight.
  expect((await onTop(page).getByLabel('Row Template').boundingBox())!.height).toBeGreaterThan(400)
  await type(page, 'Row Template', 'first\n<b>{{ row.name }')
  await press(page, 'Update')
  expect(await readMessage(page)).toContain('Line 2')
})
