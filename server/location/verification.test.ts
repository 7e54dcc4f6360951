import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'

const kolkata = (text: string) => new Date(`${text}+05:30`)

/** Some 200 metres wide. */
const dock = [[77, 28], [77.002, 28], [77.002, 28.002], [77, 28.002], [77, 28]] // biome-ignore format: one ring
const area = (auto: boolean) => ({ type: 'FeatureCollection', features: [{ properties: { auto }, geometry: { coordinates: [dock] } }] })
const inside = { latitude: 28.001, longitude: 77.001, time: 1, accuracy: 10 }
const away = { ...inside, latitude: 28.02 }
/** Some 50 metres north of the area. */
const beside = { ...inside, latitude: 28.00245 }

describe('a photo of a guard', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let buyer: TestClient
  let guard: TestClient & { employeeId: number }
  let colleague: TestClient & { employeeId: number }
  let customer: number

  beforeAll(async () => {
    test = await openTestServer()
    boss = await test.signUp('north')
    buyer = await test.signUp('mill')
    guard = await joinAs(test, boss.businessId, 'ravi', ['guards', 'team'])
    colleague = await joinAs(test, boss.businessId, 'asha', ['guards', 'team'])
    ;[customer] = await store(test, boss.businessId, 'partners', [
      {
        name: 'Mill',
        customFields: {
          ...{ bxhandle: 'mill', groups: ['customers', 'buyers'] },
          locationItems: [
            { locationCode: 'Dock 4', location: area(false) },
            { locationCode: 'City', location: area(true) },
          ],
          shiftItems: [{ locationCode: 'Dock 4', shiftCode: 'N', inTime: '1320', outTime: '0360' }],
        },
      },
    ])
    const [contract] = await store(test, boss.businessId, 'contracts', [{ customFields: { customerId: [customer] } }])
    const run = { min: kolkata('2026-08-03T00:00').toISOString(), max: kolkata('2026-08-05T00:00').toISOString(), shiftCode: 'N' }
    const place = { contractId: [contract], customerId: [customer], locationCode: 'Dock 4' }
    await store(test, boss.businessId, 'allocation', [
      { customFields: { ...place, employeeId: [guard.employeeId], allocationPeriod: [run] } },
      { customFields: { ...place, locationCode: 'City', employeeId: [colleague.employeeId], allocationPeriod: [run] } },
    ])
  })
  afterAll(() => test?.close())
  afterEach(() => vi.useRealTimers())

  const at = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: kolkata(time) })

  async function photoOf({ employeeId }: { employeeId: number }): Promise<number> {
    const { db, files } = test.system
    const { id } = await files.keep(Buffer.from('photo'), { businessId: boss.businessId, name: 'image.jpg', type: 'image/jpeg' })
    const sql = `update applications.files set media_id = nextval('applications.ids'), uploaded_by = $2 where id = $1 returning media_id as id`
    return (await db.rows<{ id: number }>(sql, [id, employeeId]))[0].id
  }

  const post = async (
    client: TestClient & { employeeId: number },
    location: object | undefined,
    more = {},
    doctypeId = 'AV',
    reqId?: number,
  ) => {
    const customFields = { photo: [await photoOf(client)], location, avStatus: 'applied', customerId: [], ...more }
    return client.post('/txn/apply', { doctypeId, txnId: 'create', reqId, userInput: { type: doctypeId, attributes: { customFields } } })
  }
  const verify = async (...request: Parameters<typeof post>) => {
    await test.system.db.rows(`update applications.docs set txn_date = '2000-01-01' where type = 'AV'`)
    const { body } = await post(...request)
    return valuesOf<any>(body[0])
  }

  it('is approved at a site of his own while he is on duty there', async () => {
    at('2026-08-05T05:30')
    expect(await verify(guard, inside)).toMatchObject({
      ...{ avStatus: { id: 'approved' }, customerId: [{ id: customer }], locationCode: { id: 'Dock 4' }, shiftCode: { id: 'N' } },
      ...{ employeeId: [{ id: guard.employeeId }], timestamp: new Date().toISOString() },
    })
    expect((await verify(guard, beside)).avStatus.id).toBe('applied')
    expect((await verify(guard, { ...beside, accuracy: 70 })).avStatus.id).toBe('approved')
    const elsewhere = await verify(guard, away)
    expect(elsewhere).toMatchObject({ avStatus: { id: 'applied' } })
    expect([elsewhere.customerId, elsewhere.locationCode, elsewhere.shiftCode].flat().filter(Boolean)).toEqual([])
    // His last night ended at six, and the next one is not planned.
    at('2026-08-06T07:00')
    expect((await verify(guard, inside)).avStatus.id).toBe('applied')
    // A city is no site.
    at('2026-08-05T05:30')
    expect((await verify(colleague, inside)).avStatus.id).toBe('applied')
  })

  it.each([
    ['on leave', kolkata('2026-08-05T23:59').toISOString()],
    ['ill for nobody knows how long', null],
  ])('is not approved while he is %s', async (_why, max) => {
    at('2026-08-05T05:30')
    const leavePeriod = { min: kolkata('2026-08-04T00:00').toISOString(), max }
    const values = { employeeId: [guard.employeeId], leaveStatus: 'approved', leavePeriod }
    const [leave] = await store(test, boss.businessId, 'leaves', [{ customFields: values }])
    expect((await verify(guard, inside)).avStatus.id).toBe('applied')
    await test.system.db.rows('delete from applications.docs where id = $1', [leave])
  })

  it('is not approved after his last day, whatever is planned', async () => {
    at('2026-08-05T05:30')
    const leaveOn = (date: string | null) =>
      boss.apply('employees', 'edit', guard.employeeId, { dateOfLeaving: date && kolkata(`${date}T00:00`).toISOString() })
    await leaveOn('2026-08-03')
    expect((await verify(guard, inside)).avStatus.id).toBe('applied')
    // That night is his last one.
    await leaveOn('2026-08-04')
    expect((await verify(guard, inside)).avStatus.id).toBe('approved')
    await leaveOn(null)
  })

  it('is judged by the server alone, once in half an hour', async () => {
    const claimed = { avStatus: 'rejected', employeeId: [colleague.employeeId], timestamp: '2001-01-01T00:00:00Z', locationCode: 'Dock 4' }
    const start = Date.now()
    const made = await verify(guard, away, claimed, 'AV', 7)
    expect(made).toMatchObject({ avStatus: { id: 'applied' }, employeeId: [{ id: guard.employeeId }] })
    expect(Date.parse(made.timestamp)).toBeGreaterThanOrEqual(start)
    expect(await post(guard, away)).toMatchObject({ status: 422, body: { message: ' Next AV can be submitted after 30 minutes !' } })
    const again = await post(guard, away, {}, 'AV', 7)
    expect(valuesOf(again.body[0]).timestamp).toBe(made.timestamp)
    await verify(colleague, away)

    const needed = { status: 422, body: { message: 'A photo and a position are needed.' } }
    await test.system.db.rows(`update applications.docs set txn_date = '2000-01-01' where type = 'AV'`)
    expect(await post(guard, undefined)).toMatchObject(needed)
    expect(await post(guard, inside, { photo: [await photoOf(colleague)] })).toMatchObject(needed)
  })

  it('is approved by an administrator of the firm who names the site', async () => {
    await verify(guard, away)
    const [{ id }] = await test.system.db.rows<{ id: number }>(`select max(id) as id from applications.docs where type = 'AV'`)
    const edit = async (client: TestClient, doctypeId = 'AV') => {
      const userInput = { attributes: { customFields: { customerId: [customer], locationCode: 'Dock 4', shiftCode: 'N' } } }
      const { body } = await client.post('/txn/apply', { doctypeId, txnId: 'edit', id, userInput })
      return valuesOf<any>(body[0])
    }
    expect((await edit(guard)).avStatus.id).toBe('applied')
    const shared = Object.fromEntries(['edit', 'view', 'list'].map((txn) => [txn, { sharedGroups: ['buyers'] }]))
    const edits = Object.fromEntries(['AV', 'partners'].map((folder) => [`folders.folder.${boss.businessId}.${folder}.txn`, shared]))
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    expect((await edit(buyer, `AV__${boss.businessId}`)).avStatus.id).toBe('applied')
    expect(await edit(boss)).toMatchObject({ avStatus: { id: 'approved' }, locationCode: { id: 'Dock 4' } })
  })

  it('as evidence names the customer, also by the only duty of the day', async () => {
    at('2026-08-05T05:30')
    const evidence = async (...[client, location]: Parameters<typeof post>) => {
      const { photo, customer } = (await post(client, location, {}, 'photoevidence')).body[0].attributes.customFields
      const headers = { 'x-odbsessid': buyer.session }
      return { customer: customer ?? [], seenByBuyer: (await test.server.inject({ url: `/media/${photo[0]}`, headers })).statusCode }
    }
    expect(await evidence(guard, inside)).toMatchObject({ customer: [{ id: customer }], seenByBuyer: 200 })
    expect(await evidence(guard, away)).toEqual({ customer: [], seenByBuyer: 404 })
    at('2026-08-05T23:00')
    expect(await evidence(colleague, away)).toMatchObject({ customer: [{ id: customer }] })
  })
})
