import { testEngines } from 'server/db/testing'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

const refused = (status: number, text: string | RegExp) => ({ status, body: { message: expect.stringMatching(text) } })

describe.each(testEngines)('contacts, groups and devices on %s', (engine) => {
  let test: TestServer
  beforeAll(async () => {
    test = await openTestServer({}, engine)
  })
  afterAll(() => test.close())

  const apply = (client: TestClient, doctypeId: string, txnId: string, id: unknown, userInput: unknown = {}, more: object = {}) =>
    client.post('/txn/apply', { txnId, id, userInput, doctypeId, ...more })
  const list = async (client: TestClient, doctypeId: string, filters: object = {}) =>
    (await client.post('/txn/list', { filters: { doctypeId, ...filters } })).body.result
  const notifications = async (client: TestClient) => (await client.post('/notifications/list', {})).body.result

  /** Signs in by "Forgot password?", as an invited person does. */
  async function arrive(mobile: string, password = 'my secret') {
    await test.system.db.rows('delete from directory.attempts')
    const client = test.client()
    await client.post('/acceptMedium', { medium: 'mobile', mediumInfo: mobile, countryId: 116 })
    const code = /\b\d{4}\b/.exec(test.messages().at(-1)?.text ?? '')?.[0]
    await client.post('/verifyMobile', { verificationCode: code, medium: 'mobile' })
    const { status, body } = await client.post('/setPassword', { bxhandle: 'brixholm', employeeName: mobile, password })
    expect([status, body.message]).toEqual([200, undefined])
    return Object.assign(client, { userId: body.employeeId as number })
  }

  it('begins with the business and its first person', async () => {
    const boss = await test.signUp('contacts', { mobile: '9845011111' })
    expect(await list(boss, 'addressbook')).toMatchObject([
      { type: 'team', name: 'boss', status: 'accepted', mobile: '9845011111' },
      { type: 'accounts', name: 'contacts Ltd', businessId: boss.businessId, ownerBusinessId: boss.businessId },
    ])
  })

  it('invites a person, who declines, is invited again, joins and leaves', async () => {
    const boss = await test.signUp('inviting')
    const [member] = (await apply(boss, 'addressbook', 'createTeamMember', null, { name: 'Mira', mobile: '+91 90000 11111' })).body
    expect(member).toMatchObject({ type: 'team', status: 'invited', mobile: '9000011111', mobileCountryId: 116 })
    expect(test.messages().at(-1)).toMatchObject({
      medium: 'mobile',
      to: '9000011111',
      text: expect.stringContaining('inviting Ltd invites you'),
    })

    const mira = await arrive('9000011111')
    const [invitation] = await notifications(mira)
    expect(invitation).toMatchObject({
      type: 'inviteTeamMember',
      attributes: { message: 'You have been invited to join inviting Ltd', businessId: boss.businessId, addressbookId: member.id },
    })
    const answer = (client: TestClient, txnId: string) =>
      apply(client, 'addressbook', txnId, member.id, {}, { targetBusinessId: boss.businessId })
    const stranger = await test.signUp('curious', { mobile: '9000022222' })
    const refusals = [await answer(stranger, 'teamAccept'), await answer(mira, 'teamActivate'), await answer(mira, 'editTeamMember')]
    expect(refusals.map(({ status }) => status)).toEqual([422, 403, 403])
    expect((await answer(mira, 'teamDecline')).body).toMatchObject([{ id: member.id }])
    expect((await answer(mira, 'teamAccept')).status).toBe(403)

    await apply(boss, 'addressbook', 'teamInvite', member.id)
    expect(await apply(boss, 'addressbook', 'teamActivate', member.id)).toMatchObject(refused(422, 'accept the invitation himself'))
    expect((await answer(mira, 'teamAccept')).status).toBe(200)
    const [{ env }] = (await mira.post('/shells/list', {})).body.result
    expect(env).toMatchObject({
      userId: mira.userId,
      businessId: boss.businessId,
      groups: ['team'],
      addressbookId: member.id,
      employeeName: 'Mira',
    })
    expect(await list(boss, 'employees', { id: mira.userId })).toMatchObject([{ attributes: { customFields: { employeeName: 'Mira' } } }])

    expect(
      (await apply(mira, 'addressbook', 'editMyProfile', member.id, { city: 'Pune', groups: ['admin'], status: 'departed' })).body,
    ).toMatchObject([{ city: 'Pune', status: 'accepted', groups: ['team'] }])
    expect((await apply(boss, 'addressbook', 'teamTerminate', member.id)).body).toMatchObject([{ status: 'departed' }])
    expect((await mira.post('/shells/list')).status).toBe(401)
  })

  it('moves people between groups, with the rights that go along', async () => {
    const boss = await test.signUp('grouping', { mobile: '9845033333' })
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    expect(await apply(boss, 'groups', 'create', null, { id: 'night shift', name: 'Night' })).toMatchObject(refused(422, 'letters, digits'))
    expect((await apply(boss, 'groups', 'create', null, { id: 'nightShift', name: 'Night Shift' })).body).toMatchObject([
      { id: 'nightShift' },
    ])
    expect(await apply(boss, 'groups', 'create', null, { id: 'nightShift', name: 'Again' })).toMatchObject(refused(422, 'already used'))
    expect((await apply(ravi, 'groups', 'create', null, { id: 'mine', name: 'Mine' })).status).toBe(403)
    const groups = async () =>
      (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.groups.groups[boss.businessId].list
    expect(await groups()).toContain('nightShift')

    const [own] = await list(boss, 'addressbook', { type: 'team' })
    expect(await apply(boss, 'addressbook', 'addGroup', own.id, { groupName: 'nowhere' })).toMatchObject(refused(422, 'no group "nowhere"'))
    await apply(boss, 'addressbook', 'addGroup', own.id, { groupName: 'nightShift' })
    expect((await boss.post('/auth/verifySession')).body.groups).toEqual(['admin', 'team', 'nightShift'])
    expect(await apply(boss, 'addressbook', 'deleteGroup', own.id, { groupName: 'admin' })).toMatchObject(
      refused(422, 'at least one administrator'),
    )
    expect(await apply(boss, 'groups', 'delete', 'nightShift')).toMatchObject(refused(422, 'belongs to the group'))
    const nowhere = { attributes: { customFields: { groups: ['nowhere'] } } }
    expect(await apply(boss, 'employees', 'edit', ravi.employeeId, nowhere)).toMatchObject(refused(422, 'does not exist'))
    expect((await apply(boss, 'groups', 'delete', 'admin')).status).toBe(403)
    await apply(boss, 'addressbook', 'deleteGroup', own.id, { groupName: 'nightShift' })
    expect((await apply(boss, 'groups', 'delete', 'nightShift')).body).toEqual([{ id: 'nightShift' }])
    expect(await groups()).not.toContain('nightShift')
    expect((await apply(boss, 'groups', 'create', null, { id: 'nightShift', name: 'Anew' })).status).toBe(200)
  })

  it('knows a person by the number in his record, and nobody who only enters it as his own', async () => {
    const boss = await test.signUp('numbers', { mobile: '9845044444' })
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    const enter = (client: TestClient, id: number, mobile: string) =>
      apply(client, 'employees', 'edit', id, { attributes: { customFields: { mobile, mobileCountryId: 116 } } })
    expect((await enter(boss, boss.employeeId, '9845055555')).status).toBe(200)
    const [own] = await list(boss, 'addressbook', { type: 'team' })
    expect(own).toMatchObject({ mobile: '9845055555', mobileCountryId: 116 })
    expect((await enter(ravi, ravi.employeeId, '9845055555')).status).toBe(200)
    expect(await apply(ravi, 'addressbook', 'teamQuit', own.id)).toMatchObject(refused(403, 'may not'))
    expect(await apply(boss, 'addressbook', 'teamQuit', own.id)).toMatchObject(refused(422, 'at least one administrator'))
  })

  it('imports the contacts of a phone as far as they fit', async () => {
    const boss = await test.signUp('importing')
    const contact = { name: 'Blue Mill', contactPerson: 'Asha', mobile: '9000033333', countryCode: 'IN', state: 'Atlantis', city: 'Pune' }
    const imported = await apply(boss, 'addressbook', 'importAccounts', null, [contact, { ...contact, name: 'Red Mill', emailId: null }])
    expect(imported.body).toMatchObject([
      { type: 'accounts', name: 'Blue Mill', city: 'Pune', contacts: [{ name: 'Asha' }] },
      { type: 'accounts', name: 'Red Mill' },
    ])
    expect(
      (await apply(boss, 'addressbook', 'importTeam', null, { name: 'Asha', mobile: '9000044444', countryCode: 'IN' })).body,
    ).toMatchObject([{ type: 'team', status: 'invited' }])
  })

  it('keeps devices by the id that is printed on them', async () => {
    const [boss, other] = [await test.signUp('devices'), await test.signUp('other-devices')]
    const create = (client: TestClient, id: string) =>
      client.post('/devices/applyTransaction', { txnId: 'create', id: null, userInput: { id, name: 'Van', type: 'gpstracker' } })
    expect((await create(boss, 'GPS-1')).body).toMatchObject([{ id: 'GPS-1', name: 'Van', type: 'gpstracker' }])
    expect(await create(boss, 'GPS-1')).toMatchObject(refused(422, 'already used'))
    expect(await create(boss, ' ')).toMatchObject(refused(422, 'id of the device'))
    expect((await create(other, 'GPS-1')).status).toBe(200)
    expect((await boss.post('/devices/list', { filters: {} })).body.result).toMatchObject([{ id: 'GPS-1' }])
  })

  it('makes partners by a code that is good once, and starts a business for an account', async () => {
    const [boss, partner, third] = [await test.signUp('code-giver'), await test.signUp('code-taker'), await test.signUp('code-thief')]
    const join = (client: TestClient, srcAccountContainerAddressbookId = '') =>
      apply(client, 'addressbook', 'applyPartnership', null, { srcAccountContainerAddressbookId })
    expect((await join(boss)).status).toBe(200)
    const code = /code is (\S+)\./.exec((await notifications(boss))[0].attributes.message)![1]
    expect(await join(boss, code)).toMatchObject(refused(422, 'not valid'))
    expect((await join(partner, code)).status).toBe(200)
    expect(await join(third, code)).toMatchObject(refused(422, 'not valid'))
    const handles = async (client: TestClient) => (await list(client, 'partners')).map((row: any) => row.attributes.customFields.bxhandle)
    expect([await handles(boss), await handles(partner), await handles(third)]).toEqual([['code-taker'], ['code-giver'], []])

    const [account] = (await apply(boss, 'addressbook', 'createAccount', null, { name: 'Green Mill', mobile: '9000055555' })).body
    const [own, joined] = ['code-giver Ltd', 'code-taker Ltd'].map((name) => list(boss, 'addressbook', { type: 'accounts', name }))
    const start = async (source: any) =>
      apply(boss, 'addressbook', 'applyBusinessSettings', null, { srcAccount: [source.id], targetAccount: [account.id] })
    expect(await start((await joined)[0])).toMatchObject(refused(403, 'your own business'))
    const [started] = (await start((await own)[0])).body
    expect(started).toMatchObject({ id: account.id, businessId: expect.any(Number) })
    expect(test.messages().at(-1)?.text).toContain('"green-mill"')
  })

  it('offers the folders that a partner gets', async () => {
    const [boss, partner] = [await test.signUp('publisher'), await test.signUp('reader')]
    await test.system.db.rows(
      `insert into applications.docs (id, owner_business_id, type, attributes) values (nextval('applications.ids'), $1, 'partners', $2)`,
      [boss.businessId, JSON.stringify({ customFields: { bxhandle: 'reader', groups: ['customers'] } })],
    )
    const [account] = (await apply(boss, 'addressbook', 'createAccount', null, { name: 'Reader' })).body
    await test.system.db.rows(`update applications.addressbook set attributes = attributes || $2 where id = $1`, [
      account.id,
      JSON.stringify({ businessId: partner.businessId, groups: ['customers'] }),
    ])
    const publish = () => apply(boss, 'addressbook', 'publishFolders', account.id)
    expect(await publish()).toMatchObject(refused(422, 'Nothing is shared'))
    const edits = { [`folders.folder.${boss.businessId}.orders.txn`]: { view: { sharedGroups: ['customers'] } } }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    expect(await notifications(partner)).toHaveLength(1)
    expect((await publish()).status).toBe(200)
    expect(await notifications(partner)).toHaveLength(2)
  })

  it('keeps the own reminder of a phone', async () => {
    const boss = await test.signUp('reminders')
    const remind = (id: number, gpsNextReminder: unknown) =>
      apply(boss, 'employees', 'editMyProfile', id, { attributes: { gpsNextReminder, customFields: { groups: [] } } })
    expect((await remind(boss.employeeId + 1, 5)).status).toBe(403)
    expect((await remind(boss.employeeId, 1_700_000_000_000)).status).toBe(200)
    expect((await boss.post('/shells/list', {})).body.result[0].env).toMatchObject({
      gpsNextReminder: 1_700_000_000_000,
      groups: ['admin', 'team'],
    })
  })
})
