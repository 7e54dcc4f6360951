import type { AppMenuEntry, FolderRow, TxnDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { ask, ids, settings } from '../../testing/business'

const kinds = ['groups', 'devices', 'media', 'products']
const row = { id: 7 }

const folder = (templateId: string, more: FolderRow = {}) =>
  settings({ folders: { folder: { things: { id: 'things', label: 'Thing', templateId, enabled: true, ...more } } } })

const customField = {
  serial: { type: 'number', label: 'Serial', displayOrder: 1, isAutoIncrement: true },
  colour: { type: 'text', label: 'Colour', displayOrder: 2 },
}

describe.each(kinds)('a folder of the kind %s', (kind) => {
  const things = (name: string, inputs = {}) => ask({ bsettings: folder(kind, { customField }) })('things', name, inputs)

  it('counts its own fields up to -1, before the added ones', () => {
    const orders = things('fields').map(({ displayOrder }) => displayOrder)
    const own = orders.length - 2
    expect(orders).toEqual([...Array.from({ length: own }, (_, index) => index - own), 1, 2])
  })

  it('asks for no running number when a record is made', () => {
    expect(ids(things('fields', { selTxn: 'create' }))).not.toContain('serial')
    expect(ids(things('fields', { selTxn: 'edit' }))).toContain('serial')
    expect(ids(things('filterFields', { selTxn: 'filter' }))).toContain('serial')
  })

  it('offers to make a record without one, and its settings to administrators', () => {
    const menu = (groups: string[], txn = {}) =>
      ask({ bsettings: folder(kind, { txn }), env: { groups } })<AppMenuEntry[]>('things', 'appMenu').map(({ name }) => name)
    const admins = menu(['admin'])
    expect(admins[0]).toBe('New Thing')
    expect(admins.at(-1)).toBe('Folder Settings')
    expect(menu(['team'])).toEqual(admins.slice(0, -1))
    expect(menu(['admin'], { create: { id: 'create', permissions: 'false' } })).toEqual(admins.slice(1))
  })

  it('hands out settings that menus may write into', () => {
    const entry = ask({ bsettings: folder(kind) })<AppMenuEntry[]>('things', 'appMenu').at(-1)
    expect(() => Object.assign(entry?.params ?? {}, { doctypeId: 'things' })).not.toThrow()
    expect(entry?.params).toMatchObject({ label: 'Thing' })
  })

  it('works without settings', () => {
    expect(ask({ env: {} })<AppMenuEntry[]>(kind, 'appMenu')[0].name).toBe('New ')
    expect(ids(ask({})<TxnDef[]>(kind, 'permittedTxns'))).toEqual(['create'])
  })
})

it.each([
  ['groups', row, ['edit', 'view', 'list', 'delete']],
  ['groups', { ...row, systemGroup: true }, ['edit', 'view', 'list']],
  ['devices', row, ['edit', 'delete', 'view', 'list']],
  ['media', row, ['delete', 'view', 'list']],
  ['products', row, ['edit', 'delete', 'view', 'list']],
  ['products', { ...row, status: 'new' }, ['edit', 'delete', 'view', 'list', 'publish', 'disable']],
  ['products', { ...row, status: 'published' }, ['edit', 'delete', 'view', 'list', 'disable']],
  ['products', { ...row, status: 'disabled' }, ['edit', 'delete', 'view', 'list', 'publish']],
])('in %s a record %o can be worked on', (kind, record, txns) => {
  expect(ids(ask({})<TxnDef[]>(kind, 'permittedTxns', { row: record }))).toEqual(txns)
})

it.each([
  ['groups', 'create', ['id', 'name', 'groupLeaderId']],
  ['groups', 'edit', ['name', 'groupLeaderId']],
  ['groups', 'view', []],
  ['devices', 'create', ['id']],
  ['devices', 'view', []],
  ['media', 'edit', ['name']],
  ['products', 'create', ['status', 'code', 'name', 'keywords', 'description', 'price', 'currencyId']],
  ['products', 'edit', ['code', 'name', 'keywords', 'description', 'price', 'currencyId']],
  ['products', 'view', []],
])('in %s the context %s opens %o', (kind, selTxn, editable) => {
  expect(ids(ask({})(kind, 'fields', { selTxn }).filter(({ readonlyExpr }) => readonlyExpr === 'false'))).toEqual(editable)
})

it('stock fields of products come with the folders that keep stock', () => {
  const fields = (enabled: boolean) => {
    const stock = { forSale: { type: 'switch', label: 'For Sale' }, size: { type: 'text', label: 'Size' } }
    const folders = { products: { templateId: 'products', customField: stock }, purchase: { enabled } }
    return ids(ask({ bsettings: settings({ folders: { folder: folders } }) })('products', 'fields')).slice(8)
  }
  expect(fields(true)).toEqual(['forSale', 'size'])
  expect(fields(false)).toEqual(['size'])
})

it('groups ask for tracking hours once a policy is chosen', () => {
  const hours = (values = {}) => ask({})('groups', 'fields', { values }).find(({ id }) => id === 'trackingTimeRange')?.visible
  expect(hours()).toBe(false)
  expect(hours({ attributes: { customFields: { tracking: 'optional' } } })).toBe(true)
})
