import type { Route } from '@playwright/test'
import { chooseAction, create, createLeave, field, openFolder, pick, press, rows } from './folders'
import { loseAnswer, makeFirm, onTop, readMessage } from './people'
import { expect, test } from './system'

test('a step runs once however often it is pressed, and one whose answer is lost shows what it has done', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const name of ['One', 'Two']) await createLeave(firm.ask, name)
  await openFolder(page, firm, 'Attendance', 'Leaves')
  const approve = onTop(page).getByRole('button', { name: 'Approve', exact: true })
  let posted = 0
  await page.route('**/txn/apply', async (route) => {
    posted++
    const response = await route.fetch()
    await new Promise((resolve) => setTimeout(resolve, 500))
    return route.fulfill({ response })
  })
  await rows(page).filter({ hasText: 'One' }).click()
  await approve.dblclick()
  await expect(rows(page).filter({ hasText: 'One' })).toContainText('Approved')
  expect(posted).toBe(1)

  await loseAnswer(page, '**/txn/apply')
  await rows(page).filter({ hasText: 'Two' }).click()
  await approve.click()
  expect(await readMessage(page)).toBe('No network connection')
  await expect(field(page, 'leaveStatus')).toContainText('Approved')
  await expect(approve).toHaveCount(0)
  await press(page, 'Back')
  await expect(rows(page).filter({ hasText: 'Two' })).toContainText('Approved')
})

test('a record whose answer is lost is in the list of whoever gives it up', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'One')
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await chooseAction(page, 'New Leaves')
  await pick(page, 'employeeId', 'admin')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Two')
  await loseAnswer(page, '**/txn/apply')
  await press(page, 'Save')
  await readMessage(page)
  await press(page, 'Back')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await expect(rows(page)).toHaveText([/Two/, /One/])
})

test('rows of the search before are pale until the new ones arrive', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const employeeName of ['Asha', 'Ravi']) await create(firm.ask, 'employees', employeeName, { employeeName })
  await openFolder(page, firm, 'Employees', 'Employees')
  const list = onTop(page).locator('.record-list .rows')
  await expect(list).toHaveCSS('opacity', '1')
  const held: Route[] = []
  await page.route('**/txn/list*', (route) => void held.push(route))
  await onTop(page).getByRole('searchbox').pressSequentially('Ravi')
  await expect(list).toHaveCSS('opacity', '0.4')
  await page.unroute('**/txn/list*')
  for (const route of held) await route.continue().catch(() => {})
  await expect(rows(page)).toHaveText([/Ravi/])
  await expect(list).toHaveCSS('opacity', '1')
})

test('who goes back from a step without an answer goes on with his work', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const name of ['One', 'Two']) await createLeave(firm.ask, name)
  await openFolder(page, firm, 'Attendance', 'Leaves')
  const held: Route[] = []
  await page.route('**/txn/apply', (route) => void held.push(route))
  await rows(page).filter({ hasText: 'One' }).click()
  await press(page, 'Approve')
  await expect(page.getByText('Loading...')).toBeVisible()
  await page.goBack()
  await rows(page).filter({ hasText: 'Two' }).click()
  const name = onTop(page).getByLabel('Name', { exact: true })
  await expect(name).toHaveValue('Two')
  await held[0]!.abort()
  expect(await readMessage(page)).toBe('No network connection')
  await expect(name).toHaveValue('Two')
})
