import { readFileSync } from 'node:fs'
import { openTestServer, type TestServer } from 'server/http/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { configure, joinAs, store } from './testing'

const text = (label: string) => ({ type: 'text', label })
const customerId = { type: 'docpicker', label: 'Customer', datasource: 'customerId', textFields: { city: true } }
const shared = (id: string, groups: string[], sharedPermissions?: string) => ({
  id,
  system: true,
  sharedGroups: groups,
  sharedPermissions,
  permissions: 'true',
})

describe('a folder that is shared with a partner', () => {
  let test: TestServer
  let owner: Awaited<ReturnType<TestServer['signUp']>>
  let partner: Awaited<ReturnType<TestServer['signUp']>>
  let customer: number

  beforeAll(async () => {
    test = await openTestServer()
    owner = await test.signUp('owner')
    partner = await test.signUp('partner')
    await configure(test, owner.businessId, {
      datasource: { customerId: { doctypeId: 'customers' }, orderId: { doctypeId: 'orders1' } },
      folders: {
        customers: {
          customField: { city: text('City'), account: text('Account') },
          referencedBy: [{ type: 'docpicker', path: 'attributes.customFields.customerId', doctypeId: 'orders1' }],
        },
        orders1: {
          label: 'Orders',
          customField: {
            customerId,
            note: text('Note'),
            orderId: { type: 'docpicker', label: 'Order', datasource: 'orderId' },
            lines: { type: 'recordset', label: 'Lines', recordDef: [{ ...customerId, id: 'customerId' }] },
          },
          txn: {
            create: shared('create', ['buyers']),
            list: shared('list', ['nobody']),
            view: shared('view', ['buyers'], 'note != "internal"'),
            edit: { id: 'edit', system: true, permissions: 'true' },
          },
        },
      },
    })
    ;[customer] = await store(test, owner.businessId, 'customers', [{ name: 'Mill', customFields: { city: 'Pune', account: '0012' } }])
    await owner.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'PARTNER', groups: ['buyers'] })
    await store(test, owner.businessId, 'orders1', [{ createdBy: owner.employeeId, customFields: { note: 'internal' } }])
  })
  afterAll(() => test?.close())

  const folder = () => `orders1__${owner.businessId}`

  it('shows the partner what is shared, and the owner who made a record there', async () => {
    const [made] = await partner.apply(folder(), 'create', null, { note: 'new' })
    expect(made).toMatchObject({ type: 'orders1', ownerBusinessId: owner.businessId })
    await owner.apply('orders1', 'edit', made.id, { customerId: [customer] })
    const listed = await partner.list(folder())
    expect(listed).toMatchObject([{ id: made.id, rowCount: 1 }])
    expect(listed[0].attributes.customFields.customerId).toEqual([
      expect.objectContaining({ name: 'Mill', attributes: { customFields: { city: 'Pune' } } }),
    ])
    const [own] = await owner.list('orders1')
    const boss = { id: partner.employeeId, attributes: { customFields: { employeeName: 'boss (partner Ltd)' } } }
    expect(own).toMatchObject({ createdBy: [boss], createdByUserName: 'boss (partner Ltd)' })
    expect(own.createdBy[0]).toEqual(boss)
  })

  it('shows people of the partner what they made, where the rule asks for that', async () => {
    const own = shared('view', ['buyers'], 'createdBy[0].id == env.employee.id')
    await configure(test, owner.businessId, {
      folders: { notes: { label: 'Notes', txn: { create: shared('create', ['buyers']), view: own } } },
    })
    const notes = `notes__${owner.businessId}`
    await owner.apply('notes', 'create', null, { name: 'of the owner' })
    await partner.apply(notes, 'create', null, { name: 'of the partner' })
    expect(await partner.list(notes)).toMatchObject([{ name: 'of the partner' }])
  })

  it('shows each customer his own records, by the rule that the guide gives for it', async () => {
    const [, rule] = /```brixel partner\n(.+)\n/.exec(readFileSync('docs/brixel.md', 'utf8'))!
    const picked = { type: 'docpicker', label: 'Customer', datasource: 'partners' }
    await configure(test, owner.businessId, {
      datasource: { partners: { doctypeId: 'partners' } },
      folders: { visits: { customField: { customerId: picked }, txn: { view: shared('view', ['buyers'], rule) } } },
    })
    const [{ id }] = await owner.list('partners')
    const [own] = await store(
      test,
      owner.businessId,
      'visits',
      [id, id + 1].map((each) => ({ customFields: { customerId: [each] } })),
    )
    expect(await partner.list(`visits__${owner.businessId}`)).toMatchObject([{ id: own }])
  })

  it('names no record that the partner does not find there himself', async () => {
    const refusal = '422 Customer: this record does not exist.'
    const pick = (values: object) => partner.apply(folder(), 'create', null, values)
    expect(await pick({ customerId: [customer] })).toBe(refusal)
    expect(await pick({ customerId: [987_654] })).toBe(refusal)
    expect(await pick({ lines: [{ customerId: [customer] }] })).toBe(refusal)
    const [last] = await partner.list(folder())
    expect(await pick({ orderId: [last.id] })).toMatchObject([{ attributes: { customFields: { orderId: [{ id: last.id }] } } }])
    // What he sees in a record that he picks, his form may have copied from there.
    const [copy] = await pick({ orderId: [last.id], customerId: [customer] })
    expect(copy.attributes.customFields.customerId).toMatchObject([{ name: 'Mill' }])
    await test.system.db.rows('delete from applications.docs where id > $1 and type = $2', [last.id, 'orders1'])
  })

  it('keeps locked for administrators of the partner what only those of the owner may change', async () => {
    const limit = { ...text('Limit'), readonlyExpr: 'not (env.employee.groups contains "admin")' }
    const txn = { view: shared('view', ['buyers']), edit: shared('edit', ['buyers']) }
    await configure(test, owner.businessId, { folders: { credits: { customField: { limit, note: text('Note') }, txn } } })
    const [id] = await store(test, owner.businessId, 'credits', [{ customFields: { limit: '100' } }])
    const edit = (client: typeof owner, folder: string, values: object) => client.apply(folder, 'edit', id, values)
    const theirs = `credits__${owner.businessId}`
    expect(await edit(partner, theirs, { limit: '900' })).toBe('403 Limit cannot be changed.')
    expect(await edit(partner, theirs, { limit: '100', note: 'seen' })).toHaveLength(1)
    expect(await edit(owner, 'credits', { limit: '900' })).toHaveLength(1)
  })

  it('tells by none of its answers which numbers are records', async () => {
    const remove = async (id: number) => (await partner.post('/txn/apply', [{ doctypeId: folder(), txnId: 'delete', id }])).body
    const [{ id }] = await owner.list('orders1', { note: 'internal' })
    const [hidden, missing] = [await remove(id), await remove(987_654)]
    expect(JSON.stringify(hidden).replaceAll(String(id), 'x')).toBe(JSON.stringify(missing).replaceAll('987654', 'x'))
  })

  it('opens nothing else', async () => {
    const [{ id }] = await partner.list(folder())
    expect(await partner.apply(folder(), 'edit', id)).toBe('403 You may not run "Edit" on this record.')
    for (const doctypeId of ['customers', 'employees', 'partners', 'addressbook']) {
      expect(await partner.list(doctypeId, { targetBusinessId: owner.businessId })).toBe('422 This folder does not exist.')
    }
  })

  it('is composed anew for the partner when his groups change, and not with his phone number', async () => {
    const [{ id }] = await owner.list('partners')
    const { db } = test.system
    const isTaken = `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, position, value)
      values ($1, 'folders', 'folder', $2, 'orders1', 0, '{}') on conflict do nothing`
    await db.rows(isTaken, [partner.businessId, owner.businessId])
    const version = async () =>
      (
        await db.rows<{ version: number }>('select settings_version as version from directory.businesses where id = $1', [
          partner.businessId,
        ])
      )[0].version
    const before = await version()
    await owner.apply('partners', 'edit', id, { mobile: '9800000011' })
    expect(await version()).toBe(before)
    await owner.apply('partners', 'edit', id, { groups: ['buyers', 'others'] })
    expect(await version()).toBeGreaterThan(before)
  })

  it('goes with the partner, whatever handle he takes, and not with his old one', async () => {
    expect(await owner.apply('partners', 'create', null, { name: 'Typo', bxhandle: 'partnr' })).toBe(
      '422 There is no business with this handle.',
    )
    const rename = { doctypeId: 'businesses', txnId: 'edit', id: partner.businessId, userInput: { bxhandle: 'renamed' } }
    expect((await partner.post('/businesses/applyTransaction', rename)).body).toMatchObject([{ bxhandle: 'renamed' }])
    const stranger = await test.signUp('partner')
    expect(await stranger.list(folder())).toBe('422 This folder does not exist.')
    expect(await partner.list(folder())).toHaveLength(1)
  })

  it('is closed as soon as the owner ends it', async () => {
    await test.system.db.rows(`update applications.docs set deleted_at = now() where type = 'partners'`)
    expect(await partner.list(folder())).toBe('422 This folder does not exist.')
  })
})

describe('the contacts of another business', () => {
  it('show a person the entry with his own number, and let him answer the invitation in it', async () => {
    const test = await openTestServer()
    const owner = await test.signUp('inviting')
    const invited = await test.signUp('working')
    const number = { mobile: '9800000077', mobileCountryId: 116 }
    await test.system.db.rows('update directory.users set mobile = $2, mobile_country_id = 116, mobile_verified = true where id = $1', [
      invited.employeeId,
      number.mobile,
    ])
    const enter = (name: string, attributes: object) =>
      test.system.db.rows<{ id: number }>(
        `insert into applications.addressbook (id, owner_business_id, type, name, attributes)
         values (nextval('applications.ids'), $1, 'team', $2, $3) returning id`,
        [owner.businessId, name, JSON.stringify({ type: 'team', status: 'invited', customFields: {}, ...attributes })],
      )
    const [{ id }] = await enter('Asha', number)
    await enter('Ravi', { ...number, mobile: '9800000078' })

    const book = `addressbook__${owner.businessId}`
    expect(await invited.list(book)).toMatchObject([{ id, name: 'Asha', status: 'invited', ...number, rowCount: 1 }])
    expect(await invited.list('addressbook', { targetBusinessId: 9999 })).toEqual([])
    expect(await invited.apply(book, 'teamTerminate', id)).toMatch(/^403/)
    expect(await invited.apply(book, 'teamDecline', id)).toMatchObject([{ id, status: 'declined' }])

    const guard = await joinAs(test, owner.businessId, 'Guard', ['guards'])
    expect(await guard.list('addressbook')).toEqual([])
    await test?.close()
  })
})
