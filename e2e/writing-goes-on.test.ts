import type { Page, Route } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { chooseAction, configure, create, createLeave, field, openFolder, openSettings, picture, press, rows } from './folders'
import { type Firm, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, type RunningSystem, test } from './system'

const question = (page: Page) => page.getByRole('alertdialog')
const answer = (page: Page, name: string) => question(page).getByRole('button', { name, exact: true }).click()
const employeeName = (page: Page) => onTop(page).getByLabel('Employee Name')

/** As an administrator does it who gives somebody a new password. */
const endSession = (page: Page) =>
  page.evaluate(() => fetch('/logout', { method: 'POST', headers: { 'x-odbsessid': localStorage.getItem('ODBSESSID')! } }).then(() => {}))

async function writeEmployee(page: Page, firm: Firm) {
  await openFolder(page, firm, 'Employees', 'Employees')
  await chooseAction(page, 'New Employees')
  await employeeName(page).pressSequentially('Ravi Kumar')
}

/** The session ends, and another tab shows the login page to whoever comes. */
async function writeBesideColleague(page: Page, system: RunningSystem) {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'mina', { employeeName: 'Mina', password: firm.password, groups: ['team', 'admin'] })
  await writeEmployee(page, firm)
  await endSession(page)
  const other = await page.context().newPage()
  await other.goto('/')
  return { firm, mina: { ...firm, admin: 'mina' }, other }
}

async function enterPassword(page: Page, password: string) {
  await question(page).getByLabel('Password').pressSequentially(password)
  await answer(page, 'Sign In')
}

test('whose session ends in a half-written employee gives his password, and what he has pressed goes on', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await writeEmployee(page, firm)
  await onTop(page).getByLabel('Login Name').pressSequentially('ravi')
  await endSession(page)
  await press(page, 'Save')
  await expect(question(page)).toContainText('Your session has ended, admin.')
  await page.keyboard.press('Escape')
  await enterPassword(page, 'not this one')
  await expect(question(page)).toContainText('Brixholm Handle, Employee Id or Password is wrong.')
  await answer(page, 'OK')
  await enterPassword(page, firm.password)
  await expect(rows(page).filter({ hasText: 'Ravi Kumar' })).toBeVisible()
  await expect(question(page)).toBeHidden()
})

test('changes of a sheet outlive the session in which they were made', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'deductions', 'D', { month: '08', year: '2026', penalty: 10 })
  const { businessId } = (await firm.ask('/shells/list')).result[0].env
  const gridCols = [{ id: 'penalty', visible: true }]
  const view = { title: 'Sheet', doctypeId: 'deductions', default: true, template: 'vgrid', gridCols }
  const edits = { [`resources.filter.${businessId}.sheet`]: view }
  await firm.ask('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
  await openFolder(page, firm, 'Employees', 'Payroll Deductions')
  const cell = onTop(page).locator('.ag-row[row-index="0"] [col-id="penalty"]')
  await cell.click()
  await page.keyboard.type('250')
  await page.keyboard.press('Enter')
  await endSession(page)
  const saveChange = onTop(page).getByRole('button', { name: 'Save 1 change' })
  await saveChange.click()
  await enterPassword(page, firm.password)
  await expect(question(page)).toBeHidden()
  await saveChange.click()
  await expect(saveChange).toBeHidden()
  const [stored] = (await firm.ask('/txn/list', { filters: { doctypeId: 'deductions' } })).result
  expect(valuesOf(stored).penalty).toBe(250)
})

test('a colleague who signs in instead finds nothing of what was written', async ({ page, system }) => {
  const { firm, mina, other } = await writeBesideColleague(page, system)
  await expect(question(page)).toContainText('Your session has ended')
  await expect(employeeName(page)).toHaveValue('Ravi Kumar')
  await signIn(other, firm)
  await expect(question(page)).toBeHidden()
  await expect(employeeName(page)).toHaveValue('Ravi Kumar')

  await expect(rows(other).first()).toBeVisible()
  await endSession(page)
  await other.reload()
  await answer(page, 'Logout')
  await signIn(page, mina)
  await expect(tile(page, 'Invoices')).toBeVisible()
  await expect(employeeName(page)).toHaveCount(0)
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toContain('Ravi Kumar')
})

test('who signs in in another tab never sees the open form of somebody else', async ({ page, system }) => {
  const { mina, other } = await writeBesideColleague(page, system)
  await signIn(other, mina)
  await expect(tile(page, 'Invoices')).toBeVisible()
  await expect(employeeName(page)).toHaveCount(0)
})

test('a save that fails after its page was left opens the form again, with its file', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await configure(firm.ask, { 'holidays.customField.photo': { id: 'photo', label: 'Photo', type: 'media', displayOrder: 1 } })
  await openFolder(page, firm, 'Business', 'Business Holidays')
  await chooseAction(page, 'New Business Holidays')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Diwali')
  await field(page, 'photo').locator('input[type=file]').setInputFiles(picture('lamp.png'))

  const held: Route[] = []
  await page.route('**/media/upload', (route) => void held.push(route))
  const leaveWhileSaving = async () => {
    await press(page, 'Save')
    await expect.poll(() => held.length).toBe(1)
    await page.goBack()
    await expect(question(page)).toContainText('Your changes are being saved.')
  }
  // A question that nobody has answered goes with what it asks about.
  await leaveWhileSaving()
  await held.pop()!.abort()
  const message = 'No network connection\nNothing is lost: try again when you are back.'
  expect(await readMessage(page)).toBe(message)
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Diwali')

  await leaveWhileSaving()
  await answer(page, 'Leave')
  await expect(onTop(page)).toContainText('No Business Holidays yet.')
  await held.pop()!.abort()
  expect(await readMessage(page)).toBe(message)
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Diwali')
  await page.unroute('**/media/upload')
  await press(page, 'Save')
  await expect(rows(page)).toHaveText([/Diwali/])
  const [stored] = (await firm.ask('/txn/list', { filters: { doctypeId: 'holidays' } })).result
  expect(valuesOf(stored).photo).toBeTruthy()
})

test('"Print" asks what becomes of changes, for it prints the stored record', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'Old name')
  await configure(firm.ask, { leaves: { id: 'leaves', label: 'Leaves', printPreviewTemplate: '<p>Leave</p>' } })
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await rows(page).click()
  const name = onTop(page).getByLabel('Name', { exact: true })
  await name.fill('New name')
  await chooseAction(page, 'Print')
  await expect(question(page)).toContainText('Do you want to save your changes ?')
  await page.keyboard.press('Escape')
  await expect(name).toHaveValue('New name')
  await chooseAction(page, 'Print')
  await answer(page, 'Discard')
  await expect(onTop(page).getByRole('heading', { name: 'Print' }).first()).toBeVisible()
  await page.goBack()
  await expect(name).toHaveValue('Old name')
  await name.fill('New name')
  await chooseAction(page, 'Print')
  await answer(page, 'Save')
  await expect(onTop(page).getByRole('heading', { name: 'Print' }).first()).toBeVisible()
  expect((await firm.ask('/txn/list', { filters: { doctypeId: 'leaves' } })).result[0].name).toBe('New name')
})

test('an applicant is approved with the address that was entered just before', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'recruitment', '', { applicantName: 'Ramesh Kumar' })
  await openFolder(page, firm, 'Employees', 'Recruitment')
  await rows(page).click()
  await onTop(page).getByLabel('City (*)', { exact: true }).pressSequentially('Pune')
  await chooseAction(page, 'Approve Applicant')
  await answer(page, 'Save')
  await expect(rows(page)).toContainText('Approved')
  const [employee] = (await firm.ask('/txn/list', { filters: { doctypeId: 'employees', employeeName: 'Ramesh' } })).result
  expect(valuesOf(employee).city).toBe('Pune')
})

test('settings that fail after their page was left open again with what was typed', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const held: Route[] = []
  const failAfterLeaving = async (save: string) => {
    await page.route(/apply(Transaction)?$/, (route) => void held.push(route))
    await press(page, save)
    await expect.poll(() => held.length).toBe(1)
    await page.goBack()
    await answer(page, 'Leave')
    await held.pop()!.abort()
    await readMessage(page)
    await page.unroute(/apply(Transaction)?$/)
  }
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Leaves', 'Fields', 'Add Field')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('doctor')
  await onTop(page).getByLabel('Display Name').pressSequentially('Doctor')
  await field(page, 'type').locator('select').selectOption('Text')
  await failAfterLeaving('Save')
  await expect(onTop(page).getByLabel('Display Name')).toHaveValue('Doctor')
  await press(page, 'Save')
  await expect(onTop(page).locator('.ordered-list')).toContainText('Doctor')

  await press(page, 'Home')
  await openSettings(page, 'Module Settings')
  await onTop(page).getByLabel('Field Automation').check()
  await failAfterLeaving('Update')
  await expect(onTop(page).getByLabel('Field Automation')).toBeChecked()
  await press(page, 'Update')
  await expect(onTop(page).getByRole('button', { name: 'Module Settings' })).toBeVisible()
})
