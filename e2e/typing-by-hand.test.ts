import type { Page } from '@playwright/test'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { pressAtOnce } from './fast-keys'
import { chooseAction, configure, create, field, lines, openFolder, openSettings, pick, press, rows, typeDate } from './folders'
import { makeFirm, onTop, readMessage, signIn, tile } from './people'
import { expect, startSystem, test } from './system'

const box = (page: Page, id: string, name?: string) =>
  field(page, id)
    .locator(name ? `[name="${id}.${name}"]` : 'input')
    .first()
const choose = (page: Page, id: string, option: string) => field(page, id).locator('select').selectOption({ label: option })

test('dates are stored as they are typed, and found again', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  await configure(
    ask,
    {
      'holidays.customField.birthDate': { id: 'birthDate', label: 'Birth Date', type: 'date' },
      'holidays.customField.period': { id: 'period', label: 'Period', type: 'range', rangeType: 'date' },
    },
    'create',
  )
  await create(ask, 'holidays', 'Other', { birthDate: '1987-11-10', period: { min: '2029-01-01' } })
  await openFolder(page, firm, 'Business', 'Business Holidays')
  await chooseAction(page, 'New Business Holidays')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Founding')
  await box(page, 'birthDate').focus()
  await page.keyboard.type('1109')
  await press(page, 'Save')
  expect(await readMessage(page)).toBe('Birth Date: enter day, month and year.')
  await typeDate(box(page, 'birthDate'), '1987-11-09')
  await typeDate(box(page, 'period', 'min'), '2028-02-28')
  await typeDate(box(page, 'period', 'max'), '2028-03-01')
  await press(page, 'Save')
  await expect(rows(page)).toHaveCount(2)
  const [holiday] = (await ask('/txn/list', { filters: { doctypeId: 'holidays' } })).result
  expect(valuesOf(holiday)).toMatchObject({
    birthDate: '1987-11-08T18:30:00.000Z',
    period: { min: '2028-02-27T18:30:00.000Z', max: '2028-02-29T18:30:00.000Z' },
  })

  await chooseAction(page, 'Filter')
  await typeDate(box(page, 'birthDate'), '1987-11-09')
  await typeDate(box(page, 'period', 'min'), '2028-02-01')
  await press(page, 'Filter')
  await expect(rows(page)).toHaveText([/Founding/])
  await rows(page).click()
  await expect(box(page, 'birthDate')).toHaveValue('1987-11-09')
  await expect(box(page, 'period', 'max')).toHaveValue('2028-03-01')
})

test('a date can be unknown, which is not the same as none', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const fields = {
    left: { id: 'left', label: 'Left', type: 'date', allowNullValue: true },
    note: { id: 'note', label: 'Note', type: 'text' },
  }
  for (const [id, value] of Object.entries(fields)) await configure(firm.ask, { [`holidays.customField.${id}`]: value }, 'create')
  await create(firm.ask, 'holidays', 'One')
  await openFolder(page, firm, 'Business', 'Business Holidays')
  const unknown = () => onTop(page).getByLabel('OR Unknown')

  const enterings: [enter: () => Promise<unknown>, day: string, isUnknown: boolean][] = [
    [() => unknown().check(), '', true],
    [() => typeDate(box(page, 'left'), '2027-08-05'), '2027-08-05', false],
    [() => unknown().check(), '', true],
    [() => unknown().uncheck(), '', false],
  ]
  for (const [at, [enter, day, isUnknown]] of enterings.entries()) {
    await rows(page).click()
    await enter()
    await press(page, 'Save')
    await rows(page).click()
    await onTop(page).getByLabel('Note').pressSequentially(String(at))
    await press(page, 'Save')
    await expect(rows(page)).toHaveCount(1)
    await page.reload()
    await rows(page).click()
    await expect(box(page, 'left')).toHaveValue(day)
    await expect(unknown()).toBeChecked({ checked: isUnknown })
    await press(page, 'Back')
  }
})

test('a step asks for what other forms lock and hide, for one record and for three', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const reason = { id: 'reason', label: 'Reason', type: 'text', readonlyExpr: 'true', visibleExpr: 'false' }
  const postpone = { id: 'postpone', label: 'Postpone', actions: 'txnDate = userInput; name = userInput; reason = userInput' }
  await configure(ask, { 'holidays.customField.reason': reason }, 'create')
  await configure(ask, { 'holidays.txn.postpone': postpone }, 'create')
  for (const name of ['One', 'Two', 'Three', 'Four']) await create(ask, 'holidays', name)
  const enter = async (name: string, day?: string) => {
    await expect(box(page, 'txnDate')).not.toHaveValue('')
    if (day) await typeDate(box(page, 'txnDate'), day)
    await onTop(page).getByLabel('Name', { exact: true }).pressSequentially(name)
    await onTop(page).getByLabel('Reason').pressSequentially('Rain')
    await press(page, 'Save')
  }
  const stored = async () =>
    (await ask('/txn/list', { filters: { doctypeId: 'holidays' } })).result.map(
      (holiday: any) => `${holiday.name} ${holiday.txnDate.slice(0, 10)} ${valuesOf(holiday).reason ?? '-'}`,
    )

  await openFolder(page, firm, 'Business', 'Business Holidays')
  await rows(page).filter({ hasText: 'One' }).click()
  await chooseAction(page, 'Postpone')
  await enter('First', '2027-08-05')
  await expect(rows(page).filter({ hasText: 'First' })).toHaveCount(1)
  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  for (const name of ['Two', 'Three', 'Four']) await rows(page).filter({ hasText: name }).click()
  await chooseAction(page, 'Postpone')
  await enter('Later', '2027-09-05')
  await expect(rows(page).filter({ hasText: 'Later' })).toHaveCount(3)
  expect(await stored()).toEqual([...Array(3).fill('Later 2027-09-04 Rain'), 'First 2027-08-04 Rain'])
})

test('every choice of a filter has a name, and contracts are found by month', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const workingDaysItems = [
    { month: '05', year: '2025', workingDays: 26 },
    { month: '06', year: '2026', workingDays: 26 },
  ]
  await create(firm.ask, 'contracts', 'Yearly', { workingDaysItems })
  await openFolder(page, firm, 'Partners', 'Contracts')
  const [month, year] = ['month', 'year'].map((id) => `attributes.customFields.workingDaysItems.${id}`) as [string, string]
  for (const [m, y, count] of [
    ['May', '--Select--', 1],
    ['--Select--', '2026', 1],
    ['May', '2026', 0],
  ] as const) {
    await chooseAction(page, 'Filter')
    const nameless = onTop(page).locator('option, .choices .choice').filter({ hasText: /^\s*$/ })
    await expect(nameless).toHaveCount(0)
    await choose(page, month, m)
    await choose(page, year, y)
    await press(page, 'Filter')
    await expect(rows(page)).toHaveCount(count)
  }
})

test('what is offered does something', async ({ page, system }) => {
  const firm = await makeFirm(system)
  for (const name of ['One', 'Two', 'Three']) await create(firm.ask, 'contracts', name)
  await create(firm.ask, 'esiPolicyMap', 'Usual')
  await openFolder(page, firm, 'Partners', 'Contracts')
  await onTop(page).getByRole('button', { name: 'Select several' }).click()
  for (const name of ['One', 'Two', 'Three']) await rows(page).filter({ hasText: name }).click()
  await expect(onTop(page).locator('.selection-bar .action-bar .line button')).toHaveText(['Print', 'Edit', 'Delete'])

  await press(page, 'Home')
  for (const name of ['Business', 'ESI Policy']) await tile(page, name).click()
  await rows(page).click()
  await expect(onTop(page).getByRole('button', { name: 'Save', exact: true })).toHaveCount(1)
  await onTop(page).getByLabel('Esic Expr').pressSequentially('basicSalary')
  await press(page, 'Save')
  await rows(page).click()
  await expect(onTop(page).getByLabel('Esic Expr')).toHaveValue('basicSalary')
})

test('an attendance record is entered without the mouse', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys.')
  const firm = await makeFirm(system)
  await create(firm.ask, 'employees', 'ravi', { employeeName: 'Ravi' })
  await openFolder(page, firm, 'Attendance')
  const { keyboard } = page
  const goTo = async (name: string, role: 'button' | 'textbox' = 'button') => {
    const wanted = onTop(page).getByRole(role, { name, exact: true }).last()
    await expect(wanted).toBeVisible()
    for (let presses = 0; presses < 80; presses++) {
      if (await wanted.evaluate((element) => element === document.activeElement)) return
      await keyboard.press('Tab')
    }
    throw new Error(`Tab does not lead to "${name}"`)
  }
  await goTo('Attendance')
  await keyboard.press('Enter')
  await goTo('New Attendance')
  await keyboard.press('Enter')
  await expect(field(page, 'employeeId')).toBeVisible()
  await field(page, 'employeeId').getByRole('button').first().focus()
  await keyboard.press('Enter')
  await expect(rows(page).filter({ hasText: 'Ravi' })).toBeVisible()
  await onTop(page).locator('.scroller').focus()
  await keyboard.press('ArrowDown')
  while (!(await page.evaluate(() => document.activeElement?.textContent?.includes('Ravi')))) await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await expect(field(page, 'employeeId')).toContainText('Ravi')
  // Tab goes on from the field for which the page was opened.
  const focused = () => page.evaluate(() => document.activeElement?.closest<HTMLElement>('[data-field]')?.dataset.field)
  await expect.poll(focused).toBe('employeeId')
  while ((await focused()) === 'employeeId') await keyboard.press('Tab')
  expect(await focused()).toBeDefined()
  await keyboard.press('Control+s')
  await expect(rows(page)).toHaveCount(1)
})

test('a name is whole that is typed before its form has arrived, and the form opens once', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'on a phone no box has the focus at first')
  const firm = await makeFirm(system)
  for (const name of ['North Mill', 'City Bank']) await create(firm.ask, 'partners', name, { groups: ['customers'] })
  await openFolder(page, firm, 'Business', 'Business Holidays')
  for (const name of ['Eva', 'Ada']) {
    await onTop(page).getByRole('button', { name: 'New Business Holidays' }).first().focus()
    await pressAtOnce(page, 'Enter', 'Enter', ...name)
    await expect(onTop(page).getByLabel('Name', { exact: true })).toHaveValue(name)
    await page.keyboard.press('Control+s')
    await expect(rows(page).filter({ hasText: name })).toBeVisible()
  }

  // A contract begins with its customer.
  await press(page, 'Home')
  await tile(page, 'Partners').click()
  await tile(page, 'Contracts').click()
  await onTop(page).getByRole('button', { name: 'New Contracts' }).first().focus()
  await pressAtOnce(page, 'Enter', ...'City')
  await expect(onTop(page).getByRole('searchbox')).toHaveValue('City')
  await page.keyboard.press('Enter')
  await expect(field(page, 'customerId')).toContainText('City Bank')
})

test('who types a name and goes on at once picks the one with this name', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const firm = await makeFirm(system)
  for (const employeeName of ['Anil', 'Mohan', 'Ravi']) await create(firm.ask, 'employees', employeeName.toLowerCase(), { employeeName })
  await openFolder(page, firm, 'Attendance', 'Attendance')
  await chooseAction(page, 'New Attendance')
  for (const [typed, name] of [
    ['moh', 'Mohan'],
    ['rav', 'Ravi'],
  ] as const) {
    await field(page, 'employeeId').getByRole('button').first().click()
    await expect(rows(page)).not.toHaveCount(0)
    await page.getByRole('searchbox').last().selectText()
    await pressAtOnce(page, ...typed, 'ArrowDown', 'Enter')
    await expect(field(page, 'employeeId')).toContainText(name)
  }
})

test('one colleague after the other is entered by somebody who does not wait for the screen', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Employees', 'Employees')
  await onTop(page).getByRole('button', { name: 'New Employees' }).first().focus()
  const names = ['Asha', 'Bela', 'Chitra']
  for (const name of names) {
    await pressAtOnce(page, 'Enter', ...name, 'Control+s')
    // The next one begins while the form still closes.
    await page.waitForFunction(
      (saved) => [...document.querySelectorAll('.preview-row')].some((row) => row.textContent!.includes(saved)),
      name,
    )
  }
  await expect(rows(page)).toHaveText([...names.toReversed(), 'admin'].map((name) => new RegExp(name)))
})

test('the lines of a list are filled in their places with Tab alone', async ({ page, isMobile }) => {
  test.skip(isMobile, 'A phone has no Tab key.')
  // The first firm is that of the operator, who can try all controls.
  const system = await startSystem({ HOME_BUSINESS_ID: '1' })
  try {
    const firm = await makeFirm(system)
    await page.goto(system.url)
    await signIn(page, firm)
    await openSettings(page, 'Test Recursive Property Sheet')
    const list = lines(page, 'recordsetLocal')
    const cells = (line: number) => list.nth(line).locator('[role=cell]:not(.recordset, .actions)')
    await cells(0).first().click()
    await pressAtOnce(
      page,
      'Control+a',
      'x',
      'Tab',
      '5',
      'Tab',
      'Control+a',
      'y',
      'Tab',
      '6',
      'Shift+Tab',
      'Shift+Tab',
      '7',
      'Tab',
      'Control+a',
      'Delete',
      'Escape',
    )
    await expect(cells(0)).toHaveText(['x', '7'])
    await expect(cells(1)).toHaveText(['y', '6'])

    await cells(3).first().click()
    await pressAtOnce(page, 'Tab', 'Tab')
    await expect(list.nth(3).getByRole('button', { name: 'Remove' })).toBeFocused()
  } finally {
    await system.stop()
  }
})

test('a picked name is corrected in its place', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  const [{ bsettings, id }] = (await ask('/shells/business-env-list')).result
  const { customerId } = bsettings.folders.folder[id].contracts.customField
  await configure(ask, { 'contracts.customField.customerId': { ...customerId, allowTextFieldEdit: true } })
  await create(ask, 'partners', 'Mil')
  await openFolder(page, firm, 'Partners', 'Contracts')
  await chooseAction(page, 'New Contracts')
  await pick(page, 'customerId', 'Mil')
  await field(page, 'customerId').getByRole('button', { name: 'Mil', exact: true }).click()
  await page.keyboard.press('End')
  await page.keyboard.type('l')
  await page.keyboard.press('Enter')
  await expect(field(page, 'customerId')).toContainText('Mill')
  await expect.poll(async () => (await ask('/txn/list', { filters: { doctypeId: 'partners' } })).result[0].name).toBe('Mill')
})

test('the stock in hand is counted by documents, not by edits', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await openFolder(page, firm, 'Products', 'Products')
  await chooseAction(page, 'New Products')
  await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('Helmet')
  await choose(page, 'productType', 'Inventory')
  await enterStock('40')
  for (const edit of [() => enterStock('55'), () => onTop(page).getByLabel('Description').pressSequentially('Yellow')]) {
    await press(page, 'Save')
    await rows(page).click()
    await expect(field(page, 'stockInHand')).toContainText('40')
    await edit()
  }
  await press(page, 'Save')
  await rows(page).click()
  await expect(field(page, 'stockInHand')).toContainText('40')

  async function enterStock(count: string) {
    await onTop(page).getByLabel('Opening Stock').selectText()
    await page.keyboard.type(count)
  }
})

test('a stock issue shows the belt number of whoever gets the goods', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { ask } = firm
  for (const name of ['Ravi', 'Asha']) {
    const { id } = await create(ask, 'employees', name.toLowerCase(), { employeeName: name })
    await create(ask, 'recruitment', name, { employeeId: [id] })
  }
  await openFolder(page, firm, 'Products', 'Inventory Adjustments')
  await onTop(page).getByRole('button', { name: 'New Inventory Adjustments' }).first().click()
  await choose(page, 'adjustmentType', 'Issue')
  await pick(page, 'employeeId', 'Ravi')
  await expect(field(page, 'beltNoPicker')).toContainText('1')
  await press(page, 'Save')
  await rows(page).click()
  await pick(page, 'employeeId', 'Asha')
  await expect(field(page, 'beltNoPicker')).toContainText('2')
  await press(page, 'Save')
  await expect(rows(page)).toContainText('Asha')
  const [issue] = (await ask('/txn/list', { filters: { doctypeId: 'inventoryAdjustments' } })).result
  expect(valuesOf(issue).beltNoPicker).toMatchObject([{ name: 'Asha' }])
})
