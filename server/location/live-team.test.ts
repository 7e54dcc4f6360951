import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

const minute = 60_000
const hour = 60 * minute
const start = Date.parse('2026-08-04T10:00+05:30')
/** As forms store a time of day. */
const hours = (min: string, max: string) => ({ min: new Date(`1970-01-01T${min}+05:30`), max: new Date(`1970-01-01T${max}+05:30`) })

/** Some 200 metres wide. */
const dock = [[77, 28], [77.002, 28], [77.002, 28.002], [77, 28.002], [77, 28]] // biome-ignore format: one ring
const area = (auto: boolean) => ({ type: 'FeatureCollection', features: [{ properties: { auto }, geometry: { coordinates: [dock] } }] })
const inside = (time: number, more = {}) => ({ time, latitude: 28.001, longitude: 77.001, accuracy: 10, ...more })

describe('the live map', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let buyer: Awaited<ReturnType<TestServer['signUp']>>
  let ravi: TestClient & { employeeId: number }
  let clerk: TestClient & { employeeId: number }
  let mill: number

  beforeAll(async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: start })
    test = await openTestServer()
    boss = await test.signUp('north')
    buyer = await test.signUp('mill')
    ravi = await joinAs(test, boss.businessId, 'ravi', ['guards', 'team'])
    clerk = await joinAs(test, boss.businessId, 'clerk', ['office'])
    const site = { locationCode: 'Dock 4', location: area(false) }
    const sites = [site, { city: 'Pune', location: area(true) }, { headOffice: true }]
    const [own, other] = await boss.apply('partners', 'create', null, { name: 'Mill', bxhandle: 'mill', groups: ['buyers'] })
    expect(other).toBeUndefined()
    mill = own.id
    await test.system.db.rows(
      `update applications.docs set attributes = jsonb_set(attributes, '{customFields,locationItems}', $2) where id = $1`,
      [mill, JSON.stringify(sites)],
    )
    await store(test, boss.businessId, 'partners', [{ name: 'Other', customFields: { locationItems: [site] } }])
    const day = new Date('2026-08-04T00:00+05:30').toISOString()
    const run = { min: day, max: day, shiftCode: 'A', inTime: '0480', outTime: '0960' }
    const values = { customerId: [mill], locationCode: 'Dock 4', employeeId: [ravi.employeeId], allocationPeriod: [run] }
    await store(test, boss.businessId, 'allocation', [{ customFields: values }])
  })
  afterAll(async () => {
    vi.useRealTimers()
    await test?.close()
  })

  const at = (time: number) => vi.setSystemTime(time)
  const track = (values: object) => boss.apply('groups', 'edit', 'guards', { trackingTimeRange: null, ...values })
  const send = (client: TestClient, fixes: unknown) => client.post('/location/saveLocations', fixes)
  const points = async (client: TestClient, body: object = { fetchClientLocations: true }) => {
    const answer = await client.post('/location/getLatestGPSPoints', body)
    return answer.status === 200 ? answer.body.result : answer.status
  }
  const kept = () => test.system.db.rows('select time, latitude from applications.fixes order by time')

  it('shows whose group is tracked, and only where he was in his hours', async () => {
    const sent = [inside(start - 5 * hour), inside(start - minute), inside(start - 2 * minute, { latitude: 2 }), { time: start }]
    expect(await send(ravi, sent)).toMatchObject({ status: 200, body: {} })
    expect(await points(boss)).toMatchObject({ employeesGpsPoints: [] })

    await track({ tracking: 'enforced', trackingTimeRange: hours('08:00', '12:00') })
    at(start + minute)
    expect((await ravi.post('/shells/list')).body.result[0].env.tracking).toBe(true)
    for (const client of [ravi, ravi, clerk]) expect(await send(client, sent)).toMatchObject({ status: 200, body: {} })
    expect(await kept()).toEqual([
      { time: start - 2 * minute, latitude: 2 },
      { time: start - minute, latitude: 28.001 },
    ])
    const { clientLocations, employeesGpsPoints } = await points(boss)
    expect(clientLocations.map((site: any) => [site.partnerName, site.locationCode, site.location !== null])).toEqual([
      ['Mill', 'Dock 4', true],
      ['Mill', 'Pune', false],
      ['Mill', 'HQ', false],
      ['Other', 'Dock 4', true],
    ])
    const location = { latitude: 28.001, longitude: 77.001, time: start - minute, networkAvailability: false }
    const gpsStatus = ['enforced', null, null, [[8 * hour, 12 * hour]]]
    const place = { clientLocationUid: clientLocations[0].uid, withinShiftPeriod: true, inLocation: true }
    expect(employeesGpsPoints).toEqual([{ id: ravi.employeeId, name: 'ravi', ...place, location, gpsStatus }])

    const locations = [{ uid: place.clientLocationUid }, { uid: clientLocations[3].uid }, { uid: 'nowhere' }]
    const { result } = (await boss.post('/location/getLatestGPSPointsByLocation', { locations })).body
    expect(result).toEqual([{ [ravi.employeeId]: { ...location, employeeName: 'ravi', inLocation: true } }, {}, {}])
  })

  it('takes the better of two positions, until it is old, and none of the future', async () => {
    const latest = async () => (await points(boss, { employeeIds: [String(ravi.employeeId)] })).employeesGpsPoints[0].location
    const now = start + 10 * minute
    at(now)
    await send(ravi, inside(now - minute, { accuracy: 900, latitude: 3 }))
    expect(await latest()).toMatchObject({ latitude: 28.001 })
    at(now + 2 * minute)
    const { time, ...coords } = inside(now + 2 * minute, { accuracy: 900, latitude: 4 })
    await send(ravi, [{ timestamp: time, coords }, inside(now - hour)])
    expect(await latest()).toMatchObject({ latitude: 4 })
    at(now + 3 * minute)
    await send(ravi, inside(now + 5 * hour, { networkAvailability: false }))
    expect(await latest()).toEqual({ latitude: 28.001, longitude: 77.001, time: now + 3 * minute, networkAvailability: false })
  })

  it('shows the customer his guards while they are on duty at his sites', async () => {
    await test.system.db.rows(
      `update applications.settings set value = jsonb_set(value::jsonb, '{txn,view,sharedGroups}', '["buyers"]')
       where owner_business_id = $1 and application = 'folders' and entry_id = 'attendance'`,
      [boss.businessId],
    )
    await test.system.db.rows(
      `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, value)
       values ($1, 'folders', 'folder', $2, 'attendance', '{"enabled": true}')`,
      [buyer.businessId, boss.businessId],
    )
    await configure(test, boss.businessId, {})
    await configure(test, buyer.businessId, {})
    const seen = await points(buyer)
    expect(seen.clientLocations.map((site: any) => [site.partnerName, site.locationCode])).toEqual([
      ['north Ltd', 'Dock 4'],
      ['north Ltd', 'Pune'],
      ['north Ltd', 'HQ'],
    ])
    expect(seen.employeesGpsPoints).toMatchObject([{ name: 'ravi', location: { latitude: 28.001 }, gpsStatus: [null, null, null, null] }])
    at(Date.parse('2026-08-04T16:01+05:30'))
    expect((await points(buyer)).employeesGpsPoints).toEqual([])
    expect((await points(boss)).employeesGpsPoints).toMatchObject([
      { withinShiftPeriod: false, clientLocationUid: seen.clientLocations[0].uid },
    ])
  })

  it('forgets who has switched tracking off, where he may', async () => {
    const now = Date.parse('2026-08-05T10:00+05:30')
    at(now)
    const contact = { type: 'team', name: 'ravi', status: 'accepted', userId: ravi.employeeId }
    const [{ id }] = await test.system.db.rows<{ id: number }>(
      `insert into applications.addressbook (id, owner_business_id, type, name, attributes)
       values (nextval('applications.ids'), $1, 'team', 'ravi', $2) returning id`,
      [boss.businessId, JSON.stringify({ ...contact, customFields: {} })],
    )
    await track({ tracking: 'optional' })
    expect(await boss.list('addressbook', { id })).toMatchObject([
      { attributes: { tracking: 'optional', customFields: { gpsUserTrackingEnabled: true } } },
    ])
    await boss.apply('addressbook', 'editTeamMember', id, { gpsUserTrackingEnabled: false })
    const before = await kept()
    await send(ravi, inside(now))
    expect(await kept()).toEqual(before)
    const switchedOff = { location: null, gpsStatus: ['optional', null, false, null] }
    expect((await points(boss, { employeeIds: [id] })).employeesGpsPoints).toMatchObject([switchedOff])
    // What is enforced in one of his groups cannot be switched off.
    await boss.apply('groups', 'edit', 'team', { tracking: 'enforced' })
    await send(ravi, inside(now))
    expect(await kept()).toHaveLength(before.length + 1)
  })

  it('puts positions right that a phone with a wrong clock has recorded', async () => {
    const now = Date.parse('2026-08-05T11:30+05:30')
    at(now)
    /** Half an hour without a network: 60 positions by a clock that is wrong by so much, the last one so long ago. */
    const recorded = (error: number, latitude: number, late = 0) =>
      Array.from({ length: 60 }, (_, number) => inside(now + error - late - number * 30_000, { latitude: latitude + number / 1000 }))
    const clocks: { error: number; latitude: number; phoneTime?: number; late?: number }[] = [
      { error: 20 * minute, latitude: 10 },
      { error: 20 * minute, latitude: 11, phoneTime: now + 20 * minute },
      { error: -3 * hour, latitude: 12, phoneTime: now - 3 * hour },
      // The satellites know the time.
      { error: 0, latitude: 14, phoneTime: now + 20 * minute },
      // He has put it right before he sent them.
      { error: 20 * minute, latitude: 13, phoneTime: now + 1000 },
      // Hours later only the moments at which they were written tell whose clock it was.
      { error: 20 * minute, latitude: 15, phoneTime: now + 20 * minute, late: 3 * hour },
      { error: 0, latitude: 16, phoneTime: now - 3 * hour, late: 2 * hour },
    ]
    for (const { error, latitude, phoneTime, late } of clocks) {
      await test.system.db.rows('delete from applications.fixes')
      await test.system.db.rows('delete from applications.last_fixes')
      const headers = { 'x-odbsessid': ravi.session, ...(phoneTime && { 'x-device-time': String(phoneTime) }) }
      const payload = recorded(error, latitude, late).map((fix) =>
        late && phoneTime ? { ...fix, writtenAt: fix.time - error + phoneTime - now } : fix,
      )
      expect(await test.server.inject({ method: 'POST', url: '/location/saveLocations', headers, payload })).toMatchObject({
        statusCode: 200,
      })
      expect(await kept()).toEqual(
        recorded(0, latitude, late)
          .map(({ time, latitude }) => ({ time, latitude }))
          .reverse(),
      )
      expect((await points(boss, { employeeIds: [ravi.employeeId] })).employeesGpsPoints).toMatchObject([
        { location: { latitude, time: now - (late ?? 0) } },
      ])
    }
  })

  it('is closed to everybody else', async () => {
    const stranger = await test.signUp('stranger')
    expect(await points(ravi)).toBe(403)
    expect(await ravi.post('/location/getLatestGPSPointsByLocation', { locations: [] })).toMatchObject({ status: 403 })
    expect(await ravi.post('/addressbook/getLocations', {})).toMatchObject({ status: 403 })
    for (const person of [clerk, ravi]) expect(await person.post('/location/getClientLocations')).toMatchObject({ status: 200, body: [] })
    expect(await points(stranger, { employeeIds: [ravi.employeeId] })).toMatchObject({ employeesGpsPoints: [] })
  })
})
