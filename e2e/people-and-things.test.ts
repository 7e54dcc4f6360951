import type { Page } from '@playwright/test'
import { chooseAction, configure, create, field, openFolder, openSettings, pick, press, rows } from './folders'
import { makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, test } from './system'

const type = (page: Page, label: string, text: string) => onTop(page).getByLabel(label, { exact: true }).pressSequentially(text)
const row = (page: Page, text: string) => rows(page).filter({ hasText: text })

test('a group is made, given to a member of the team and taken away again, and its view stands in its menu', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Employees', 'Groups')
  await press(page, 'New Groups')
  await type(page, 'Id', 'night')
  await type(page, 'Name', 'Night <img src=x>{{ 7 * 6 }}')
  await press(page, 'Save')
  await expect(row(page, 'Night <img src=x>{{ 7 * 6 }}')).toBeVisible()

  await chooseAction(page, 'Filter')
  await type(page, 'Name', 'night')
  await press(page, 'Save Filters')
  await type(page, 'Filter Id', 'nights')
  await type(page, 'Title', 'Nights')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(1)
  await page.reload()
  await expect(rows(page)).toHaveCount(1)
  await chooseAction(page, 'Default')
  await expect(rows(page)).toHaveCount(11)
  await chooseAction(page, 'Nights')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Groups ( Nights )')
  await expect(rows(page)).toHaveCount(1)

  await openSettings(page, 'Contacts')
  await page.getByRole('tab', { name: 'Team' }).click()
  await row(page, 'admin').click()
  await expect(field(page, 'groups')).toContainText('admin')
  await chooseAction(page, 'Groups')
  await press(page, 'Add Group')
  await row(page, 'Night').click()
  const groups = onTop(page).locator('.content').getByRole('listitem')
  await expect(groups).toHaveText([/admin/, /team/, /night/])
  await expect(firm.ask('/txn/apply', { txnId: 'delete', id: 'night', doctypeId: 'groups', userInput: {} })).rejects.toThrow(
    'belongs to the group',
  )
  await press(page, 'Remove night')
  await expect(groups).toHaveCount(2)
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await expect(field(page, 'groups')).toHaveText(/admin.*team$/)
})

test('a device is issued, and two products are published together', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi', password: firm.password })
  await configure(firm.ask, { 'devices.enabled': true })
  await configure(
    firm.ask,
    { boots: { id: 'boots', label: 'Boots', templateId: 'products', enabled: true, folderType: 'local' } },
    'create',
  )
  await openFolder(page, firm, 'Custom Folders', 'Devices')
  for (const time of ['first', 'second']) {
    await onTop(page).getByRole('button', { name: 'New Devices' }).first().click()
    await type(page, 'id', 'GPS-1')
    await type(page, 'Name', 'Van')
    if (time === 'first') await pick(page, 'deviceIssuedTo', 'Ravi')
    await press(page, 'Save')
    if (time === 'first') await expect(row(page, 'Van')).toContainText('Issued To: Ravi')
  }
  expect(await readMessage(page)).toContain('already used')
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Van')
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await expect(rows(page)).toHaveCount(1)

  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await tile(page, 'Boots').click()
  for (const name of ['Black', 'Brown']) {
    await onTop(page).getByRole('button', { name: 'New Boots' }).first().click()
    await type(page, 'Product Name', name)
    await type(page, 'Sell Price', '900')
    await press(page, 'Save')
    await expect(row(page, name)).toContainText('new')
  }
  await row(page, 'Brown').click()
  await expect(onTop(page).getByLabel('Product Name')).toHaveValue('Brown')
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await press(page, 'Select several')
  for (const name of ['Black', 'Brown']) await row(page, name).click()
  await chooseAction(page, 'Publish')
  await expect(rows(page).filter({ hasText: 'published' })).toHaveCount(2)
})

test('a member is invited by his number, and two firms become partners by a code', async ({ page, system }) => {
  const [firm, partner] = [await makeFirm(system), await makeFirm(system)]
  await page.goto('/')
  await signIn(page, firm)
  await openSettings(page, 'Contacts')
  await expect(row(page, firm.handle)).toBeVisible()
  await page.getByRole('tab', { name: 'Team' }).click()
  await press(page, 'Create Team Member')
  await type(page, 'Name', 'Mira')
  await type(page, 'Mobile', '9845012345')
  await press(page, 'Save')
  await expect(row(page, 'Mira')).toContainText('invited')
  await row(page, 'Mira').click()
  await type(page, 'City', '<img src=x onerror=alert(1)>{{ 7 * 6 }}')
  await press(page, 'Save')
  await expect(row(page, 'Mira')).toContainText('<img src=x onerror=alert(1)>{{ 7 * 6 }}')

  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await press(page, 'Business Partnership')
  await onTop(page).locator('.save-bar').getByRole('button').click()
  expect(await readMessage(page)).toContain('among your notifications')
  const [{ attributes }] = (await firm.ask('/notifications/list')).result
  const code = /code is (\S+)\./.exec(attributes.message)![1]!
  await page.evaluate(() => localStorage.clear())
  await page.goto('/')
  await signIn(page, partner)
  await openSettings(page, 'Business Partnership')
  await type(page, 'Partnership Code', code)
  await onTop(page).locator('.save-bar').getByRole('button').click()
  expect(await readMessage(page)).toContain('You are partners now')
  await press(page, 'Contacts')
  await expect(row(page, firm.handle)).toBeVisible()
})
