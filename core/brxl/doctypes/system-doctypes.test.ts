import { bindDoctypes, createDoctypes, type DoctypeArgs, type FieldDef, type TxnDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { ask, homeBusinessId, ids, settings } from '../testing/business'
import type { SettingsEntry } from './users/settings-menu'

const admin = { groups: ['admin'], userId: 7 }
const guard = { groups: ['guards'], userId: 7, loginName: '98450', loginCountryId: 91 }

const permitted = (doctypeId: string, args: DoctypeArgs, row?: unknown) => ids(ask(args)<TxnDef[]>(doctypeId, 'permittedTxns', { row }))

describe('who may do what', () => {
  const home = { businessId: homeBusinessId, env: admin }
  it.each<[string, string, DoctypeArgs, unknown, string[]]>([
    ['users', 'without a record', { env: guard }, undefined, ['create']],
    ['users', 'a record without an id is none', { env: guard }, { disabled: true }, ['create']],
    [
      'users',
      'own account, no business yet',
      { env: guard },
      { id: 7 },
      ['edit', 'view', 'setupBusiness', 'applyToBusiness', 'authenticate'],
    ],
    ['users', 'a colleague, for an admin', { env: admin }, { id: 8, businessId: 42 }, ['editBusinessModules', 'authenticate', 'disable']],
    [
      'users',
      'a disabled one, at home',
      home,
      { id: 8, businessId: 42, disabled: true },
      ['list', 'editBusinessModules', 'delete', 'enable'],
    ],
    ['businesses', 'for an admin', { env: admin }, { id: 9, attributes: { numUsers: 0 } }, ['edit', 'view', 'list', 'delete']],
    ['businesses', 'an empty one, at home', { ...home, env: guard }, { id: 9, attributes: { numUsers: '0' } }, ['cleanup']],
    ['businesses', 'of unknown size, at home', { ...home, env: guard }, { id: 9 }, []],
    [
      'notifications',
      'addressee',
      { env: guard },
      { id: 3, mobile: '98450', mobileCountryId: 91 },
      ['create', 'list', 'edit', 'view', 'delete', 'expire'],
    ],
    [
      'notifications',
      'same number, other country',
      { env: guard },
      { id: 3, mobile: '98450', mobileCountryId: 1 },
      ['create', 'list', 'expire'],
    ],
    ['notifications', 'no login at all', { env: admin }, { id: 3 }, ['create', 'expire']],
    ['pendingtxns', 'everybody', { env: guard }, undefined, ['create', 'view', 'list', 'delete', 'sync']],
    ['reports', 'a new one', { env: admin }, undefined, ['create', 'configure']],
    ['reports', 'a saved one', { env: admin }, { id: 'late' }, ['configure', 'view', 'edit', 'copy', 'delete']],
    ['reports', 'guards only look', { env: guard }, { id: 'late' }, ['configure', 'view']],
    ['resources', 'admins', { env: admin }, undefined, ['view', 'list']],
    ['resources', 'nobody else', { env: guard }, undefined, []],
  ])('%s: %s', (doctypeId, _name, args, row, expected) => {
    expect(permitted(doctypeId, args, row)).toEqual(expected)
  })

  it("offers nobody the platform's own transactions without a home business", () => {
    const query = createDoctypes().queryDoctype({ env: admin })
    expect(ids(query<TxnDef[]>('users', [{ permittedTxns: 1 }], [[{ row: { id: 8 } }]]) ?? [])).not.toContain('delete')
  })

  it('names the function that runs a transaction', () => {
    const handler = (id: string) => ask()('users', 'txnServerHandler', { id })
    expect(handler('disable')).toEqual(['vyx_users_txn_disable'])
    expect(handler('view')).toEqual(['vyx_apply_txn_batchexpr'])
  })
})

describe('settings menu', () => {
  const profile = { name: 'Acme', city: 'Pune' }
  const bsettings = settings({ resources: { profile: { profile } } })
  const menu = (args: DoctypeArgs) => ask(args)<SettingsEntry[]>('users', 'settings')

  it('is short for those who do not run the business', () => {
    expect(menu({ env: guard }).map(({ name }) => name)).toEqual([
      'mySettingsSection',
      'changePassword',
      'myProfile',
      'appSection',
      'appHelp',
    ])
    expect(menu({})).toHaveLength(13)
  })

  it('hands out a copy of the business profile, since a page edits it', () => {
    const row = (args: DoctypeArgs) => menu(args).find(({ name }) => name === 'businessProfile')?.options?.row as Record<string, any>
    expect(row({ bsettings })).toEqual({ name: 'Acme', attributes: { customFields: profile } })
    row({ bsettings }).attributes.customFields.city = 'Goa'
    expect(profile.city).toBe('Pune')
    expect(row({})).toEqual({ attributes: { customFields: {} } })
  })
})

it.each([
  ['setupBusiness', ['name', 'userName', 'erp', 'fieldAutomation']],
  ['editBusinessModules', ['erp', 'fieldAutomation']],
  ['edit', ['password']],
])('asks for the fields of %s', (selTxn, expected) => {
  expect(ids(ask()('users', 'fields', { selTxn }))).toEqual(expected)
})

describe('text of a notification', () => {
  const row = { attributes: { businessName: 'Acme', folderValue: { label: 'Sites' }, message: 'Hello' } }
  it.each([
    ['publishFolder', 'sms', 'Acme has shared "Sites" folder with your business.'],
    ['unPublishFolder', 'push', 'Acme has unpublished "Sites" folder from your business.'],
    ['unPublishFolder', 'sms', 'Acme has unpublished     "Sites" folder from your business.'],
    ['inviteTeamMember', 'push', 'You have been invited to join Acme'],
    ['inviteTeamMember', undefined, 'Hello'],
    ['toString', 'push', 'Hello'],
    ['publishFolder', 'email', undefined],
  ])('%s by %s', (type, transport, expected) => {
    expect(ask()('notifications', 'msgTemplate', { type, transport, row })).toBe(expected)
  })
})

describe('saved reports', () => {
  const stored = { id: 'late', config: { title: 'Late' }, owner: 'ravi' }
  const bsettings = settings({ resources: { report: { late: stored } } })
  const post = (selTxn: string, id: string) =>
    ask({ bsettings })('reports', 'reportPostValue', { selTxn, values: { id, config: { title: 'New' }, permissionExpr: 'x' } })

  it('keeps what the form does not carry when a report is updated', () => {
    expect(post('edit', 'late')).toEqual({ id: 'late', config: { title: 'New' }, owner: 'ravi' })
    expect(post('edit', 'constructor')).toEqual({ id: 'constructor', config: { title: 'New' } })
    expect(post('create', 'late')).toEqual({ id: 'late', config: { title: 'New' } })
    expect(post('view', 'late')).toBeUndefined()
  })

  it('takes the defaults of an export from the report, or its own when it has none', () => {
    const defaults = (exportOptions?: unknown) =>
      ask()<FieldDef[]>('reports', 'exportReportFields', { exportOptions }).map((field) => field.defaults)
    expect(defaults()).toEqual(['xls', '"', ';', 'csvWindows'])
    expect(defaults({ defaultType: 'pdf' })).toEqual(['pdf', undefined, undefined, 'csvWindows'])
  })

  it('shows what concerns text files once they are chosen', () => {
    const { transpileFields, evaluateFields } = bindDoctypes(createDoctypes(), {})
    const shown = (exportType: string) => {
      const fields = ask()('reports', 'exportReportFields')
      return evaluateFields('reports', fields, { row: { exportType }, transpiledFns: transpileFields('reports', fields) })
        .filter(({ visible }) => visible)
        .map(({ id }) => id)
    }
    expect(shown('pdf')).toEqual(['exportType'])
    expect(shown('csv')).toHaveLength(4)
  })

  it('offers a new report to those who may save one', () => {
    const menu = (args: DoctypeArgs) => ask(args)<{ name: string }[]>('reports', 'appMenu').map(({ name }) => name)
    expect(menu({})).toEqual(['Configure New'])
    expect(menu({ env: guard })).toEqual([])
  })
})
