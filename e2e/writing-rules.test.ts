import type { Page } from '@playwright/test'
import { chooseAction, configure, create, makeFolder, openFolder, openSettings, press, rows } from './folders'
import { makeFirm, onTop, tile } from './people'
import { expect, test } from './system'

/** A folder with a state that only steps change. */
async function makeVehicles(ask: Awaited<ReturnType<typeof makeFirm>>['ask']) {
  const write = await makeFolder(ask, 'vehicles', 'Vehicles')
  const data = ['Asked', 'Approved', 'Rejected'].map((label) => ({ id: label.toLowerCase(), label }))
  await write({ 'resources.datasource.states': { id: 'states', data } })
  const state = { id: 'state', label: 'State', type: 'select', datasource: 'states', textField: 'label', defaults: 'asked' }
  await configure(ask, { 'vehicles.customField.state': state })
  await configure(ask, { 'vehicles.txn.approve': { id: 'approve', label: 'Approve' } }, 'create')
}

/** Opens one of the texts of a step, taps the suggestions, and gives what they wrote. */
async function tap(page: Page, section: string, ...suggestions: string[]): Promise<string> {
  await onTop(page).getByRole('button', { name: section }).first().click()
  const rule = onTop(page).locator('.lexpr')
  for (const name of suggestions) await rule.getByRole('button', { name, exact: true }).click()
  const written = await rule.locator('textarea').inputValue()
  await press(page, 'Check Expression')
  await expect(rule).toContainText('It can be read.')
  await press(page, 'Done')
  return written.trim()
}

test('an approval for two groups is made of suggestions alone', async ({ page, system }) => {
  test.setTimeout(120_000)
  const firm = await makeFirm(system)
  await makeVehicles(firm.ask)
  await create(firm.ask, 'vehicles', 'Jeep', { state: 'asked' })
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Vehicles', 'Transactions', 'Approve')
  const conditions = await tap(page, 'Conditions', 'State', 'contained in (value)', 'Asked', 'Rejected')
  const group = ["User's Group List", 'contains (value)']
  const permissions = await tap(page, 'Permissions', ...group, 'admin', 'or', 'Fields', ...group, 'team')
  const actions = await tap(page, 'Actions', 'State', 'equal to (value)', 'Approved')
  expect({ conditions, permissions, actions }).toEqual({
    conditions: 'state containedIn ["asked", "rejected"]',
    permissions: 'envGroups contains "admin" or envGroups contains "team"',
    actions: 'state = "approved"',
  })
  await press(page, 'Save')
  await expect(onTop(page).locator('.ordered-list')).toContainText('Approve')

  await onTop(page).getByRole('button', { name: 'Home' }).first().click()
  await tile(page, 'Custom Folders').click()
  await tile(page, 'Vehicles').click()
  await rows(page).filter({ hasText: 'Jeep' }).click()
  await chooseAction(page, 'Approve')
  await expect
    .poll(async () => (await firm.ask('/txn/list', { filters: { doctypeId: 'vehicles' } })).result[0].attributes)
    .toMatchObject({
      customFields: { state: { id: 'approved' } },
    })
})

test('a rule that would write is refused, and the guide stands beside it', async ({ page, system }) => {
  test.setTimeout(120_000)
  const firm = await makeFirm(system)
  await makeVehicles(firm.ask)
  await openFolder(page, firm)
  await openSettings(page, 'Folder Settings', 'Vehicles', 'Transactions', 'Approve')
  await onTop(page).getByRole('button', { name: 'Conditions' }).first().click()
  const rule = onTop(page).locator('.lexpr')
  await rule.locator('textarea').click()
  await page.keyboard.type('state = "asked"')
  await press(page, 'Check Expression')
  await expect(onTop(page)).toContainText('One "=" writes a value. Write "==" to compare.')

  await press(page, 'How to Write Rules')
  await expect(onTop(page).getByRole('heading', { name: 'Your first rule' })).toBeVisible()
  await press(page, 'Back')
  await expect(rule.locator('textarea')).toHaveValue('state = "asked"')
  await press(page, 'Done')
  await expect(onTop(page)).toContainText('One "=" writes a value. Write "==" to compare.')
})

test('a guard finds in his profile what is shown for guards alone', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const medicalCheck = {
    id: 'medicalCheck',
    label: 'Medical Check',
    type: 'date',
    visibleExpr: 'some(groups, [group], group.id == "guards")',
  }
  await configure(firm.ask, { 'employees.customField.medicalCheck': medicalCheck })
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password, groups: ['team', 'guards'] })
  await openFolder(page, { ...firm, admin: 'ravi' })
  await openSettings(page, 'My Profile')
  await expect(onTop(page).getByLabel('Medical Check')).toBeVisible()
})
