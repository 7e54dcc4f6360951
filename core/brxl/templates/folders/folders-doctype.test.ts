import type { DoctypeArgs, FolderRow, TxnDef, UserEnv } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { ask, ids, settings } from '../../testing/business'
import { newBusinessArgs } from '../../testing/new-business'

const container = (id: string, subFolders: string[], keys = {}) => ({ id, type: 'folderContainer', enabled: true, subFolders, ...keys })
const listed = (args: DoctypeArgs, query: string, inputs = {}) => ids(ask(args)<{ id: string }[]>('folders', query, inputs))

const bsettings = settings({
  folders: {
    folderContainer: {
      late: container('late', []),
      second: container('second', ['inner', 'visits', 'gone', 'closed'], { displayOrder: 2 }),
      first: container('first', ['second2'], { displayOrder: 1 }),
      off: container('off', ['visits'], { displayOrder: 0, enabled: false }),
      inner: container('inner', ['inner']),
      knotted: container('knotted', ['tied']),
      tied: container('tied', ['knotted']),
    },
    folder: {
      visits: { id: 'visits', enabled: true, copyFrom: true, canShare: true },
      remote: { id: 'remote', enabled: 'true', copyFrom: true, canShare: true, folderType: 'remote' },
      closed: { id: 'closed', enabled: false },
      blank: { id: 'blank', enabled: true, copyFrom: true },
      notifications: { id: 'notifications', enabled: true },
      own: { id: 'own', enabled: true, templateId: 'resources' },
      photoevidence: { id: 'photoevidence', enabled: true },
      AV: { id: 'AV', enabled: true },
      employees: { id: 'employees', enabled: true },
    },
  },
})

describe('lists of folders', () => {
  it.each([
    ['availableFolders', {}, ['visits', 'remote', 'notifications', 'own', 'photoevidence', 'AV', 'employees']],
    ['availableFoldersForCopy', {}, ['visits']],
    ['availableFoldersForShare', {}, ['visits']],
    ['availableFoldersForSettings', {}, ['visits', 'remote', 'closed', 'photoevidence', 'AV', 'employees']],
    ['availableFoldersOfAllTypes', { type: 'folder' }, ['visits', 'blank', 'notifications', 'own', 'photoevidence', 'AV', 'employees']],
    ['availableSubFolders', { folderId: 'second' }, ['inner', 'visits']],
    ['availableSubFolders', { folderId: 'off' }, []],
    ['availableSubFolders', { folderId: 'visits' }, []],
  ])('%s %j', (query, inputs, expected) => {
    expect(listed({ bsettings }, query, inputs)).toEqual(expected)
  })

  it('leave out what the user hid', () => {
    const usettings = { folders: { folder: { visits: { enabled: 'false' }, employees: { enabled: false }, AV: {} } } }
    expect(listed({ bsettings, usettings }, 'availableFolders')).toEqual(['remote', 'notifications', 'own', 'photoevidence', 'AV'])
  })

  it('are empty without settings, and nothing fails', () => {
    const nothing: DoctypeArgs[] = [{ bsettings: {} }, { env: {} }, { bsettings: { folders: {} }, env: undefined }]
    for (const args of nothing) {
      expect(listed(args, 'enumFoldersOfAllTypes')).toEqual([])
      expect(listed(args, 'availableRootFolders')).toEqual([])
      expect(ask(args)('folders', 'getModulesConfig')).toEqual({})
      expect(ask(args)('folders', 'getFolderConf', { folderId: 'visits' })).toBeUndefined()
      expect(ask(args)('folders', 'resources')).toBeNull()
    }
  })
})

it.each<[string, UserEnv, string[]]>([
  ['office staff in the modules, those without an order last', {}, ['first', 'second', 'late']],
  ['a guard', { role: ['guard'] }, ['AV', 'photoevidence']],
  ['a buyer, even one who is a guard', { role: ['guard', 'buyer'] }, ['employees', 'photoevidence']],
  ['a supplier like office staff', { role: ['buyer', 'supplier'] }, ['first', 'second', 'late']],
])('the way in: %s', (_who, env, expected) => {
  expect(listed({ bsettings, env }, 'availableRootFolders')).toEqual(expected)
  expect(Object.keys(ask({ bsettings, env })('folders', 'getModulesConfig'))).toEqual(expected)
})

describe('folders follow their modules', () => {
  it.each([
    ['employees', { erp: true }, true],
    ['customers', { fieldAutomation: true }, true],
    ['SVR', { erp: true, fieldAutomation: false }, false],
    ['SVR', { fieldAutomation: true }, true],
    ['orders', { erp: true, channelAutomation: 'true' }, false],
    ['erp', { erp: true }, true],
    ['blank', {}, true],
    ['media', undefined, false],
  ])('%s with %j: %s', (folderName, selectedApps, expected) => {
    expect(ask()('folders', 'shouldEnableFolder', { folderName, selectedApps, isSignup: true })).toBe(expected)
  })

  it('also where containers hold each other', () => {
    const selectedApps = { knotted: true }
    expect(ask({ bsettings })('folders', 'shouldEnableFolder', { folderName: 'visits', selectedApps })).toBe(false)
  })
})

describe('the folder editor', () => {
  const args = newBusinessArgs()
  const post = (selTxn: string, values: object) => ask(args)<FolderRow>('folders', 'folderPostValue', { selTxn, values })
  const stored = (id: string) => (args.bsettings!.folders.folder[42] as Record<string, FolderRow>)[id]

  it('makes a folder out of another one, and neither changes with the other', () => {
    const made = post('create', { id: 'permits', label: 'Permits', constraints: 'cons.unique("name")', sourceFolderId: 'businessdocs' })
    const own = { id: 'permits', label: 'Permits', constraints: 'cons.unique("name")', canDisable: true, canShare: true }
    expect(made).toEqual({ ...stored('businessdocs'), ...own })
    made.customField!.particularsList!.label = 'Changed'
    expect(stored('businessdocs').customField?.particularsList?.label).toBe('Particulars List')
  })

  it('changes nothing but the properties of a folder', () => {
    const changed = { label: 'Leave', printPreviewTemplate: 'a', rowTemplate: 'b', constraints: 'c' }
    expect(post('edit', { id: 'leaves', ...changed, enabled: false, txn: {} })).toEqual({ ...stored('leaves'), ...changed })
  })

  it('stores nothing out of nothing', () => {
    expect(() => post('create', { id: 'permits', sourceFolderId: 'gone' })).toThrow('There is no folder "gone".')
    expect(post('view', { id: 'leaves' })).toBeUndefined()
  })

  it.each([
    ['create', {}, ['text', 'text', 'hidden', 'textarea', 'select', 'hidden']],
    ['edit', { templateId: 'tracking' }, ['text', 'text', 'textarea', 'textarea', 'hidden', 'textarea']],
    ['edit', { templateId: 'media' }, ['text', 'text', 'hidden', 'textarea', 'hidden', 'hidden']],
  ])('asks on %s %j for what can be set', (selTxn, values, types) => {
    const fields = ask(args)('folders', 'fields', { selTxn, values })
    expect(fields.map(({ type }) => type)).toEqual(types)
    expect(fields[0].readonlyExpr).toBe(String(selTxn !== 'create'))
  })
})

it('only administrators change folders; everybody keeps settings of his own', () => {
  const permitted = (env: UserEnv) => ids(ask({ bsettings, env })<TxnDef[]>('folders', 'permittedTxns'))
  expect(permitted({ userId: 5, groups: ['admin'] })).toHaveLength(13)
  expect(permitted({ userId: 5, groups: ['team'] })).toEqual(['editUserSetting', 'deleteUserSetting', 'applyDisplayOrder'])
  expect(ask({ env: { userId: 5 } })('folders', 'appMenu')).toEqual([])
  expect(ask()('folders', 'txnServerHandler', { id: 'delete' })).toEqual(['vyx_delete_app_settings'])
})

it('offers one default option list by its id', () => {
  expect(listed({}, 'datasources', { id: 'bloodGroup' })).toEqual(['bloodGroup'])
  expect(listed({}, 'datasources', { id: 'nothing' })).toEqual([])
  expect(listed({}, 'datasources', { id: 5 }).length).toBeGreaterThan(50)
})
