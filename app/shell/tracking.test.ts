import { RequestError } from 'app/data/http'
import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackgroundLocation, TrackedLocation } from './device/background-location'
import { clearUserTracking, currentPosition, saveLocations, setupUserTracking } from './tracking'

const hour = 3_600_000
const tracked = { tracking: true }
const fix = (locationId: number, time = Date.now()): TrackedLocation => ({
  locationId,
  time,
  latitude: 18.52,
  longitude: 73.85,
  accuracy: 0,
  altitude: null,
  speed: null,
})

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-08-03T04:00:00Z') })
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Asha's phone. Its tracker is played by a record that says what it does. */
function phone({ isGpsOn = true, goes = false, remembers = false, upload = async (): Promise<unknown> => ({}) } = {}) {
  const gps = { isOn: isGpsOn, runs: false, fixes: [] as TrackedLocation[], onFix: (_fix: TrackedLocation) => {} }
  const backgroundLocation: BackgroundLocation = {
    isThere: true,
    isGpsOn: async () => gps.isOn,
    openGpsSettings: async () => void (gps.isOn = true),
    async start(_settings, onFix) {
      Object.assign(gps, { runs: true, onFix })
    },
    stop: async () => void (gps.runs = false),
    stored: async () => [...gps.fixes],
    forget: async (key) => void (gps.fixes = gps.fixes.filter(({ locationId }) => locationId !== key)),
  }
  const http = answering({ '/auth/verifySession': { employeeId: 17 }, '/txn/apply': [], '/location/saveLocations': () => upload() })
  const services = createServices({ http })
  Object.assign(services.device, { backgroundLocation })
  vi.spyOn(services.vyxShell, 'getEnv').mockReturnValue(tracked as never)
  services.session.createSession({ employeeId: 17, businessId: 3 })
  const question = vi.spyOn(services.dialogs, 'showChoice').mockResolvedValue(goes || undefined)
  vi.spyOn(services.dialogs, 'showConfirm').mockResolvedValue(remembers)
  const sent = (route: string) => http.asked.filter((asked) => asked.route === route).map(({ body }) => body)
  return { services, gps, question, sent }
}

test.each([
  { remembers: true, questions: 1 },
  { remembers: false, questions: 2 },
])('the GPS is refused and remembered for a day: $remembers', async ({ remembers, questions }) => {
  const { services, gps, question, sent } = phone({ isGpsOn: false, remembers })
  const until = Date.now() + 24 * hour
  await setupUserTracking(services, tracked)
  await vi.advanceTimersByTimeAsync(23 * hour)
  await setupUserTracking(services, tracked)
  expect(question).toHaveBeenCalledTimes(questions)
  expect(sent('/txn/apply')).toEqual(
    remembers ? [{ txnId: 'editMyProfile', id: 17, doctypeId: 'employees', userInput: { attributes: { gpsNextReminder: until } } }] : [],
  )
  gps.isOn = true
  await vi.advanceTimersByTimeAsync(2 * hour)
  // What the server remembers counts as well.
  await setupUserTracking(services, { ...tracked, gpsNextReminder: Date.now() + hour })
  expect(gps.runs).toBe(false)
  await setupUserTracking(services, tracked)
  expect(gps.runs).toBe(true)
  // Nothing is written where there was nothing to forget.
  expect(sent('/txn/apply')).toHaveLength(remembers ? 2 : 0)
})

test('a failed upload keeps its positions, and the next one brings them once', async () => {
  let answer = async (): Promise<unknown> => Promise.reject(new RequestError('No network connection'))
  const { services, gps, sent } = phone({ upload: () => answer() })
  gps.fixes = [fix(1), fix(2)]
  await expect(saveLocations(services)).rejects.toThrow('No network connection')
  expect(gps.fixes).toHaveLength(2)

  // One more comes while the others are under way.
  answer = async () => {
    if (gps.fixes.length > 1) gps.fixes.push(fix(3))
    return {}
  }
  await Promise.all([saveLocations(services), saveLocations(services)])
  await vi.advanceTimersByTimeAsync(0)
  expect(sent('/location/saveLocations').map((fixes) => fixes.map(({ locationId }: TrackedLocation) => locationId))).toEqual([
    [1, 2],
    [1, 2],
    [3],
  ])
  expect(gps.fixes).toEqual([])
})

test('each position leaves the phone as it comes', async () => {
  const { services, gps, sent } = phone()
  await setupUserTracking(services, tracked)
  await vi.advanceTimersByTimeAsync(0)
  gps.fixes = [fix(1)]
  gps.onFix(fix(1))
  await vi.advanceTimersByTimeAsync(0)
  expect(sent('/location/saveLocations')).toEqual([[fix(1)]])
})

test('signing out stops the tracker, also while the phone still asks for the GPS', async () => {
  const { services, gps, question } = phone({ goes: true })
  await setupUserTracking(services, tracked)
  await clearUserTracking(services)
  expect(gps.runs).toBe(false)

  gps.isOn = false
  let answer = (_goes: boolean) => {}
  question.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const setup = setupUserTracking(services, tracked)
  await vi.advanceTimersByTimeAsync(0)
  await clearUserTracking(services)
  answer(true)
  await setup
  expect(gps.runs).toBe(false)
})

test('a tracker that an earlier run of the app has left is stopped when nobody is to be tracked', async () => {
  const { services, gps } = phone()
  gps.runs = true
  await setupUserTracking(services, {})
  expect(gps.runs).toBe(true)
  await setupUserTracking(services, { tracking: false })
  expect(gps.runs).toBe(false)
})

test('nobody is tracked in the name of another session', async () => {
  const { services, gps } = phone()
  vi.spyOn(services.session, 'verifySession').mockResolvedValue({ employeeId: 18 })
  await setupUserTracking(services, tracked)
  expect(gps.runs).toBe(false)
})

test.each([
  { age: 40, answer: 'the last position of the tracker' },
  { age: 70, answer: 'nothing yet' },
])('when the phone does not find itself within 7.5 seconds, a position of $age seconds ago gives $answer', async ({ age }) => {
  vi.stubGlobal('isSecureContext', true)
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition() {} } })
  const { services, gps } = phone()
  await setupUserTracking(services, tracked)
  const last = fix(1, Date.now() - age * 1000 + 7500)
  gps.onFix(last)
  const found = vi.fn()
  currentPosition(services).then(found)
  await vi.advanceTimersByTimeAsync(7400)
  expect(found).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(100)
  if (age > 60) expect(found).not.toHaveBeenCalled()
  else
    expect(found).toHaveBeenCalledWith({
      coords: expect.objectContaining({ latitude: 18.52, longitude: 73.85, accuracy: null }),
      timestamp: last.time,
    })
})

test.each([true, false])(
  'a position without the GPS ends with a sentence, and a day without questions is offered to whom the phone asks: %s',
  async (tracking) => {
    const { services } = phone({ isGpsOn: false })
    vi.spyOn(services.vyxShell, 'getEnv').mockReturnValue({ tracking } as never)
    await expect(currentPosition(services)).rejects.toThrow('GPS permission issue')
    expect(services.dialogs.showConfirm).toHaveBeenCalledTimes(tracking ? 1 : 0)
  },
)
