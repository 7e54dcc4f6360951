import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { settingsOf, startApp } from 'app/testing/start-app'
import { vyxUtility } from 'core/utils/vyx-utility'
import { expect, test } from 'vitest'
import { copyOfRecord } from './copy-record'
import { createListView, type ListOptions } from './list-view'

const usual = { title: 'Usual', doctypeId: 'leaves', default: true, template: 'vgrid', previewTemplate: '<i>{{ row.id }}</i>', name: 'x' }

async function open(options: ListOptions, doctypeId = 'leaves') {
  const { services, asked } = await startApp({ settings: { [settingsOf('filter', 'usual')]: usual } })
  const folder = folderService(services, folderRef(doctypeId))
  const kept: ListOptions[] = []
  return { folder, asked, kept, view: createListView(folder, options, (options) => kept.push(options)) }
}

test.each<[string, ListOptions, object]>([
  ['the default view', {}, usual],
  ['the default view by its name', { filterParams: { queryName: 'Default', name: 'y' } }, usual],
  [
    'given values, with the look of the default view',
    { filterParams: { name: 'y' } },
    { name: 'y', template: 'vgrid', previewTemplate: usual.previewTemplate },
  ],
  ['given values with a look of their own', { filterParams: { name: 'y', template: 'list' } }, { name: 'y', template: 'list' }],
  [
    'a saved view, without what no list can be asked for',
    { filterParams: { id: 'all', brixel: 'rate >', orderBy: 'zone', name: 'y', template: 'list' } },
    { name: 'y', template: 'list' },
  ],
  ['values that are complete', { filterParams: { name: 'y' }, clearFilters: false }, { name: 'y', template: 'list' }],
])('a list starts with %s', async (_name, options, expected) => {
  const { view } = await open(options)
  expect(view.values).toEqual(expected)
})

test('a search joins the other conditions, and a reload finds them all', async () => {
  const picked = { attributes: { customFields: { employeeId: [{ id: 7, name: 'Ravi' }] } } }
  const { view, kept } = await open({ queryName: 'Mine', filterParams: { template: 'list', ...picked } })
  view.searched = 12
  view.apply()
  const attributes = { customFields: { employeeId: [7] } }
  expect(kept.at(-1)).toEqual({ queryName: 'Mine', clearFilters: false, filterParams: { template: 'list', id: 12, attributes } })
  const again = await open(kept.at(-1)!)
  expect([again.view.searched, again.view.queryName, again.view.isNarrowed]).toEqual([12, 'Mine', true])
  again.view.searched = null
  expect(again.view.values).toEqual({ template: 'list', attributes })
})

test('people are searched by name or by their whole number', async () => {
  const { view } = await open({ filterParams: { template: 'list' } }, 'employees')
  const searched = ['Ravi', '28315', 'Ravi', ''].map((text) => {
    view.searched = text
    return [view.searched, view.values.id, vyxUtility.getObjectValueByKey(view.values, 'attributes.customFields.employeeName')]
  })
  expect(searched).toEqual([
    ['Ravi', undefined, 'Ravi'],
    ['28315', '28315', undefined],
    ['Ravi', undefined, 'Ravi'],
    [null, undefined, undefined],
  ])
})

test.each([
  ['employees', 'Employee Name'],
  ['partners', 'Name'],
  ['recruitment', 'Applicant Name (*)'],
  ['contracts', 'Id'],
])('%s are searched by %s', async (doctypeId, label) => {
  expect((await open({}, doctypeId)).view.search!.label).toBe(label)
})

test.each([
  ['cannot be read', { template: 'list', previewTemplate: '<b>{{ row.name' }],
  ['belongs to a grid', { template: 'vgrid', previewTemplate: '<b>{{ row.name }}</b>' }],
])('a row layout that %s gives way to that of the folder', async (_why, filterParams) => {
  const { view } = await open({ filterParams })
  expect(view.rowTemplate).toContain('{{ row.txnDate')
})

test('a copy takes over the content, not what only a step may set', async () => {
  const { folder } = await open({})
  const customFields = { employeeId: [{ id: 7 }], leaveType: { id: 'SL' }, leaveStatus: { id: 'approved' } }
  const row = {
    id: 3,
    _ident: '3',
    rowIndex: 0,
    rowCount: 9,
    name: 'Trip',
    createdBy: [{ id: 1 }],
    attributes: { customFields, viewPermissions: [], schedulingConstraints: { pinGuards: { 15: { status: true } } } },
  }
  const { leaveStatus, ...taken } = customFields
  expect(copyOfRecord(folder, row)).toEqual({ name: 'Trip', attributes: { customFields: taken } })
})
