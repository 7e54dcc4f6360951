/** A key in a month of duty of 500 guards, the way into it and its attendance, beside a bare grid of the library with as many cells. */
import { existsSync } from 'node:fs'
import { vyxUtility } from 'core/utils/vyx-utility'
import { type Browser, chromium, type Page } from 'playwright-core'
import { openTestServer } from 'server/http/testing'
import { day, openWorks, period } from 'server/payroll/testing'
import { store } from 'server/records/testing'
import { afterAll, bench, describe } from 'vitest'
import settings from '../playwright.config'
import { signIn } from './people'

// Checked before the server and the browsers start, so a run without a build ends at once with
// this message.
if (!existsSync('dist/app/index.html')) throw new Error('Please run `npm start` once: this measures the built app.')

const test = await openTestServer()
const { boss, guard, firstContract } = await openWorks(test, 'manyguards')
/**
 * Three digits let the order by text equal the order by number, from "Guard 000" to "Guard 499".
 */
const names = Array.from({ length: 500 }, (_, at) => `Guard ${String(at).padStart(3, '0')}`)
const people = names.map((name) => ({ name, customFields: { employeeName: name, groups: ['team', 'guards'], designation: [guard] } }))
const guards = await store(test, boss.businessId, 'employees', people)
const run = { ...period('2026-01-01', null), shiftCode: 'E', shiftType: 'regular' }
const place = { contractId: [firstContract], designation: [guard], locationCode: 'Dock 4', allocationPeriod: [run] }
const rows = guards.map((employee) => ({ customFields: { ...place, employeeId: [employee] } }))
const allocations = await store(test, boss.businessId, 'allocation', rows)
/**
 * The month is the current one at +05:30: at 20:00 UTC on the last day of January it is already
 * February there.
 */
const [year, month] = vyxUtility.formatDate(vyxUtility.translateDateToBusinessTimezone(new Date(), '+05:30'), 'yyyy-MM').split('-')
/**
 * Every month has 28 days, so the amount of work does not depend on when this runs: 500 guards
 * times 28 days are 14,000 records.
 */
const days = Array.from({ length: 28 }, (_, at) => day(`${year}-${month}-${String(at + 1).padStart(2, '0')}`))
const present = { ...place, shiftCode: 'E', shiftType: 'regular', attendanceType: 'P', inTime: '0360', outTime: '0840' }
/**
 * The undefined period replaces any period that the spread fields might bring, as attendance
 * belongs to one day.
 */
const attendance = guards.flatMap((employee) =>
  days.map((txnDate) => ({ txnDate, customFields: { ...present, employeeId: [employee], allocationPeriod: undefined } })),
)
await store(test, boss.businessId, 'attendance', attendance)
// The tables were just filled in bulk. PostgreSQL gets fresh statistics here, so its plans do not
// shift while samples are taken.
await test.system.db.rows('vacuum analyze applications.docs')
/**
 * Port 0 lets the system choose a free one, so pages have to be opened from the returned address.
 */
const address = await test.server.listen({ port: 0, host: '127.0.0.1' })

// A frame is drawn as soon as it can be, so that the work counts and not the wait for the screen.
const args = ['--disable-frame-rate-limit', '--disable-gpu-vsync']
/**
 * These args stand after the spread and therefore replace any args of the Playwright settings
 * instead of adding to them.
 */
const browser = await chromium.launch({ ...settings.use?.launchOptions, args })
/** Where pages load, what turns meanwhile would take the whole machine at such a pace. */
const usualBrowser = await chromium.launch(settings.use?.launchOptions)
/**
 * All pages share this size, since the number of rows and columns in view decides how much a grid
 * has to draw.
 */
const viewport = { width: 1280, height: 800 }

async function openRoster(browser: Browser) {
  const page = await browser.newPage({ viewport })
  await page.goto(address)
  // What is fetched ahead for other pages would count as part of each key.
  const codeAhead: string[] = JSON.parse((await page.locator('#code-ahead').textContent()) ?? '')
  // The wait begins before signing in, because a response that came earlier would be missed. It is
  // awaited at the end, when the roster is already open.
  const lastCode = page.waitForResponse((response) => response.url().endsWith(codeAhead.at(-1)!))
  await signIn(page, { handle: 'manyguards', admin: 'boss', password: 'secret-1' })
  await page.getByRole('button', { name: 'Attendance', exact: true }).click()
  await enterRoster(page)
  await lastCode
  return page
}

const total = '.ag-row-pinned [col-id="total"]'

/**
 * Four digits in a row appear in the total once the hours of many guards are summed. An empty or
 * small total does not end the wait.
 */
async function enterRoster(page: Page) {
  await page.getByRole('button', { name: 'Allocation', exact: true }).last().click()
  await page.locator(total, { hasText: /\d{4}/ }).waitFor()
}

/**
 * Waiting until the total is gone keeps the next enterRoster from taking the old total for the new
 * one.
 */
async function leaveRoster(page: Page) {
  await page.getByRole('button', { name: 'Back' }).last().click()
  await page.locator(total).waitFor({ state: 'detached' })
}

/**
 * "P" is the attendance type stored above, and the 8th lies within the 28 filled days, so its
 * appearance shows that the records have arrived.
 */
async function showAttendance(page: Page) {
  await page.getByRole('button', { name: 'Attendance', exact: true }).last().click()
  await page.locator('.ag-row [col-id="8"]', { hasText: 'P' }).first().waitFor()
}

/** What happens in between is left out by the clock. */
let spentBetween = 0
/**
 * With a start at 1000 ms, 300 ms spent in between() and 500 ms of real work, the clock goes from
 * 1000 to 1500, so the sample counts 500 ms.
 */
const now = () => performance.now() - spentBetween
/**
 * The sum is not reset between samples, which does no harm because a sample is the difference of
 * two readings.
 */
async function between(work: () => Promise<void>) {
  const begin = performance.now()
  await work()
  spentBetween += performance.now() - begin
}

/** Columns, rows and texts are those of the roster. */
async function openBareGrid(roster: Page) {
  // The bare grid gets the height of the roster's grid, so that both have room for about as many
  // rows.
  const height = await roster.locator('.data-grid').evaluate((element) => element.clientHeight)
  // A page of the same browser runs under the same flags. The content policy is bypassed because a
  // script is added to a page that the server delivers.
  const page = await roster.context().browser()!.newPage({ viewport, bypassCSP: true })
  // A page of the server's own origin lets the relative paths in fetchAndDraw reach the server.
  await page.goto(`${address}/health`)
  await page.setContent(`<div id="grid" style="height: ${height}px"></div>`)
  await page.addScriptTag({ path: 'node_modules/ag-grid-community/dist/ag-grid-community.min.js' })
  await page.evaluate(drawBareGrid, names)
  return page
}

/**
 * Playwright sends this function to the page as text, so it cannot use anything from the module
 * around it. The names come in as an argument for that reason.
 */
function drawBareGrid(names: string[]) {
  const { agGrid } = globalThis as any
  const days = Array.from({ length: 31 }, (_, at) => String(at + 1))
  // The texts agree with each other: 31 days of 8 hours give "248 (31)", and 500 such rows give
  // "124000 (15500)".
  const shown = { contract: 'Harbour', site: 'Dock 4', designation: 'Guard', ...Object.fromEntries(days.map((day) => [day, 'E'])) }
  const column = (field: string, width: number, pinned?: string) => ({ field, width, pinned })
  const element = document.getElementById('grid')!
  // fetchAndDraw draws again and again on one page, so the former grid has to make room first.
  element.replaceChildren()
  const api = agGrid.createGrid(element, {
    columnDefs: [
      ...['contract', 'site', 'designation', 'guard'].map((field) => column(field, 100, 'left')),
      ...days.map((day) => column(day, 43)),
      column('total', 124, 'right'),
    ],
    rowData: names.map((guard) => ({ ...shown, guard, total: '248 (31)' })),
    pinnedBottomRowData: [{ ...shown, total: '124000 (15500)' }],
    headerHeight: 45,
    rowHeight: 34,
    animateRows: false,
  })
  // Assigning the handler replaces the former one, where adding a listener would pile them up. A
  // cell has to have the focus, or the destructuring fails. With Ctrl, Delete empties the cell and
  // another key writes "E".
  element.onkeydown = ({ ctrlKey, key }) => {
    const { rowIndex, column } = api.getFocusedCell()
    if (ctrlKey) api.getDisplayedRowAtIndex(rowIndex).setDataValue(column, key === 'Delete' ? '' : 'E')
  }
}

/** What the roster asks for. */
const plan = {
  '/scheduling/basis': { doctypeId: 'allocation' },
  '/txn/list?shared=1': { filters: { doctypeId: 'allocation' }, controlParams: { offset: 0, limit: 1000 } },
}
const ofMonth = { id: allocations[0], alcIds: allocations, month, year }
const whatHappened = { '/txn/apply': { doctypeId: 'allocation', txnId: 'attendanceAndLeaves', id: allocations[0], userInput: ofMonth } }

/**
 * The answers are read and parsed but not shown. The grid gets its fixed rows once all of them are
 * in, so the time covers server, transfer and drawing.
 */
async function fetchAndDraw(page: Page, requests: Record<string, object>) {
  const asked = { requests, headers: { 'content-type': 'application/json', 'x-odbsessid': boss.session! } }
  await page.evaluate(async ({ requests, headers }) => {
    const ask = async ([path, body]: [string, object]) =>
      (await fetch(path, { method: 'POST', headers, body: JSON.stringify(body) })).json()
    // The requests run side by side, so the slowest one decides the wait, not their sum.
    await Promise.all(Object.entries(requests).map(ask))
  }, asked)
  await page.evaluate(drawBareGrid, names)
}

/** Ten keys, each of them until its frame is drawn. */
async function press(page: Page, ...keys: string[]) {
  // The whole loop runs inside the page, so the way between the test and the browser is paid once
  // for ten keys. Two keys take turns, five times each, and the second undoes the first, which
  // leaves the grid where it began.
  await page.evaluate(async (pressed) => {
    const { port1, port2 } = new MessageChannel()
    for (let count = 0; count < 10; count++) {
      // "Ctrl+V" becomes the key "V" with the code "KeyV" and ctrlKey set; "ArrowRight" has no
      // modifier and serves as its own code.
      const parts = pressed[count % pressed.length]!.split('+')
      const key = parts.pop()!
      const code = key.length === 1 ? `Key${key}` : key
      const options = { key, code, ctrlKey: parts.includes('Ctrl'), bubbles: true, cancelable: true, composed: true }
      // The active element is looked up for each key, as the key before may have moved the focus.
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', options))
      await new Promise((resolve) => {
        // The message is posted within the animation frame and handled as a task of its own, so
        // the promise resolves after the frame's layout and painting rather than before them.
        port1.onmessage = resolve
        requestAnimationFrame(() => port2.postMessage(''))
      })
    }
  }, keys)
}

const roster = await openRoster(browser)
const bare = await openBareGrid(roster)
for (const page of [roster, bare]) {
  const focusDay = (row: number) => page.locator(`.ag-row[row-index="${row}"] [col-id="8"]`).click()
  // Somebody has begun to change the month.
  await focusDay(9)
  await page.keyboard.press('Control+Delete')
  // The copy gives the later Ctrl+V something to paste, and the focus stays on this cell for the
  // first measured key.
  await focusDay(5)
  await page.keyboard.press('Control+C')
}
/**
 * These two pages serve the benches that load data, in the browser with the usual frame rate.
 */
const visited = await openRoster(usualBrowser)
const bareBeside = await openBareGrid(visited)

// The browsers close first, so that no page still talks to the server when it stops.
afterAll(async () => {
  await Promise.all([browser.close(), usualBrowser.close()])
  await test.close()
})

/** A machine is now quicker, now slower, which a handful of samples would show as a difference. */
const often = { time: 3000 }

describe.each([
  ['an arrow to the side', ['ArrowRight', 'ArrowLeft']],
  ['an arrow down or up', ['ArrowDown', 'ArrowUp']],
  ['a day freed and filled', ['Ctrl+Delete', 'Ctrl+V']],
])('%s', (_, keys) => {
  bench('in a roster of 500 guards', () => press(roster, ...keys), often)
  bench('in a bare grid', () => press(bare, ...keys), often)
})

describe('500 guards', () => {
  // The roster has to be open when a sample starts, which openRoster provides at first and the
  // sample itself afterwards. Leaving it is subtracted by the clock.
  const enter = async () => {
    await between(() => leaveRoster(visited))
    await enterRoster(visited)
  }
  bench('the way into their roster', enter, { now })
  bench('the same in a bare grid', () => fetchAndDraw(bareBeside, plan))
})

describe('14,000 records of attendance', () => {
  // showAttendance leaves the page on the attendance, so a sample first goes back and enters the
  // roster anew. Only the last step counts.
  const show = async () => {
    await between(async () => {
      await leaveRoster(visited)
      await enterRoster(visited)
      // The page has come to rest.
      await visited.locator('.ag-cell-focus').waitFor()
    })
    await showAttendance(visited)
  }
  bench('in a roster', show, { now })
  bench('fetched for a bare grid', () => fetchAndDraw(bareBeside, whatHappened))
})
