/*
 * Runs the address book's queries through `ask` and compares the answers with written-out ids,
 * texts and orders. Form tests name a transaction and a record's values and look at which fields
 * come back and how they are numbered. Transaction tests set a signed-in user against a record and
 * look at what is offered. The expected lists are mostly exact and ordered, so a contact field,
 * transaction or menu entry that is added or moved can change several of them at once.
 */
import type { AppMenuEntry, FieldDef, TxnDef, UserEnv } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { ask, ids, settings } from '../../testing/business'

const text = (label: string) => ({ type: 'text', label })

/** The business uses every folder that contacts have fields for. */
const bsettings = settings({
  folders: {
    folder: {
      addressbook: { customField: { sales_region: text('Region'), pfDeduct: text('PF'), note: text('Note') } },
      SVR: { enabled: true },
      payslips: { enabled: true },
    },
  },
})

/**
 * Asks as a business with the settings above; `selTxn` decides the form first, and the type in
 * `values` only where the transaction has no form for it.
 */
const fieldsFor = (selTxn: string, values = {}) => ask({ bsettings })('addressbook', 'fields', { selTxn, values })
/**
 * Lets a test look a field up by its id; of two fields with the same id the later one would
 * remain.
 */
const byId = (fields: FieldDef[]) => Object.fromEntries(fields.map((field) => [field.id, field]))

describe('the form', () => {
  it('of a new account or team member is short', () => {
    // Of the three custom fields in the settings only `sales_region` is taken, and `contactPerson`
    // is put in right after the name.
    const account = fieldsFor('createAccount', { type: 'team' })
    expect(ids(account)).toEqual(['name', 'contactPerson', 'mobileCountryId', 'mobile', 'logo', 'sales_region'])
    // The five built-in fields are numbered afresh for this form, hence an unbroken run up to -1;
    // the custom field behind them is cut off before comparing.
    expect(account.slice(0, 5).map(({ displayOrder }) => displayOrder)).toEqual([-5, -4, -3, -2, -1])
    const member = fieldsFor('createTeamMember')
    expect(ids(member)).toEqual(['name', 'mobileCountryId', 'mobile', 'logo'])
    // These fields keep the numbers from the full list of 24: the name is the ninth, so -16, and
    // the logo the last but one, so -2. A field added behind the name shifts the numbers of those
    // before it.
    expect(member.map(({ displayOrder }) => displayOrder)).toEqual([-16, -15, -14, -2])
  })

  it('follows the type of the contact', () => {
    // `edit` has no form of its own, so the type picks the form. It is no entry context either,
    // which makes the status read-only while the address stays open.
    const team = byId(fieldsFor('edit', { type: 'team' }))
    for (const id of ['contacts', 'route', 'phone', 'websiteUrl', 'logo']) expect(team).not.toHaveProperty(id)
    expect([team.type.type, team.groups.type, team.status.readonlyExpr, team.address1.readonlyExpr]).toEqual([
      'hidden',
      'label',
      'true',
      'false',
    ])
    const account = byId(fieldsFor('edit', { type: 'accounts' }))
    // `note` is a custom field and shows that those of the firm stay, while `pfDeduct`, a custom
    // field as well, is taken out by its id.
    expect(account).toMatchObject({ contacts: {}, note: {} })
    for (const id of ['mobile', 'status', 'photo', 'pfDeduct']) expect(account).not.toHaveProperty(id)
  })

  it('of the own business is another one than that of an account', () => {
    // The owner is business 42. With 42 as `businessId` the profile form applies; with 7 that form
    // declines and the form for accounts takes over, which has groups but no logo.
    const profile = (businessId: number) => ids(fieldsFor('editBusinessProfile', { type: 'accounts', ownerBusinessId: 42, businessId }))
    expect(profile(42)).toEqual(expect.arrayContaining(['logo', 'pfDeduct']))
    expect(profile(42)).not.toContain('groups')
    expect(profile(7)).toContain('groups')
    expect(profile(7)).not.toContain('logo')
  })

  it('leaves out what belongs to folders that are not in use', () => {
    // Without settings no folder is in use, so both fields go.
    for (const id of ['route', 'gpsUserTrackingEnabled']) expect(ids(ask({})('addressbook', 'fields'))).not.toContain(id)
    // Optional tracking lifts the folder condition from this one field, so it comes back although
    // still no folder is in use.
    const mayRefuse = { type: 'team', attributes: { tracking: 'optional' } }
    expect(ids(ask({})('addressbook', 'fields', { values: mayRefuse }))).toContain('gpsUserTrackingEnabled')
    expect(ids(fieldsFor('edit'))).toContain('route')
  })

  it('opens only what an override names', () => {
    // Neither a transaction nor a type is given, so the override works on the full list of fields
    // and has to close the others as well as open the name.
    const fields = ask({ bsettings })('addressbook', 'fields', { overrideFields: { name: true } })
    expect(ids(fields.filter(({ readonlyExpr }) => readonlyExpr === 'false'))).toEqual(['name'])
  })
})

it('filters begin without a country and fit the type', () => {
  // Called without values too, since a filter form may be asked for before a type is chosen.
  const filters = (values?: object) => byId(ask({ bsettings })('addressbook', 'filterFields', { selTxn: 'filter', values }))
  expect(filters()).toMatchObject({ mobileCountryId: { defaults: null }, countryId: { defaults: null }, groups: { type: 'docpicker' } })
  expect(filters({ type: 'accounts' })).not.toHaveProperty('mobile')
  expect(filters({ type: 'team' })).not.toHaveProperty('phone')
})

it('reports are on the routes', () => {
  // The numerics come from the address book's own reportable fields, cut down to the route.
  const numerics = ask({ bsettings })('addressbook', 'reportConfigFields').find(({ id }) => id === 'numerics')
  expect(ids(numerics?.data as FieldDef[])).toEqual(['route'])
})

describe('a contact', () => {
  // Matches `member` below in two ways: number and country make it the person's login, and the id
  // 5 makes it the person's own entry. The administrator has another number, so only the group
  // counts there.
  const person = { loginName: '98100', loginCountryId: 116, addressbookId: 5, groups: ['team'] }
  const admin: UserEnv = { groups: ['admin'], loginName: '1', loginCountryId: 116 }
  const stranger: UserEnv = { groups: ['team'] }
  const member = { id: 5, type: 'team', ownerBusinessId: 42, mobile: '98100', mobileCountryId: 116 }
  // Offered to an administrator on a team member whatever the status; taken out below so that the
  // table shows only what depends on the status.
  const always = ['editTeamMember', 'view', 'list', 'addGroup', 'deleteGroup']

  const offered = (env: UserEnv, row?: object) => ids(ask({ env })<TxnDef[]>('addressbook', 'permittedTxns', { row })) as string[]

  it.each([
    ['invited', ['teamActivate'], ['teamAccept', 'teamDecline']],
    ['declined', ['teamInvite'], []],
    ['rejected', [], ['teamAccept']],
    ['accepted', ['teamTerminate'], ['teamQuit']],
    ['departed', ['teamInvite'], []],
  ])('that is %s offers %o to the administrator and %o to the person', (status, toAdmin, toPerson) => {
    const row = { ...member, status }
    expect(offered(admin, row).filter((id) => !always.includes(id))).toEqual(toAdmin)
    expect(offered(person, row)).toEqual(['editMyProfile', ...toPerson])
    expect(offered(stranger, row)).toEqual([])
    // The stranger has no login name. With the number missing on the record too, both sides are
    // undefined and would be equal, so this holds only because a contact without a number is
    // refused first.
    expect(offered(stranger, { ...row, mobile: undefined, mobileCountryId: undefined })).toEqual([])
  })

  it('that left comes back at once when paid by the day', () => {
    // The same record without the employee type is offered `teamInvite` alone, as the row for
    // `departed` above shows.
    const row = { ...member, status: 'departed', attributes: { customFields: { employeeType: 'dailyWager' } } }
    expect(offered(admin, row)).toContain('teamReactivate')
  })

  // Publishing needs a business and at least one group: the second case has no group and the third
  // no business, so both are left with editing only.
  it.each([
    ['the own business', { businessId: 42, groups: ['customers'] }, ['editBusinessProfile', 'publishFolders']],
    ['another business', { businessId: 7, groups: [] }, ['editAccount']],
    ['no business', { groups: ['customers'] }, ['editAccount']],
  ])('that stands for %s is edited as such', (_name, row, expected) => {
    const account = { id: 6, type: 'accounts', ownerBusinessId: 42, ...row }
    // Viewing, listing and the group transactions are offered as well and are left out of the
    // comparison.
    expect(offered(admin, account).filter((id) => /^edit|^publish/.test(id))).toEqual(expected)
  })

  it('has its work done by the functions that serve several transactions', () => {
    const handler = (name: string, id: string) => ask({})('addressbook', name, { id })
    // Quitting and being terminated run the same function; they differ in who may start them and
    // in their label.
    expect(handler('txnServerHandler', 'teamQuit')).toEqual(['vyx_addressbook_txn_team_terminate'])
    expect(handler('txnPostHandler', 'editTeamMember')).toEqual(['vyx_addressbook_txn_edit_post_handler'])
    expect(handler('txnPostHandler', 'editAccount')).toBeUndefined()
  })
})

// The sales manager is on the phone too and still gets no imports, because these also need the
// transaction to be permitted.
it.each([
  ['a guard', { groups: ['team'] }, ['Filter', 'Accounts Near Me', 'Default', 'Reports']],
  [
    'a sales manager',
    { groups: ['sales-manager'], deviceInfo: { isPhoneApp: true } },
    [
      ...['Filter', 'Accounts Near Me', 'Default', 'Reports'],
      ...['Distance and Visit Report', 'User Tracking Report', 'Location Dashboard'],
    ],
  ],
  [
    'an administrator on the phone',
    { groups: ['admin'], deviceInfo: { isPhoneApp: true } },
    [
      ...['Create Account', 'Create Team Member', 'Apply Business Settings', 'Filter', 'Accounts Near Me', 'Default', 'Reports'],
      ...['Distance and Visit Report', 'User Tracking Report', 'Location Dashboard'],
      ...['Import As Accounts', 'Import As Team', 'Folder Settings'],
    ],
  ],
])('the menu of %s', (_who, env, expected) => {
  expect(ask({ env })<AppMenuEntry[]>('addressbook', 'appMenu').map(({ name }) => name)).toEqual(expected)
})

it('a phone contact becomes an account by its organisation, a member by its person', () => {
  // The row has both names, so the result shows which of them each import takes as the name of the
  // new contact.
  const contactRow = { name: 'North Gate Ltd', contactPerson: 'Asha', mobile: '98100' }
  const input = (selTxn: string, userInputSource = 'deviceContacts') =>
    ask({})<Record<string, unknown>>('addressbook', 'userInputFromImportRow', { contactRow, selTxn, userInputSource })
  expect(input('importAccounts')).toMatchObject(contactRow)
  expect(input('importTeam')).toMatchObject({ name: 'Asha', mobile: '98100' })
  expect(input('importTeam')).not.toHaveProperty('contactPerson')
  // Every plain object inherits a member of this name; a lookup that does not ask for own keys
  // would find it in place of nothing.
  expect(input('constructor')).toEqual({})
  expect(input('importTeam', 'file')).toEqual({})
})
