import { hashPassword } from 'server/accounts/passwords'
import { storeAndFollow } from 'server/db/after-commit'
import { testEngines } from 'server/db/testing'
import { notify } from 'server/notifications'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

const refused = (status: number, text: string | RegExp) => ({ status, body: { message: expect.stringMatching(text) } })

describe.each(testEngines)('accounts, businesses and notifications on %s', (engine) => {
  let test: TestServer
  beforeAll(async () => {
    test = await openTestServer({}, engine)
  })
  afterAll(() => test?.close())

  const apply = (client: TestClient, table: string, txnId: string, id: number | null, userInput: object = {}) =>
    client.post(`/${table}/applyTransaction`, { txnId, id, userInput, doctypeId: table })
  const signIn = async (bxhandle: string, employeeName: string, password: string) =>
    (await test.client().post('/dologin', { bxhandle, employeeName, password })).status
  const notifications = async (client: TestClient, filters = {}) => (await client.post('/notifications/list', { filters })).body.result

  it('changes the own password only', async () => {
    const boss = await test.signUp('passwords')
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    expect(await apply(ravi, 'users', 'edit', boss.employeeId, { password: 'changed' })).toMatchObject(refused(403, ''))
    expect(await apply(ravi, 'users', 'edit', ravi.employeeId, { password: 'short' })).toMatchObject(refused(422, '6 characters'))
    expect((await apply(ravi, 'users', 'edit', ravi.employeeId, { password: 'changed', businessId: 1, disabled: true })).status).toBe(200)
    expect((await ravi.post('/shells/list')).status).toBe(200)
    expect([await signIn('passwords', 'ravi', 'changed'), await signIn('passwords', 'ravi', 'secret-2')]).toEqual([200, 422])
  })

  it('closes and opens accounts of the own business, but not the last administrator', async () => {
    const [boss, stranger] = [await test.signUp('closing'), await test.signUp('closing-stranger')]
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    expect(await apply(ravi, 'users', 'create', null, { name: 'tara', password: 'secret-3' })).toMatchObject(refused(403, 'administrators'))
    expect((await apply(boss, 'users', 'create', null, { name: 'tara', password: 'secret-3' })).status).toBe(200)
    expect(await signIn('closing', 'tara', 'secret-3')).toBe(200)
    for (const txnId of ['disable', 'authenticate', 'enable']) {
      expect(await apply(stranger, 'users', txnId, ravi.employeeId, { password: 'secret-2' })).toMatchObject(refused(422, 'does not exist'))
    }
    expect((await apply(boss, 'users', 'disable', ravi.employeeId)).body).toEqual([
      { id: ravi.employeeId, businessId: boss.businessId, disabled: true },
    ])
    expect((await ravi.post('/shells/list')).status).toBe(401)
    expect((await apply(boss, 'users', 'enable', ravi.employeeId)).status).toBe(200)
    expect((await apply(boss, 'users', 'authenticate', ravi.employeeId, { password: 'secret-2' })).status).toBe(200)
    expect((await apply(boss, 'users', 'authenticate', ravi.employeeId, { password: 'guess' })).status).toBe(422)
    expect(await apply(boss, 'users', 'disable', boss.employeeId)).toMatchObject(refused(422, 'at least one administrator'))
    expect(await apply(boss, 'users', 'delete', ravi.employeeId)).toMatchObject(refused(403, ''))
  })

  it('starts a business for who has none, and his session goes on', async () => {
    const [{ id }] = await test.system.db.rows<{ id: number }>(
      `insert into directory.users (id, mobile, mobile_country_id, password_hash) values (nextval('applications.ids'), '9222222222', 116, $1) returning id`,
      [await hashPassword('first one')],
    )
    const client = test.client()
    await client.post('/dologin', { bxhandle: 'brixholm', employeeName: '9222222222', password: 'first one' })
    const input = { name: 'Blue Gate & Sons', userName: 'mira', erp: false, fieldAutomation: true }
    expect(await apply(client, 'users', 'setupBusiness', id, { ...input, name: ' ' })).toMatchObject(refused(422, 'Business Name'))
    const answers = await Promise.all([1, 2].map(() => apply(client, 'users', 'setupBusiness', id, input)))
    expect(answers.filter(({ status }) => status === 200)).toHaveLength(1)
    const [{ env }] = (await client.post('/shells/list', {})).body.result
    expect(env).toMatchObject({ userId: id, businessName: 'Blue Gate & Sons', groups: ['admin', 'team'], loginName: '9222222222' })
    const [{ attributes }] = await notifications(client)
    expect(attributes.message).toContain('"blue-gate-sons"')
    expect(await signIn('blue-gate-sons', 'mira', 'first one')).toBe(200)
  })

  it('switches modules, and with them the folders that nobody switched off', async () => {
    const boss = await test.signUp('modules')
    const { businessId: id, employeeId } = boss
    const leaves = `folders.folder.${id}.leaves.enabled`
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: { [leaves]: false }, scope: 'business' } })
    const switched = await apply(boss, 'users', 'editBusinessModules', employeeId, { erp: true, fieldAutomation: true })
    expect(switched.body).toMatchObject({
      id,
      bsettings: { folders: { folderContainer: { [id]: { fieldAutomation: { enabled: true } } } } },
    })
    expect(switched.body.bsettings.folders.folder[id]).toMatchObject({ SVR: { enabled: true }, leaves: { enabled: false } })
    expect(await apply(boss, 'users', 'editBusinessModules', employeeId, { erp: false, fieldAutomation: false })).toMatchObject(
      refused(422, 'One module'),
    )
  })

  it('gives a business another handle, and takes it away in two steps', async () => {
    const [boss, home] = [await test.signUp('old-name'), await test.signUp('home')]
    const { businessId: id } = boss
    const edit = (bxhandle: string) => apply(boss, 'businesses', 'edit', id, { bxhandle })
    expect(await edit('HOME')).toMatchObject(refused(422, 'already taken'))
    expect((await edit('new-name')).body).toMatchObject([{ id, bxhandle: 'new-name' }])
    expect(await signIn('new-name', 'boss', 'secret-1')).toBe(200)
    const [{ bsettings }] = (await boss.post('/shells/business-env-list', {})).body.result
    expect(bsettings.resources.profile[id].profile).toMatchObject({ name: 'old-name Ltd', bxhandle: 'new-name' })

    expect(await apply(home, 'businesses', 'disable', id)).toMatchObject(refused(422, 'does not exist'))
    expect((await apply(boss, 'businesses', 'delete', id)).status).toBe(200)
    expect((await boss.post('/shells/list')).status).toBe(401)
    expect(await signIn('new-name', 'boss', 'secret-1')).toBe(422)

    const operated = await openTestServer({ HOME_BUSINESS_ID: '1' }, engine)
    const [operator, firm] = [await operated.signUp('operator'), await operated.signUp('firm')]
    expect(operator.businessId).toBe(1)
    expect(await apply(operator, 'businesses', 'cleanup', firm.businessId)).toMatchObject(refused(403, ''))
    await apply(firm, 'businesses', 'delete', firm.businessId)
    expect((await apply(operator, 'businesses', 'cleanup', firm.businessId)).status).toBe(200)
    const left = await operated.system.db.rows('select 1 from applications.docs where owner_business_id = $1', [firm.businessId])
    expect(left).toEqual([])
    await operated.signUp('firm')
    await operated.close()
  })

  it('shows people their own notifications', async () => {
    const [boss, stranger] = [await test.signUp('news'), await test.signUp('other-news')]
    const from = { id: boss.businessId, name: 'News' }
    const notices = [
      { type: 'standardMessage' as const, from, attributes: { message: 'Hello' } },
      { type: 'inviteTeamMember' as const, from },
    ]
    for (const notice of notices) {
      await storeAndFollow(test.system.db, (db, afterCommit) =>
        notify({ system: test.system, db, afterCommit }, notice, [{ userId: boss.employeeId }]),
      )
    }
    const [{ env }] = (await boss.post('/shells/list', {})).body.result
    const [invitation, hello] = await notifications(boss)
    expect(invitation).toMatchObject({ type: 'inviteTeamMember', templateId: 'teamInviteAccept', rowCount: 2 })
    expect(hello).toMatchObject({
      mobile: env.loginName,
      mobileCountryId: 116,
      attributes: { message: 'Hello', read: false, allowUserAction: true },
    })
    expect(await notifications(boss, { type: 'inviteTeamMember', attributes: { allowUserAction: true } })).toMatchObject([
      { id: invitation.id },
    ])

    const marks = { attributes: { read: true, allowUserAction: true, message: 'Other', offer: 'x' } }
    expect(await apply(stranger, 'notifications', 'edit', hello.id, marks)).toMatchObject(refused(422, 'does not exist'))
    const [marked] = (await apply(boss, 'notifications', 'edit', hello.id, marks)).body
    expect(marked.attributes).toEqual({ ...hello.attributes, read: true })
    expect((await apply(boss, 'notifications', 'create', null, marks)).status).toBe(403)
    expect((await apply(boss, 'notifications', 'expire', hello.id)).status).toBe(403)
    await apply(boss, 'notifications', 'delete', hello.id)
    expect(await notifications(boss)).toHaveLength(1)
  })
})
