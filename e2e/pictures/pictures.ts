/** A firm in the middle of its month, as the README shows it: the roster on the desk, and before it a guard's phone. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Browser } from '@playwright/test'
import sharp from 'sharp'
import { create, openFolder } from '../folders'
import { type Ask, type Firm, makeFirm, onTop, tile, today } from '../people'
import { at, cell, run } from '../rosters'
import { expect, test } from '../system'

const picture = 'docs/brixholm.webp'

test.use({
  launchOptions: async ({ launchOptions }, use) => {
    const camera = `--use-file-for-fake-video-capture=${await film('e2e/pictures/guard.svg')}`
    await use({ ...launchOptions, args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', camera] })
  },
})

test('the README shows a roster and a guard on duty', async ({ browser, system }) => {
  const firm = await makeFirm(system, 'northgate')
  await planMonth(firm, (await today()).slice(0, 7))
  const [roster, phone] = await Promise.all([takeRoster(browser, system.url, firm), takePhone(browser, system.url, firm)])
  writeFileSync(picture, await compose(browser, roster, phone))
})

async function takeRoster(browser: Browser, baseURL: string, firm: Firm) {
  const page = await browser.newPage({ baseURL, viewport: { width: 1240, height: 760 }, deviceScaleFactor: 2 })
  await openFolder(page, firm, 'Attendance', 'Allocation')
  await expect(cell(page, 0, '1')).toHaveText(/^[DN]$/)
  await page.mouse.move(0, 0)
  await expect(onTop(page)).toContainText(`Total Rows : ${guards.length}`)
  return page.screenshot({ animations: 'disabled' })
}

async function takePhone(browser: Browser, baseURL: string, firm: Firm) {
  const page = await browser.newPage({
    baseURL,
    viewport: { width: 390, height: 800 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    permissions: ['geolocation', 'camera'],
    geolocation: { latitude: 18.95, longitude: 72.84, accuracy: 10 },
  })
  await openFolder(page, { ...firm, admin: guards[0] })
  await tile(page, 'Attendance Verification').click()
  await expect(onTop(page).getByRole('button', { name: 'Take photo' })).toBeEnabled()
  return page.screenshot({ animations: 'disabled' })
}

/** The phone stands before the lower right corner of the desk's window. */
async function compose(browser: Browser, roster: Buffer, phone: Buffer) {
  const page = await browser.newPage({ viewport: { width: 1320, height: 830 }, deviceScaleFactor: 1.5 })
  const address = (image: Buffer) => `data:image/png;base64,${image.toString('base64')}`
  await page.setContent(`
    <style>
      body { margin: 0 }
      img { position: absolute; box-sizing: border-box; box-shadow: 0 6px 24px rgb(0 0 0 / 30%) }
      .desk { top: 16px; left: 24px; width: 1240px; border: 1px solid #c9d2d6; border-radius: 12px }
      .phone { right: 24px; bottom: 24px; width: 270px; border: 8px solid #16202a; border-radius: 32px }
    </style>
    <img class="desk" src="${address(roster)}"><img class="phone" src="${address(phone)}">`)
  return sharp(await page.screenshot({ omitBackground: true }))
    .webp({ quality: 80 })
    .toBuffer()
}

/** A film of one picture, which Chromium shows as what the camera sees. */
async function film(drawing: string) {
  const file = resolve('test-results/guard.mjpeg')
  const frame = await sharp(drawing).jpeg({ quality: 90 }).toBuffer()
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, Buffer.concat([frame, frame]))
  return file
}

const sites = [
  { customer: 'Harbour Mills', site: 'Gate 2' },
  { customer: 'City Hospital', site: 'Lobby' },
  { customer: 'Lotus Tech Park', site: 'Tower A' },
]
const guards = [
  ...['Ravi Kumar', 'Sita Rao', 'Imran Shaikh', 'Meena Joshi', 'Arjun Patil', 'Lakshmi Nair', 'Vikram Singh', 'Farida Khan'],
  ...['Suresh Yadav', 'Anita Desai', 'Joseph Dias', 'Kavita More', 'Manoj Tiwari', 'Pooja Kale', 'Rahul Jadhav'],
]

/** Each guard changes between day and night every week. All have the firm's password. */
async function planMonth({ ask, password }: Firm & { ask: Ask }, month: string) {
  const year = Number(month.slice(0, 4))
  const contractPeriod = { min: at(`${year - 1}-01-01`), max: at(`${year + 1}-12-31`) }
  const weeks = [
    run(`${month}-01`, `${month}-07`),
    run(`${month}-08`, `${month}-14`),
    run(`${month}-15`, `${month}-21`),
    run(`${month}-22`),
  ]
  const guard = await create(ask, 'products', 'Guard')
  const holiday = { name: 'Founding Day', type: 'holidays', txnDate: at(`${month}-12`), attributes: { customFields: {} } }
  await ask('/txn/apply', { txnId: 'create', id: null, doctypeId: 'holidays', userInput: holiday })
  for (const [place, { customer, site }] of sites.entries()) {
    const partner = await create(ask, 'partners', customer, {
      locationItems: [{ locationCode: site, state: 'Maharashtra' }],
      shiftItems: [
        { locationCode: site, shiftCode: 'D', inTime: '0480', outTime: '0960' },
        { locationCode: site, shiftCode: 'N', inTime: '1320', outTime: '0360' },
      ],
    })
    const contractItems = ['D', 'N'].map((shiftCode) => ({ locationCode: site, designation: [guard.id], shiftCode, qty: 3 }))
    const contract = await create(ask, 'contracts', customer, { customerId: [partner.id], contractPeriod, contractItems })
    const team = guards.filter((_, index) => index % sites.length === place)
    const hire = (employeeName: string) => create(ask, 'employees', employeeName, { employeeName, password, groups: ['team', 'guards'] })
    for (const [number, { id }] of (await Promise.all(team.map(hire))).entries()) {
      const allocationPeriod = weeks.map((week, index) => ({ ...week, shiftCode: (number + index) % 2 ? 'N' : 'D' }))
      const duty = { contractId: [contract.id], employeeId: [id], designation: [guard.id], locationCode: site, allocationPeriod }
      await create(ask, 'allocation', '', duty)
    }
  }
}
