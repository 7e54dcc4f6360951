import { createDoctypes, type FieldDef, type FolderRow } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { describe, expect, it } from 'vitest'

const library = createDoctypes()

function ask(query: string, inputs: Record<string, unknown> = {}, row: FolderRow = {}, doctypeId = 'visits') {
  const args = sampleBusiness({ folders: { [doctypeId]: row } })
  const data = Object.entries(inputs).map(([name, value]) => ({ [name]: value }))
  const fields = library.queryDoctype(args)<FieldDef[]>(doctypeId, [{ [query]: 1 }], data) ?? []
  return { fields, ids: fields.map(({ id }) => id), field: (id: string) => fields.find((each) => each.id === id) }
}

const customField: Record<string, FieldDef> = {
  rate: { type: 'number', label: 'Rate', displayOrder: 1 },
  lines: {
    type: 'recordset',
    label: 'Lines',
    displayOrder: 7,
    recordDef: [
      { id: 'qty', type: 'number', label: 'Qty' },
      { id: 'note', type: 'text', label: 'Note', includeInFilters: false },
    ],
  },
  route: { type: 'mapRoute', label: 'Route', displayOrder: 9 },
}

describe('the base fields', () => {
  it.each([
    ['create', 'hidden', 'hidden', 'false'],
    ['filter', 'number', 'docpicker', 'false'],
    ['brixel', 'docpicker', 'docpicker', 'false'],
    ['view', 'label', 'docpicker', 'true'],
    ['close', 'label', 'docpicker', 'false'],
  ])('follow the context %s', (selTxn, idType, creatorType, readonlyExpr) => {
    const { field } = ask('fields', { selTxn })
    expect([field('id')?.type, field('createdBy')?.type, field('name')?.readonlyExpr]).toEqual([idType, creatorType, readonlyExpr])
  })

  it('stand before the custom fields, and follow the folder', () => {
    expect(ask('fields', {}, { customField }).fields.map(({ displayOrder }) => displayOrder)).toEqual([-4, -3, -2, -1, 1, 7, 9])
    expect(ask('fields', {}, { disableTxnDateSelection: true }).field('txnDate')?.visible).toBe(false)
    expect(ask('fields', {}, {}, 'employees').field('name')?.label).toBe('Login Name')
    expect(ask('fields', {}, {}, 'employees__7').field('name')?.label).toBe('Name')
  })
})

it('only overridden fields can be edited', () => {
  const { fields } = ask('fields', { overrideFields: { rate: true } }, { customField })
  expect(fields.filter(({ readonlyExpr }) => readonlyExpr === 'false').map(({ id }) => id)).toEqual(['rate'])
})

it('filters offer the columns of a record list one by one, and the creator', () => {
  const { ids, field } = ask('filterFields', { selTxn: 'filter' }, { customField })
  expect(ids).toEqual(['id', 'txnDate', 'name', 'createdBy', 'rate', 'attributes.customFields.lines.qty'])
  expect(field('attributes.customFields.lines.qty')?.label).toBe('Lines / Qty')
  expect(field('createdBy')?.readonlyExpr).toBe('false')
})

it('the filter editor numbers its own fields after the filters', () => {
  const { fields, ids, field } = ask('filterEditorFields', {}, { customField: { rate: { ...customField.rate, displayOrder: 7 } } })
  expect(ids.slice(-5)).toEqual(['orderBy', 'orderDir', 'template', 'listTemplate', 'gridTemplate'])
  expect(fields.slice(-5).map(({ displayOrder }) => displayOrder)).toEqual([8, 9, 10, 11, 12])
  expect(field('orderBy')?.source?.data).toContainEqual({ text: 'Rate', value: 'rate' })
  expect(ask('filterEditorFields').field('orderBy')?.displayOrder).toBe(1)
})

it('internal functions are no queries', () => {
  const query = library.queryDoctype(sampleBusiness({ folders: { visits: {} } }))
  for (const name of ['atxns', 'templateFields', 'currentFolderRow', 'checkTxnFn']) expect(query('visits', [{ [name]: 1 }])).toBeNull()
})
