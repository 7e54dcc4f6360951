/*
 * These tests drive the roster of allocations through the browser and then compare what the cells
 * show with the periods the server has stored. Most begin with a firm from makeRoster, in which
 * Ravi Kumar has an early shift without end, and open it in August. Edits stay in the page until
 * they are saved; a disabled "Save" tells that the server has taken them, and storedPeriods is
 * asked after that. Whether a test runs on a phone or at a desk is settled by the start of its
 * title together with its own skip.
 */
import type { Page } from '@playwright/test'
import { create, field, lines, openFolder, pick, press, rows } from './folders'
import { makeFirm, onTop, readMessage } from './people'
import { cell, daysOf, makeRoster, makeSite, openRoster, run, showMonth, site, storedPeriods } from './rosters'
import { expect, test } from './system'

/**
 * The name has to match in full: while changes wait, the button reads like "Save 1 change", so
 * finding a plain "Save" that is disabled means that nothing is left to store.
 */
const save = (page: Page, name: string | RegExp = 'Save') => onTop(page).getByRole('button', { name, exact: true })

test('on a phone a tap opens the day', async ({ page, system, isMobile }) => {
  test.skip(!isMobile, 'A pointer clicks twice.')
  const firm = await makeRoster(system)
  await openRoster(page, firm)
  await cell(page, 0, '4').tap()
  await onTop(page).locator('.cell-form select').first().selectOption({ label: 'N' })
  // Tapping another day closes the form of the 4th and takes over its choice, without Enter.
  await cell(page, 0, '6').tap()
  await expect(cell(page, 0, '4')).toHaveText('N')
  await save(page, 'Save 1 change').click()
  await expect(save(page)).toBeDisabled()
  // Without Enter "Save" also takes the day that is still open.
  await cell(page, 0, '5').tap()
  await onTop(page).locator('.cell-form select').first().selectOption({ label: 'N' })
  await save(page).tap()
  await expect(cell(page, 0, '5')).toHaveText('N')
  await expect(save(page)).toBeDisabled()
  // The two days were saved one after the other and still form a single run from the 4th to the
  // 5th. The run without end is cut in two around them, and its last part stays open.
  expect((await storedPeriods(firm.ask))['Ravi Kumar']).toEqual(['2026-07-01 2026-08-03 E', '2026-08-04 2026-08-05 N', '2026-08-06 open E'])
})

test('on a phone nobody reads of an empty month who may not see the roster', async ({ page, system }) => {
  const firm = await makeRoster(system)
  // Mira gets the firm's password, because openRoster signs in with the firm's data and just
  // another name. She belongs to the team but not to a group that may see the roster.
  await create(firm.ask, 'employees', 'Mira', { employeeName: 'Mira', password: firm.password, groups: ['team'] })
  await openRoster(page, { ...firm, admin: 'Mira' })
  await expect(onTop(page).getByText('You may not see the roster.')).toBeVisible()
  // Checked after the refusal is visible, since a count of zero would also hold on a page that is
  // still loading.
  await expect(onTop(page).getByText(/Nobody is allocated/)).toHaveCount(0)
})

test('on a phone with large text there is room for the days', async ({ page, system, isMobile }) => {
  test.skip(!isMobile, 'A desk has room.')
  // The script has to be registered before the first page loads. It waits for the document and
  // then doubles the root size, on which relative lengths depend.
  await page.addInitScript(() => addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '200%')))
  await openRoster(page, await makeRoster(system))
  await expect(cell(page, 0, '1')).toBeInViewport({ ratio: 0.9 })
  await cell(page, 0, '1').tap()
  await expect(onTop(page).locator('.cell-form')).toBeInViewport({ ratio: 0.9 })
})

test('with large text no tool of the roster lies under another one', async ({ page, system }) => {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Page.enable')
  // 32 pixels are twice the browser's usual 16. This goes through the DevTools protocol, as it
  // changes the browser's own setting and not a style of the page.
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 32 } })
  await openRoster(page, await makeRoster(system))
  // A trial click makes all the checks of a click without clicking. It fails if another element
  // would receive the click at that point, which is how an overlap shows.
  for (const name of ['Help', 'More', 'Settings']) await onTop(page).getByRole('button', { name, exact: true }).click({ trial: true })
})

// This runs before all the tests of the file, also those written above it. The title decides:
// without "on a phone" at its start a test is skipped on a phone and gets a desk-sized window
// elsewhere, so renaming a test can change where it runs.
test.beforeEach(async ({ page, isMobile }, { title }) => {
  if (title.startsWith('on a phone')) return
  test.skip(isMobile, 'A phone has no keys for this.')
  await page.setViewportSize({ width: 1366, height: 650 })
})

test('a guard is planned without the mouse', async ({ page, system }) => {
  const firm = await makeRoster(system)
  await firm.hire('Sita Rao')
  await openRoster(page, firm)
  // August has 31 days, less five Sundays and the holiday on the 15th: 25 days of 8 hours are 200.
  await expect(cell(page, 0, 'total')).toHaveText('R: 200 (25)')
  const { keyboard } = page

  await keyboard.press('Alt+I')
  await keyboard.type('harb')
  await expect(page.getByRole('listbox').getByRole('option')).toHaveText(`${firm.contract.id}, Harbour`)
  await keyboard.press('Tab')
  for (const text of [site, 'G', 'sit']) {
    await keyboard.type(text)
    await keyboard.press('Tab')
  }
  await expect(cell(page, 0, 'employeeId')).toHaveText('Sita Rao')
  await expect(cell(page, 0, '3')).toHaveText('E')

  // After the last Tab the focus is on the 1st, so 19 steps to the right lead to the 20th.
  for (let day = 1; day < 20; day++) await keyboard.press('ArrowRight')
  await keyboard.type('N')
  await keyboard.press('Enter')
  await expect(cell(page, 0, '20')).toHaveText('N')
  await keyboard.press('Control+c')
  // Eleven steps with Shift widen the selection from the 20th to the 31st, and the one copied day
  // fills all of it.
  for (let day = 20; day < 31; day++) await keyboard.press('Shift+ArrowRight')
  await keyboard.press('Control+v')
  // The 15th stays a holiday and the Sundays 16, 23 and 30 stay days of rest, although the night
  // shift was pasted over the last two.
  expect(await daysOf(page, 0, 14, 31)).toBe('E H R E E E N N N R N N N N N N R N')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  // The stored run of nights passes over the Sundays without a gap. The early shift comes back in
  // September and ends with the contract, since pasting changed the days of August alone.
  expect((await storedPeriods(firm.ask))['Sita Rao']).toEqual([
    '2026-08-01 2026-08-19 E',
    '2026-08-20 2026-08-31 N',
    '2026-09-01 2027-12-31 E',
  ])

  // After a reload the month is still chosen and the days come from the server, not from edits
  // held in the page.
  await page.reload()
  await expect(onTop(page).getByLabel('Month')).toHaveValue('8')
  expect(await daysOf(page, 0, 14, 22)).toBe('E H R E E E N N N')
})

test('a night guard stays one after his first month, and a row says whose it is', async ({ page, system }) => {
  const firm = await makeRoster(system)
  await firm.hire('Sita Rao')
  await openRoster(page, firm)
  await expect(cell(page, 0, 'contractId')).toHaveText(`${firm.contract.id} Harbour`)
  await cell(page, 0, 'employeeId').hover()
  await expect(page.getByText(`Ravi Kumar [${firm.ravi.id}]`)).toBeVisible()
  const { keyboard } = page
  await keyboard.press('Alt+I')
  for (const text of ['harb', site, 'G', 'sit']) {
    await keyboard.type(text)
    await keyboard.press('Tab')
  }
  await expect(cell(page, 0, 'employeeId')).toHaveText('Sita Rao')
  // The order matters: the shift of the 1st spreads over the new row, and the 4th is then set
  // apart from it.
  for (const [day, shift] of [
    ['1', 'N'],
    ['4', 'E'],
  ] as const) {
    await cell(page, 0, day).click()
    await keyboard.type(shift)
    await keyboard.press('Enter')
    await expect(cell(page, 0, day)).toHaveText(shift)
  }
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  const stored = async () => (await storedPeriods(firm.ask))['Sita Rao']
  // In a row not yet saved, "N" on the 1st holds until the end of the contract, with the 4th as
  // the one exception.
  expect(await stored()).toEqual(['2026-08-01 2026-08-03 N', '2026-08-04 2026-08-04 E', '2026-08-05 2027-12-31 N'])
  await cell(page, 0, '1').click()
  await keyboard.type('E')
  await keyboard.press('Enter')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  // Once the row is saved, the same kind of edit on the 1st cuts out that single day, and the 2nd
  // and 3rd keep their nights.
  expect((await stored()).slice(0, 2)).toEqual(['2026-08-01 2026-08-01 E', '2026-08-02 2026-08-03 N'])
})

test('only the days that change are cut, and own times travel with a copied day', async ({ page, system }) => {
  const firm = await makeRoster(system)
  // Sita's run ends with August. She stands above Ravi in that month, and from September on Ravi
  // is alone in row 0.
  await firm.allocate(await firm.hire('Sita Rao'), run('2026-08-01', '2026-08-31'))
  await openRoster(page, firm)
  const { keyboard } = page
  const ravi = 1
  await cell(page, ravi, '12').click()
  await keyboard.press('Control+Delete')
  await expect(cell(page, ravi, '12')).toHaveText('')
  await showMonth(page, 'September', '2026')
  await cell(page, 0, '2').click()
  // Unlike Ctrl+Delete, which empties one day, this key takes the guard out of the whole month, as
  // the stored periods below show.
  await keyboard.press('Control+u')
  await expect(cell(page, 0, '2')).toHaveText('')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  // The 12th and the whole of September are missing, and the run goes on without end from October.
  // December, looked at next, therefore still shows his shift.
  expect((await storedPeriods(firm.ask))['Ravi Kumar']).toEqual(['2026-07-01 2026-08-11 E', '2026-08-13 2026-08-31 E', '2026-10-01 open E'])
  await showMonth(page, 'December', '2026')
  await expect(cell(page, 0, '1')).toHaveText('E')

  await showMonth(page, 'August', '2026')
  await cell(page, 0, '4').click()
  await keyboard.press('Enter')
  // The outer boxes of the form contain the label too. The last match in document order is the
  // innermost one, which holds the label's own select.
  const choose = (label: string, text: string) =>
    onTop(page)
      .locator('.cell-form')
      .locator('div', { has: page.getByText(label, { exact: true }) })
      .last()
      .locator('select')
      .selectOption({ label: text })
  await choose('In Time', '07:00')
  await keyboard.press('Enter')
  // From 07:00 to 14:00 are 7 hours, and the cell adds them as they differ from the shift's 8. The
  // text has no space here, while daysOf reads a line break as one and gives "E (7)".
  await expect(cell(page, 0, '4')).toHaveText('E(7)')
  await keyboard.press('Control+c')
  // One step leads to the 5th and two more with Shift reach the 7th, so the copied day is pasted
  // on three days.
  await keyboard.press('ArrowRight')
  await keyboard.press('Shift+ArrowRight')
  await keyboard.press('Shift+ArrowRight')
  await keyboard.press('Control+v')
  expect(await daysOf(page, 0, 3, 8)).toBe('E E (7) E (7) E (7) E (7) E')
  await cell(page, 1, '5').click()
  // Row 1 is the last guard. A paste after stepping down from him must not touch his days, though
  // the 7-hour day is still what was copied.
  await keyboard.press('ArrowDown')
  await keyboard.press('Control+v')
  expect(await daysOf(page, 1, 5, 6)).toBe('E E')

  await cell(page, 0, '10').click()
  await keyboard.press('Enter')
  // The early shift begins at 06:00, so 05:00 lies outside it. The change is refused and the day
  // keeps its former text.
  await choose('In Time', '05:00')
  await keyboard.press('Enter')
  expect(await readMessage(page)).toBe('inTime/outTime must be in range of shift time')
  await expect(cell(page, 0, '10')).toHaveText('E')
})

test('a month is printed with all its rows', async ({ page, system }) => {
  const firm = await makeRoster(system)
  // Nineteen guards join Ravi, which makes 20 rows. Two nights of 8 hours give the "R: 16 (2)"
  // expected below.
  for (let count = 2; count <= 20; count++) await firm.allocate(await firm.hire(`Guard ${count}`), run('2026-08-03', '2026-08-04', 'N'))
  await openRoster(page, firm)
  await expect(cell(page, 0, 'total')).toHaveText('R: 16 (2)')
  await page.emulateMedia({ media: 'print' })
  // Emulating the medium switches the styles but does not fire the event on which the printed
  // month is built, so the event is sent by hand.
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  const printed = page.locator('.printed-month')
  await expect(printed.getByRole('heading')).toHaveText('Allocation, August 2026')
  // One row of headings, 20 guards and one row of totals, however few of them fit on the screen.
  await expect(printed.getByRole('row')).toHaveCount(1 + 20 + 1)
  await expect(printed.getByRole('row', { name: 'Ravi Kumar' })).toContainText('R: 200 (25)')
  await expect(printed.getByRole('row').last()).toContainText('Total Rows : 20')
  await expect(cell(page, 0, 'total')).toBeHidden()
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  await expect(printed).toHaveCount(0)
})

test('a blocked guard leaves the month and keeps what he has worked', async ({ page, system }) => {
  const firm = await makeRoster(system)
  await openRoster(page, firm)
  const { keyboard } = page
  await cell(page, 0, '12').click()
  await keyboard.press('Alt+B')
  await expect(page.getByText('His days from August 2026 on are gone.')).toBeVisible()
  await expect(onTop(page).getByText('Nobody is allocated in August 2026.')).toBeVisible()
  // The first block is not saved. Leaving asks about it, and after "Discard" Ravi's days have to
  // be there again.
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await page.getByRole('alertdialog', { name: 'Confirm' }).getByRole('button', { name: 'Discard' }).click()
  await onTop(page).getByRole('button', { name: 'Allocation', exact: true }).click()
  await showMonth(page, 'August', '2026')
  await expect(cell(page, 0, '12')).toHaveText('E')
  await cell(page, 0, '12').click()
  await keyboard.press('Alt+B')
  await keyboard.press('Alt+S')
  await expect(save(page)).toBeDisabled()
  await expect(onTop(page).getByText('Nobody is allocated in August 2026.')).toBeVisible()
  // Blocking from August ends the open run on the last day of July instead of deleting the
  // allocation.
  expect((await storedPeriods(firm.ask))['Ravi Kumar']).toEqual(['2026-07-01 2026-07-31 E'])
  await showMonth(page, 'July', '2026')
  await expect(cell(page, 0, '1')).toHaveText('E')
})

test('in a new firm the first month is filled for the contract that the filter names', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const { hire, contract } = await makeSite(firm.ask)
  // Both are hired but not allocated, so the month begins empty.
  for (const name of ['Ravi Kumar', 'Sita Rao']) await hire(name)
  await openRoster(page, firm)
  const fill = onTop(page).locator('.roster-tools').getByRole('button', { name: 'Schedule Guards' })
  const advice = onTop(page).getByText('Choose a contract in the filter, and "Schedule Guards" fills its month.')
  await expect(advice).toBeVisible()
  await expect(fill).toBeDisabled()
  // The first press opens the filter and the second closes it, with the contract chosen in
  // between.
  await press(page, 'Filter')
  await pick(page, 'contractId', String(contract.id))
  await press(page, 'Filter')
  await expect(advice).toBeHidden()
  await fill.click()
  // The contract asks for three guards on the early shift and two on the night shift. With two
  // guards hired, places stay open and the message says so.
  expect(await readMessage(page)).toContain('missing')
  // A second row proves that both were planned. Either name will do, as the test does not depend
  // on their order.
  await expect(cell(page, 1, 'employeeId')).toHaveText(/Ravi Kumar|Sita Rao/)
})

test('a shift from midnight to midnight is asked about once', async ({ page, system }) => {
  const firm = await makeFirm(system)
  await makeSite(firm.ask)
  await openFolder(page, firm, 'Partners')
  await onTop(page).getByRole('main').getByRole('button', { name: 'Partners', exact: true }).click()
  await rows(page).filter({ hasText: 'Harbour' }).click()
  const shifts = field(page, 'shiftItems')
  const question = page.getByRole('alertdialog', { name: 'Confirm' })
  // An added line starts with 00:00 for both times, which counts as 24 hours and not as none.
  await shifts.getByRole('button', { name: '+ Add' }).click()
  await press(page, 'Done')
  await expect(question).toContainText('This shift has no name and lasts 24 hours, from 00:00 to 00:00. Is that right ?')
  await question.getByRole('button', { name: 'Cancel' }).click()
  // With a name filled in, the question drops that part and asks about the length alone. Each
  // "Cancel" leads back to the open form.
  await onTop(page).getByLabel('Shift', { exact: true }).fill('D')
  await press(page, 'Done')
  await expect(question).toContainText('This shift lasts 24 hours, from 00:00 to 00:00. Is that right ?')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(onTop(page).getByLabel('Out Time')).toBeVisible()
  await press(page, 'Done')
  await question.getByRole('button', { name: 'OK' }).click()
  // The early and the night shift come from makeSite, and the new one is the third.
  await expect(lines(page, 'shiftItems')).toHaveCount(3)
  // The confirmed line is opened and closed again unchanged. Nothing here answers a question, so a
  // second one would be left standing.
  await lines(page, 'shiftItems').last().click()
  await press(page, 'Done')
  await expect(lines(page, 'shiftItems')).toHaveCount(3)
})
