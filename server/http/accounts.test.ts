import { changePassword, disableAccounts, enableAccounts } from 'server/accounts/account-changes'
import { followEmployees, keepAdministrator } from 'server/accounts/employee-accounts'
import { hashPassword } from 'server/accounts/passwords'
import { testEngines } from 'server/db/testing'
import { createSystem } from 'server/system'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { createServer } from './server'
import { clientOf, openTestServer, type TestClient, type TestServer } from './testing'

const profile = { bname: 'North Gate', bxhandle: 'North-Gate', adminName: 'Asha', password: 'open sesame' }
const message = (text: string | RegExp) => ({ body: { message: expect.stringMatching(text) } })

describe.each(testEngines)('accounts on %s', (engine) => {
  let test: TestServer
  beforeAll(async () => {
    test = await openTestServer({ HOME_BUSINESS_ID: '1' }, engine)
  })
  afterAll(() => test?.close())

  const lastCode = () => /\d{4}/.exec(test.messages().at(-1)?.text ?? '')?.[0] ?? ''
  const wrong = (code: string) => String((Number(code) + 1) % 10_000).padStart(4, '0')
  /** Codes may be asked for every 30 seconds; the tests do not wait. */
  const forgetPauses = () => test.system.db.rows('delete from directory.attempts')

  async function addEmployee(businessId: number, name: string, customFields: object, password = 'secret-2') {
    const [{ id }] = await test.system.db.rows<{ id: number }>("select nextval('applications.ids') as id")
    const attributes = { customFields: { groups: ['team'], ...customFields, password: await hashPassword(password) } }
    await test.system.db.transaction(async (db) => {
      await db.rows("insert into applications.docs (id, owner_business_id, type, name, attributes) values ($1, $2, 'employees', $3, $4)", [
        id,
        businessId,
        name,
        JSON.stringify(attributes),
      ])
      // As an upload does whose administrator has signed out.
      await followEmployees(db, businessId, [id], 'ended')
    })
    return id
  }

  const signIn = (bxhandle: string, employeeName: string, password: string, client: TestClient = test.client()) =>
    client.post('/dologin', { bxhandle, employeeName, password })

  it('signs a firm up through the steps of the wizard, once', async () => {
    const client = test.client()
    const drawn = await client.post('/acceptBusinessProfile', profile)
    expect(drawn.body).toEqual({
      businessRow: { id: expect.any(Number), bxhandle: 'North-Gate' },
      adminRow: { id: expect.any(Number), name: 'Asha' },
    })
    expect(await test.system.db.rows('select id from directory.businesses')).toEqual([])

    await client.post('/acceptMedium', { mediumInfo: '+91 98450 12345', countryId: 116, medium: 'mobile' })
    expect(test.messages()).toMatchObject([{ medium: 'mobile', to: '9845012345', countryId: 116 }])
    expect((await client.post('/verifyMobile', { verificationCode: lastCode(), medium: 'mobile', wizard: 'signup' })).body).toEqual({})

    const contact = {
      businessId: drawn.body.businessRow.id,
      employeeId: drawn.body.adminRow.id,
      mobile: '98450 12345',
      emailId: '',
      countryId: 116,
    }
    expect(await test.client().post('/acceptAdminContact', contact)).toMatchObject({ status: 422, ...message('expired') })
    const before = client.session
    const signedIn = await client.post('/acceptAdminContact', contact)
    expect(signedIn).toMatchObject({
      status: 200,
      body: {
        employeeId: contact.employeeId,
        businessId: contact.businessId,
        employeeName: 'Asha',
        addressbookMemberName: 'Asha',
        businessName: 'North Gate',
        loginName: '9845012345',
        groups: ['admin', 'team'],
      },
    })
    expect((await client.post('/auth/verifySession')).body).toEqual(signedIn.body)

    const late = Object.assign(test.client(), { session: before })
    expect((await late.post('/acceptAdminContact', contact)).body).toEqual(signedIn.body)
    expect(await test.system.db.rows('select id from directory.businesses')).toHaveLength(1)

    for (const bxhandle of ['north-gate', 'brixholm', 'a b c', 'ab']) {
      expect((await test.client().post('/acceptBusinessProfile', { ...profile, bxhandle })).status).toBe(422)
    }
    expect(await signIn(' NORTH-gate', ' asha ', 'open sesame')).toMatchObject({ status: 200 })
  })

  it('gives the handle to the first who finishes', async () => {
    const [first, second] = [test.client(), test.client()]
    for (const client of [first, second]) await client.post('/acceptBusinessProfile', { ...profile, bxhandle: 'twice' })
    const answers = await Promise.all([first, second].map((client) => client.post('/acceptAdminContact', { countryId: 116 })))
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 422])
  })

  it('counts wrong passwords where they come from, and right ones nowhere', async () => {
    await test.signUp('gate')
    const enter = async (password: string, address: string) => {
      const payload = { bxhandle: 'gate', employeeName: 'boss', password }
      const headers = { 'x-forwarded-for': address }
      return (await test.server.inject({ method: 'POST', url: '/dologin', headers, payload })).statusCode
    }
    const guesses = ['2001:db8::1', '2001:db8::2', '2001:db8:0:0:5::1'].flatMap((address) => Array(4).fill(address))
    const answers = []
    for (const address of guesses) answers.push(await enter('guess', address))
    expect(answers).toEqual([...Array(10).fill(422), 429, 429])
    expect(await enter('secret-1', '2001:db8::9')).toBe(429)
    expect(await Promise.all(Array.from({ length: 30 }, () => enter('secret-1', '198.51.100.1')))).toEqual(Array(30).fill(200))
  })

  it('forgets a pause that a clock which ran ahead has written', async () => {
    await forgetPauses()
    const ask = () => test.client().post('/acceptMedium', { mediumInfo: 'clock@example.com', medium: 'email' })
    expect([(await ask()).status, (await ask()).status]).toEqual([200, 429])
    await test.system.db.rows(`update directory.attempts set expires_at = expires_at + interval '1 year'`)
    expect((await ask()).status).toBe(200)
  })

  it('takes no code after five wrong ones, and none from another session', async () => {
    await forgetPauses()
    const [client, stranger] = [test.client(), test.client()]
    await client.post('/acceptMedium', { mediumInfo: 'a@example.com', medium: 'email' })
    const code = lastCode()
    expect((await stranger.post('/verifyMobile', { verificationCode: code, medium: 'email' })).status).toBe(422)
    const again = await client.post('/acceptMedium', { mediumInfo: 'A@example.com', medium: 'email' })
    expect(again).toMatchObject({ status: 429, ...message('30 seconds') })
    for (let tries = 0; tries < 5; tries++) {
      expect(await client.post('/verifyMobile', { verificationCode: wrong(code), medium: 'email' })).toMatchObject(message('wrong'))
    }
    expect(await client.post('/verifyMobile', { verificationCode: code, medium: 'email' })).toMatchObject({
      status: 422,
      ...message('new one'),
    })
  })

  it('asks for a verified contact where a gateway can reach it', async () => {
    const gated = await openTestServer({ SMS_HOOK_URL: 'http://127.0.0.1:1/sms' }, engine)
    const client = gated.client()
    await client.post('/acceptBusinessProfile', profile)
    expect(await client.post('/acceptAdminContact', { mobile: '9845012345' })).toMatchObject({
      status: 422,
      ...message('verify your mobile'),
    })
    expect(await client.post('/acceptMedium', { medium: 'mobile', mediumInfo: '9845012345' })).toMatchObject({
      status: 500,
      ...message('could not be sent'),
    })
    await gated.close()
  })

  it.each([
    ['127.0.0.1', 'http://localhost:3000', {}, true],
    ['::1', 'http://[::1]:3000', {}, true],
    ['192.168.1.7', 'http://localhost:3000', {}, false],
    ['127.0.0.1', 'https://firm.example', {}, false],
    ['127.0.0.1', 'https://localhost', { 'x-forwarded-for': '198.51.100.7' }, false],
  ])('tells who asks from %s on the page %s %j where the code lies: %s', async (remoteAddress, origin, headers, isTold) => {
    await forgetPauses()
    const payload = { medium: 'email', mediumInfo: 'here@example.com' }
    const reply = await test.server.inject({
      method: 'POST',
      url: '/acceptMedium',
      remoteAddress,
      headers: { ...headers, origin },
      payload,
    })
    expect([reply.statusCode, reply.json()]).toEqual([200, isTold ? { outbox: test.system.config.outboxDir } : {}])
  })

  it('tells a crowd that it is busy, which counts as no wrong password', async () => {
    await test.signUp('crowd')
    const answers = await Promise.all(Array.from({ length: 25 }, (_, at) => signIn('crowd', 'boss', `guess ${at}`)))
    const busy = answers.filter(({ status }) => status === 503)
    expect(busy).toHaveLength(5)
    expect(busy[0]).toMatchObject(message('again in a moment'))
    expect(await test.system.db.rows('select max(tries) as tries from directory.attempts')).toEqual([{ tries: 20 }])
  })

  it('signs an employee in, and locks the name after ten wrong passwords', async () => {
    const boss = await test.signUp('locks')
    await addEmployee(boss.businessId, 'Ravi', { employeeName: 'Ravi Kumar' })
    expect((await signIn('locks', 'RAVI', 'secret-2')).body).toMatchObject({
      employeeName: 'Ravi Kumar',
      loginName: 'Ravi@locks',
      groups: ['team'],
    })

    const refusals = [await signIn('locks', 'nobody', 'secret-2'), await signIn('no-firm', 'Ravi', 'secret-2')]
    refusals.push(...(await Promise.all(Array.from({ length: 10 }, () => signIn('locks', 'ravi', 'guess')))))
    expect(new Set(refusals.map(({ status, body }) => `${status} ${body.message}`)).size).toBe(1)
    expect(refusals[0].status).toBe(422)
    expect(await signIn('locks', 'ravi ', 'secret-2')).toMatchObject({ status: 429, ...message('15 minutes') })
    expect((await signIn('locks', 'boss', 'secret-1')).status).toBe(200)
  })

  it('keeps nobody in by a password that is replaced meanwhile, also if he sets one of his own', async () => {
    const { db } = test.system
    const { businessId } = await test.signUp('replaced')
    const id = await addEmployee(businessId, 'ravi', {})
    const [first, second] = [await hashPassword('secret-2'), await hashPassword('secret-3')]
    const replaceBy = (hash: string) => db.transaction((transaction) => changePassword(transaction, id, hash))
    const ravi = test.client()
    const own = { password: 'secret-4' }
    const requests = [
      () => signIn('replaced', 'ravi', 'secret-2', ravi),
      () => ravi.post('/users/applyTransaction', { txnId: 'edit', id, userInput: own }),
      () => ravi.post('/txn/apply', { doctypeId: 'employees', txnId: 'edit', id, userInput: { attributes: { customFields: own } } }),
    ]
    const answers = []
    for (const request of requests) {
      await replaceBy(first)
      await signIn('replaced', 'ravi', 'secret-2', ravi)
      // As soon as the request has read whose account it is about.
      const { rows } = db
      const reading = vi.spyOn(db, 'rows').mockImplementation(async (sql, values) => {
        const found = await rows(sql, values)
        if (!sql.includes('join directory.users u')) return found
        reading.mockRestore()
        await replaceBy(second)
        return found
      })
      answers.push((await request()).status, (await signIn('replaced', 'ravi', 'secret-3')).status)
    }
    expect(answers).toEqual([422, 200, 401, 200, 401, 200])
  })

  it('lets only the home business in at the internal door', async () => {
    const boss = await test.signUp('internal')
    const credentials = { bxhandle: 'internal', employeeName: 'boss', password: 'secret-1' }
    expect((await test.client().post('/internal-dologin', credentials)).status).toBe(422)
    test.system.config.homeBusinessId = boss.businessId
    expect((await test.client().post('/internal-dologin', credentials)).status).toBe(200)
    test.system.config.homeBusinessId = undefined
    expect((await test.client().post('/internal-dologin', credentials)).status).toBe(403)
  })

  it('replaces a forgotten password by a code to the stored address only, and ends the old sessions', async () => {
    await forgetPauses()
    const boss = await test.signUp('forgetful')
    await addEmployee(boss.businessId, 'mira', { mobile: '+91 9000000001' })
    const old = test.client()
    await signIn('forgetful', 'mira', 'secret-2', old)

    const client = test.client()
    const reset = (employeeName: string) => client.post('/setPassword', { bxhandle: 'forgetful', employeeName, password: 'remember' })
    expect((await reset('mira')).status).toBe(422)
    await client.post('/acceptMedium', { medium: 'mobile', mediumInfo: '9000000001', countryId: 116 })
    expect((await reset('mira')).status).toBe(422)
    await client.post('/verifyMobile', { verificationCode: lastCode(), medium: 'mobile' })
    expect(await reset('boss')).toMatchObject({ status: 422, body: { message: expect.stringContaining('that you verified') } })
    expect((await reset('mira')).body).toMatchObject({ loginName: '9000000001' })

    expect((await old.post('/shells/list')).status).toBe(401)
    expect((await old.post('/auth/verifySession')).body).toEqual({})
    expect((await signIn('forgetful', 'mira', 'secret-2')).status).toBe(422)
    expect((await signIn('forgetful', 'mira', 'remember')).status).toBe(200)
  })

  it('gives who was invited without a business his first password, and only his own routes', async () => {
    await forgetPauses()
    await test.system.db.rows(
      "insert into directory.users (id, mobile, mobile_country_id) values (nextval('applications.ids'), '9111111111', 116)",
    )
    const client = test.client()
    await client.post('/acceptMedium', { medium: 'mobile', mediumInfo: '9111111111', countryId: 116 })
    await client.post('/verifyMobile', { verificationCode: lastCode(), medium: 'mobile' })
    const { body } = await client.post('/setPassword', { bxhandle: 'Brixholm', employeeName: '91111 11111', password: 'first one' })
    expect(body).toEqual({
      employeeId: expect.any(Number),
      employeeName: '9111111111',
      addressbookMemberName: '9111111111',
      loginName: '9111111111',
      groups: [],
    })
    expect((await signIn('brixholm', '+91 9111111111', 'first one')).status).toBe(200)

    const shell = await client.post('/shells/list', {})
    expect(shell.body.result).toMatchObject([{ id: body.employeeId, env: { groups: [], role: [] }, folders: { available: [] } }])
    expect((await client.post('/shells/business-env-list', {})).body).toEqual({ result: [], rowCount: 0 })
    expect((await client.post('/shells/partner-env-list', { filters: { ownerBusinessId: 1 } })).status).toBe(403)
  })

  it('keeps accounts in step with the records of employees', async () => {
    const { businessId, employeeId, ...boss } = await test.signUp('in-step')
    const { db } = test.system
    const change = (id: number, set: string) =>
      db.transaction(async (t) => {
        await t.rows(`update applications.docs set ${set} where id = $1`, [id])
        await followEmployees(t, businessId, [id])
        await keepAdministrator(t, businessId)
      })
    const lastAdmin = 'at least one administrator'
    await expect(change(employeeId, 'deleted_at = now()')).rejects.toThrow(lastAdmin)
    await expect(change(employeeId, `attributes = '{"customFields":{"groups":["team"]}}'`)).rejects.toThrow(lastAdmin)
    await expect(change(employeeId, 'name = null')).rejects.toThrow(lastAdmin)
    expect((await boss.post('/auth/verifySession')).body.groups).toEqual(['admin', 'team'])

    await expect(addEmployee(businessId, 'BOSS', {})).rejects.toThrow('"boss" is already used')
    const second = await addEmployee(businessId, 'second', { groups: ['admin'] })
    const [stored] = await db.rows<{ fields: object }>(
      "select attributes -> 'customFields' as fields from applications.docs where id = $1",
      [second],
    )
    expect(stored.fields).toEqual({ groups: ['admin'], allowLogin: true })
    const secondClient = test.client()
    await signIn('in-step', 'second', 'secret-2', secondClient)
    await change(employeeId, 'deleted_at = now()')
    expect((await boss.post('/shells/list')).status).toBe(401)
    await addEmployee(businessId, 'boss', {})

    const third = await addEmployee(businessId, 'third', { groups: ['admin'] })
    await db.transaction((t) => disableAccounts(t, businessId, [third]))
    expect((await signIn('in-step', 'third', 'secret-2')).status).toBe(422)
    await expect(db.transaction((t) => disableAccounts(t, businessId, [second]))).rejects.toThrow(lastAdmin)
    expect((await secondClient.post('/shells/list')).status).toBe(200)
    await enableAccounts(db, businessId, [third])
    expect((await signIn('in-step', 'third', 'secret-2')).status).toBe(200)

    await db.rows('update directory.businesses set disabled = true where id = $1', [businessId])
    expect((await secondClient.post('/shells/list')).status).toBe(401)
    expect((await signIn('in-step', 'second', 'secret-2')).status).toBe(422)
  })

  it('tells nobody about another business', async () => {
    const [one, other] = [await test.signUp('one-firm'), await test.signUp('other-firm')]
    const seen = async (route: string, ownerBusinessId: number) => (await other.post(route, { filters: { ownerBusinessId } })).body
    for (const route of ['/shells/business-env-list', '/shells/partner-env-list']) {
      expect(await seen(route, one.businessId)).toEqual({ result: [], rowCount: 0 })
      expect(await seen(route, 987654)).toEqual({ result: [], rowCount: 0 })
    }
    const partner = { partnerBusinessId: other.businessId, customFields: { groups: ['customers'] } }
    await test.system.db.rows(
      "insert into applications.docs (id, owner_business_id, type, attributes) values (777777, $1, 'partners', $2)",
      [one.businessId, JSON.stringify(partner)],
    )
    expect((await seen('/shells/partner-env-list', one.businessId)).result).toEqual([
      { ownerBusinessId: one.businessId, id: 777777, groups: ['customers'], role: [], rowCount: 1 },
    ])
  })

  it('goes on at another server where the first one stopped', async () => {
    await forgetPauses()
    const other = await createServer(createSystem(test.system.config, test.system.db))
    const client = test.client()
    await client.post('/acceptBusinessProfile', { ...profile, bxhandle: 'two-servers' })
    const there = clientOf(other, client.session)
    await there.post('/acceptMedium', { medium: 'email', mediumInfo: 'two@example.com' })
    expect((await client.post('/verifyMobile', { verificationCode: lastCode(), medium: 'email' })).status).toBe(200)
    const { body } = await there.post('/acceptAdminContact', { emailId: 'two@example.com' })
    expect((await clientOf(test.server, there.session).post('/auth/verifySession')).body).toEqual(body)
    await other.close()
  })

  it('keeps no readable secret', async () => {
    const client = test.client()
    await forgetPauses()
    await client.post('/acceptBusinessProfile', { ...profile, bxhandle: 'secrets', password: 'plain-password' })
    await client.post('/acceptMedium', { medium: 'email', mediumInfo: 'secret@example.com' })
    const tables = ['directory.sessions', 'directory.users', 'directory.attempts', 'applications.docs']
    const rows = await Promise.all(tables.map((table) => test.system.db.rows(`select * from ${table}`)))
    const stored = JSON.stringify(rows)
    for (const secret of ['plain-password', 'secret-1', client.session]) expect(stored).not.toContain(secret)
    expect(stored).not.toMatch(`"${lastCode()}"`)
  })
})
