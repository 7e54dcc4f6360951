import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { describe, expect, it } from 'vitest'
import { computed } from 'vue'
import { createRecordForm, InvalidForm, type RecordForm } from './record-form'
import { testFolder, turn } from './testing'

const path = (id: string) => `attributes.customFields.${id}`
const ownFields = (changes: Record<string, unknown>) => ({ attributes: { customFields: changes } })

const guard = { id: 7, name: 'Security Guard', attributes: { customFields: { price: 13000, uom: { id: 'Head', label: 'Head' } } } }
const gunman = { id: 8, name: 'Gunman', attributes: { customFields: { price: 21000, uom: { id: 'Head', label: 'Head' } } } }
const mill = { id: 3, name: 'North Mill', attributes: { customFields: {} } }

const order = () => ({
  id: 12,
  name: 'First order',
  txnDate: '2027-01-01T18:30:00.000Z',
  createdBy: [{ id: 2, name: 'admin' }],
  attributes: {
    customFields: {
      customerId: [mill],
      orderItems: [
        { productId: [guard], productQty: 2, productRate: 13000, productValue: 26000 },
        { productId: [gunman], productQty: 1, productRate: 21000, productValue: 21000 },
      ],
      orderAmount: 47000,
    },
  },
})

describe('what a save sends', () => {
  const age = { type: 'number', label: 'Age' }
  const site = { type: 'docpicker', label: 'Site', datasource: 'customerId' }
  const folder = testFolder('blank', { age, site, note: { type: 'text', label: 'Note' }, seen: { type: 'date', label: 'Seen' } })
  const stored = {
    id: 5,
    name: 'Visit',
    attributes: { customFields: { age: 30, note: 'calm', site: [mill], seen: '2027-01-01T18:30:00.000Z' } },
  }

  const cases: [string, (form: RecordForm) => void, unknown][] = [
    ['nothing was touched', () => {}, {}],
    ['a value was set back', (form) => [31, 30].forEach((value) => form.write(path('age'), value)), {}],
    ['a text was emptied', (form) => form.write(path('note'), ''), ownFields({ note: null })],
    ['a record was picked', (form) => form.write(path('site'), [{ ...mill, id: 4 }]), ownFields({ site: [4] })],
    ['a pick was taken back', (form) => form.write(path('site'), []), ownFields({ site: [] })],
    ['a control put its value in order', (form) => form.settle(path('site'), [{ ...mill, more: 1 }]), {}],
    ['a date names the same moment', (form) => form.write(path('seen'), new Date('2027-01-01T18:30:00.000Z')), {}],
    ['something without a field was written', (form) => form.write('attributes.preview', { a: 1 }), { attributes: { preview: { a: 1 } } }],
  ]
  it.each(cases)('%s', (_name, edit, sent) => {
    const form = createRecordForm({ folder, context: 'edit', row: stored })
    edit(form)
    expect(form.changes()).toEqual(sent)
    expect(form.hasChanges()).toBe(Object.keys(sent as object).length > 0)
  })

  it('goes on with what was entered in an earlier form, but for passwords', () => {
    const orders = testFolder('orders', { pin: { type: 'password', label: 'Pin' } })
    const before = createRecordForm({ folder: orders, context: 'edit', row: order() })
    before.write(path('orderItems[1].productQty'), 5)
    before.write('name', 'Second order')
    const { attributes, ...sent } = before.changes()
    before.write(path('pin'), '4711')
    const entered = JSON.parse(JSON.stringify(before.entered()))
    expect(JSON.stringify(entered)).not.toContain('4711')
    const form = createRecordForm({ folder: orders, context: 'edit', row: order(), entered })
    expect(form.hasChanges()).toBe(true)
    expect(form.changes()).toEqual({ attributes, ...sent })
  })

  it('sends lists whole, an emptied one too', () => {
    const form = createRecordForm({ folder: testFolder('orders'), context: 'edit', row: order() })
    form.write(path('orderItems[1].productQty'), 5)
    const { orderItems } = valuesOf<any>(form.changes())
    expect(orderItems).toMatchObject([
      { productId: [7], productQty: 2 },
      { productId: [8], productQty: 5 },
    ])
    form.write(path('orderItems'), [])
    expect(valuesOf<any>(form.changes()).orderItems).toEqual([])
  })

  it('tells what a list was like also when only a product in it got a price for this record', () => {
    const form = createRecordForm({ folder: testFolder('orders'), context: 'edit', row: order() })
    form.write('attributes.overrides', { [`${path('orderItems')}[1].productId[0]:8`]: ownFields({ price: 20000 }) })
    const before = form.valuesBefore(form.changes())
    expect(before).toMatchObject(ownFields({ orderItems: [{ productId: [7] }, { productId: [8] }] }))
  })

  it('sends a new record without the marks of a list, its defaults as a choice would store them', () => {
    const row = { type: 'employees', rowIndex: 3, _ident: '9', attributes: { customFields: { employeeName: 'Ravi' } } }
    const form = createRecordForm({ folder: testFolder('employees'), context: 'create', row })
    expect(form.record).toMatchObject(ownFields({ gender: { id: 'M', label: 'Male' }, pfDeduct: true }))
    expect(form.changes()).toMatchObject({ type: 'employees', ...ownFields({ employeeName: 'Ravi', gender: 'M' }) })
    expect(form.changes()).not.toHaveProperty('_ident')
  })

  it('goes on without the lines that were taken out', () => {
    const orders = testFolder('orders')
    const items = path('orderItems')
    const before = createRecordForm({ folder: orders, context: 'create', row: { attributes: { customFields: {} } } })
    for (const [at, productQty] of [3, 5].entries()) {
      before.write(items, [...(before.value<unknown[]>(items) ?? []), {}])
      before.write(`${items}[${at}].productQty`, productQty)
    }
    before.write(items, before.value<unknown[]>(items)!.slice(0, 1))
    const entered = JSON.parse(JSON.stringify(before.entered()))
    const form = createRecordForm({ folder: orders, context: 'create', row: { attributes: { customFields: {} } }, entered })
    expect(form.value(items)).toMatchObject([{ productQty: 3 }])
    expect(form.value(items)).toHaveLength(1)
  })

  it('sends only what was entered for several records', () => {
    const row = { id: [5, 6], name: 'Visit', attributes: { customFields: { age: 30 } } }
    const form = createRecordForm({ folder, context: 'edit', row })
    expect(form.value(path('age'))).toBeUndefined()
    form.write(path('site'), [])
    form.write(path('note'), 'both')
    expect(form.changes()).toEqual(ownFields({ note: 'both' }))
  })
})

describe('computing and checking', () => {
  const folder = testFolder('blank', {
    age: { type: 'number', label: 'Age', validExpr: 'age > 17', validFailMsg: 'Only adults' },
    nick: { type: 'text', label: 'Nick', visibleExpr: 'age > 17', validExpr: 'nick != null', validFailMsg: 'A nick is missing' },
    double: { type: 'number', label: 'Double', readonlyExpr: 'true', expr: 'double = age * 2' },
  })
  const open = (age: number, save?: () => Promise<unknown>) =>
    createRecordForm({ folder, context: 'edit', row: { id: 1, ...ownFields({ age, nick: 'x', double: age * 2 }) }, save })
  const field = (form: RecordForm, id: string) => form.fields.find((each) => each.id === id)!

  it('computes once a turn is over, while somebody is typing only with the next edit', async () => {
    const form = open(20)
    const nick = field(form, 'nick')
    form.write(path('age'), 10, 'typing')
    await turn()
    expect(form.value(path('double'))).toBe(40)
    form.write('name', 'Visit')
    await turn()
    expect(form.value(path('double'))).toBe(20)
    expect([nick.visible, field(form, 'age').valid]).toEqual([false, false])
    expect(field(form, 'nick')).toBe(nick)
  })

  it('opens a new form calm, and finds nothing wrong before something is entered or saved', async () => {
    const openNew = () => createRecordForm({ folder, context: 'create' })
    const [typed, saved] = [openNew(), openNew()]
    const isValid = (form: RecordForm) => field(form, 'age').valid
    expect([typed, saved].map(isValid)).toEqual([true, true])
    typed.write(path('nick'), 'Ravi')
    await turn()
    await expect(saved.save()).rejects.toThrow('Errors: Only adults')
    expect([typed, saved].map(isValid)).toEqual([false, false])
  })

  it('counts what was just typed, names all faults, and lets hidden fields be', async () => {
    let saves = 0
    const form = open(20, async () => saves++)
    form.write(path('nick'), null, 'typing')
    const failure: unknown = await form.save().catch((error) => error)
    expect(failure).toBeInstanceOf(InvalidForm)
    expect((failure as Error).message).toBe('Please fix the following Errors: A nick is missing')
    form.write(path('age'), 12, 'typing')
    await expect(form.save()).rejects.toThrow('Errors: Only adults')
    form.write(path('nick'), 'Ravi', 'typing')
    form.write(path('age'), 18, 'typing')
    await form.save()
    expect(saves).toBe(1)
  })

  it('saves once at a time, keeps what was entered meanwhile, and everything after a failure', async () => {
    let answer = { resolve: (_value?: unknown) => {}, reject: (_error: Error) => {} }
    let saves = 0
    const form = open(20, () => {
      saves++
      return new Promise((resolve, reject) => (answer = { resolve, reject }))
    })
    form.write(path('age'), 21)
    const saving = Promise.all([form.save(), form.save()])
    await turn()
    form.write('name', 'Typed meanwhile')
    answer.resolve()
    await saving
    expect(saves).toBe(1)
    expect(form.changes()).toEqual({ name: 'Typed meanwhile' })

    const refused = form.save()
    answer.reject(new Error('Not today'))
    await expect(refused).rejects.toThrow('Not today')
    expect(form.changes()).toEqual({ name: 'Typed meanwhile' })
    form.write(path('age'), 20)
    expect(form.changes()).toMatchObject(ownFields({ age: 20 }))
  })

  it('takes over a saved record except for what was edited here', () => {
    const form = open(20)
    form.write('name', 'Mine')
    form.takeOver({ id: 1, name: 'Theirs', ...ownFields({ age: 40, nick: 'new', double: 80 }) })
    expect(form.record).toMatchObject({ name: 'Mine', ...ownFields({ age: 40, nick: 'new' }) })
    expect(form.changes()).toEqual({ name: 'Mine' })
  })
})

describe('lines', () => {
  const columnsOf = (form: RecordForm) => form.fields.find(({ id }) => id === 'orderItems')!.recordDef!
  const lines = (form: RecordForm) => form.value<any[]>(path('orderItems'))!
  const open = () => createRecordForm({ folder: testFolder('orders'), context: 'edit', row: order() })

  it('edits a line where it stands and computes the whole order', async () => {
    const form = open()
    const line = form.part(path('orderItems[0]'), columnsOf(form), { keepsChanges: true })
    expect(line.fields.map((field) => field.path)).toContain(path('orderItems[0].productQty'))
    line.write(path('orderItems[0].productQty'), 4)
    await turn()
    expect(lines(form)[0].productQty).toBe(4)
    await line.save()
    expect(form.hasChanges()).toBe(true)
  })

  it('takes an added line back, with the edits that belong to it and no others', () => {
    const form = open()
    form.write('name', 'Renamed')
    const before = structuredClone(lines(form))
    const line = form.part(path('orderItems[2]'), columnsOf(form), { isAdded: true })
    expect(lines(form)).toHaveLength(3)
    line.write(path('orderItems[2].productQty'), 9)
    line.write(path('orderItems[0].productQty'), 9)
    line.undo()
    line.close()
    expect(lines(form)).toEqual(before)
    expect(form.changes()).toEqual({ name: 'Renamed' })
  })

  it('sends no choice for an option that a text made without a key', () => {
    const contractItems = [{ qty: 1, uom: { id: null } }]
    const form = createRecordForm({ folder: testFolder('contracts'), context: 'create', row: ownFields({ contractItems }) })
    expect(valuesOf<any>(form.changes()).contractItems[0].uom).toBeNull()
  })

  it('offers each contract line the sites of the customer and the shifts of its own site', () => {
    const shift = (site: string, shiftCode: string) => ({ locationCode: { id: site, name: site }, shiftCode })
    const customer = {
      id: 3,
      ...ownFields({
        locationItems: [{ locationCode: 'gate' }, { locationCode: 'yard' }],
        shiftItems: [shift('gate', 'day'), shift('yard', 'night')],
      }),
    }
    const site = (id: string) => ({ locationCode: { id, name: id } })
    const row = { id: 9, ...ownFields({ customerId: [customer], contractItems: [site('gate'), site('yard')] }) }
    const form = createRecordForm({ folder: testFolder('contracts'), context: 'edit', row })
    const columns = form.fields.find(({ id }) => id === 'contractItems')!.recordDef!
    const offered = (index: number) => {
      const line = form.part(path(`contractItems[${index}]`), columns)
      const options = (id: string) =>
        (line.fields.find((field) => field.id === id)!.source!.data as { id: string }[]).map((option) => option.id)
      return [options('locationCode'), options('shiftCode')]
    }
    expect([offered(0), offered(1)]).toEqual([
      [['gate', 'yard'], ['day']],
      [['gate', 'yard'], ['night']],
    ])
  })
})

describe('a new definition', () => {
  const folder = { ...testFolder('blank'), ref: { doctypeId: 'resources', shared: false } }
  const start = () =>
    createRecordForm({ folder, context: 'create', inputs: { containerDoctypeId: 'blank' }, record: {}, save: async (form) => form.record })

  it('opens with the options of the preset type, and keeps presets that nobody looked at', async () => {
    const form = start()
    expect(form.fields.map(({ label }) => label)).toEqual(['Name', 'Display Name', 'Field Type', 'Options'])
    expect(form.fields[3]!.id).toBe('textdataEditor')
    expect(await form.save()).toMatchObject({ includeInReports: false, includeInFilters: true })
  })

  it('takes the presets of the type that was chosen last', async () => {
    const form = start()
    form.write('type', { text: 'Range', value: 'range' })
    await turn()
    expect(await form.save()).toMatchObject({ includeInReports: true, includeInFilters: false })
  })
})

it('tells a view of an entry about a change further down', () => {
  const parts = { type: 'recordset', label: 'Parts', recordDef: [{ id: 'part', type: 'text' }] }
  const folder = testFolder('blank', { lines: { type: 'recordset', label: 'Lines', recordDef: [{ id: 'parts', ...parts }] } })
  const form = createRecordForm({ folder, row: { id: 1, ...ownFields({ lines: [{ parts: [{ part: 'Tile' }] }] }) } })
  const shown = computed(() => form.value<any>(`${path('lines')}[0]`).parts[0].part)
  expect(shown.value).toBe('Tile')
  form.write(`${path('lines')}[0].parts[0].part`, 'Slate')
  expect(shown.value).toBe('Slate')
})

it('shows whoever may only read an invoice what it was saved with, also when he may not see its contract', () => {
  const figures = { serviceChargeRate: 8, netPayable: 12_744 }
  const invoiceItems = [{ dailyRate: 1000, attendanceDays: 10 }]
  const customFields = { ...figures, month: { id: '08' }, year: { id: '2026' }, workingDays: 30, contractId: [{ id: 4 }], invoiceItems }
  const row = { id: 5, attributes: { customFields } }
  const { value } = createRecordForm({ folder: testFolder('invoices'), context: 'view', row })
  // A figure that came to the folder later is computed.
  expect(value('attributes.customFields')).toMatchObject({ ...figures, invoiceItems, totalProductsAmount: 10_000 })
})

it('clears what is open, and nothing in a locked section', () => {
  const section = (id: string, readonly: boolean) => ({ id, type: 'propertysheet', readonly, data: [{ id: 'note', type: 'text' }] })
  const form = createRecordForm({
    fields: [section('open', false), section('locked', true)],
    record: { open: { note: 'a' }, locked: { note: 'b' } },
  })
  form.part('open', []).clear()
  expect(form.record).toEqual({ open: { note: null }, locked: { note: 'b' } })
})

it('locks the id by which a stored record is saved, also where its form would let it be typed', () => {
  const id = { id: 'id', type: 'number' }
  const isLocked = (options: object) => createRecordForm({ fields: [id], ...options }).isLocked(id)
  expect([isLocked({ row: { id: 7 } }), isLocked({ context: 'create', row: {} }), isLocked({ context: 'filter', record: {} })]).toEqual([
    true,
    false,
    false,
  ])
})

it('keeps the names of a definition when everything else is cleared', () => {
  const fields = ['id', 'label', 'type', 'visibleExpr'].map((id) => ({ id, type: 'text' }))
  const form = createRecordForm({ fields, record: { id: 'state', label: 'State', type: 'text', visibleExpr: 'true' } })
  form.part('', []).clear()
  expect(form.record).toEqual({ id: 'state', label: 'State', type: 'text', visibleExpr: null })
})
