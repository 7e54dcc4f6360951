import { migrations } from 'server/db/migrate'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { staysAtSites } from 'server/reports/sources/stays'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { sitesOf } from './sites'
import { packTracks } from './tracks'

const minute = 60_000
const kolkata = (text: string) => Date.parse(`${text}+05:30`)
const yesterday = '2026-08-03'

type Place = [longitude: number, latitude: number]
const acme: Place = [73.85, 18.52]
/** 8.9 km to the east. */
const dock: Place = [73.85 + 8.9 / (111.195 * Math.cos((18.52 * Math.PI) / 180)), 18.52]

function areaAround([x, y]: Place) {
  const half = 0.0007
  const corners = [[x - half, y - half], [x + half, y - half], [x + half, y + half], [x - half, y + half], [x - half, y - half]] // biome-ignore format: one ring
  return { type: 'FeatureCollection', features: [{ properties: { auto: false }, geometry: { coordinates: [corners] } }] }
}

/** The same errors in every run. */
let seed = 7
const random = () => {
  seed = (seed * 16_807) % 2_147_483_647
  return seed / 2_147_483_647
}

function fix(time: number, [longitude, latitude]: Place, error: number) {
  const [direction, metres] = [random() * 2 * Math.PI, random() * error]
  const degrees = metres / 111_195
  return {
    time,
    longitude: longitude + (Math.cos(direction) * degrees) / Math.cos((latitude * Math.PI) / 180),
    latitude: latitude + Math.sin(direction) * degrees,
    accuracy: error,
    speed: 10,
  }
}

const between = (from: Place, to: Place, share: number): Place => [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]

/** 10:00 at Acme, 10:40 off, 11:00 to 12:00 at the dock, 12:20 back for three minutes. */
function day(date: string) {
  const start = kolkata(`${date}T10:00`)
  return Array.from({ length: 144 }, (_, at) => {
    const place =
      at <= 40
        ? acme
        : at < 60
          ? between(acme, dock, (at - 40) / 20)
          : at <= 120
            ? dock
            : at < 140
              ? between(dock, acme, (at - 120) / 20)
              : acme
    return fix(start + at * minute, place, 15)
  })
}

describe('the ways of the past', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let asha: TestClient & { employeeId: number }
  let sunil: TestClient & { employeeId: number }

  beforeAll(async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: kolkata('2026-08-04T09:00') })
    test = await openTestServer()
    boss = await test.signUp('north')
    asha = await joinAs(test, boss.businessId, 'Asha', ['guards'])
    sunil = await joinAs(test, boss.businessId, 'Sunil', ['guards'])
    await boss.apply('groups', 'edit', 'guards', { tracking: 'enforced' })
    const locationItems = [
      { locationCode: 'Acme', location: areaAround(acme) },
      { locationCode: 'Dock 4', location: areaAround(dock) },
    ]
    await store(test, boss.businessId, 'partners', [{ name: 'Acme', customFields: { locationItems } }])
  })
  afterAll(async () => {
    vi.useRealTimers()
    await test?.close()
  })

  const send = (client: TestClient, fixes: object[]) => client.post('/location/saveLocations', fixes)
  const window = { start: new Date(kolkata(`${yesterday}T00:00`)), end: new Date(kolkata('2026-08-04T00:00')) }
  const routes = async (body: object = {}) => (await boss.post('/location/reports', { ...window, addressbookIds: [], ...body })).body
  const distances = async (body: object) => (await boss.post('/location/distance-visit-report', body)).body

  it('are the same kilometres and visits in rows and packed, whatever order they came in', async () => {
    const fixes = day(yesterday)
    const booth = Array.from({ length: 1440 }, (_, at) => fix(kolkata(`${yesterday}T06:00`) + at * 30_000, dock, 40))
    await send(asha, [...fixes].reverse())
    await send(asha, [{ time: fixes[0].time }, ...fixes])
    await send(sunil, booth)
    const rows = [
      { name: 'Asha', mobile: '', distance: expect.stringMatching(/^17\.(7[5-9]|8)/), visits: 2 },
      { name: 'Sunil', mobile: '', distance: '0.00', visits: 1 },
    ]
    const check = async () => {
      expect(await distances({ date: window.start.toISOString(), teamIds: [] })).toEqual(rows)
      const [first, second] = await routes()
      expect(first.locationData.map(({ time }: { time: number }) => time)).toEqual(fixes.map(({ time }) => time))
      expect(first.locationData[3].latitude).toBeCloseTo(fixes[3].latitude, 6)
      expect(first.routeData.trip.summary.length).toBeCloseTo(17.8, 1)
      expect(first.routeData.trip.summary.time).toBe(40 * 60)
      expect(second).toMatchObject({ name: 'Sunil', routeData: { trip: { summary: { length: 0 } } } })
    }
    await check()
    await packTracks(test.system)
    expect(await test.system.db.rows('select count(*) as count from applications.fixes')).toEqual([{ count: 0 }])
    await check()
    // What comes again, or late, joins the rest of its day.
    await send(asha, fixes.slice(10, 20))
    await check()
    await packTracks(test.system)
    await check()
    const [{ stays }] = await test.system.db.rows<{ stays: { from: number; to: number }[] }>(
      'select stays from applications.tracks where employee_id = $1',
      [asha.employeeId],
    )
    expect(stays.reduce((sum, { from, to }) => sum + (to - from) / 3_600_000, 0)).toBeCloseTo(1.67, 1)
  })

  it('show whom one asked for, in the time one asked for', async () => {
    const narrow = { start: new Date(kolkata(`${yesterday}T10:45`)), end: new Date(kolkata(`${yesterday}T12:10`)) }
    const [only, ...others] = await routes({ ...narrow, employeeIds: [{ id: asha.employeeId }] })
    expect([only.name, only.locationData.length, others]).toEqual(['Asha', 85, []])
    expect(await distances({ date: '2026-08-01T18:30:00.000Z', teamIds: [asha.employeeId] })).toEqual([
      { name: 'Asha', mobile: '', distance: '0.00', visits: 0 },
    ])
    expect(await routes({ start: 'soon' })).toEqual({ message: 'This request cannot be read.' })
  })

  it('tell how long somebody was at his post', async () => {
    const { system } = test
    const [partner] = await system.db.rows<{ id: number }>(`select id from applications.docs where type = 'partners' and name = 'Acme'`)
    const shift = { employeeId: asha.employeeId, customerId: partner.id, from: `${yesterday}T10:05+05:30`, to: `${yesterday}T13:00+05:30` }
    const wanted = [{ ...shift, locationCode: 'Acme' }, { ...shift, locationCode: 'Gate' }, { ...shift, employeeId: 1, locationCode: 'Acme' }] // biome-ignore format: one list
    const stays = await system.inFirm(boss.businessId, (firm) => staysAtSites(firm, wanted), { createdBy: boss.employeeId })
    const [first, last] = ['10:05', '12:23'].map((time) => new Date(kolkata(`${yesterday}T${time}`)).toISOString())
    expect(stays).toEqual([{ first, last, timesAway: 1, minutesAway: expect.closeTo(99, -1) }, undefined, undefined])
  })

  it('tell sites apart by their names, also where these are in Hindi', async () => {
    const { system } = test
    const [gate, mill] = ['मुख्य द्वार', 'मिल'].map((locationCode) => ({ locationCode, location: areaAround(dock) }))
    const [customer] = await store(test, boss.businessId, 'partners', [
      { name: 'Mill', customFields: { locationItems: [{ city: 'Pune' }, gate, mill, mill] } },
    ])
    const uids = async () => {
      const sites = await system.inFirm(boss.businessId, (firm) => sitesOf(firm, [customer]), { createdBy: boss.employeeId })
      return sites.map(({ uid }) => uid)
    }
    const [pune, ...marks] = await uids()
    expect([pune, new Set(marks).size]).toEqual([`${customer}__Pune`, 3])

    // Visits that were packed when the order told these sites apart.
    const before = [`${customer}__`, `${customer}____2`, pune, `${customer}____3`, '1__Gate']
    const visits = before.map((uid, from) => ({ uid, from, to: from + 1 }))
    await system.db.rows(`update applications.tracks set stays = $2 where employee_id = $1`, [asha.employeeId, JSON.stringify(visits)])
    await system.db.rows(migrations().find(({ name }) => name.endsWith('-marks-of-sites'))!.sql)
    const [{ stays }] = await system.db.rows<{ stays: typeof visits }>('select stays from applications.tracks where employee_id = $1', [
      asha.employeeId,
    ])
    expect(stays).toEqual([marks[0], marks[1], pune, marks[2], '1__Gate'].map((uid, from) => ({ uid, from, to: from + 1 })))

    const locationItems = [mill, { city: 'Pune' }, gate]
    await system.db.rows(
      `update applications.docs set attributes = jsonb_set(attributes, '{customFields,locationItems}', $2) where id = $1`,
      [customer, JSON.stringify(locationItems)],
    )
    expect(await uids()).toEqual([marks[1], pune, marks[0]])
  })

  it('are closed to guards, and to other firms', async () => {
    const stranger = await test.signUp('stranger')
    for (const route of ['/location/reports', '/location/distance-visit-report']) {
      const body = { ...window, date: window.start, addressbookIds: [asha.employeeId], teamIds: [asha.employeeId] }
      expect((await asha.post(route, body)).status).toBe(403)
      expect((await stranger.post(route, body)).body).toEqual([])
    }
  })
})
