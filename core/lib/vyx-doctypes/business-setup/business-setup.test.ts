import { frozen } from 'core/utils/vyx-utility/frozen'
import { describe, expect, it } from 'vitest'
import {
  createDoctypes,
  folderIdProblem,
  folderReferences,
  folderSwitchEdits,
  type ModuleChoice,
  moduleEdits,
  newBusiness,
  yearSources,
} from '..'
import type { DataSourceDef, DoctypeArgs, FolderRow, UserEnv } from '../types'

const doctypes = createDoctypes()
const businessId = 42

const madeWith = (modules?: ModuleChoice) => newBusiness(doctypes, { businessId })({ name: 'North Gate', modules, untilYear: 2027 })

const argsOf = (bsettings: DoctypeArgs['bsettings'], env: UserEnv = {}): DoctypeArgs => ({ businessId, env, bsettings: frozen(bsettings) })

const ids = (args: DoctypeArgs, query: string, inputs: Record<string, unknown>[] = []) =>
  (doctypes.queryDoctype(args)<{ id: string }[]>('folders', [{ [query]: 1 }], inputs) ?? []).map(({ id }) => id)

/** The settings after the server has stored the edits. */
function edited(bsettings: DoctypeArgs['bsettings'], edits: Record<string, unknown>) {
  const copy = structuredClone(bsettings) as Record<string, any>
  for (const [path, value] of Object.entries(edits)) {
    const steps = path.split('.')
    const last = steps.pop()!
    steps.reduce((place, step) => place[step], copy)[last] = value
  }
  return copy
}

describe('a new business', () => {
  const made = madeWith()
  const args = argsOf(made.settings)
  const folder = made.settings.folders.folder[businessId] as Record<string, FolderRow>

  it('opens its module with the folders in their order, each with its icon', () => {
    expect(ids(args, 'availableRootFolders')).toEqual(['erp'])
    const shown = ids(args, 'availableSubFolders', [{ folderId: 'businessContainer' }])
    const order = 'businessdocs holidays media notifications pendingtxns uploadData district businesspolicy esiPolicyMap photoevidence'
    expect(shown).toEqual(order.split(' ').filter((id) => folder[id]))
    expect(folder.businessdocs.iconPath).toBe('businessdocs.png')
    expect(ids(args, 'availableSubFolders', [{ folderId: 'employeesContainer' }])).toContain('groups')
    expect(ids(args, 'availableSubFolders', [{ folderId: 'partnersContainer' }])).toContain('customers')
  })

  it('has no folder that would count as its own', () => {
    const find = (folderId: string) => doctypes.queryDoctype(args)('folders', [{ getFolderConf: 1 }], [{ folderId }, { isSignup: true }])
    expect(ids(args, 'availableFoldersOfAllTypes').filter((id) => !find(id))).toEqual(['blank', 'addressbook'])
  })

  it('has groups that can be deleted beside those that cannot', () => {
    expect(made.groups).toHaveLength(10)
    expect(made.groups.at(-1)).toEqual({ ...made.groups[0], id: 'sales-manager', name: 'Sales Manager', system_group: false })
    expect(made.groups[0].owner_business_id).toBe(businessId)
  })

  it('names what its folders refer to, from both sides', () => {
    expect(folder.uploadData.referencePaths).toContainEqual({
      type: 'docpicker',
      path: 'attributes.customFields.rollEmployeeId',
      doctypeId: 'employees',
    })
    const attachment = {
      type: 'recordset',
      rsPath: 'attributes.customFields.documentsList',
      path: 'attributes.customFields.documentsList[{rowIndex}].documentAttachment',
    }
    expect(folder.businessdocs.referencePaths).toContainEqual({ ...attachment, doctypeId: 'media' })
    expect(folder.media.referencedBy).toContainEqual({ ...attachment, doctypeId: 'businessdocs' })
  })

  it('has its years up to the one asked for, its name, and its first records', () => {
    const { datasource, profile } = made.settings.resources as Record<string, Record<number, any>>
    for (const id of ['year', 'arrearYear']) expect(datasource[businessId][id].data.at(-1)).toEqual({ id: '2027', label: '2027' })
    expect(profile[businessId]).toEqual({ profile: { name: 'North Gate' } })
    expect(made.records.businessdocs).toHaveLength(3)
    expect(Object.values(made.records).every((records) => records.length > 0)).toBe(true)
  })
})

describe('modules that are switched later', () => {
  it('open with their folders, close again, and leave alone what an administrator switched off', () => {
    const { settings } = madeWith({ erp: true })
    const before = edited(settings, { 'folders.folder.42.media.enabled': false })
    const edit = (bsettings: DoctypeArgs['bsettings'], choice: ModuleChoice) => edited(bsettings, moduleEdits(argsOf(bsettings))(choice))

    const opened = edit(before, { erp: true, fieldAutomation: true })
    expect(ids(argsOf(opened), 'availableRootFolders')).toEqual(['erp', 'fieldAutomation'])
    expect(opened.folders.folder[businessId].media.enabled).toBe(false)
    expect(edit(opened, { erp: true, fieldAutomation: false })).toEqual(before)
  })

  it('switch only the folders to which no other module leads', () => {
    const { settings } = madeWith({ erp: true })
    const folder = {
      SVR: { id: 'SVR', enabled: false },
      employees: { id: 'employees', enabled: true },
      gateLog: { id: 'gateLog', enabled: true },
    }
    const args = argsOf({ ...settings, folders: { ...settings.folders, folder: { [businessId]: folder } } })
    expect(moduleEdits(args)({ fieldAutomation: true })).toEqual({
      'folders.folderContainer.42.fieldAutomation.enabled': true,
      'folders.folder.42.SVR.enabled': true,
    })
  })
})

describe('a folder that is switched', () => {
  const module = (id: string, enabled: boolean) => ({ [`folders.folderContainer.42.${id}.enabled`]: enabled })
  const switched = (settings: DoctypeArgs['bsettings'], id: string, enabled: boolean) => {
    const edits = folderSwitchEdits(argsOf(settings))(id, enabled)
    return { edits, settings: edited(settings, { [`folders.folder.42.${id}.enabled`]: enabled, ...edits }) }
  }

  it('takes its module along when no other leads to it', () => {
    const orders = switched(madeWith({ erp: true }).settings, 'orders', true)
    expect(orders.edits).toEqual(module('channelAutomation', true))
    expect(switched(orders.settings, 'orders', false).edits).toEqual(module('channelAutomation', false))
    expect(switched(orders.settings, 'products', false).edits).toEqual({})
  })

  it('leaves the last module on', () => {
    const { settings } = madeWith({ erp: false, fieldAutomation: true })
    const alone = edited(settings, { 'folders.folder.42.employees.enabled': false })
    expect(switched(alone, 'SVR', false).edits).toEqual({})
    expect(switched(settings, 'leaves', true).edits).toEqual(module('erp', true))
  })
})

describe('lists of years', () => {
  const years = (...list: (string | number)[]) => list.map((id) => ({ id, label: String(id) }))
  const extended = (datasource: Record<string, DataSourceDef>, until: number) =>
    yearSources(argsOf({ resources: { datasource: { [businessId]: datasource } } }))(until).map(({ id, data }) => [
      id,
      data?.map((year) => year.id),
    ])

  it.each<[string, Record<string, DataSourceDef>, unknown[]]>([
    ['are continued', { year: { id: 'year', data: years('2025', '2026') } }, [['year', ['2025', '2026', '2027', '2028']]]],
    ['keep what the business added', { year: { id: 'year', data: years('2027', 2030) } }, [['year', ['2027', 2030, '2028']]]],
    ['stay as they are once complete', { year: { id: 'year', data: years('2027', '2028') } }, []],
    [
      'stay away when deleted, emptied or replaced',
      { year: { id: 'year', doctypeId: 'terms' }, arrearYear: { id: 'arrearYear', data: [] } },
      [],
    ],
  ])('%s', (_case, datasource, expected) => {
    expect(extended(datasource, 2028)).toEqual(expected)
  })
})

it.each([
  ['gateLog', null],
  ['media', /already/],
  ['users', /already/],
  ['erp', /already/],
  ['blank', /already/],
  ['payslipsOld', /begin/],
  ['2nd', /letter/],
  ['a__7', /other businesses/],
  ['and', /meaning/],
  ['constructor', /meaning/],
  ['', /missing/],
])('a new folder "%s"', (id, problem) => {
  const found = folderIdProblem(doctypes, argsOf(madeWith().settings))(id)
  if (problem) expect(found).toMatch(problem)
  else expect(found).toBeNull()
})

it('a picker without a source refers to the folder that it names, and one without either to none', () => {
  const customField = {
    site: { type: 'docpicker', doctypeId: 'visits', source: { service: 'vyxTrackingService' } },
    lines: { type: 'recordset', recordDef: [{ id: 'any', type: 'docpicker' }] },
  }
  const args = argsOf({ folders: { folder: { [businessId]: { visits: { id: 'visits', templateId: 'tracking', customField } } } } })
  const path = { type: 'docpicker', path: 'attributes.customFields.site', doctypeId: 'visits' }
  expect(folderReferences(doctypes, args)).toEqual({ visits: { referencePaths: [path], referencedBy: [path] } })
})
