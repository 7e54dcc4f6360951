import { createDoctypes, type DoctypeArgs, type FieldDef, type TxnDef } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { describe, expect, it } from 'vitest'

const library = createDoctypes()

const inGroups = (...groups: string[]) => ({ employeeId: 5, groups })
const closed = { id: 1, attributes: { customFields: { status: 'closed' } } }
const open = { id: 1, attributes: { customFields: { status: 'open' } } }

const customField: Record<string, FieldDef> = {
  status: { type: 'text', label: 'Status' },
  remarks: { type: 'text', label: 'Remarks' },
}

function permitted(txn: Record<string, Omit<TxnDef, 'id'>>, context: Partial<DoctypeArgs>, row?: Record<string, unknown>) {
  const txns = Object.fromEntries(Object.entries(txn).map(([id, each]) => [id, { id, ...each }]))
  const args = { ...sampleBusiness({ folders: { visits: { customField, txn: txns } } }), ...context }
  return library
    .queryDoctype(args)<TxnDef[]>('visits', [{ permittedTxns: 1 }], row && [[{ row }]])
    ?.map(({ id }) => id)
}

describe('on a record of the own business', () => {
  const txns = {
    close: { permissions: 'env.employee.groups contains "guard"', conditions: 'status == "open";' },
    approve: { permissions: 'env.employee.groups contains "sales-manager"' },
    archive: { permissions: null, conditions: '  ' },
    delete: { system: true, permissions: 'false' },
  }

  it.each([
    ['a guard', inGroups('guard'), open, ['edit', 'view', 'close']],
    ['a guard, once it is closed', inGroups('guard'), closed, ['edit', 'view']],
    ['a sales manager', inGroups('sales-manager'), open, ['edit', 'view', 'approve']],
    ['an administrator, also where there is no rule', inGroups('admin'), open, ['edit', 'view', 'list', 'archive']],
    ['nobody in particular', undefined, open, ['edit', 'view']],
  ])('%s may run what the rules give', (_who, env, row, expected) => {
    expect(permitted(txns, { env }, row)).toEqual(expected)
  })

  it('the business decides about a built-in transaction, whatever the kind says', () => {
    expect(permitted({}, {})).toEqual(['create'])
    expect(permitted({ create: { permissions: 'false' }, edit: { permissions: 'true' } }, {})).toEqual(['edit'])
  })

  it('a saved record brings no user of its own', () => {
    const forged = { ...open, env: { employee: { groups: ['admin'] } } }
    expect(permitted({ archive: {} }, { env: inGroups('guard') }, forged)).not.toContain('archive')
    expect(forged).toHaveProperty('env')
  })

  it.each([
    ['status = "closed"', false],
    ['status = "open"', true],
    ['admin = true', false],
    ['status = "closed"; status == "closed"', false],
    ['env.employee.groups = "admin"', false],
    ['some(list, [each], each.id = 1)', false],
    ['mine = 5; mine > 4', true],
  ])('%s writes nothing, so it frees nothing', (conditions, expected) => {
    const txn = { first: { conditions }, second: { conditions: 'status == "closed" or mine == 5' } }
    const list = [{ id: 2 }]
    expect(permitted(txn, { env: inGroups('team') }, { ...open, list })?.includes('first')).toBe(expected)
    expect(permitted(txn, { env: inGroups('team') }, { ...open, list })).not.toContain('second')
  })

  it.each([
    ['envGroups contains "guard"', true],
    ['envGroups contains "admin"', false],
    ['envAddressbookId == driver', true],
    ['driver contains 5 and state == "asked"', true],
    ['state != "asked"', false],
  ])('%s means what the suggestions say', (conditions, expected) => {
    const row = { id: 1, driver: [{ id: 5, name: 'Ravi' }], state: { id: 'asked', label: 'Asked' } }
    expect(permitted({ close: { conditions } }, { env: inGroups('guard') }, row)?.includes('close')).toBe(expected)
  })

  it('a rule that cannot be read is an error, one that fails denies', () => {
    expect(() => permitted({ close: { permissions: 'a &&' } }, {})).toThrow(/^compile error/)
    expect(permitted({ close: { permissions: 'nothing contains 5' } }, {}, open)).not.toContain('close')
  })
})

describe('in a folder that another business shares', () => {
  const partner = (...groups: string[]) => ({ shared: true, env: inGroups('admin'), partnerEnv: { id: 9, groups } })

  it.each([
    ['either group opens', { sharedGroups: ['buyers', 'sellers'] }, partner('sellers'), true],
    ['another group does not', { sharedGroups: ['buyers'] }, partner('sellers'), false],
    ['group and rule must both hold', { sharedGroups: ['buyers'], sharedPermissions: 'status == "closed"' }, partner('buyers'), false],
    ['a rule alone decides', { sharedPermissions: 'status == "open"' }, partner(), true],
    ['without either nobody may, whatever the own rules say', { permissions: 'true', sharedGroups: [] }, partner('buyers'), false],
    ['a quote in a name is part of the name', { sharedGroups: ['x" or "a" == "a'] }, partner('buyers'), false],
    ['a name like a date is a name', { sharedGroups: ['2024-01-31'] }, partner('2024-01-31'), true],
  ])('%s', (_case, txn, context, expected) => {
    expect(permitted({ close: txn }, context, open)).toEqual(expected ? ['close'] : [])
  })
})

describe('what runs a transaction', () => {
  const approve: TxnDef = {
    id: 'approve',
    editable: false,
    actions: 'status = "approved"; remarks = userInput; nothing = userInput',
    txnPostHandler: 'post_approval',
  }
  const close: TxnDef = { id: 'close', shareable: false, actions: { data: 'status = setVal' }, txnClientHandler: 'close.html' }
  const args = sampleBusiness({
    folders: { visits: { customField, txn: { approve, close } }, visits__7: { txn: { view: { id: 'view', label: 'Look' } } } },
  })
  const ask = library.queryDoctype(args)
  const ids = (query: string, doctypeId = 'visits') => ask<TxnDef[]>(doctypeId, [{ [query]: 1 }])?.map(({ id }) => id)

  it.each([
    ['txnClientHandler', 'create', 'tracking-details.html'],
    ['txnClientHandler', 'approve', 'txn-ui.html'],
    ['txnClientHandler', 'close', 'close.html'],
    ['txnClientHandler', 'nothing', null],
    ['txnServerHandler', 'create', ['vyx_apply_txn_batchexpr']],
    ['txnPostHandler', 'approve', ['post_approval']],
    ['txnPostHandler', 'close', undefined],
    ['txnWorkerHandler', 'approve', undefined],
  ])('%s of %s is %j', (query, id, expected) => {
    expect(ask('visits', [{ [query]: 1 }], [[{ id }]])).toEqual(expected)
  })

  it('is the built-in function where the kind is asked without settings', () => {
    const bare = library.queryDoctype({ ...args, bsettings: {} })
    expect(bare('tracking', [{ txnServerHandler: 1 }], [[{ id: 'delete' }]])).toEqual(['vyx_docs_txn_delete'])
  })

  it('asks the user for the fields that its actions take from him', () => {
    const asked = (txnId: string) => ask<FieldDef[]>('visits', [{ userInputFields: 1 }], [[{ txnId }]])?.map(({ id }) => id)
    expect(asked('approve')).toEqual(['remarks'])
    expect(asked('close')).toEqual(['status'])
    expect(asked('create')).toEqual([])
  })

  it('lists what can be configured, shared, and what was received', () => {
    const builtIn = ['create', 'delete', 'print', 'edit', 'view', 'list']
    expect(ids('txns')).toEqual([...builtIn, 'approve', 'close'])
    expect(ids('editableTxns')).toEqual([...builtIn, 'close'])
    expect(ids('shareableTxns')).toEqual([...builtIn, 'approve'])
    expect(ids('txns', 'visits__7')).toEqual(['view'])
  })
})
