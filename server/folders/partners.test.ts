import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, joinAs } from 'server/records/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'

type Firm = Awaited<ReturnType<TestServer['signUp']>>

let test: TestServer
let owner: Firm
let partner: Firm
let own: number
let second: number
let shared: string

const onlyOwner = '403 Only the firm that shares this folder can change Groups and Brixholm Handle.'

beforeAll(async () => {
  test = await openTestServer()
  owner = await test.signUp('owner')
  partner = await test.signUp('partner')
  await test.signUp('third')
  shared = `partners__${owner.businessId}`
  await share()
  const enter = async (values: object) =>
    (await owner.apply('partners', 'create', null, { name: 'Mill', bxhandle: 'partner', ...values }))[0].id
  own = await enter({ groups: ['customers'] })
  second = await enter({ groups: ['distributors'] })
})
afterAll(() => test?.close())

/** Everybody of the firm and its customers may do everything with partners. */
async function share(more: Record<string, object> = {}) {
  const { partners } = (await owner.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[owner.businessId]
  const txn = { ...partners.txn, ...more }
  for (const id of ['create', 'edit', 'delete', 'view', 'list', ...Object.keys(more)])
    txn[id] = { ...txn[id], permissions: 'true', sharedGroups: ['customers'] }
  const groups = { ...partners.customField.groups, readonlyExpr: null }
  await configure(test, owner.businessId, { folders: { partners: { ...partners, txn, customField: { ...partners.customField, groups } } } })
}

it('a partner gives neither himself nor others more of what the firm shares', async () => {
  const stored = () => test.system.db.rows(`select id, attributes, deleted_at from applications.docs where type = 'partners' order by id`)
  const before = await stored()
  const tries: [txnId: string, id: number | null, values: object][] = [
    ['edit', own, { groups: ['customers', 'distributors'] }],
    ['edit', own, { bxhandle: 'third' }],
    ['edit', own, { bxhandle: '' }],
    ['create', null, { name: 'Third', bxhandle: 'third' }],
    ['create', null, { name: 'Third', groups: ['distributors'] }],
  ]
  for (const [txnId, id, values] of tries) expect([txnId, values, await partner.apply(shared, txnId, id, values)]).toContain(onlyOwner)
  const requests = tries.map(([txnId, id, values], reqId) => {
    const userInput = { ...values, attributes: { customFields: values } }
    return { doctypeId: shared, txnId, id, userInput, ...(id === null && { reqId: reqId + 1 }) }
  })
  const { body } = await partner.post('/txn/apply', requests)
  expect(body.at(-1).message.map(({ err }: { err: string }) => `403 ${err}`)).toEqual(tries.map(() => onlyOwner))
  expect(await partner.apply(shared, 'edit', [own, second], { groups: ['distributors'] })).toMatch(/^403/)
  // The second record of his business would count from then on.
  expect(await partner.apply(shared, 'delete', own)).toMatch('can delete a partner')
  expect(await stored()).toEqual(before)
})

it('a partner changes the rest, and the people of the firm all of it', async () => {
  const values = { groups: ['customers'], bxhandle: 'partner', panNo: 'ABCDE1234F' }
  expect(await partner.apply(shared, 'edit', own, values)).toMatchObject([{ id: own }])
  const [made] = await partner.apply(shared, 'create', null, { name: 'Shop', groups: ['customers'] })
  const planner = await joinAs(test, owner.businessId, 'Planner', ['team'])
  expect(await planner.apply('partners', 'edit', made.id, { groups: ['distributors'], bxhandle: 'third' })).toMatchObject([{ id: made.id }])
  expect(await partner.apply(shared, 'delete', made.id)).toMatch(/^403/)
  await share({ join: { id: 'join', label: 'Join', actions: 'groups = ["distributors"]' } })
  expect(await partner.apply(shared, 'join', own)).toBe(onlyOwner)
  expect(await planner.apply('partners', 'join', own)).toMatchObject([{ id: own }])
})

it('whoever may enter partners and not give them groups lets nobody see more than every partner', async () => {
  const firm = await test.signUp('careful')
  const { partners } = (await firm.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[firm.businessId]
  partners.txn.create.permissions = 'true'
  await configure(test, firm.businessId, { folders: { partners } })
  const planner = await joinAs(test, firm.businessId, 'Planner', ['team'])
  const values = { name: 'Third', bxhandle: 'third', groups: ['buyers'] }
  const groupsOf = async (client: typeof planner | Firm) =>
    (await client.apply('partners', 'create', null, values))[0].attributes.customFields.groups
  expect([await groupsOf(planner), await groupsOf(firm)]).toEqual([['customers'], ['buyers']])
})

it('a partnership code ends with the rights of the administrator who has it', async () => {
  const firm = await test.signUp('leaving')
  const asha = await joinAs(test, firm.businessId, 'Asha', ['admin'])
  const join = (client: typeof asha | Firm, srcAccountContainerAddressbookId = '') =>
    client.apply('addressbook', 'applyPartnership', null, { srcAccountContainerAddressbookId })
  await join(asha)
  const code = /code is (\S+)\./.exec((await asha.post('/notifications/list')).body.result[0].attributes.message)![1]
  await firm.apply('employees', 'edit', asha.employeeId, { groups: ['team'] })
  expect(await join(partner, code)).toBe('422 This partnership code is not valid, or was used already.')
  await firm.apply('employees', 'edit', asha.employeeId, { groups: ['admin'] })
  expect(await join(partner, code)).toEqual([])
})
