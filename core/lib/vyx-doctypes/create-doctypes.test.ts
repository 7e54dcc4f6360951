import { createDoctypes, type FieldDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { businessId, sampleBusiness } from './testing/business'

const library = createDoctypes()

const args = sampleBusiness({
  folders: {
    visits: {
      customField: {
        customer: { type: 'docpicker', label: 'Customer', datasource: 'customers' },
        remarks: { type: 'text', label: 'Remarks' },
        stops: { type: 'recordset', label: 'Stops', recordDef: [{ id: 'site', type: 'docpicker', label: 'Site', datasource: 'sites' }] },
      },
      referencePaths: [{ type: 'docpicker', path: 'createdBy' }],
    },
    customers: { customField: { city: { type: 'text', label: 'City' } } },
    unfinished: { templateId: '' },
  },
  resources: { datasource: { customers: { id: 'customers', doctypeId: 'customers' }, sites: { id: 'sites', doctypeId: 'sites' } } },
})

describe('queries', () => {
  const ask = library.queryDoctype(args)

  it('reach the kind of the folder, and give null where it has no such query', () => {
    expect(ask('visits', [{ clientConfig: '$config', fields: 1 }])).toMatchObject({ partials: { list: 'tracking-list.html' } })
    expect(ask('visits', [{ constructor: 1 }])).toBeNull()
    expect(ask('nowhere', [{ fields: 1 }])).toBeNull()
    expect(ask('constructor', [{ fields: 1 }])).toBeNull()
  })

  it('take the first key of each data row, the last one wins, and nobody replaces the doctype id', () => {
    const idType = (data: Parameters<typeof ask>[2]) => ask<FieldDef[]>('visits', [{ fields: 1 }], data)?.[0].type
    expect(idType([[{ selTxn: 'filter' }], [{ selTxn: 'create', row: 1 }], [{ doctypeId: 'customers' }]])).toBe('hidden')
    expect(idType([{ selTxn: 'filter' }, { values: {} }])).toBe('number')
    expect(ask<FieldDef[]>('visits', [{ fields: 1 }], [[{ doctypeId: 'customers' }]])?.map(({ id }) => id)).toContain('remarks')
  })

  it('answer the same through a doctype that was found before', () => {
    const doctype = library.getDoctype(args)('visits')
    expect(library.recalcDoctype({ businessId })(doctype, [{ serverConfig: 1 }])).toEqual(ask('visits', [{ serverConfig: 1 }]))
    expect(library.getDoctype(args)('nowhere')).toEqual({ id: 'nowhere', rules: [], queries: {} })
  })
})

it('reads settings that are missing at any level as empty', () => {
  expect(library.getBsettings({})('resources', 'report')).toEqual({})
  expect(library.getBsettings(args)('folders', 'folder', 7)).toEqual({})
  expect(library.getDocTemplateId(args)(['visits', 'unfinished', 'users'])).toEqual(['tracking', 'unfinished', 'users'])
  expect(library.getReferencePaths(args)('users')).toBeUndefined()
})

it('finds the picked records of a record, also in each line of its lists', () => {
  const record = { createdBy: [{ id: 3 }], empty: [], stops: [{ site: [{ id: 7 }] }, { site: [] }, { site: [{ id: 9 }] }] }
  const references = library.getReferences(args)(record, [
    { type: 'docpicker', path: 'createdBy' },
    { type: 'docpicker', path: 'empty' },
    { type: 'recordset', rsPath: 'stops', path: 'stops[{rowIndex}].site' },
    { type: 'recordset', rsPath: 'nothing', path: 'nothing[{rowIndex}].site' },
  ])
  expect(references).toEqual({ createdBy: [{ id: 3 }], 'stops[0].site': [{ id: 7 }], 'stops[2].site': [{ id: 9 }] })
})

it.each([
  ['customer', true],
  ['customer[0].city', true],
  ['customer[0].nothing', false],
  ['customer.city', false],
  ['remarks.length', false],
  ['stops[{rowIndex}].site', true],
  ['stops[0].nothing', false],
  // The folder behind this source does not exist.
  ['stops[0].site[0].name', false],
])('a path through real fields: %s is %s', (path, valid) => {
  expect(library.isReferencePathValid(args)('visits', path)).toBe(valid)
})
