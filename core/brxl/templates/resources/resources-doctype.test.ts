import type { DataSourceDef, FieldDef, TxnDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { resourceInstances, storedKeys } from '../../components/resources/field-storing'
import { ask, ids, settings } from '../../testing/business'

const bsettings = settings({
  folders: {
    folder: {
      visits: {
        templateId: 'tracking',
        customField: {
          city: { type: 'select', label: 'City', datasource: 'cities', visibleExpr: 'row.x == 1', notnull: true, displayOrder: 1 },
          note: { type: 'text', label: 'Note', displayOrder: 2 },
          items: { type: 'recordset', label: 'Items', displayOrder: 3, recordDef: [{ id: 'qty', label: 'Qty', type: 'number' }] },
        },
        txn: { close: { id: 'close', label: 'Close' } },
      },
    },
  },
  resources: {
    datasource: {
      cities: { id: 'cities', label: 'Cities', data: [{ id: 'pune', label: 'Pune' }] },
      visits: { id: 'visits', doctypeId: 'visits' },
    },
  },
})

const query = ask({ bsettings })
const form = (values: Record<string, unknown>, selTxn = 'create') =>
  query('resources', 'fields', { selTxn, values, containerDoctypeId: 'visits' })

/** Every control of a form with the sheets opened. */
const controls = (fields: FieldDef[]): FieldDef[] =>
  fields.flatMap((field) => (field.type?.startsWith('propertysheet') ? controls(field.data as FieldDef[]) : [field]))
const control = (fields: FieldDef[], path: string) => controls(fields).find((field) => field.path === path) as FieldDef
const values = (field: FieldDef) => (field.source!.data as { value: string }[]).map(({ value }) => value)

describe('the form of a field', () => {
  it('offers thirteen types, each with a form for its options', () => {
    const types = values(control(form({}), 'type'))
    expect(types).toHaveLength(13)
    for (const type of types) expect(control(form({ type }), 'visibleExpr'), type).toBeDefined()
  })

  it('asks for three options that are not kept, and for no others', () => {
    const dropped = Object.keys(resourceInstances).flatMap((type) =>
      controls(form({ type }, 'instanceEdit'))
        .map(({ path = '' }) => path.split('.')[0]!)
        // It becomes the type.
        .filter((key) => key !== 'pickertype' && !storedKeys(type).includes(key))
        .map((key) => `${type}: ${key}`),
    )
    expect(dropped.sort()).toEqual([
      'media: allowMultiple',
      'media: datasource',
      'tel: placeholder',
      'text: placeholder',
      'textarea: placeholder',
    ])
  })

  it('fixes name and type of a stored field', () => {
    const stored = form({ id: 'city', type: 'select' }, 'instanceEdit')
    expect(stored.slice(0, 3).map(({ readonlyExpr }) => readonlyExpr)).toEqual(['true', undefined, 'true'])
    expect(values(stored[2])).toEqual(['unknown', 'select'])
  })

  it('stands without values, as the transaction engine asks for it', () => {
    expect(ids(query('resources', 'fields', { selTxn: 'brixel' }))).toEqual(['id', 'label', 'type', 'placeholder'])
  })

  it.each([
    ['switch', 'create', false, true],
    ['range', 'create', true, false],
    ['picker', 'create', true, true],
    ['switch', 'instanceEdit', true, true],
    ['switch', 'edit', false, false],
  ])('offers a %s on %s in reports: %s, in filters: %s', (type, selTxn, reports, filters) => {
    const fields = form({ type }, selTxn)
    expect([control(fields, 'includeInReports').defaults, control(fields, 'includeInFilters').defaults]).toEqual([reports, filters])
  })

  it("asks for a default with the stored field's own control, free of its rules", () => {
    const own = control(form({ id: 'city', type: 'select' }, 'instanceEdit'), 'defaults')
    expect(own).toMatchObject({ id: 'defaults', type: 'select', label: 'Default', visibleExpr: null, notnull: false })
    expect(own.source?.data).toHaveLength(1)
    expect(control(form({ type: 'select' }), 'defaults').type).toBe('text')
    expect(control(form({ type: 'number' }), 'defaults').type).toBe('number')
  })

  it('follows the chosen data source', () => {
    const textFields = (datasource: string) => values(control(form({ type: 'select', datasource }), 'textField'))
    expect(textFields('cities')).toEqual(['id', 'label'])
    expect(textFields('visits')).toEqual(expect.arrayContaining(['note', 'items.qty']))
    expect(textFields('gone')).toEqual([])
    expect(values(control(form({ type: 'docpicker' }, 'instanceEdit'), 'datasource'))).not.toContain('cities')
  })

  it('offers the fields of the folder that a stored picker picks from', () => {
    const picker = form({ id: 'site', type: 'docpicker', source: { doctypeId: 'visits' } }, 'instanceEdit')
    const offered = (path: string) => (control(picker, path).data as { value: string }[]).map(({ value }) => value)
    expect(offered('textFields')).toEqual(expect.arrayContaining(['city', 'note']))
    expect(offered('overrideFields.items')).toEqual(['qty'])
  })

  it('offers the transactions of the destination of a link', () => {
    const txns = (dest?: string) => ids(control(form({ type: 'link', dest }), 'txnId').source?.data as TxnDef[])
    expect(txns()).toEqual([])
    expect(txns('visits')).toContain('close')
  })

  it("shows the options of a record list's last column, also when that is a record list", () => {
    const columns = (recordDef: unknown[]) => control(form({ type: 'recordset', recordDef }), 'recordDef').recordDef as FieldDef[]
    expect(columns([{ type: 'text' }, { type: 'number' }])[3].id).toBe('numberdataEditor')
    expect(columns([{ type: 'recordset', recordDef: [] }])[3].id).toBe('placeholder')
    expect(columns([])[3].id).toBe('placeholder')
  })
})

describe('what is stored', () => {
  const post = (name: string, posted?: Record<string, unknown>) => query<FieldDef & DataSourceDef>('resources', name, { values: posted })

  it('takes the kind of a picker as the type of the field', () => {
    const picker = { label: 'Site', type: 'picker', pickertype: 'docpicker' }
    expect(post('postValue', picker)).toEqual({ label: 'Site', type: 'docpicker' })
    expect(post('postValue', { label: 'Site', type: 'picker' })).toBeNull()
    expect(() => post('postValue', { type: 'text' })).toThrow('control instance malformed, label not found')
  })

  it('is either the options of a data source or its folder', () => {
    const data = [{ id: 'a', label: 'A' }]
    expect(post('dsPostValue', { id: 'partnerGroups', data, doctypeId: 'visits' })).toEqual({
      id: 'partnerGroups',
      label: 'PartnerGroups',
      data,
    })
    const ofFolder = post('dsPostValue', { id: 'sites', label: 'all sites', data: [], doctypeId: 'visits' })
    expect(ofFolder.label).toBe('all sites')
    expect(Object.keys(ofFolder)).toEqual(['id', 'label', 'doctypeId', 'forceServerFetch', 'filters'])
  })

  it('is the name and value of a sequence', () => {
    expect(post('seqPostValue', { id: 'invoiceNo', value: 7 })).toEqual({ id: 'invoiceNo', label: 'InvoiceNo', value: 7 })
    expect(() => post('seqPostValue')).toThrow('cannot figure out post value for sequence')
  })
})
