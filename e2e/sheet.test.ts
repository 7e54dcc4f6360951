import type { Page } from '@playwright/test'
import type { RecordOf } from 'core/brxl/records'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { chooseAction, configure, create, openFolder, settingsOf, type Values } from './folders'
import { type Ask, makeFirm, onTop, readMessage, signIn, tile } from './people'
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
  const { businessId } = (await firm.ask('/shells/list')).result[0].env
  const gridCols = ['employeeId', 'month', 'penalty', 'otherDeductions'].map((id) => ({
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
    ['Sita Rao', 'Jan', 0],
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
  await cell(page, 2, 'penalty').click()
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
