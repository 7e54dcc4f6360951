import type { Page, Route } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { pressAtOnce } from './fast-keys'
import {
  chooseAction,
  configure,
  create,
  createLeave,
  field,
  lines,
  openFolder,
  pick,
  press,
  rows,
  settingsOf,
  signOut,
  typeDate,
} from './folders'
import { type Ask, asksBeforeReload, makeFirm, onTop, readMessage, tile } from './people'
import { expect, test } from './system'

const question = (page: Page) => page.getByRole('alertdialog')
const answer = (page: Page, name: string) => question(page).getByRole('button', { name, exact: true }).click()
const stored = async (ask: Ask, doctypeId: string) => (await ask('/txn/list', { filters: { doctypeId } })).result

test('a half-typed date is refused with its name, and stored as soon as it is whole', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await chooseAction(page, 'New Leaves')
  await pick(page, 'employeeId', 'admin')
  const box = (end: string) => onTop(page).locator(`[name="leavePeriod.${end}"]`)
  await box('min').focus()
  await page.keyboard.type('01082027')
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('Leave Period: enter day, month, year and time.')
  await expect(box('min')).toBeFocused()
  await press(page, 'Back')
  await expect(question(page)).toContainText('Do you want to save your changes ?')
  await page.keyboard.press('Escape')
  await typeDate(box('min'), '2027-01-08')
  await page.keyboard.type('0900AM')
  await box('max').focus()
  await page.keyboard.type('0109')
  await press(page, 'Save')
  await readMessage(page)
  await expect(box('max')).toBeFocused()
  await typeDate(box('max'), '2027-01-09')
  await page.keyboard.type('0600PM')
  await expect(field(page, 'leavePeriod')).toContainText('08 Jan – 09 Jan 2027')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(1)
  const [leave] = await stored(firm.ask, 'leaves')
  expect(valuesOf(leave).leavePeriod).toEqual({ min: '2027-01-08T03:30:00.000Z', max: '2027-01-09T12:30:00.000Z' })
})

test('a date that follows another one takes it whole, and can be typed over', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { id } = await create(firm.ask, 'partners', 'Mill')
  await create(firm.ask, 'contracts', 'Mill', { customerId: [id], contractItems: [{ qty: 1 }] })
  await openFolder(page, firm, 'Partners', 'Contracts')
  await rows(page).click()
  await typeDate(onTop(page).locator('[name="contractPeriod.min"]'), '2026-12-01')
  await lines(page, 'contractItems').click()
  const from = onTop(page).getByLabel('Applicable From')
  await expect(from).toHaveValue('2026-12-01')
  await typeDate(from, '2027-01-15')
  await expect(from).toHaveValue('2027-01-15')
})

test('whoever leaves a form is asked, by whichever way', async ({ page, system, isMobile }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Partners', 'Customers')
  await chooseAction(page, 'New Partners')
  await expect(onTop(page).getByLabel('Name', { exact: true })).toBeVisible()
  await press(page, 'Back')
  await expect(rows(page)).toHaveCount(0)

  await chooseAction(page, 'New Partners')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Mill')
  await field(page, 'locationItems').getByRole('button', { name: '+ Add' }).click()
  await press(page, 'Back')
  await expect(lines(page, 'locationItems')).toHaveCount(0)
  await field(page, 'locationItems').getByRole('button', { name: '+ Add' }).click()
  await onTop(page).getByLabel('Location Code').pressSequentially('Gate')
  // Whoever means to keep the site by going back keeps it.
  await press(page, 'Back')
  await answer(page, 'Save')
  await expect(lines(page, 'locationItems')).toContainText('Gate')

  const ways = {
    back: () => press(page, 'Back'),
    browser: () => page.goBack(),
    ...(!isMobile && { breadcrumb: () => onTop(page).getByRole('navigation').getByRole('button', { name: 'Home' }).click() }),
  }
  for (const leave of Object.values(ways)) {
    await leave()
    await expect(question(page)).toContainText('Do you want to save your changes ?')
    await page.keyboard.press('Escape')
    await expect(question(page)).toBeHidden()
    await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Mill')
    await expect(lines(page, 'locationItems')).toContainText('Gate')
  }
  expect(await asksBeforeReload(page)).toBe(true)

  await press(page, 'Back')
  await answer(page, 'Discard')
  await expect(onTop(page)).toContainText('No Customers yet.')
  expect(await stored(firm.ask, 'partners')).toEqual([])

  await chooseAction(page, 'New Partners')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Port')
  await press(page, 'Back')
  await answer(page, 'Save')
  await expect(page.getByText(/^\[\d+\] Port is saved\.$/)).toBeVisible()
  await expect(rows(page)).toContainText('Port')
  expect(await stored(firm.ask, 'partners')).toHaveLength(1)
})

test('a "Logout" that fails leaves everything as it was, and asks about it again', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Partners', 'Customers')
  const name = onTop(page).getByLabel('Name', { exact: true })
  const write = async (text: string) => {
    await chooseAction(page, 'New Partners')
    await name.click()
    await page.keyboard.type(text)
  }
  const leaveApp = async (becomes: string) => {
    await signOut(page)
    await expect(question(page)).toContainText('Do you want to save your changes ?')
    await answer(page, becomes)
  }
  const readFailure = async () => {
    await expect(question(page)).toContainText('No network connection')
    await answer(page, 'OK')
  }
  await page.route('**/logout', (route) => route.abort())
  await write('Mill')
  await leaveApp('Discard')
  await readFailure()
  await name.click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Street')
  await press(page, 'Back')
  await expect(question(page)).toContainText('Do you want to save your changes ?')
  await page.keyboard.press('Escape')
  await expect(name).toHaveValue('Mill Street')
  // What is saved by then is no new record any more.
  await leaveApp('Save')
  await readFailure()
  await expect(rows(page)).toHaveText([/Mill Street/])
  expect(await asksBeforeReload(page)).toBe(false)

  await page.unroute('**/logout')
  await write('Port')
  await leaveApp('Discard')
  await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
  expect(await stored(firm.ask, 'partners')).toHaveLength(1)
})

test('a report and an order that somebody has begun are asked about until they are saved', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'products', 'Torch')
  await create(firm.ask, 'invoices', 'January')
  await configure(firm.ask, { 'orders.enabled': true })
  await openFolder(page, firm, 'ERP', 'Reports')
  await chooseAction(page, 'Configure New')
  const search = onTop(page).getByRole('searchbox')
  await search.click()
  await page.keyboard.type('Invoices')
  await press(page, 'Invoices')
  expect(await asksBeforeReload(page)).toBe(true)
  await onTop(page).getByPlaceholder('Report Title').click()
  await page.keyboard.type('Numbers')
  await onTop(page).getByPlaceholder('Enter Field').click()
  await page.keyboard.type('invoice no')
  await onTop(page).locator('.found button').first().click()
  await page.keyboard.type('No')
  await page.keyboard.press('Enter')
  await press(page, 'Submit')
  await expect(onTop(page).getByText('Showing 1 - 1 of 1')).toBeVisible()
  expect(await asksBeforeReload(page)).toBe(true)
  await chooseAction(page, 'Save')
  await field(page, 'id').getByRole('textbox').click()
  await page.keyboard.type('numbers')
  await press(page, 'Save')
  await expect(onTop(page).getByText('Showing 1 - 1 of 1')).toBeVisible()
  await press(page, 'Back')
  await press(page, 'Back')
  await expect(onTop(page).getByRole('listitem').filter({ hasText: 'Numbers' })).toBeVisible()

  await press(page, 'Home')
  await tile(page, 'Channel Automation').click()
  await tile(page, 'Orders').click()
  await onTop(page).locator('#orders').click()
  await chooseAction(page, 'New Orders')
  await press(page, 'Add')
  await page.keyboard.type('12')
  expect(await asksBeforeReload(page)).toBe(true)
  await press(page, 'Back')
  await answer(page, 'Cancel')
  await press(page, 'Done (1)')
  await expect(lines(page, 'orderItems')).toContainText('12')
  await press(page, 'Back')
  await press(page, 'Back')
  await answer(page, 'OK')
  await expect(onTop(page)).toContainText('No Orders yet.')
  await chooseAction(page, 'New Orders')
  await press(page, 'Add')
  await press(page, 'Done (1)')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(1)
})

test('nobody is asked about the month of a report that he has only chosen', async ({ page, system }) => {
  await openFolder(page, await makeFirm(system), 'Invoices')
  await chooseAction(page, 'GSTR 1')
  await field(page, 'month').getByRole('combobox').selectOption('Aug')
  expect(await asksBeforeReload(page)).toBe(false)
})

test('a form takes no letters while it is saved, and after a failure one types on where one was', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'R')
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await rows(page).click()
  const name = onTop(page).getByLabel('Name', { exact: true })
  await name.click()
  await page.keyboard.press('End')
  const held: Route[] = []
  await page.route('**/txn/apply', (route) => void held.push(route))
  const typeAndSave = async (typed: string, whole: string) => {
    await page.keyboard.type(typed)
    await pressAtOnce(page, 'Control+s', 'x')
    await expect.poll(() => held.length).toBe(1)
    await expect(page.getByText('Saving ...')).toBeVisible()
    await page.keyboard.type('y')
    await expect(name).toHaveValue(whole)
  }
  await typeAndSave('a', 'Ra')
  await held.pop()!.abort()
  await readMessage(page)
  await typeAndSave('in', 'Rain')
  await held.pop()!.continue()
  await expect(rows(page)).toContainText('Rain')
  expect((await stored(firm.ask, 'leaves'))[0].name).toBe('Rain')
})

test('records are deleted after a question that says which', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const name of ['One', 'Two', 'Three', 'Four', 'Five']) await createLeave(firm.ask, name)
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  for (const name of ['One', 'Two', 'Three', 'Four']) await rows(page).filter({ hasText: name }).click()
  await chooseAction(page, 'Delete')
  await expect(question(page)).toContainText('Are you sure you want to delete 4 Leaves ?')
  await page.keyboard.press('Escape')
  await expect(onTop(page)).toContainText('4 selected')
  await expect(rows(page)).toHaveCount(5)
  await chooseAction(page, 'Delete')
  await answer(page, 'OK')
  await expect(rows(page)).toHaveCount(1)
  const [{ id }] = await stored(firm.ask, 'leaves')
  await rows(page).click()
  await chooseAction(page, 'Delete')
  await expect(question(page)).toContainText(`Are you sure you want to delete [${id}] Five ?`)
  await page.keyboard.press('Escape')
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Five')
  await press(page, 'Back')
  await press(page, 'Select several')
  await rows(page).click()
  await chooseAction(page, 'Delete')
  await expect(question(page)).toContainText(`Are you sure you want to delete [${id}] Five ?`)
  await page.keyboard.press('Enter')
  await expect(onTop(page)).toContainText('No Leaves yet.')
})

test('selected records keep their lists, and one alone opens as it is', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const [employeeName, groups] of Object.entries({ Asha: ['team'], Ravi: ['team', 'sales'], Sita: ['team'] }))
    await create(firm.ask, 'employees', employeeName, { employeeName, groups })
  const groupsOf = async () =>
    Object.fromEntries(
      (await stored(firm.ask, 'employees')).map(({ attributes: { customFields } }: any) => [
        customFields.employeeName,
        customFields.groups,
      ]),
    )
  await openFolder(page, firm, 'Employees', 'Employees')
  await press(page, 'Select several')
  for (const name of ['Asha', 'Ravi']) await rows(page).filter({ hasText: name }).click()
  await chooseAction(page, 'Edit')
  await expect(onTop(page)).toContainText('What you enter here is saved in all 2 selected records. Lists keep what they have.')
  await field(page, 'groups').getByLabel('Guards', { exact: true }).check()
  await press(page, 'Save')
  await expect(rows(page).filter({ hasText: 'Sita' })).toBeVisible()
  expect(await groupsOf()).toMatchObject({ Asha: ['team', 'guards'], Ravi: ['team', 'sales', 'guards'], Sita: ['team'] })

  await press(page, 'Select several')
  await rows(page).filter({ hasText: 'Ravi' }).click()
  await chooseAction(page, 'Edit')
  await expect(onTop(page).getByLabel('Employee Name')).toHaveValue('Ravi')
  await field(page, 'groups').getByLabel('Sales', { exact: true }).uncheck()
  await press(page, 'Save')
  await expect(rows(page).filter({ hasText: 'Sita' })).toBeVisible()
  expect(await groupsOf()).toMatchObject({ Ravi: ['team', 'guards'] })
})

test('who deletes a record that others name reads by how many', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const mill = await create(firm.ask, 'partners', 'Mill')
  for (const name of ['Summer', 'Winter']) await create(firm.ask, 'contracts', name, { customerId: [mill.id] })
  await openFolder(page, firm, 'Partners', 'Partners')
  await rows(page).click()
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText(`Mill Edit Partners ${mill.id}`)
  await chooseAction(page, 'Delete')
  await expect(question(page)).toContainText(`2 other records name [${mill.id}] Mill.`)
  await answer(page, 'Cancel')
  await expect(field(page, 'name').locator('input')).toHaveValue('Mill')
  await chooseAction(page, 'Delete')
  await answer(page, 'OK')
  await expect(onTop(page)).toContainText('No Partners yet.')
})

test('a list says what it leaves out, and people are found by keys', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  for (const [name, group, city] of [
    ['Anita', 'team', 'Pune'],
    ['Anil', 'guards', 'Pune'],
    ['Ravi', 'guards', 'Goa'],
    ['Mina', 'sales', 'Pune'],
  ])
    await create(ask, 'employees', `${name}1`, { employeeName: name, groups: [group], city })
  await openFolder(page, firm, 'Employees', 'Employees')
  await expect(onTop(page).locator('.narrowed-line')).toHaveCount(0)
  await chooseAction(page, 'Filter')
  for (const group of ['Guards', 'Sales']) await field(page, 'groups').getByLabel(group, { exact: true }).check()
  await onTop(page).getByLabel('City').pressSequentially('Pune')
  await press(page, 'Filter')
  await expect(rows(page)).toHaveCount(2)
  const line = onTop(page).locator('.narrowed-line')
  await expect(line).toContainText(/Only\s*Groups: Guards, Sales\s*City: Pune\s*Show all Employees/)
  await page.reload()
  await expect(line).toContainText(/Groups: Guards, Sales\s*City: Pune/i)
  await line.getByRole('button', { name: 'City' }).click()
  await expect(rows(page)).toHaveCount(3)
  const search = onTop(page).getByRole('searchbox')
  await search.pressSequentially('Anita')
  await expect(onTop(page).getByRole('status')).toHaveText('No Employees match this search.')
  await line.getByRole('button', { name: 'Show all Employees' }).click()
  await expect(rows(page)).toHaveCount(5)
  await expect(line).toHaveCount(0)

  await search.click()
  for (const key of ['A', 'n', 'i', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  await expect(onTop(page).getByLabel('Employee Name')).toHaveValue(/^Ani/)
  await expect(page).toHaveTitle(/^\[\d+\] Ani\w+ - Brixholm$/)
})

test('a new record begins with this month, and what is computed has no box', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const { year } = (await settingsOf(ask, 'invoices')).customField
  await configure(ask, { 'invoices.customField.year': { ...year, defaults: '2020' } })
  await page.clock.setFixedTime('2027-03-31T19:00:00Z')
  await openFolder(page, firm, 'Employees', 'Salary Structure')
  await chooseAction(page, 'New Salary Structure')
  // In India April has begun.
  await expect(field(page, 'month').getByRole('combobox')).toHaveValue('04')
  await expect(field(page, 'year').getByRole('combobox')).toHaveValue('2027')
  const type = async (label: string, text: string) => {
    await onTop(page).getByLabel(label, { exact: true }).click()
    await page.keyboard.type(text)
    await page.keyboard.press('Tab')
  }
  await type('Basic Salary', '10000')
  await expect(field(page, 'hra')).toContainText('2,000.00')
  await expect(field(page, 'hra').locator('input')).toHaveCount(0)
  await press(page, 'Back')
  await answer(page, 'Discard')
  await press(page, 'Back')
  await press(page, 'Back')
  await tile(page, 'Invoices').click()
  await chooseAction(page, 'New Invoices')
  await expect(field(page, 'month').getByRole('combobox')).toHaveValue('04')
  await expect(field(page, 'year').getByRole('combobox')).toHaveValue('2020')
})

async function wakeOn(page: Page, day: string) {
  await page.clock.setFixedTime(`${day}T04:00:00Z`)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
}

test('a roster that stays open over a weekend marks the present day', async ({ page, system }, { project }) => {
  test.skip(project.name === 'phone', 'Phones have no rosters.')
  await wakeOn(page, '2027-01-08')
  await openFolder(page, await makeFirm(system), 'Attendance', 'Allocation')
  const today = onTop(page).locator('.roster-head.today')
  await expect(today).toHaveText('F, 8')
  await wakeOn(page, '2027-01-11')
  await expect(today).toHaveText('M, 11')
})

test('a new record that nobody has begun takes the date of the present day', async ({ page, system }) => {
  await wakeOn(page, '2027-01-08')
  await openFolder(page, await makeFirm(system), 'Invoices')
  await chooseAction(page, 'New Invoices')
  const date = onTop(page).getByLabel('Date', { exact: true })
  await expect(date).toHaveValue('2027-01-08')
  await wakeOn(page, '2027-02-01')
  await expect(date).toHaveValue('2027-02-01')
  await expect(field(page, 'month').getByRole('combobox')).toHaveValue('02')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Extra guards')
  await wakeOn(page, '2027-02-02')
  await expect(date).toHaveValue('2027-02-01')
})
