import { chooseAction, configure, create, createLeave, openFolder, openSettings, press, rows, settingsOf } from './folders'
import { expectHome, makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, test } from './system'

test('a reload stands on the same page, and every way back leads as the breadcrumbs tell', async ({ page, system }, { project }) => {
  const heading = (name: string) => expect(onTop(page).getByRole('heading', { level: 1, name })).toBeVisible()
  const showSettings = async () => {
    await openSettings(page)
    await heading('Settings Guards of')
  }
  await page.goto('/')
  await signIn(page, await makeFirm(system))
  await tile(page, 'Attendance').click()
  await tile(page, 'Leaves').click()
  await heading('Leaves')
  // Back closes what lies over the page before it leaves the page.
  const logout = page.getByRole('menuitem', { name: 'Logout' })
  await onTop(page).getByRole('button', { name: 'Settings', exact: true }).click()
  await expect(logout).toBeVisible()
  await page.goBack()
  await expect(logout).toBeHidden()
  await heading('Leaves')

  await showSettings()
  await page.reload()
  await heading('Settings Guards of')

  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await heading('Leaves')
  await page.goBack()
  await expect(tile(page, 'Allocation')).toBeVisible()
  await page.goBack()
  await expectHome(page)

  await tile(page, 'Attendance').click()
  await tile(page, 'Leaves').click()
  await showSettings()
  if (project.name === 'desktop') {
    const steps = onTop(page).getByRole('navigation', { name: 'Breadcrumbs' }).getByRole('button')
    await expect(steps).toHaveText(['Home', 'ERP', 'Attendance', 'Leaves', /settings/i])
    await page.reload()
    await steps.nth(3).click()
    await heading('Leaves')
    await onTop(page).getByRole('button', { name: 'Back' }).click()
    await expect(tile(page, 'Allocation')).toBeVisible()
    await steps.nth(0).click()
    await expectHome(page)
  } else {
    await onTop(page).getByRole('button', { name: 'Home' }).click()
    await expectHome(page)
  }
})

test('the keyboard alone leads from the login page to a record', async ({ page, system }, { project }) => {
  test.skip(project.name === 'phone', 'Phones have no keyboard.')
  const firm = await makeFirm(system)
  /** Presses Tab until the wanted element has the focus. */
  const tabTo = async (name: RegExp) => {
    await expect(page.locator('ion-nav[data-moving]')).toHaveCount(0)
    for (let tries = 0; tries < 60; tries++) {
      await page.keyboard.press('Tab')
      const focused = await page.evaluate(
        () => document.activeElement?.textContent?.trim() || document.activeElement?.getAttribute('placeholder'),
      )
      if (name.test(focused ?? '')) return
    }
    throw new Error(`Tab never reached ${name}.`)
  }
  await page.goto('/')
  await expect(page.getByLabel('Brixholm Handle')).toBeFocused()
  await page.keyboard.type(firm.handle)
  for (const [label, value] of [
    ['Employee', firm.admin],
    ['Password', firm.password],
  ] as const) {
    await tabTo(new RegExp(label))
    await page.keyboard.type(value)
  }
  await page.keyboard.press('Enter')
  await expectHome(page)
  for (const name of [/^Employees$/, /^Employees$/]) {
    await tabTo(name)
    await page.keyboard.press('Enter')
  }
  await expect(onTop(page).getByText('- admin')).toBeVisible()
  await tabTo(/- admin/)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByLabel('Login Name')).toHaveValue(firm.admin)
  // Whoever comes back goes on where he was.
  await page.goBack()
  await expect(onTop(page).getByRole('listitem').filter({ hasText: '- admin' })).toBeFocused()
})

test('an answer that comes late leaves the page alone on which the user is by then', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'Summer')
  await openFolder(page, firm, 'Attendance', 'Leaves')
  const slowly = (route: string) =>
    page.route(route, async (request) => {
      await new Promise((resolve) => setTimeout(resolve, 3000))
      await request.continue()
    })
  const answered = (route: string) => page.waitForResponse((reply) => reply.url().endsWith(route))

  await press(page, 'New Leaves')
  await onTop(page).getByLabel('Name', { exact: true }).fill('Winter')
  await openSettings(page)
  await slowly('**/txn/list')
  const profile = answered('/txn/list')
  await press(page, 'My Profile')
  await expect(onTop(page).getByRole('heading', { name: 'My Profile' })).toBeVisible()
  await page.goBack()
  await page.goBack()
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Winter')
  await profile
  await page.waitForTimeout(500)
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Winter')
  await page.goBack()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()

  await rows(page).click()
  await slowly('**/txn/apply')
  const approval = answered('/txn/apply')
  await press(page, 'Approve')
  await page.goBack()
  await expect(rows(page)).toContainText('Summer')
  await approval
  await expect(rows(page)).toContainText('Approved')
  await page.waitForTimeout(500)
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Leaves')
})

test('a question and a menu go by Escape, wherever one has clicked, and give the focus back', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await createLeave(firm.ask, 'Summer')
  await openFolder(page, firm, 'Attendance', 'Leaves')
  const gear = onTop(page).getByRole('button', { name: 'Settings', exact: true })
  await gear.click()
  await expect(page.getByRole('menuitem', { name: 'Settings' })).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'Logout' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('menuitem')).toHaveCount(0)
  await expect(gear).toBeFocused()
  // A click beside the menu does nothing else.
  await gear.click()
  await rows(page).click({ force: true })
  await expect(page.getByRole('menuitem')).toHaveCount(0)
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Leaves')

  await chooseAction(page, 'Filter')
  await press(page, 'Save Filters')
  const message = page.getByRole('alertdialog')
  for (const leave of [() => page.keyboard.press('Escape'), () => page.goBack()]) {
    await press(page, 'Save')
    await message.locator('.text').click()
    await leave()
    await expect(message).toBeHidden()
    await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Save Filter')
  }
})

test('a row layout that cannot be read is refused with its line', async ({ page, system }) => {
  await openFolder(page, await makeFirm(system), 'Attendance', 'Leaves')
  await chooseAction(page, 'Filter')
  await onTop(page).getByRole('button', { name: 'List Properties' }).click()
  await onTop(page).locator('textarea').fill('<b>{{ row.id }}</b>\n{{ row.name')
  await press(page, 'Done')
  await press(page, 'Filter')
  expect(await readMessage(page)).toBe('The row layout cannot be shown. Line 2: The tag {{ is never closed.')
  await expect(onTop(page).getByRole('heading', { level: 1 })).toHaveText('Filters')
})

test('a held row keeps its menu, a number in a row only dials, and a tap on the title leads to the top', async ({ page, system }, {
  project,
}) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const rowTemplate = '<b>{{ row.name }}</b> <a href="tel:{{ row.id }}">Call</a>'
  await configure(ask, { holidays: { ...(await settingsOf(ask, 'holidays')), rowTemplate } })
  for (let day = 1; day <= 40; day++) await create(ask, 'holidays', `Day ${day}.`)
  await openFolder(page, firm, 'Business', 'Business Holidays')
  const heading = onTop(page).getByRole('heading', { level: 1 })
  const newest = rows(page).filter({ hasText: 'Day 40.' })

  if (project.name === 'phone') {
    const { x, y } = (await newest.boundingBox())!
    const finger = await page.context().newCDPSession(page)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 40, y: y + 20 }] })
    await page.waitForTimeout(700)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  } else await newest.click({ delay: 700 })
  await page.waitForTimeout(300)
  await page.getByRole('menuitem', { name: 'Cancel' }).click()
  // Nobody takes the call here, and the browser would wait for him.
  await page.evaluate(() => addEventListener('click', (event) => event.preventDefault()))
  await newest.getByRole('link').click()
  await expect(heading).toHaveText('Business Holidays')

  await newest.hover()
  await page.mouse.wheel(0, 20_000)
  await expect(rows(page).filter({ hasText: 'Day 1.' })).toBeInViewport()
  await heading.click()
  await expect(newest).toBeInViewport()
  // The hold before does not swallow what comes later.
  await newest.focus()
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue('Day 40.')
})

test('a link to a public page opens above the login page', async ({ page }) => {
  await page.goto('/privacy-policy')
  await expect(onTop(page).getByRole('heading', { name: 'Privacy Policy' })).toBeVisible()
  expect(new URL(page.url()).pathname).toBe('/')
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
})

test('a new name of the business shows at once; an employee finds no business settings and may write none', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const guard = { ...firm, admin: 'ravi' }
  const row = { name: guard.admin, type: 'employees', attributes: { customFields: { employeeName: 'Ravi', password: guard.password } } }
  await firm.ask('/txn/apply', { txnId: 'create', id: null, userInput: row, doctypeId: 'employees' })

  await page.goto('/')
  await signIn(page, firm)
  await openSettings(page, 'Business Profile')
  await expect(onTop(page).getByRole('switch', { name: 'Deduct Pf', exact: true })).toBeChecked()
  await onTop(page).getByLabel('Name', { exact: true }).fill('South Gate')
  await onTop(page).getByRole('button', { name: 'Save' }).click()
  await expect(onTop(page).getByRole('heading', { name: 'Settings South Gate' })).toBeVisible()

  await page.evaluate(() => localStorage.clear())
  await page.reload()
  await signIn(page, guard)
  await openSettings(page)
  await expect(onTop(page).getByRole('button', { name: 'My Profile' })).toBeVisible()
  await expect(onTop(page).getByRole('button', { name: 'Business Profile' })).toHaveCount(0)
  const refusal = await page.evaluate(async () => {
    const headers = { 'content-type': 'application/json', 'x-odbsessid': localStorage.getItem('ODBSESSID')! }
    const edits = { [`resources.profile.${localStorage.getItem('businessId')}.profile`]: { name: 'Mine' } }
    return (
      await fetch('/settings/applyTransaction', {
        method: 'POST',
        headers,
        body: JSON.stringify({ txnId: 'edit', userInput: { edits, scope: 'business' } }),
      })
    ).status
  })
  expect(refusal).toBe(403)
})
