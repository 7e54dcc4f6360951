import type { Page } from '@playwright/test'
import type { RecordOf } from 'core/brxl/records'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { pressAtOnce } from './fast-keys'
import { chooseAction, configure, create, openFolder, settingsOf, type Values } from './folders'
import { type Ask, asksBeforeReload, makeFirm, onTop, readMessage, signIn, tile, today } from './people'
import { makeRoster, openRoster, run } from './rosters'
import { expect, test } from './system'

const cell = (page: Page, row: number, column: string) => onTop(page).locator(`.ag-row[row-index="${row}"] [col-id="${column}"]`)
const saveButton = (page: Page, name = 'Save') => onTop(page).getByRole('button', { name, exact: true })

/** "Payroll Deductions" opens as a sheet with the given penalties, the first on top. */
async function openSheet(page: Page, system: Parameters<typeof makeFirm>[0], penalties: number[]) {
  const firm = await makeFirm(system)
  const [ravi] = await Promise.all(
    ['Ravi Kumar', 'Sita Rao'].map((employeeName) => create(firm.ask, 'employees', employeeName, { employeeName })),
  )
  for (const penalty of penalties.toReversed())
    await create(firm.ask, 'deductions', 'D', { employeeId: [ravi!.id], month: '08', year: '2026', penalty })
  const fields = { paid: 'switch', day: 'date', span: 'range' }
  for (const [id, type] of Object.entries(fields))
    await configure(firm.ask, { [`deductions.customField.${id}`]: { id, type, label: id, rangeType: 'date' } }, 'create')
  const { businessId } = (await firm.ask('/shells/list')).result[0].env
  const gridCols = ['employeeId', 'month', 'penalty', 'paid', 'day', 'otherDeductions', 'span'].map((id) => ({
    id,
    visible: true,
    cellFreeze: id === 'employeeId',
  }))
  const view = { title: 'Sheet', doctypeId: 'deductions', default: true, template: 'vgrid', gridCols }
  const edits = { [`resources.filter.${businessId}.sheet`]: view }
  await firm.ask('/settings/applyTransaction', { txnId: 'create', userInput: { edits, scope: 'business' } })
  await page.goto('/')
  await signIn(page, firm)
  await tile(page, 'Employees').click()
  await tile(page, 'Payroll Deductions').click()
  await expect(cell(page, 0, 'penalty')).toBeVisible()
  return firm
}

async function stored(ask: Ask) {
  const { result } = await ask('/txn/list', { filters: { doctypeId: 'deductions' } })
  return result.map((row: RecordOf<'deductions'>) => {
    const { employeeId, month, penalty } = valuesOf(row)
    return [valuesOf(firstPicked(employeeId)).employeeName, month?.label, penalty]
  })
}

test('penalties are entered with the keyboard alone and saved in one go', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no Alt key.')
  const { ask } = await openSheet(page, system, [10])
  const batches: unknown[] = []
  page.on('request', (request) => request.url().includes('/txn/apply') && batches.push(request.postDataJSON()))
  const { keyboard } = page

  for (const [who, month, penalty] of [
    ['rav', 'August', '250'],
    ['sit', 'Jul', '260'],
  ]) {
    await keyboard.press('Alt+I')
    // Nobody waits until the names have come.
    for (const text of [who!, month!, penalty!]) {
      await keyboard.type(text)
      await keyboard.press('Tab')
    }
  }
  await expect(cell(page, 0, 'employeeId')).toHaveText('Sita Rao')
  await keyboard.press('Alt+S')
  await expect(saveButton(page)).toBeDisabled()
  expect(batches).toHaveLength(1)
  expect(await stored(ask)).toEqual([
    ['Sita Rao', 'Jul', 260],
    ['Ravi Kumar', 'Aug', 250],
    ['Ravi Kumar', 'Aug', 10],
  ])

  await cell(page, 0, 'penalty').click()
  await keyboard.type('300')
  await keyboard.press('Enter')
  await expect(saveButton(page, 'Save 1 change')).toBeEnabled()
  await keyboard.type('260')
  await keyboard.press('Enter')
  await expect(saveButton(page)).toBeDisabled()
  await keyboard.type('9')
  await keyboard.press('Escape')
  await keyboard.press('ArrowDown')
  await keyboard.press('Delete')
  await keyboard.press('ArrowDown')
  await keyboard.press('Alt+R')
  await keyboard.press('Alt+S')
  await expect(saveButton(page)).toBeDisabled()
  expect(await stored(ask)).toEqual([
    ['Sita Rao', 'Jul', 260],
    ['Ravi Kumar', 'Aug', undefined],
  ])

  await cell(page, 0, 'penalty').click()
  await keyboard.type('999')
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  const question = page.getByRole('alertdialog', { name: 'Confirm' })
  await expect(question).toContainText('Do you want to save your changes ?')
  await question.getByRole('button', { name: 'Discard' }).click()
  await tile(page, 'Payroll Deductions').click()
  await expect(cell(page, 0, 'penalty')).toHaveText('260.00')
})

test('a cell opens by hand, a row comes from the menu, and changes wait until the server is back', async ({ page, system, isMobile }) => {
  const month = new Date(await today()).toLocaleDateString('en-US', { month: 'short', timeZone: 'UTC' })
  const { ask } = await openSheet(page, system, [10, 20])
  /** On a phone the first tap moves the focus there. */
  const open = async (row: number, column: string) => {
    const target = cell(page, row, column)
    if (!isMobile) return target.dblclick()
    if (!(await target.evaluate((element) => element.classList.contains('ag-cell-focus')))) await target.tap()
    await target.tap()
  }
  await open(1, 'penalty')
  await expect(cell(page, 1, 'penalty').getByRole('spinbutton')).toBeFocused()
  await page.keyboard.type('25')
  expect(await asksBeforeReload(page)).toBe(true)
  await onTop(page).getByRole('button', { name: 'Help' }).click()
  await page.getByRole('menuitem', { name: 'Rows' }).click()
  await page.getByRole('menuitem', { name: 'Insert Row' }).click()
  await open(0, 'employeeId')
  await page.getByRole('option', { name: 'Sita Rao' }).click()
  await expect(cell(page, 0, 'employeeId')).toHaveText('Sita Rao')

  await page.context().setOffline(true)
  await saveButton(page, 'Save 2 changes').click()
  expect(await readMessage(page)).toBe('No network connection')
  await page.context().setOffline(false)
  await saveButton(page, 'Save 2 changes').click()
  await expect(saveButton(page)).toBeDisabled()
  expect(await stored(ask)).toEqual([
    ['Sita Rao', month, 0],
    ['Ravi Kumar', 'Aug', 10],
    ['Ravi Kumar', 'Aug', 25],
  ])
})

test('who types on while a save is under way loses neither his place nor a digit', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no Alt key.')
  await openSheet(page, system, [10, 20])
  const { keyboard } = page
  let answer = () => {}
  await page.route(/txn.apply/, async (route) => {
    await new Promise<void>((resolve) => (answer = resolve))
    await route.continue()
  })
  await keyboard.press('Alt+I')
  await keyboard.type('rav')
  await keyboard.press('Tab')
  await expect(cell(page, 0, 'employeeId')).toHaveText('Ravi Kumar')
  const sent = page.waitForRequest(/txn.apply/)
  await keyboard.press('Alt+S')
  await sent
  // The save covers the sheet before long, and keeps the pointer off.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight']) await keyboard.press(key)
  await keyboard.type('77')
  const answered = page.waitForResponse(/txn.apply/)
  answer()
  await answered
  await page.waitForTimeout(500)
  await keyboard.type('7')
  await keyboard.press('Enter')
  await expect(cell(page, 2, 'penalty')).toHaveText('777.00')
  await keyboard.press('Delete')
  await keyboard.press('ArrowUp')
  await keyboard.press('Delete')
  await expect(cell(page, 1, 'penalty')).toHaveText('')
  await expect(cell(page, 2, 'penalty')).toHaveText('')
})

test('numbers are typed over, and what is no number changes nothing', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const { ask } = await openSheet(page, system, [310, 320, 330, 340, 350])
  await cell(page, 0, 'penalty').click()
  await pressAtOnce(page, '-', '5', 'Enter', 'ArrowDown', '.', '5', 'Enter', 'ArrowDown', '7', 'Enter', 'ArrowDown', 'x', 'Enter')
  await expect(cell(page, 2, 'penalty')).toHaveText('7.00')
  await expect(cell(page, 3, 'penalty')).toHaveText('340.00')

  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const paste = async (text: string) => {
    await page.evaluate((copied) => navigator.clipboard.writeText(copied), text)
    await page.keyboard.press('Control+v')
  }
  await pressAtOnce(page, 'ArrowDown', 'F2')
  await paste('501\t7\n502\t8\n')
  await expect(page.getByText('only one number fits here')).toBeVisible()
  await paste('501\n')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Alt+S')
  await expect(saveButton(page)).toBeDisabled()
  expect((await stored(ask)).map(([_who, _month, penalty]: unknown[]) => penalty)).toEqual([-5, 0.5, 7, 340, 501])
})

test('keys that follow Escape at once are for the sheet', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await openSheet(page, system, [10, 20])
  await cell(page, 0, 'penalty').click()
  await pressAtOnce(page, '9', 'Escape', 'ArrowDown', '7', 'Enter')
  await expect(cell(page, 1, 'penalty')).toHaveText('7.00')
  await expect(cell(page, 0, 'penalty')).toHaveText('10.00')
})

test('a value goes from a spreadsheet into a cell and back', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await openSheet(page, system, [10])
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await cell(page, 0, 'penalty').click()
  await page.evaluate(() => navigator.clipboard.writeText('₹ (1,500.00)\r\n'))
  await page.keyboard.press('Control+v')
  await page.keyboard.press('Enter')
  await expect(cell(page, 0, 'penalty')).toHaveText('-1500.00')
  await page.evaluate(() => navigator.clipboard.writeText('from before'))
  await page.keyboard.press('Control+c')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('-1500.00')
})

test('Tab and the keys after it meet the next cell, of whatever kind it is', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await openSheet(page, system, [10])
  await cell(page, 0, 'penalty').click()
  await pressAtOnce(page, '7', 'Tab', 'Enter', 'Tab', ...'12252026', 'Tab', '8', 'Enter')
  for (const [column, text] of Object.entries({ penalty: '7.00', paid: 'Yes', day: '25-12-2026', otherDeductions: '8.00' }))
    await expect(cell(page, 0, column)).toHaveText(text)
})

test('both dates of a period are typed, with Tab between their parts as well', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await openSheet(page, system, [10, 20])
  await cell(page, 0, 'span').click()
  await page.keyboard.press('Enter')
  await expect(onTop(page).locator('.cell-editor input').first()).toBeFocused()
  await pressAtOnce(page, ...'08052026', 'Tab', ...'08072026', 'Enter')
  await expect(cell(page, 0, 'span')).toHaveText('2026-08-05 - 2026-08-07')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(onTop(page).locator('.cell-editor input').first()).toBeFocused()
  await pressAtOnce(page, '1', 'Tab', '2', 'Tab', ...'2026', 'Tab', '1', 'Tab', '3', 'Tab', ...'2026', 'Enter')
  await expect(cell(page, 1, 'span')).toHaveText('2026-01-02 - 2026-01-03')
})

test('what is typed at once after the key of a filter is for the filter', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const { ask } = await openSheet(page, system, [1001, 20])
  await cell(page, 0, 'penalty').click()
  await pressAtOnce(page, 'Alt+F', 'Delete', '2', '1', 'Backspace', '0', 'Enter')
  await expect(onTop(page).locator('.ag-header-cell[col-id="penalty"] .filter-value')).toContainText('20')
  await expect(cell(page, 0, 'penalty')).toHaveText('20.00')
  await cell(page, 0, 'month').click()
  await pressAtOnce(page, 'Alt+F', 'j', 'u', 'l', 'Enter')
  await expect(onTop(page).locator('.ag-header-cell[col-id="month"] .filter-value')).toContainText('Jul')
  await pressAtOnce(page, 'Alt+F', 'Backspace', 'Escape')
  await expect(page.locator('.column-filter')).toHaveCount(0)
  await expect(saveButton(page)).toBeDisabled()
  expect((await stored(ask)).map((row: unknown[]) => row[2])).toEqual([1001, 20])
})

test('a name that was only typed counts when "Save" is clicked, and a row for nobody waits', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no Alt key.')
  const { ask } = await openSheet(page, system, [10])
  const { keyboard } = page
  await keyboard.press('Alt+I')
  await keyboard.type('sit')
  await expect(page.getByRole('option')).toHaveText('Sita Rao')
  await saveButton(page, 'Save 1 change').click()
  await expect(saveButton(page)).toBeDisabled()
  expect((await stored(ask))[0][0]).toBe('Sita Rao')

  await keyboard.press('Alt+I')
  await keyboard.type('xyz')
  await saveButton(page, 'Save 1 change').click()
  await expect(page.getByText('Nothing was found for "xyz". The row is not saved yet.')).toBeVisible()
  await cell(page, 0, 'penalty').click()
  await keyboard.type('5')
  await keyboard.press('Enter')
  await keyboard.press('Alt+S')
  await expect(onTop(page).getByText('One change was refused.')).toBeVisible()
  expect(await stored(ask)).toHaveLength(2)
  await cell(page, 0, 'employeeId').click()
  await keyboard.type('rav')
  await saveButton(page, 'Save 1 change').click()
  await expect(saveButton(page)).toBeDisabled()
  expect((await stored(ask))[0]).toEqual(['Ravi Kumar', expect.anything(), 5])

  await keyboard.press('Alt+I')
  await keyboard.type('xyz')
  await keyboard.press('Tab')
  await expect(page.getByText('Nothing was found for "xyz". The row is not saved yet.')).toBeVisible()
  await cell(page, 0, 'employeeId').click()
  await keyboard.press('Enter')
  await expect(page.getByRole('combobox')).toBeFocused()
  await keyboard.press('Enter')
  await saveButton(page, 'Save 1 change').click()
  await expect(saveButton(page)).toBeDisabled()
  expect(await stored(ask)).toHaveLength(4)
})

test('on every visit and after every filter the keyboard goes on at once', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  await openSheet(page, system, [10, 20, 30])
  const focused = page.locator('.ag-cell:focus')
  const head = (column: string) => onTop(page).locator(`.ag-header-cell[col-id="${column}"]`)
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await tile(page, 'Payroll Deductions').click()
  await expect(focused).toHaveAttribute('col-id', 'employeeId')
  await page.reload()
  await expect(focused).toHaveAttribute('col-id', 'employeeId')
  // What was opened and left can be opened again.
  await head('month').locator('.open-filter').click()
  await expect(page.locator('.column-filter select')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(focused).toHaveAttribute('col-id', 'employeeId')
  for (const [column, text] of [
    ['month', 'Aug'],
    ['penalty', '20'],
  ] as const) {
    await head(column).locator('.open-filter').click()
    await expect(page.locator('.column-filter').locator('select, input')).toBeFocused()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
    await expect(head(column).locator('.filter-value')).toContainText(text)
    await expect(focused).toHaveAttribute('col-id', column)
  }
  await expect(cell(page, 0, 'penalty')).toHaveText('20.00')
  await head('penalty').locator('.filter-value').click()
  await expect(cell(page, 2, 'penalty')).toHaveText('30.00')
  await expect(focused).toHaveAttribute('col-id', 'penalty')
})

test('on a phone a column is filtered, and shown whole again, with taps alone', async ({ page, system, isMobile }) => {
  test.skip(!isMobile, 'A desk has a pointer.')
  await openSheet(page, system, [10, 20])
  const head = onTop(page).locator('.ag-header-cell[col-id="penalty"]')
  // A finger is wider than the sign.
  const sign = (await head.locator('.open-filter').boundingBox())!
  await page.touchscreen.tap(sign.x + sign.width / 2 - 18, sign.y + sign.height / 2 + 18)
  await page.locator('.column-filter input').tap()
  await page.keyboard.type('20')
  await page.getByRole('button', { name: 'apply' }).tap()
  await expect(cell(page, 0, 'penalty')).toHaveText('20.00')
  await head.locator('.filter-value').tap()
  await expect(cell(page, 1, 'penalty')).toHaveText('20.00')
  await expect(head).toHaveAttribute('aria-sort', 'none')
})

test('each command meets the cell that has the focus, however fast the keys follow', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const { ask } = await openSheet(page, system, [10, 20, 30, 40, 50])
  await cell(page, 0, 'penalty').click()
  await pressAtOnce(page, 'ArrowDown', 'Delete', 'ArrowDown', 'Alt+R', 'ArrowDown', 'ArrowDown', 'ArrowUp', '7', 'Enter', 'Alt+S')
  await expect(cell(page, 1, 'penalty')).toHaveText('')
  await expect(saveButton(page)).toBeDisabled()
  expect((await stored(ask)).map(([_who, _month, penalty]: unknown[]) => penalty)).toEqual([10, undefined, 7, 50])
})

test('in a month of duty, fast keys meet the day and the guard that have the focus', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const firm = await makeRoster(system)
  await firm.allocate(await firm.hire('Sita Rao'), run('2026-08-01', '2026-08-31', 'N'))
  await openRoster(page, firm)
  const day = (row: number, date: number) => cell(page, row, String(date))
  await expect(day(0, 3)).toHaveText('N')
  await day(0, 3).click()
  await pressAtOnce(page, 'ArrowDown', 'Control+C', 'ArrowRight', 'Control+Delete', 'ArrowRight', 'ArrowUp', 'Control+Delete')
  await expect(day(1, 4)).toHaveText('')
  await expect(day(0, 5)).toHaveText('')
  for (const [row, date, shift] of [
    [0, 3, 'N'],
    [0, 4, 'N'],
    [1, 3, 'E'],
    [1, 5, 'E'],
  ] as const)
    await expect(day(row, date)).toHaveText(shift)
  await pressAtOnce(page, 'ArrowDown', 'ArrowLeft', 'Control+V')
  await expect(day(1, 4)).toHaveText('E')
  await pressAtOnce(page, 'ArrowUp', 'ArrowRight', 'ArrowDown', 'ArrowDown', 'Delete', 'Control+Delete', 'Alt+R')
  await expect(onTop(page).locator('.ag-row-pinned .ag-cell-focus')).toBeVisible()
  await expect(saveButton(page, 'Save 2 changes')).toBeEnabled()

  await page.keyboard.press('Alt+S')
  await expect(saveButton(page)).toBeDisabled()
  await onTop(page).locator('.footer').getByRole('button', { name: 'Attendance', exact: true }).click()
  await expect(day(1, 4)).toHaveText('P(E)')
  await day(0, 3).click()
  await pressAtOnce(page, 'ArrowDown', 'ArrowRight', 'Control+Shift+A')
  await expect(day(1, 4)).toHaveText('A(F)')
  await expect(day(0, 3)).toHaveText('P(N)')

  await onTop(page).locator('.footer').getByRole('button', { name: 'Allocation', exact: true }).click()
  await expect(day(0, 3)).toHaveText('N')
  await day(0, 3).click()
  await page.keyboard.type('E')
  await expect(onTop(page).getByLabel('In Time')).toHaveValue('0360')
  await day(1, 14).hover()
  await page.mouse.wheel(1500, 0)
  await expect(day(0, 3)).not.toBeInViewport()
  await page.keyboard.press('ArrowDown')
  await expect(day(0, 3)).toBeInViewport()
  await expect(onTop(page).getByLabel('Out Time')).toHaveValue('0360')
})

test('one firm corrects its time records in two views of its own', async ({ page, system, isMobile }) => {
  test.skip(isMobile, 'A phone has no keys for this.')
  const firm = await makeFirm(system)
  const { ask } = firm
  const { businessId } = (await ask('/shells/list')).result[0].env
  const write = (edits: Values, txnId = 'edit') => ask('/settings/applyTransaction', { txnId, userInput: { edits, scope: 'business' } })
  await write({ [`resources.profile.${businessId}.profile`]: { id: 'profile', name: 'Tembrook Guards' } })
  const fields: [string, string][] = [
    ['timein_date', 'date'],
    ...['shiftA', 'shiftB', 'shiftC'].map((id): [string, string] => [id, 'switch']),
    ...['timeStatus', 'adjustedStatus'].map((id): [string, string] => [id, 'text']),
    ['timeAdjustReason', 'select'],
  ]
  const source = { data: [{ id: 'late', label: 'Late bus' }] }
  const customField = Object.fromEntries(
    fields.map(([id, type], displayOrder) => [id, { id, type, label: id, displayOrder, ...(type === 'select' && { source }) }]),
  )
  const folder = { ...(await settingsOf(ask, 'blank')), id: 'attendancerecords', label: 'Time Records', customField }
  await configure(ask, { attendancerecords: folder }, 'create')
  const gridCols = fields.map(([id]) => ({ id, visible: true }))
  for (const title of ['Shift Adjustment', 'Attendance Adjustment'])
    await write({ [`resources.filter.${businessId}.${title[0]}`]: { title, doctypeId: folder.id, template: 'vgrid', gridCols } }, 'create')
  await create(ask, folder.id, 'Free', { timein_date: '2026-08-04T00:00:00+05:30' })
  await create(ask, folder.id, 'Twice', { timein_date: '2026-08-03T00:00:00+05:30', shiftA: true, shiftB: true, timeStatus: 'rejected' })

  await openFolder(page, firm, 'Custom Folders', 'Time Records')
  await chooseAction(page, 'Shift Adjustment')
  await cell(page, 0, 'shiftB').click()
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByRole('option')).toHaveText('Aug 04, shift A')
  await page.keyboard.press('Enter')
  await saveButton(page, 'Save 2 changes').click()
  await expect(saveButton(page)).toBeDisabled()
  await expect(cell(page, 1, 'shiftA')).toHaveText('Yes')

  await chooseAction(page, 'Attendance Adjustment')
  await cell(page, 0, 'timeAdjustReason').click()
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByRole('option')).toHaveText('Late bus')
  await page.keyboard.press('Enter')
  await expect(cell(page, 0, 'adjustedStatus')).toHaveText('accepted')
  await saveButton(page, 'Save 1 change').click()
  await expect(saveButton(page)).toBeDisabled()
})
