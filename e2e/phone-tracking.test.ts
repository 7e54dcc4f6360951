import type { Page } from '@playwright/test'
import { create, signOut } from './folders'
import { type Ask, type Firm, makeFirm, readMessage, signIn, tile } from './people'
import { expect, type Phone, test } from './phone-shell'
import { track } from './tracked-people'

const minute = 60_000
const reason = 'Your firm sees on a map where this phone is'

test('a guard with his phone is seen by the office, also after a time without a connection, until he signs out', async ({
  phone,
  system,
}) => {
  const firm = await makeTrackedFirm(await makeFirm(system), 'ravi')
  const tracker = await playTracker(phone)
  const page = await phone.start()
  await signIn(page, { ...firm, admin: 'ravi' })
  expect(await readMessage(page)).toContain(reason)
  await arriveAt(page, 18.51, Date.now() - 3 * minute)
  await expect.poll(() => seen(firm, 'ravi')).toBe(18.51)

  await loseUpload(page, () => arriveAt(page, 18.52, Date.now() - 2 * minute))
  await page.reload()
  await expect.poll(() => seen(firm, 'ravi')).toBe(18.52)

  // In a pocket the phone sends in place of the page.
  await page.evaluate(() => Object.defineProperty(document, 'hidden', { value: true }))
  await arriveAt(page, 18.53, Date.now() - minute)
  await expect.poll(() => seen(firm, 'ravi')).toBe(18.53)
  expect(tracker.posted).toHaveLength(1)

  await endDuty(page)
  await expect.poll(() => tracker.runs).toBe(false)
  expect(tracker.hasCrashed).toBe(false)
})

test('positions that wait on a phone are never those of the next guard', async ({ phone, system }) => {
  const firm = await makeTrackedFirm(await makeFirm(system), 'ravi', 'asha')
  const tracker = await playTracker(phone)
  tracker.permission = 'granted'
  const page = await phone.start()
  await signIn(page, { ...firm, admin: 'ravi' })
  await loseUpload(page, () => arriveAt(page, 18.51, Date.now() - minute))
  await endDuty(page)

  await signIn(page, { ...firm, admin: 'asha' })
  // The map shows the latest position, and this one is older.
  await arriveAt(page, 18.6, Date.now() - 5 * minute)
  await expect.poll(() => seen(firm, 'asha')).toBe(18.6)
  await endDuty(page)

  await signIn(page, { ...firm, admin: 'ravi' })
  await expect.poll(() => seen(firm, 'ravi')).toBe(18.51)
})

test('the phone asks for the GPS, shows the way to it, and takes a no for a day', async ({ phone, system }) => {
  const firm = await makeTrackedFirm(await makeFirm(system), 'ravi')
  const tracker = await playTracker(phone)
  Object.assign(tracker, { permission: 'granted', isLocationOn: false })
  const page = await phone.start()
  const question = page.getByRole('alertdialog', { name: 'Please Turn on GPS' })

  await signIn(page, { ...firm, admin: 'ravi' })
  await question.getByRole('button', { name: 'Go' }).click()
  expect(await readMessage(page)).toContain('Swipe down')
  await page.reload()
  await question.getByRole('button', { name: 'Cancel' }).click()
  const isStored = page.waitForResponse('**/txn/apply')
  expect(await readMessage(page)).toBe('Remember my choice for 24 hours')
  await isStored

  await page.reload()
  // A question would lie over the menu.
  await endDuty(page)
  expect(tracker.hasCrashed).toBe(false)
})

type TrackedFirm = Firm & { ask: Ask }

async function makeTrackedFirm(firm: TrackedFirm, ...guards: string[]): Promise<TrackedFirm> {
  await track(firm.ask, 'guards', 'enforced')
  for (const name of guards) await create(firm.ask, 'employees', name, { employeeName: name, password: firm.password, groups: ['guards'] })
  return firm
}

/** The latitude at which the office sees somebody. */
async function seen({ ask }: TrackedFirm, guard: string): Promise<number | undefined> {
  const { employeesGpsPoints } = (await ask('/location/getLatestGPSPoints')).result
  return employeesGpsPoints.find(({ name }: { name: string }) => name === guard)?.location?.latitude
}

async function endDuty(page: Page) {
  await tile(page, 'Attendance Verification').waitFor()
  await signOut(page)
  await page.getByLabel('Employee Id').waitFor()
}

/** The phone finds itself, once it is tracked. */
async function arriveAt(page: Page, latitude: number, time: number) {
  await page.waitForFunction(() => 'arrive' in window)
  await page.evaluate((position) => (window as any).arrive(position), { latitude, longitude: 73.85, accuracy: 12, time })
}

async function loseUpload(page: Page, work: () => Promise<void>) {
  const uploads = '**/location/saveLocations'
  await page.route(uploads, (route) => route.abort())
  await Promise.all([page.waitForEvent('requestfailed'), work()])
  await page.unroute(uploads)
}

/** The parts of an Android phone that find positions and send requests. They go on when the page is loaded anew. */
async function playTracker({ context }: Phone) {
  const tracker = { permission: 'prompt', isLocationOn: true, runs: false, hasCrashed: false, posted: [] as string[] }
  const calls: Record<string, (options: any) => unknown> = {
    checkPermissions: () => ({ location: tracker.permission }),
    requestPermissions({ permissions = ['location', 'backgroundLocation'] }: { permissions?: string[] }) {
      if (permissions.includes('backgroundLocation')) throw new Error('Missing the following permissions in AndroidManifest.xml')
      tracker.permission = 'granted'
    },
    start() {
      if (tracker.permission !== 'granted') return 'NOT_AUTHORIZED'
      if (tracker.runs) return 'ALREADY_STARTED'
      tracker.runs = tracker.isLocationOn
      return tracker.isLocationOn ? undefined : 'NOT_AUTHORIZED'
    },
    stop() {
      tracker.hasCrashed ||= !tracker.runs
      tracker.runs = false
    },
    async request({ url, method, headers, data }) {
      tracker.posted.push(url)
      const reply = await fetch(url, { method, headers, body: data })
      return { status: reply.status, headers: Object.fromEntries(reply.headers), data: await reply.json() }
    },
  }
  await context.exposeFunction('callTracker', (name: string, options: unknown) => calls[name]!(options))
  await context.addInitScript(() => {
    const { callTracker, Capacitor: shell } = window as any
    const { nativePromise, nativeCallback } = shell
    const own = ['BackgroundGeolocation', 'CapacitorHttp']
    const promised = ['checkPermissions', 'requestPermissions', 'stop', 'request'].map((name) => ({ name, rtype: 'promise' }))
    for (const name of own) shell.PluginHeaders.push({ name, methods: [...promised, { name: 'start', rtype: 'callback' }] })
    shell.nativePromise = (plugin: string, name: string, options: unknown) =>
      own.includes(plugin) ? callTracker(name, options) : nativePromise(plugin, name, options)
    shell.nativeCallback = async (
      plugin: string,
      name: string,
      options: { backgroundTitle?: string },
      answer: (position: unknown, failure?: object) => void,
    ) => {
      if (!own.includes(plugin)) return nativeCallback(plugin, name, options, answer)
      const code = await callTracker(name, options)
      if (code) answer(null, { code })
      else if (options.backgroundTitle === 'Background tracking') Object.assign(window, { arrive: answer })
    }
  })
  return tracker
}
