import { RequestError } from 'app/data/http'
import { startApp } from 'app/testing/start-app'
import { businessId } from 'core/brxl/testing/new-business'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createLiveTeam, type LiveTeam } from './live-team'

const start = Date.parse('2026-08-04T10:00:00Z')
const minute = 60_000
const square = [[0, 0], [1, 0], [1, 1], [0, 1], [0, 0]] // biome-ignore format: one ring
const dock = {
  ...{ uid: '412:Dock 4', partnerId: 412, partnerName: 'Acme', locationCode: 'Dock 4' },
  location: { features: [{ properties: { auto: false }, geometry: { coordinates: [square] } }] },
}

let app: Awaited<ReturnType<typeof startApp>>
let team: LiveTeam
let asked: { route: string; body: any }[]
let stop: (() => void) | undefined
/** What the server knows; a text is its failure. */
let points: object[] | string
let sites: object[]
/** How much the server's clock is behind that of this device. */
let behind: number

beforeEach(async () => {
  vi.useFakeTimers({ now: start })
  points = []
  sites = [dock]
  behind = 0
  const answer = ({ fetchClientLocations }: { fetchClientLocations?: boolean }) => {
    if (typeof points === 'string') throw new RequestError(points)
    return { result: { ...(fetchClientLocations && { clientLocations: sites }), employeesGpsPoints: points }, now: Date.now() - behind }
  }
  const starting = startApp({
    settings: { [`resources.profile.${businessId}.profile.notifyOnOutOfBoundary`]: true },
    answers: { '/location/getLatestGPSPoints': answer },
  })
  await vi.runAllTimersAsync()
  app = await starting
  app.services.localStore.removeAll()
  asked = app.asked
  team = createLiveTeam(app.services)
})
afterEach(() => {
  stop?.()
  stop = undefined
  vi.useRealTimers()
})

const guard = (id: number, name: string, longitude: number, more = {}) => ({
  ...{ id, name, clientLocationUid: dock.uid, withinShiftPeriod: true },
  location: { latitude: 0.5, longitude, time: Date.now() - behind, networkAvailability: true },
  gpsStatus: ['enforced', null, null, [[79_200_000, 108_000_000]]],
  ...more,
})
const silent = guard(7, 'Asha', 0.5)
const poll = () => vi.advanceTimersByTimeAsync(5000)

test('whoever leaves his site is reported once, until he is back', async () => {
  const ravi = () => team.state.people.get(735)!
  const messages = new Set<unknown>()
  /** How many positions it takes until he is red. */
  async function seen(times: number, longitude: number): Promise<number | undefined> {
    let first: number | undefined
    for (let time = 1; time <= times; time++) {
      points = [guard(735, 'Ravi', longitude), guard(736, 'Asha', longitude, { withinShiftPeriod: false })]
      if (!stop) stop = team.watch()
      await poll()
      for (const alert of team.state.alerts) messages.add(alert)
      if (ravi().isAway) first ??= time
    }
    return first
  }
  expect(await seen(4, 0.5)).toBeUndefined()
  expect([await seen(5, 3), messages.size]).toEqual([4, 1])
  expect([...messages]).toMatchObject([{ person: { name: 'Ravi', id: 735 }, site: { partnerName: 'Acme', locationCode: 'Dock 4' } }])
  await seen(5, 0.5)
  expect(ravi().isAway).toBe(false)
  expect([await seen(5, 3), messages.size]).toEqual([4, 2])
  expect(team.state.people.get(736)!.isAway).toBe(false)
})

test('a wrong clock hides nobody who has left, and shows nobody who is silent', async () => {
  for (behind of [12 * minute, -12 * minute]) {
    stop?.()
    team = createLiveTeam(app.services)
    stop = team.watch()
    for (const longitude of [0.5, 0.5, 0.5, 3, 3, 3, 3]) {
      points = [guard(735, 'Ravi', longitude), { ...silent, location: { ...silent.location, time: Date.now() - behind - 11 * minute } }]
      await poll()
    }
    expect(team.state).toMatchObject({ counts: { total: 2, active: 1 }, alerts: [{ person: { name: 'Ravi' } }] })
  }
})

test('the server knows how exact a position is, and one of them alone proves nothing', async () => {
  stop = team.watch()
  const isAway = async (longitude: number, inLocation?: boolean) => {
    points = [guard(735, 'Ravi', longitude, { inLocation })]
    await poll()
    return team.state.people.get(735)!.isAway
  }
  for (let time = 0; time < 8; time++) expect(await isAway(3 + time / 100, true)).toBe(false)
  for (const inLocation of [false, true, true, true, true]) expect(await isAway(3, inLocation)).toBe(false)
  const walkingOff = []
  for (let time = 0; time < 4; time++) walkingOff.push(await isAway(3 + time / 100, false))
  expect(walkingOff).toEqual([false, false, false, true])
})

test('goes on asking when the server is away, and keeps what it knows', async () => {
  points = 'No network connection'
  stop = team.watch()
  await vi.advanceTimersByTimeAsync(0)
  expect(team.state).toMatchObject({ failure: 'No Network Connection!', isLoaded: false })
  points = [guard(735, 'Ravi', 0.5), guard(7, 'Nobody', 0, { location: null })]
  await poll()
  expect(team.state).toMatchObject({ failure: undefined, isLoaded: true, counts: { total: 2, active: 1 } })
  const ravi = team.state.people.get(735)!
  expect(ravi.hours).toEqual(['Everyday 22:00 to 06:00 Next day'])
  await poll()
  expect(asked.map(({ body }) => body)).toEqual([
    { fetchClientLocations: true },
    { fetchClientLocations: true },
    { employeeIds: ['735', '7'] },
  ])
  // Who has not changed is not drawn again.
  expect(team.state.people.get(735)).toBe(ravi)
  points = 'Something went wrong'
  await vi.advanceTimersByTimeAsync(11 * minute)
  expect(team.state).toMatchObject({ failure: 'Something went wrong', counts: { total: 2, active: 1 } })
  points = [
    guard(735, 'Ravi', 0.5, { location: { latitude: 0.5, longitude: 0.5, time: start } }),
    guard(7, 'Nobody', 0, { location: null }),
  ]
  await poll()
  expect(team.state).toMatchObject({ failure: undefined, counts: { total: 2, active: 0 } })
})

test('a guard of another firm is gone after his shift, own people and sites once they are no longer there', async () => {
  points = [guard(735, 'Ravi', 0.5, { gpsStatus: [null, null, null, null] }), guard(7, 'Asha', 0.5)]
  stop = team.watch()
  await poll()
  expect([...team.state.people.keys()]).toEqual([735, 7])
  points = []
  await poll()
  expect([...team.state.people.keys()]).toEqual([7])
  sites = []
  await vi.advanceTimersByTimeAsync(minute)
  expect([team.state.people.size, team.state.sites.size, team.state.counts.total]).toEqual([0, 0, 0])
})

test('asks nothing while nobody looks', async () => {
  stop = team.watch()
  const stopOther = team.watch()
  await poll()
  stop()
  await poll()
  expect(asked).toHaveLength(3)
  stopOther()
  const before = asked.length
  await vi.advanceTimersByTimeAsync(minute)
  expect(asked.length).toBe(before)
})
