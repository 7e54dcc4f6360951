import { openTestServer, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const team = 'env.employee.groups contains "team"'
const refused = '403 Only administrators can change this.'

describe('where a firm lets everybody edit, create and delete employees', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let seller: Awaited<ReturnType<typeof joinAs>>
  let ravi: Awaited<ReturnType<typeof joinAs>>
  let place: string

  const settings = (txnId: string, userInput: object) =>
    boss.post('/settings/applyTransaction', { txnId, userInput: { scope: 'business', ...userInput } })

  beforeAll(async () => {
    test = await openTestServer()
    boss = await test.signUp('guards', { mobile: '9845011111' })
    seller = await joinAs(test, boss.businessId, 'Seema', ['team', 'sales-manager'])
    ravi = await joinAs(test, boss.businessId, 'Ravi', ['team'], { mobile: '9800000001' })
    place = `folders.folder.${boss.businessId}.employees`
    const txns = ['create', 'edit', 'delete', 'view', 'list'].map((id) => [`${place}.txn.${id}`, { id, label: id, permissions: team }])
    const promote = { id: 'promote', label: 'Promote', permissions: team, actions: 'groups = userInput' }
    const groups = { id: 'groups', label: 'Groups', type: 'select', datasource: 'groups', allowMultiple: true, defaults: ['team'] }
    const edits = { ...Object.fromEntries(txns), [`${place}.txn.promote`]: promote, [`${place}.customField.groups`]: groups }
    expect(await settings('edit', { edits })).toMatchObject({ status: 200 })
  })
  afterAll(() => test?.close())

  const people = () => test.system.db.rows(`select id, name, attributes from applications.docs where type = 'employees' order by id`)

  it('nobody but an administrator takes over a login or gives rights', async () => {
    const before = await people()
    const changes: [txnId: string, id: number, values: object][] = [
      ['edit', ravi.employeeId, { name: 'mine' }],
      ['edit', ravi.employeeId, { password: 'secret-9' }],
      ['edit', ravi.employeeId, { mobile: '9800000099' }],
      ['edit', ravi.employeeId, { emailId: 'seema@example.com' }],
      ['edit', ravi.employeeId, { groups: ['team', 'admin'] }],
      ['edit', seller.employeeId, { groups: ['admin'] }],
      ['edit', boss.employeeId, { city: 'Goa' }],
      ['delete', boss.employeeId, {}],
      ['promote', seller.employeeId, { groups: ['admin'] }],
      ['promote', ravi.employeeId, { groups: ['admin'] }],
    ]
    for (const [txnId, id, values] of changes)
      expect([txnId, values, await seller.apply('employees', txnId, id, values)]).toContain(refused)
    const requests = changes.map(([txnId, id, values]) => ({
      doctypeId: 'employees',
      txnId,
      id,
      userInput: { attributes: { customFields: values }, ...values },
    }))
    const { body } = await seller.post('/txn/apply', requests)
    expect(body.at(-1).message.map(({ err }: { err: string }) => `403 ${err}`)).toEqual(changes.map(() => refused))
    expect(await people()).toEqual(before)
  })

  it('everybody changes the rest, and himself', async () => {
    expect(await seller.apply('employees', 'edit', ravi.employeeId, { city: 'Pune' })).toMatchObject([{ id: ravi.employeeId }])
    expect(await seller.apply('employees', 'edit', seller.employeeId, { password: 'secret-5', mobile: '9800000005' })).toHaveLength(1)
    const [guard] = await store(test, boss.businessId, 'employees', [{ customFields: { employeeName: 'Without login' } }])
    expect(await seller.apply('employees', 'edit', guard, { mobile: '9800000006' })).toMatchObject([{ id: guard }])
    const enter = await test.client().post('/dologin', { bxhandle: 'guards', employeeName: 'Seema', password: 'secret-5' })
    expect(enter.status).toBe(200)
  })

  it('a new colleague begins in the group of everybody, unless an administrator makes him', async () => {
    const groupsOf = async (client: typeof seller | typeof boss, name: string) =>
      (await client.apply('employees', 'create', null, { name, password: 'secret-7', groups: ['admin'] }))[0].attributes.customFields.groups
    expect([await groupsOf(seller, 'one'), await groupsOf(boss, 'two')]).toEqual([['team'], ['admin']])
  })

  it('the administrators of a partner are strangers', async () => {
    const partner = await test.signUp('partner')
    await boss.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'partner', groups: ['customers'] })
    const shared = Object.fromEntries(['create', 'edit', 'view', 'list'].map((id) => [id, { sharedGroups: ['customers'] }]))
    await settings('edit', { edits: { [`${place}.txn`]: shared } })
    const edit = (values: object) => partner.apply(`employees__${boss.businessId}`, 'edit', ravi.employeeId, values)
    expect(await edit({ groups: ['admin'] })).toBe(refused)
    expect(await edit({ city: 'Goa' })).toMatchObject([{ id: ravi.employeeId }])
    const create = (values: object) => partner.apply(`employees__${boss.businessId}`, 'create', null, { name: 'spy', ...values })
    expect(await create({ password: 'secret-9' })).toBe('403 Only the firm that shares this folder can give a password.')
    expect(await create({ city: 'Goa' })).toMatchObject([{ name: 'spy' }])
  })

  it('what came with a folder cannot be taken out of it', async () => {
    const folderOf = async (id: string) =>
      (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[boss.businessId][id]
    const seen = [await ravi.list('payslips'), await ravi.apply('payslips', 'create')]
    for (const path of ['payslips.txn.list', 'payslips.txn.create', 'employees.customField.groups', 'employees.txn.promote']) {
      expect(await settings('delete', { path: `folders.folder.${boss.businessId}.${path}` })).toMatchObject({ status: 200 })
    }
    expect(Object.keys((await folderOf('payslips')).txn)).toEqual(expect.arrayContaining(['list', 'create']))
    expect([await ravi.list('payslips'), await ravi.apply('payslips', 'create')]).toEqual(seen)
    const { txn, customField } = await folderOf('employees')
    expect(customField.groups).toMatchObject({ label: 'Groups', readonlyExpr: expect.stringContaining('admin') })
    expect(txn).not.toHaveProperty('promote')
  })

  it('a password is looked at only where it may be set', async () => {
    const guard = await joinAs(test, boss.businessId, 'Gate', ['guards'])
    const short = { password: 'short' }
    expect(await guard.apply('employees', 'create', null, short)).toMatch(/^403/)
    expect(await guard.apply('employees', 'edit', ravi.employeeId, short)).toMatch(/^403/)
    expect(await seller.apply('employees', 'edit', ravi.employeeId, short)).toBe(refused)
    expect(await boss.apply('employees', 'edit', ravi.employeeId, short)).toMatch(/^422 .*6 characters/)
  })
})
