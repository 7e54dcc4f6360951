import { testEngines } from 'server/db/testing'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

const refused = (status: number, text: string) => expect.stringMatching(`^${status} .*${text}`)
const done = expect.any(Array)

describe.each(testEngines)('contacts, groups and devices on %s', (engine) => {
  let test: TestServer
  beforeAll(async () => {
    test = await openTestServer({}, engine)
  })
  afterAll(() => test?.close())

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
    expect(await boss.list('addressbook')).toMatchObject([
      { type: 'team', name: 'boss', status: 'accepted', mobile: '9845011111' },
      { type: 'accounts', name: 'contacts Ltd', businessId: boss.businessId, ownerBusinessId: boss.businessId },
    ])
  })

  it('invites a person, who declines, is invited again, joins and leaves', async () => {
    const boss = await test.signUp('inviting')
    const [member] = await boss.apply('addressbook', 'createTeamMember', null, { name: 'Mira', mobile: '+91 90000 11111' })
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
      client.apply('addressbook', txnId, member.id, {}, { targetBusinessId: boss.businessId })
    const stranger = await test.signUp('curious', { mobile: '9000022222' })
    const refusals = [await answer(stranger, 'teamAccept'), await answer(mira, 'teamActivate'), await answer(mira, 'editTeamMember')]
    expect(refusals).toEqual([refused(422, ''), refused(403, ''), refused(403, '')])
    expect(await answer(mira, 'teamDecline')).toMatchObject([{ id: member.id }])
    expect(await answer(mira, 'teamAccept')).toEqual(refused(403, ''))

    await boss.apply('addressbook', 'teamInvite', member.id)
    expect(await boss.apply('addressbook', 'teamActivate', member.id)).toEqual(refused(422, 'accept the invitation himself'))
    expect(await answer(mira, 'teamAccept')).toEqual(done)
    const [{ env }] = (await mira.post('/shells/list', {})).body.result
    expect(env).toMatchObject({
      userId: mira.userId,
      businessId: boss.businessId,
      groups: ['team'],
      addressbookId: member.id,
      employeeName: 'Mira',
    })
    expect(await boss.list('employees', { id: mira.userId })).toMatchObject([{ attributes: { customFields: { employeeName: 'Mira' } } }])

    expect(
      await mira.apply('addressbook', 'editMyProfile', member.id, { city: 'Pune', groups: ['admin'], status: 'departed' }),
    ).toMatchObject([{ city: 'Pune', status: 'accepted', groups: ['team'] }])
    expect(await boss.apply('addressbook', 'teamTerminate', member.id)).toMatchObject([{ status: 'departed' }])
    expect((await mira.post('/shells/list')).status).toBe(401)
  })

  it('invites who works elsewhere to a login of his own, and says how he comes there', async () => {
    const [old, boss] = [await test.signUp('former'), await test.signUp('wanting')]
    const number = { name: 'Nita', mobile: '9000033311' }
    const [member] = await old.apply('addressbook', 'createTeamMember', null, number)
    const nita = await arrive(number.mobile)
    await nita.apply('addressbook', 'teamAccept', member.id, {}, { targetBusinessId: old.businessId })

    const [invited] = await boss.apply('addressbook', 'createTeamMember', null, number)
    expect(test.messages().at(-1)?.text).toContain('Your Brixholm Handle is "brixholm"')
    const accept = (client: TestClient) => client.apply('addressbook', 'teamAccept', invited.id, {}, { targetBusinessId: boss.businessId })
    expect(await accept(nita)).toEqual(refused(422, 'Handle "brixholm" and the Employee Id "9000033311"'))
    await old.apply('addressbook', 'teamTerminate', member.id)
    const again = await arrive(number.mobile)
    expect(await notifications(again)).toMatchObject([{ type: 'inviteTeamMember', attributes: { addressbookId: invited.id } }])
    expect(await accept(again)).toMatchObject([{ status: 'accepted' }])
  })

  it('moves people between groups, with the rights that go along', async () => {
    const boss = await test.signUp('grouping', { mobile: '9845033333' })
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    expect(await boss.apply('groups', 'create', null, { id: 'night shift', name: 'Night' })).toEqual(refused(422, 'letters, digits'))
    expect(await boss.apply('groups', 'create', null, { id: 'nightShift', name: 'Night Shift' })).toMatchObject([{ id: 'nightShift' }])
    expect(await boss.apply('groups', 'create', null, { id: 'nightShift', name: 'Again' })).toEqual(refused(422, 'already used'))
    expect(await boss.apply('groups', 'create', null, { id: '', name: 'Day & Late Shift' })).toMatchObject([{ id: 'day-late-shift' }])
    await boss.apply('employees', 'create', null, { employeeName: 'Mohan Patil', groups: ['team', 'day-late-shift'] })
    expect(await boss.apply('groups', 'delete', 'day-late-shift')).toEqual(refused(422, '"Mohan Patil" belongs to the group'))
    expect(await ravi.apply('groups', 'create', null, { id: 'mine', name: 'Mine' })).toEqual(refused(403, ''))
    const groups = async () => (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.groups.groups.list
    expect(await groups()).toContain('nightShift')
    // Views bring their name along.
    expect(await boss.list('groups', { title: 'Nights', name: 'night' })).toMatchObject([{ id: 'nightShift' }])

    const [own] = await boss.list('addressbook', { type: 'team' })
    expect(await boss.apply('addressbook', 'addGroup', own.id, { groupName: 'nowhere' })).toEqual(refused(422, 'no group "nowhere"'))
    await boss.apply('addressbook', 'addGroup', own.id, { groupName: 'nightShift' })
    expect((await boss.post('/auth/verifySession')).body.groups).toEqual(['admin', 'team', 'nightShift'])
    expect(await boss.apply('addressbook', 'deleteGroup', own.id, { groupName: 'admin' })).toEqual(
      refused(422, 'at least one administrator'),
    )
    expect(await boss.apply('groups', 'delete', 'nightShift')).toEqual(refused(422, 'belongs to the group'))
    expect(await boss.apply('employees', 'edit', ravi.employeeId, { groups: ['nowhere'] })).toEqual(refused(422, 'does not exist'))
    expect(await boss.apply('groups', 'delete', 'admin')).toEqual(refused(403, ''))
    await boss.apply('addressbook', 'deleteGroup', own.id, { groupName: 'nightShift' })
    expect(await boss.apply('groups', 'delete', 'nightShift')).toEqual([{ id: 'nightShift' }])
    expect(await groups()).not.toContain('nightShift')
    expect(await boss.apply('groups', 'create', null, { id: 'nightShift', name: 'Anew' })).toEqual(done)
  })

  it('knows a person by the number in his record, and nobody who only enters it as his own', async () => {
    const boss = await test.signUp('numbers', { mobile: '9845044444' })
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    const enter = (client: TestClient, id: number, mobile: string) =>
      client.apply('employees', 'edit', id, { mobile, mobileCountryId: 116 })
    expect(await enter(boss, boss.employeeId, '9845055555')).toEqual(done)
    const [own] = await boss.list('addressbook', { type: 'team' })
    expect(own).toMatchObject({ mobile: '9845055555', mobileCountryId: 116 })
    expect(await enter(ravi, ravi.employeeId, '9845055555')).toEqual(done)
    expect(await ravi.apply('addressbook', 'teamQuit', own.id)).toEqual(refused(403, 'may not'))
    expect(await boss.apply('addressbook', 'teamQuit', own.id)).toEqual(refused(422, 'at least one administrator'))
  })

  it('imports the contacts of a phone as far as they fit', async () => {
    const boss = await test.signUp('importing')
    const contact = { name: 'Blue Mill', contactPerson: 'Asha', mobile: '9000033333', countryCode: 'IN', state: 'Atlantis', city: 'Pune' }
    const imported = await boss.apply('addressbook', 'importAccounts', null, [contact, { ...contact, name: 'Red Mill', emailId: null }])
    expect(imported).toMatchObject([
      { type: 'accounts', name: 'Blue Mill', city: 'Pune', contactPerson: 'Asha', contacts: [{ name: 'Asha' }] },
      { type: 'accounts', name: 'Red Mill' },
    ])
    expect(await boss.apply('addressbook', 'importTeam', null, { name: 'Asha', mobile: '9000044444', countryCode: 'IN' })).toMatchObject([
      { type: 'team', status: 'invited' },
    ])
  })

  it('keeps devices by the id that is printed on them', async () => {
    const [boss, other] = [await test.signUp('devices'), await test.signUp('other-devices')]
    const create = (client: TestClient, id: string) => client.apply('devices', 'create', null, { id, name: 'Van', type: 'gpstracker' })
    expect(await create(boss, 'GPS-1')).toEqual(refused(422, 'switched off'))
    for (const { businessId, post } of [boss, other]) {
      const edits = { [`folders.folder.${businessId}.devices.enabled`]: true }
      await post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    }
    expect(await create(boss, 'GPS-1')).toMatchObject([{ id: 'GPS-1', name: 'Van', type: 'gpstracker' }])
    expect(await create(boss, 'GPS-1')).toEqual(refused(422, 'already used'))
    expect(await create(boss, ' ')).toEqual(refused(422, 'id of the device'))
    expect(await create(other, 'GPS-1')).toEqual(done)
    expect((await boss.post('/devices/list', { filters: {} })).body.result).toMatchObject([{ id: 'GPS-1' }])
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    for (const txnId of ['edit', 'delete']) expect(await ravi.apply('devices', txnId, 'GPS-1', { name: 'Mine' })).toEqual(refused(403, ''))
  })

  it('makes partners by a code that is good once, and starts a business for an account', async () => {
    const [boss, partner, third] = [await test.signUp('code-giver'), await test.signUp('code-taker'), await test.signUp('code-thief')]
    const join = (client: TestClient, srcAccountContainerAddressbookId = '') =>
      client.apply('addressbook', 'applyPartnership', null, { srcAccountContainerAddressbookId })
    expect(await join(boss)).toEqual(done)
    const code = /code is (\S+)\./.exec((await notifications(boss))[0].attributes.message)![1]
    expect(await join(boss, code)).toEqual(refused(422, 'not valid'))
    expect(await join(partner, code)).toEqual(done)
    expect(await join(third, code)).toEqual(refused(422, 'not valid'))
    const handles = async (client: TestClient) => (await client.list('partners')).map((row: any) => row.attributes.customFields.bxhandle)
    expect([await handles(boss), await handles(partner), await handles(third)]).toEqual([['code-taker'], ['code-giver'], []])

    const [account] = await boss.apply('addressbook', 'createAccount', null, { name: 'Green Mill', mobile: '9000055555' })
    const [own, joined] = ['code-giver Ltd', 'code-taker Ltd'].map((name) => boss.list('addressbook', { type: 'accounts', name }))
    const start = async (source: any) =>
      boss.apply('addressbook', 'applyBusinessSettings', null, { srcAccount: [source.id], targetAccount: [account.id] })
    expect(await start((await joined)[0])).toEqual(refused(403, 'your own business'))
    const [started] = await start((await own)[0])
    expect(started).toMatchObject({ id: account.id, businessId: expect.any(Number) })
    expect(test.messages().at(-1)?.text).toContain('"green-mill"')
  })

  it('leaves the account of a number to its owner, whatever a business does with the number', async () => {
    const [inviting, other] = [await test.signUp('inviting-first'), await test.signUp('grabbing')]
    const number = { name: 'Kiran', mobile: '9000066666' }
    await inviting.apply('addressbook', 'createTeamMember', null, number)
    const accounts = () =>
      test.system.db.rows(`select id, business_id, disabled from directory.users where mobile = '9000066666' order by id`)
    const [own] = await accounts()
    const [account] = await other.apply('addressbook', 'createAccount', null, number)
    const [source] = await other.list('addressbook', { type: 'accounts', name: 'grabbing Ltd' })
    await other.apply('addressbook', 'applyBusinessSettings', null, { srcAccount: [source.id], targetAccount: [account.id] })
    const [member] = await other.apply('addressbook', 'createTeamMember', null, number)
    expect(await other.apply('addressbook', 'teamActivate', member.id)).toMatchObject([{ status: 'accepted' }])
    expect(await accounts()).toEqual([own, expect.anything(), expect.anything()])
  })

  it('offers the folders that a partner gets', async () => {
    const [boss, partner] = [await test.signUp('publisher'), await test.signUp('reader')]
    await boss.apply('partners', 'create', null, { name: 'Reader', bxhandle: 'reader', groups: ['customers'] })
    const [account] = await boss.apply('addressbook', 'createAccount', null, { name: 'Reader' })
    await test.system.db.rows(`update applications.addressbook set attributes = attributes || $2 where id = $1`, [
      account.id,
      JSON.stringify({ businessId: partner.businessId, groups: ['customers'] }),
    ])
    const publish = () => boss.apply('addressbook', 'publishFolders', account.id)
    expect(await publish()).toEqual(refused(422, 'Nothing is shared'))
    const edits = { [`folders.folder.${boss.businessId}.orders.txn`]: { view: { sharedGroups: ['customers'] } } }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    expect(await notifications(partner)).toHaveLength(1)
    expect(await publish()).toEqual(done)
    expect(await notifications(partner)).toHaveLength(2)
  })

  it('has no links in notices, whatever firms and folders are called', async () => {
    const [boss, partner] = [await test.signUp('linking'), await test.signUp('reading')]
    const change = (txnId: string, userInput: object) => boss.post('/settings/applyTransaction', { txnId, userInput })
    const own = `${boss.businessId}`
    const edits = {
      [`resources.profile.${own}.profile`]: { name: 'Win at evil.com/pay' },
      [`folders.folder.${own}.orders`]: { label: 'See evil.com' },
      [`folders.folder.${own}.orders.txn`]: { view: { sharedGroups: ['customers'] } },
    }
    expect(await change('edit', { edits, scope: 'business' })).toMatchObject({ status: 200 })
    await boss.apply('partners', 'create', null, { name: 'Reader', bxhandle: 'reading', groups: ['customers'] })
    await partner.apply('addressbook', 'applyPartnership')
    const code = /code is (\S+)\./.exec((await notifications(partner))[0].attributes.message)![1]
    await boss.apply('addressbook', 'applyPartnership', null, { srcAccountContainerAddressbookId: code })
    const texts = (await notifications(partner)).map(({ attributes }: any) => attributes.message)
    expect(texts).toHaveLength(3)
    expect(JSON.stringify(texts)).not.toContain('evil.com')
  })

  it('keeps the own reminder of a phone', async () => {
    const boss = await test.signUp('reminders')
    const remind = (id: number, gpsNextReminder: unknown) =>
      boss.apply('employees', 'editMyProfile', id, { attributes: { gpsNextReminder, customFields: { groups: [] } } })
    expect(await remind(boss.employeeId + 1, 5)).toEqual(refused(403, ''))
    expect(await remind(boss.employeeId, 1_700_000_000_000)).toEqual(done)
    expect((await boss.post('/shells/list', {})).body.result[0].env).toMatchObject({
      gpsNextReminder: 1_700_000_000_000,
      groups: ['admin', 'team'],
    })
  })
})
