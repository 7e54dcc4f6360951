import { findSession } from 'server/accounts/sessions'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { createServer } from './server'
import { openTestServer, type TestClient, type TestServer } from './testing'

describe('the server', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  beforeAll(async () => {
    test = await openTestServer({
      TILE_SERVER_URL: 'https://{s}.tiles.example/{z}/{x}/{y}.png',
      GPS_SERVER_URL: 'https://gps.example/api',
      VIDEO_EMBED_URL: 'https://player.example',
      VIDEO_IMAGE_URL: 'https://pictures.example',
      IOS_APP_ID: 'TEAM123456.app.brixholm',
    })
    boss = await test.signUp('transport')
  })
  afterAll(() => test?.close())

  it('opens a POST by the header only, and a GET also by the cookie', async () => {
    const cookies = { ODBSESSID: boss.session ?? '' }
    const call = (method: 'GET' | 'POST', url: string, given: object) => test.server.inject({ method, url, ...given })
    expect((await call('POST', '/shells/list', { cookies })).statusCode).toBe(401)
    expect((await call('GET', '/media/1', {})).statusCode).toBe(401)
    expect((await call('GET', '/media/1', { cookies })).json()).toEqual({ message: 'This file does not exist.' })
  })

  it('hands the session over as header and as a cookie that scripts cannot read', async () => {
    const credentials = { bxhandle: 'transport', employeeName: 'boss', password: 'secret-1' }
    const answer = await test.server.inject({
      method: 'POST',
      url: '/dologin',
      payload: credentials,
      headers: { 'x-forwarded-proto': 'https' },
    })
    const id = answer.headers['x-odbsessid']
    expect(answer.cookies).toMatchObject([{ name: 'ODBSESSID', value: id, httpOnly: true, sameSite: 'Lax', secure: true }])
  })

  it.each([
    ['no JSON', '/dologin', '{', 400],
    ['a list', '/dologin', [], 400],
    ['a record for a text', '/dologin', { bxhandle: { $ne: 1 } }, 400],
    ['a poisoned record', '/dologin', '{"__proto__": {"admin": true}}', 400],
    ['a record that is no value', '/txn/list', '{"filters": {"id": {"toString": 1}}}', 400],
    ['a character that no database keeps', '/dologin', '{"bxhandle": "a\\u0000"}', 422],
    ['too much', '/dologin', { password: 'x'.repeat(2 * 1024 * 1024) }, 413],
    ['a business id that is none', '/shells/business-env-list', { filters: { ownerBusinessId: 'x' } }, 400],
    ['an unknown address', '/nowhere', {}, 404],
  ])('answers %s with one message', async (_, url, payload, status) => {
    const headers = { 'content-type': 'application/json', 'x-odbsessid': boss.session }
    const answer = await test.server.inject({ method: 'POST', url, payload, headers })
    expect(answer.statusCode).toBe(status)
    expect(answer.json()).toEqual({ message: expect.any(String) })
  })

  it('keeps the words of the database to itself', async () => {
    const broken = { ...test.system, db: { ...test.system.db, rows: () => Promise.reject(new Error('relation "x" does not exist')) } }
    const server = await createServer(broken)
    const answer = await server.inject({ method: 'POST', url: '/dologin', payload: {} })
    expect(answer.statusCode).toBe(500)
    expect(answer.body).not.toContain('relation')
    await server.close()
  })

  it('lets the phone app call from its own origin, and no other page', async () => {
    const preflight = (origin: string) => test.server.inject({ method: 'OPTIONS', url: '/txn/list', headers: { origin } })
    const allowed = await preflight('capacitor://localhost')
    expect(allowed.statusCode).toBe(204)
    expect(allowed.headers).toMatchObject({
      'access-control-allow-origin': 'capacitor://localhost',
      'access-control-allow-headers': expect.stringContaining('x-odbsessid'),
      'access-control-expose-headers': 'x-odbsessid, date',
    })
    expect(allowed.headers).not.toHaveProperty('access-control-allow-credentials')
    expect((await preflight('https://evil.example')).headers).not.toHaveProperty('access-control-allow-origin')
  })

  it('tells pages of the configured servers, and lets them load from there', async () => {
    const { headers, body } = await test.server.inject('/config.json')
    expect(JSON.parse(body)).toEqual({
      minSupportedAppVersion: 3087,
      gpsServerBaseUrl: 'https://gps.example/api',
      tileServerUrl: 'https://{s}.tiles.example/{z}/{x}/{y}.png',
      videoEmbedUrl: 'https://player.example',
      videoImageUrl: 'https://pictures.example',
      tileAttribution: '© OpenStreetMap contributors',
      hasPlaceSearch: false,
    })
    expect(headers['content-security-policy']).toMatch(/connect-src 'self' https:\/\/gps.example https:\/\/\*.tiles.example/)
    expect(headers['content-security-policy']).toMatch(
      /img-src [^;]* https:\/\/pictures.example;.*frame-src 'self' https:\/\/player.example;/,
    )
  })

  it('confirms the phone app to those phones alone for which it is set up', async () => {
    const ask = async (name: string) => (await test.server.inject(`/.well-known/${name}`)).json()
    const components = expect.arrayContaining([{ '/': '/map-report' }])
    expect(await ask('apple-app-site-association')).toEqual({
      applinks: { details: [{ appIDs: ['TEAM123456.app.brixholm'], components }] },
    })
    expect(await ask('assetlinks.json')).toEqual({ message: 'There is nothing at this address.' })
  })

  it('tells progress only to the session that reported it, also from inside a transaction', async () => {
    const { progress, db } = test.system
    const session = await findSession(test.system, boss.session)
    if (!session) throw new Error('no session')
    const other = await test.signUp('curious')
    await db.transaction(async () => progress.report(session, 'run-1', 40))
    const ask = async (client: typeof boss) => (await client.post('/common/getProgressMessage', { reqId: 'run-1' })).body
    await expect.poll(() => ask(boss)).toEqual({ status: 'progress', message: '40' })
    expect(await ask(other)).toEqual({ status: 'none' })
    await boss.post('/common/deleteProgressMessage', { reqId: 'run-1' })
    await expect.poll(() => ask(boss)).toEqual({ status: 'none' })
  })

  it('counts the calls of each person for himself, for an office has one address', async () => {
    const guard = await joinAs(test, boss.businessId, 'guard', ['guards'])
    const ask = async (client: TestClient) => (await client.post('/exports/getExcelRegister', { params: {} })).status
    const answers = []
    for (let call = 0; call <= 20; call++) answers.push(await ask(guard))
    expect(answers).toEqual([...Array(20).fill(403), 429])
    expect(await ask(boss)).toBe(422)
  })

  it('ties a push id to a person until he signs out', async () => {
    const tied = () => test.system.db.rows('select push_id, session_hash is not null as tied from directory.app_devices')
    await test.client().post('/registerDevice', { deviceId: 'android-1', appRegId: 'stolen', deviceModel: 'x' })
    expect(await tied()).toEqual([{ push_id: null, tied: false }])
    const client = test.client()
    await client.post('/dologin', { bxhandle: 'transport', employeeName: 'boss', password: 'secret-1' })
    await client.post('/updateAppRegistration', { deviceId: 'android-1', appRegId: 'push-1' })
    expect(await tied()).toEqual([{ push_id: 'push-1', tied: true }])
    expect((await client.post('/logout')).body).toEqual({})
    expect(await tied()).toEqual([{ push_id: 'push-1', tied: false }])
    expect((await client.post('/shells/list')).status).toBe(401)
    expect((await client.post('/logout')).status).toBe(200)
  })
})
