import type { Page } from '@playwright/test'
import { create, createLeave, field, lines, openFolder, rows } from './folders'
import { makeFirm, onTop } from './people'
import { makeRoster } from './rosters'
import { expect, test } from './system'

/** What a screen reader would call the control that has the focus. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLInputElement | null
    if (element?.matches('h1')) return ''
    const texts = [element?.ariaLabel, element?.labels?.[0]?.textContent, element?.textContent, element?.title]
    return texts.map((text) => text?.trim()).find(Boolean) ?? ''
  })

test('ten tasks of a day in the office, without a mouse', async ({ page, system }, { project }) => {
  test.skip(project.name === 'phone', 'Phones have no keyboard.')
  const firm = await makeRoster(system)
  await create(firm.ask, 'salarystructure', '', { employeeId: [firm.ravi.id], month: '01', year: '2026', basicSalary: 13500 })
  await create(firm.ask, 'partners', 'Old Mill')
  await create(firm.ask, 'contracts', 'Sold', { customerId: [(await create(firm.ask, 'partners', 'New Mill')).id] })
  const { keyboard } = page
  /** Goes on by Tab to the control with this name. */
  const to = async (name: string) => {
    await expect(page.locator('ion-nav[data-moving]')).toHaveCount(0)
    for (let tries = 0; tries < 80 && (await focused(page)) !== name; tries++) await keyboard.press('Tab')
    expect(await focused(page)).toBe(name)
  }
  const press = async (...names: string[]) => {
    for (const name of names) {
      await to(name)
      await keyboard.press('Enter')
    }
  }
  const heading = (text: string | RegExp) => expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText(text)
  const openRow = async () => {
    await expect(rows(page)).not.toHaveCount(0)
    const isOnList = () => page.evaluate(() => document.activeElement?.querySelector(':scope > [role=list]') !== null)
    for (let tries = 0; tries < 40 && !(await isOnList()); tries++) await keyboard.press('Tab')
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
  }

  await test.step('sign in', async () => {
    await page.goto('/')
    for (const text of [firm.handle, firm.admin, firm.password]) {
      await keyboard.type(text)
      await keyboard.press('Tab')
    }
    await press('Sign In')
  })
  await test.step('hire somebody', async () => {
    await press('Employees')
    await expect(onTop(page).getByRole('heading', { level: 1 })).toBeFocused()
    await press('Employees', 'New Employees')
    await heading('New Employees')
    await to('Employee Name')
    await keyboard.type('Asha Joshi')
    await keyboard.press('Control+s')
    await expect(rows(page).first()).toContainText('Asha Joshi')
  })
  await test.step('find him and change his town', async () => {
    await to('Search Employee Name')
    await keyboard.type('Asha')
    await expect(rows(page)).toHaveCount(1)
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await heading(/^Asha Joshi Edit Employees \d+$/)
    await to('City')
    await keyboard.type('Pune')
    await keyboard.press('Control+s')
    await heading('Employees')
  })
  await test.step('enter a leave', async () => {
    await press('Home', 'Attendance', 'Leaves', 'New Leaves')
    await to('Employee')
    await keyboard.press('Enter')
    await expect(onTop(page).getByRole('searchbox')).toBeFocused()
    await keyboard.type('Ravi')
    await expect(rows(page)).toHaveCount(1)
    await keyboard.press('Enter')
    await to('Leave Type')
    await keyboard.type('Casual')
    await to('From')
    await keyboard.type('081020260900AM')
    await keyboard.press('Control+s')
    await expect(rows(page)).toContainText('Ravi Kumar')
  })
  await test.step('approve it', async () => {
    await openRow()
    await press('Approve')
    await expect(rows(page)).toContainText('Approved')
  })
  await test.step('pay the month', async () => {
    await press('Home', 'Payslips', 'Generate Payroll')
    await to('Month')
    await keyboard.type('Aug')
    await to('Year')
    await keyboard.type('2026')
    await press('Ok')
    await expect(onTop(page).getByRole('status')).toContainText('1 created')
    await expect(onTop(page).getByRole('button', { name: 'Ok', exact: true })).toBeFocused()
    await press('Cancel')
  })
  await test.step('read what somebody gets', async () => {
    await openRow()
    await heading(/^Ravi Kumar Edit Payslips/)
    await expect(field(page, 'netSalary')).toBeInViewport()
    await press('Back')
  })
  await test.step('delete a customer, but not one who has a contract', async () => {
    await press('Home', 'Partners', 'Partners')
    await openRow()
    await press('Delete')
    await expect(page.getByRole('alertdialog')).toContainText('1 other record names')
    await keyboard.press('Escape')
    await press('Back')
    await to('Search Name')
    await keyboard.type('Old')
    await expect(rows(page)).toHaveCount(1)
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await press('Delete')
    await expect(page.getByRole('alertdialog')).toContainText('Are you sure you want to delete')
    await keyboard.press('Enter')
    await expect(rows(page)).toHaveCount(0)
  })
  await test.step('open a report', async () => {
    await press('Home', 'Reports')
    await to('Search Report')
    await keyboard.type('Wages')
    await expect(onTop(page).locator('.plain-list li')).not.toHaveCount(0)
  })
  await test.step('log out', async () => {
    await press('Settings')
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
  })
})

test('who removes something by a key goes on from where it was', async ({ page, system }, { project }) => {
  test.skip(project.name === 'phone', 'Phones have no keyboard.')
  const firm = await makeFirm(system)
  const codes = ['Gate', 'Dock'].map((locationCode) => ({ locationCode }))
  await create(firm.ask, 'partners', 'Mill', { locationItems: codes })
  await openFolder(page, firm, 'Partners', 'Partners')
  await rows(page).click()
  const list = field(page, 'locationItems')
  await list.getByRole('button', { name: 'Remove' }).last().press('Enter')
  await expect(lines(page, 'locationItems')).toHaveCount(1)
  await expect(list.locator(':focus')).toHaveCount(1)
  await list.getByRole('button', { name: 'Remove' }).press('Enter')
  await expect(list.getByRole('button', { name: 'Add' })).toBeFocused()
})

test('a key that is still held deletes nothing', async ({ page, system }, { project }) => {
  test.skip(project.name === 'phone', 'Phones have no keyboard.')
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'One')
  await openFolder(page, firm, 'Attendance', 'Leaves')
  await rows(page).click()
  await onTop(page).getByRole('button', { name: 'Delete', exact: true }).focus()
  const ok = page.getByRole('alertdialog').getByRole('button', { name: 'OK' })
  await page.keyboard.down('Enter')
  await expect(ok).toBeFocused()
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await expect(ok).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(onTop(page)).toContainText('No Leaves yet.')
})
