import { createDoctypes, type DoctypeArgs, type FieldDef } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { describe, expect, it } from 'vitest'
import { customFields, filterFieldsByActiveModules } from './custom-fields'

const library = createDoctypes()
const listed = (args: DoctypeArgs, inputs = {}) => customFields(library).getCustomFields(args)({ doctypeId: 'visits', ...inputs })

function fieldsOf(customField: Record<string, FieldDef | null>, datasource = {}, mayChange = false) {
  const fields = listed(sampleBusiness({ folders: { visits: { customField } }, resources: { datasource }, mayChange }))
  return Object.fromEntries(fields.map((field) => [field.id as string, field]))
}

const orderOf = (customField: Record<string, FieldDef | null>) => Object.keys(fieldsOf(customField))

describe('order', () => {
  const at = (displayOrder?: number): FieldDef => ({ type: 'text', label: 'x', displayOrder })

  it('follows the display order, then the order of storing', () => {
    expect(orderOf({ c: at(2), a: at(3), b: at(1), link2: at(-32), link1: at(-32) })).toEqual(['link2', 'link1', 'b', 'c', 'a'])
  })

  it('puts a field without one right after the field that is stored before it, and leaves out a deleted one', () => {
    expect(orderOf({ first: at(), c: at(2), next: at(), gone: null, a: at(1) })).toEqual(['first', 'a', 'c', 'next'])
  })
})

describe('a resolved field', () => {
  it('lays what is stored over the defaults of its type, a null included', () => {
    expect(fieldsOf({ rate: { type: 'number', label: 'Rate', validFailMsg: null } }).rate).toMatchObject({
      id: 'rate',
      path: 'attributes.customFields.rate',
      format: '%.2f',
      validFailMsg: null,
    })
  })

  it('belongs to its caller', () => {
    const args = sampleBusiness({
      folders: { visits: { customField: { a: { type: 'select', label: 'A', source: { data: [{ id: 1 }] } } } } },
    })
    const source = listed(args)[0].source as { data: unknown[] }
    source.data.length = 0
    expect(listed(args)[0].source).toEqual({ data: [{ id: 1 }] })
  })

  it('of a type that does not exist is left out, and so is such a column', () => {
    const fields = fieldsOf({
      odd: { type: 'hologram', label: 'Odd' },
      none: { label: 'None' },
      lines: {
        type: 'recordset',
        label: 'Lines',
        recordDef: [
          { id: 'x', type: 'constructor' },
          { id: 'qty', type: 'number' },
        ],
      },
    })
    expect(Object.keys(fields)).toEqual(['lines'])
    expect(fields.lines.recordDef?.map(({ id }) => id)).toEqual(['qty'])
  })
})

describe('options', () => {
  const sources = {
    kinds: { id: 'kinds', data: [{ id: 'a', label: 'A' }] },
    named: { id: 'named', data: [{ id: 'a', name: 'A' }] },
    staff: { id: 'staff', doctypeId: 'visits', filters: 'true' },
    fetched: { id: 'fetched', doctypeId: 'visits', forceServerFetch: true },
  }

  it.each([
    ['kinds', 'label'],
    ['named', 'name'],
  ])('a select over %s shows their %s', (datasource, textField) => {
    expect(fieldsOf({ kind: { type: 'select', label: 'Kind', datasource } }, sources).kind.textField).toBe(textField)
  })

  it('come through the service of the folder, or only from its route', () => {
    const fields = fieldsOf(
      { a: { type: 'docpicker', label: 'A', datasource: 'staff' }, b: { type: 'select', label: 'B', datasource: 'fetched' } },
      sources,
    )
    expect(fields.a).toMatchObject({
      doctypeId: 'visits',
      source: { filters: 'true', url: '/tracking/list', service: 'vyxTrackingService', rowTemplateUrl: 'partials/tracking-row.html' },
    })
    expect(fields.b.source).toEqual({ ...sources.fetched, url: '/tracking/list' })
  })

  it('of a kind without a source of its own come from the list route of that kind', () => {
    const groups = { groups: { id: 'groups', doctypeId: 'groups' } }
    expect(fieldsOf({ a: { type: 'select', label: 'A', datasource: 'groups' } }, groups).a.source).toMatchObject({
      url: '/txn/list',
      service: 'vyxGroupsService',
      rowTemplateUrl: 'partials/groups-row.html',
    })
  })

  it('are none where the source was deleted, also not the records of the own folder', () => {
    const picker = fieldsOf({ a: { type: 'docpicker', label: 'A', datasource: 'gone' } }).a
    expect(picker.source).toEqual({ data: [] })
    expect(picker.doctypeId).toBeUndefined()
  })

  it('of a picker without a source are the records of its own folder, but not inside a record list', () => {
    const picker: FieldDef = { id: 'p', type: 'docpicker', label: 'P', textFields: { name: false, code: false } }
    const fields = fieldsOf({ p: picker, lines: { type: 'recordset', label: 'Lines', recordDef: [picker] } })
    expect(fields.p).toMatchObject({ doctypeId: 'visits', textFields: { name: true } })
    expect(fields.lines.recordDef?.[0].doctypeId).toBeUndefined()
  })

  it('never cross from one business to another', () => {
    const field: FieldDef = { type: 'select', label: 'Kind', datasource: 'kinds' }
    expect(fieldsOf({ kind: field }, sources, false).kind.source?.data).toHaveLength(1)
    expect(fieldsOf({ kind: field }, {}, false).kind.source?.data).toHaveLength(0)
  })
})

it('reads definitions of the earlier form', () => {
  const old = (type: string, instanceBindings: object) => ({ query: [{ [`${type}Def`]: 1 }], data: [[{ instanceBindings }]] }) as FieldDef
  const args = sampleBusiness({
    folders: {
      visits: { customField: { size: old('select', { label: 'Size' }), lines: old('recordset', { label: 'Lines', recordDef: [{}] }) } },
    },
  })
  const reference = { data: [[{ bindings: { textField: 'shown', valueField: 'other' } }, { $bind: [['shown'], ['label']] }]] }
  const bsettings = frozen({ ...args.bsettings, resources: { ...args.bsettings?.resources, field: { size: reference } } })
  const [size, lines] = listed({ ...args, bsettings })
  expect(size).toMatchObject({ type: 'select', label: 'Size', textField: 'label', valueField: 'id' })
  expect(lines).toMatchObject({ type: 'recordset', recordDef: [] })
})

it('drops fields whose folders are all switched off', () => {
  const fields = [{ id: 'name' }, { id: 'stock' }]
  const remaining = (enabled: boolean) =>
    filterFieldsByActiveModules(sampleBusiness({ folders: { purchase: { enabled } } }))({
      doctypeId: 'products',
      fields,
      fieldsByFolders: { stock: ['inventory', 'purchase'] },
    }).map(({ id }) => id)
  expect(remaining(true)).toEqual(['name', 'stock'])
  expect(remaining(false)).toEqual(['name'])
})
