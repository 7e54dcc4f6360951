import { followEmployees } from 'server/accounts/employee-accounts'
import type { Db } from 'server/db'
import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

describe('an employee without further groups', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let ravi: Awaited<ReturnType<typeof joinAs>>
  let asha: number
  let leave: number

  beforeAll(async () => {
    test = await openTestServer()
    boss = await test.signUp('guards')
    ravi = await joinAs(test, boss.businessId, 'Ravi', ['team'], { bankAcNo: '111' })
    const values = { employeeName: 'Asha', bankAcNo: '0012345', panNo: 'ABC', mobile: '9800000001', password: 'secret-3' }
    ;[{ id: asha }] = await boss.apply('employees', 'create', null, { name: 'asha', ...values })
    const period = { min: '2024-01-31', max: '2024-02-01' }
    ;[{ id: leave }] = await boss.apply('leaves', 'create', null, { employeeId: [asha], leaveType: 'CL', leavePeriod: period })
  })
  afterAll(() => test?.close())

  it('sees his colleagues by what their list shows, and himself whole', async () => {
    const rows = await ravi.list('employees')
    const valuesOf = (id: number) => rows.find((row: any) => row.id === id).attributes.customFields
    expect(valuesOf(asha)).toMatchObject({ employeeName: 'Asha', mobile: '9800000001' })
    expect(Object.keys(valuesOf(asha))).not.toEqual(expect.arrayContaining(['bankAcNo']))
    expect(JSON.stringify(valuesOf(asha))).not.toMatch(/0012345|ABC|scrypt/)
    expect(valuesOf(ravi.employeeId)).toMatchObject({ bankAcNo: '111' })
    expect(await ravi.list('employees', { bankAcNo: '001' })).toEqual([])
  })

  it('changes his own number, and neither his groups nor anybody else', async () => {
    const edit = (id: number, values: object) => ravi.apply('employees', 'edit', id, values)
    expect(await edit(ravi.employeeId, { mobile: '9800000009' })).toMatchObject([
      { attributes: { customFields: { mobile: '9800000009' } } },
    ])
    expect(await edit(ravi.employeeId, { groups: ['team', 'admin'] })).toBe('403 Groups cannot be changed.')
    expect(await edit(ravi.employeeId, { allowLogin: false })).toBe('403 Allow Login cannot be changed.')
    expect(await edit(asha, { mobile: '1' })).toBe('403 You may not run "Edit" on this record.')
    expect(await ravi.apply('leaves', 'approve', leave)).toBe('403 You may not run "Approve" on this record.')
  })

  it('keeps his account and the firm untouched where a change concerns neither, so that nobody waits', async () => {
    const touched = async () => {
      const [marks] = await test.system.db.rows<{ account: string; firm: string }>(
        'select u.xmin::text as account, b.xmax::text as firm from directory.users u join directory.businesses b on b.id = business_id where u.id = $1',
        [asha],
      )
      return marks
    }
    const before = await touched()
    expect(await boss.apply('employees', 'edit', asha, { city: 'Pune' })).toMatchObject([{ id: asha }])
    expect(await touched()).toEqual(before)
    await boss.apply('employees', 'edit', asha, { mobile: '9800000002' })
    expect(await touched()).toEqual({ ...before, account: expect.not.stringMatching(`^${before.account}$`) })
    expect(await test.system.db.rows('select mobile from directory.users where id = $1', [asha])).toEqual([{ mobile: '9800000002' }])
  })

  it('neither leaves before he has joined nor comes back from a leave before it begins', async () => {
    const edit = (values: object) => boss.apply('employees', 'edit', asha, values)
    const early = expect.stringMatching('^422 Date of Leaving is before Date of Joining.')
    const turned = { dateOfJoining: '2024-02-01', dateOfLeaving: '2024-01-31' }
    expect(await edit(turned)).toEqual(early)
    expect(await boss.apply('employees', 'create', null, { employeeName: 'Hari', ...turned })).toEqual(early)
    await edit({ dateOfJoining: '2024-02-01', dateOfLeaving: '2024-06-30' })
    expect(await edit({ dateOfJoining: '2025-01-01' })).toEqual(early)
    expect(await edit({ dateOfJoining: '2025-01-01', dateOfLeaving: null })).toMatchObject([{ id: asha }])
    expect(await boss.apply('leaves', 'edit', leave, { leavePeriod: { max: '2024-01-30' } })).toBe(
      '422 Leave Period ends before it begins.',
    )
  })

  it('signs in for as long as he has a Login Name, and his record says so', async () => {
    const mira = await joinAs(test, boss.businessId, 'Mira', ['team'])
    const allowLogin = async (name: string | null) => {
      const userInput = { txnId: 'edit', id: mira.employeeId, doctypeId: 'employees', userInput: { name } }
      return (await boss.post('/txn/apply', userInput)).body[0].attributes.customFields.allowLogin
    }
    expect([await allowLogin(null), (await mira.post('/shells/list')).status]).toEqual([false, 401])
    expect(await allowLogin('mira')).toBe(true)
  })

  it('hears that his Login Name is taken, also when a colleague gets it at the same moment', async () => {
    const { db } = test.system
    await boss.apply('employees', 'create', null, { name: 'twin', employeeName: 'One' })
    const [second] = await store(test, boss.businessId, 'employees', [{ name: 'Twin', customFields: { employeeName: 'Two' } }])
    // As if the first one had not been stored yet when it was looked for.
    const early: Db = { ...db, rows: (sql, values) => (/^select login_name/.test(sql) ? Promise.resolve([]) : db.rows(sql, values)) }
    const taken = { status: 422, message: 'Somebody else has just taken this Login Name. Choose another one.' }
    await expect(followEmployees(early, boss.businessId, [second])).rejects.toMatchObject(taken)
    await db.rows('delete from applications.docs where id = $1', [second])
  })

  it('has a name, by which he is found again', async () => {
    expect(await boss.apply('employees', 'create', null, { city: 'Pune' })).toBe('422 Employee Name is missing.')
    expect(await boss.apply('recruitment', 'create', null, { applicantName: ' ' })).toBe('422 Applicant Name is missing.')
  })

  it('stays where he is the last administrator', async () => {
    const changes: [txnId: string, values: object][] = [
      ['delete', {}],
      ['edit', { groups: ['team'] }],
      ['edit', { name: null }],
    ]
    for (const [txnId, values] of changes) {
      expect([txnId, await boss.apply('employees', txnId, boss.employeeId, values)]).toEqual([txnId, expect.stringMatching('at least one')])
    }
  })

  it('is signed in by what his record says, also when a batch made it', async () => {
    const enter = (name: string) => test.client().post('/dologin', { bxhandle: 'guards', employeeName: name, password: 'secret-3' })
    expect((await enter('asha')).status).toBe(200)
    const people = ['one', 'two', 'ASHA'].map((name) => ({
      doctypeId: 'employees',
      txnId: 'create',
      userInput: { name, attributes: { customFields: { employeeName: name, password: 'secret-3' } } },
    }))
    const { body } = await boss.post('/txn/apply', people)
    expect(body.at(-1).message).toMatchObject([{ err: 'The Login Name "asha" is already used.' }])
    expect((await enter('two')).status).toBe(200)
    await boss.apply('employees', 'delete', asha)
    expect((await enter('asha')).status).toBe(422)
    const [found] = await boss.list('leaves')
    expect(found.attributes.customFields.employeeId[0].attributes.customFields).toEqual({ employeeName: 'Asha' })
  })
})

it('a firm that found an applicant changes nothing of who was hired from him', async () => {
  const test = await openTestServer()
  const [boss, vendor] = [await test.signUp('hiring'), await test.signUp('vendor')]
  const { recruitment } = (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[boss.businessId]
  for (const id of ['create', 'edit', 'view', 'list']) recruitment.txn[id].sharedGroups = ['suppliers']
  await configure(test, boss.businessId, { folders: { recruitment } })
  await boss.apply('partners', 'create', null, { name: 'Vendor', bxhandle: 'vendor', groups: ['suppliers'] })
  const folder = `recruitment__${boss.businessId}`
  const enter = async (applicantName: string) => (await vendor.apply(folder, 'create', null, { applicantName, bankAcNo: '111' }))[0].id
  const [ravi, mira] = [await enter('Ravi'), await enter('Mira')]
  await boss.apply('recruitment', 'approve', ravi)

  const accounts = async () => (await boss.list('employees', { bankAcNo: '1' })).map((row: any) => row.attributes.customFields.bankAcNo)
  const refusal = '403 Ravi has been hired. Only the firm that shares this folder can change Bank Ac No now.'
  expect(await vendor.apply(folder, 'edit', ravi, { bankAcNo: '999' })).toBe(refusal)
  expect(await vendor.apply(folder, 'edit', [mira, ravi], { bankAcNo: '999' })).toBe(refusal)
  expect(await vendor.apply(folder, 'edit', ravi, { pvRemarks: 'clean', bankAcNo: '111' })).toMatchObject([{ id: ravi }])
  expect(await vendor.apply(folder, 'edit', mira, { bankAcNo: '999' })).toMatchObject([{ id: mira }])
  expect(await accounts()).toEqual(['111'])
  expect(await boss.apply('recruitment', 'edit', ravi, { bankAcNo: '1234' })).toMatchObject([{ id: ravi }])
  expect(await accounts()).toEqual(['1234'])
  await test.close()
})
