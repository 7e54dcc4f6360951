import { compiledFolder, createDoctypes, type FieldDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'
import { sampleBusiness } from './testing/business'

const library = createDoctypes()

const args = sampleBusiness({
  folders: {
    gateLog: {
      customField: {
        hours: { type: 'number', label: 'Hours' },
        rate: { type: 'number', label: 'Rate' },
        amount: { type: 'number', label: 'Amount', expr: 'amount = hours * rate', readonlyExpr: 'true' },
        shift: { type: 'text', label: 'Shift', readonlyExpr: 'shift = "night"', validExpr: 'hours = 8; shift = "night"' },
        lamp: { type: 'text', label: 'Lamp', visibleExpr: 'shift == "night"' },
        post: { type: 'select', label: 'Post', dataExpr: 'if(shift == "night", nightPosts, dayPosts)' },
        nightPosts: { type: 'text', label: 'Posts by night' },
        dayPosts: { type: 'text', label: 'Posts by day' },
        lines: {
          type: 'recordset',
          label: 'Lines',
          recordDef: [
            { id: 'item', type: 'text', label: 'Item' },
            { id: 'size', type: 'text', label: 'Size', visibleExpr: 'map(lines, [line], line.item == "boots")' },
            { id: 'colour', type: 'select', label: 'Colour', dataExpr: 'map(lines, [line], line.colours)' },
          ],
        },
      },
    },
  },
})

function formOf(values: Record<string, unknown>, inputs = {}) {
  const fields = library.queryDoctype(args)<FieldDef[]>('gateLog', [{ fields: 1 }], [[{ selTxn: 'edit' }]]) ?? []
  const row = { attributes: { customFields: values } }
  const transpiledFns = compiledFolder(library, args)('gateLog', 'edit').customField
  library.evaluateFields(args)('gateLog', fields, { row, transpiledFns, ...inputs })
  const field = (id: string) => fields.find((each) => each.id === id) as FieldDef
  return { values, field, fields, column: () => field('lines').recordDef?.[1] as FieldDef }
}

describe('a form', () => {
  it('compares where a rule would write', () => {
    const day = formOf({ hours: 10, shift: 'day' })
    expect(day.values).toMatchObject({ hours: 10, shift: 'day' })
    expect(day.field('shift')).toMatchObject({ readonly: false, valid: false })
    expect(formOf({ shift: 'night' }).field('shift')).toMatchObject({ readonly: true, valid: true })
  })

  it('computes values, and shows fields and options by what was chosen', () => {
    const posts = { nightPosts: ['North'], dayPosts: ['South', 'West'] }
    const night = formOf({ hours: 8, rate: 50, shift: 'night', ...posts })
    expect(night.values.amount).toBe(400)
    expect(night.field('lamp').visible).toBe(true)
    expect(night.field('post').source?.data).toEqual(['North'])
    const day = formOf({ shift: 'day', ...posts })
    expect(day.field('lamp').visible).toBe(false)
    expect(day.field('post').source?.data).toEqual(['South', 'West'])
  })

  it('refills options in place, without touching the list of the record they came from', () => {
    const values: Record<string, unknown> = { shift: 'night', nightPosts: ['North'], dayPosts: ['South'] }
    const { fields, field } = formOf(values)
    const offered = field('post').source?.data
    values.shift = 'day'
    const transpiledFns = compiledFolder(library, args)('gateLog', 'edit').customField
    library.evaluateFields(args)('gateLog', fields, { row: { attributes: { customFields: values } }, transpiledFns })
    expect(field('post').source?.data).toBe(offered)
    expect(offered).toEqual(['South'])
    expect(values.nightPosts).toEqual(['North'])
  })

  it('locks or hides a field whose rule fails, and nothing else', () => {
    const broken: FieldDef = { id: 'broken', type: 'text', visibleExpr: 'nobody contains 5', readonlyExpr: '"yes"' }
    const fields = [broken, { id: 'other', type: 'text', visible: false }]
    const transpiledFns = library.transpileFields(args)('gateLog', fields)
    library.evaluateFields(args)('gateLog', fields, { row: {}, transpiledFns })
    expect(fields[0]).toMatchObject({ visible: false, readonly: true, valid: true })
    expect(fields[1]).toMatchObject({ visible: false, readonly: false, valid: true })
  })

  it('is locked as a whole while viewing', () => {
    const { fields, column } = formOf({}, { selTxn: 'view' })
    expect([...fields, column()].every(({ readonly }) => readonly === true)).toBe(true)
  })

  it('leaves excluded properties alone', () => {
    expect(formOf({}, { excludeProps: ['validExpr'] }).field('hours')).not.toHaveProperty('valid')
  })
})

it.each([
  [['boots', 'cap', 'boots'], 1, false],
  [['boots', 'cap', 'boots'], 2, true],
  [['boots', 'cap', 'boots'], undefined, false],
  [['boots', 'boots'], undefined, true],
  [[], undefined, false],
])('a column over the lines %j, line %s being edited, is visible: %s', (items, editIdx, visible) => {
  const { column } = formOf({ lines: items.map((item) => ({ item })) }, { editIdx })
  expect(column().visible).toBe(visible)
})

it('a column offers the options of the open line, which other lines cannot spoil', () => {
  const offered = (editIdx?: number) =>
    formOf({ lines: [{ colours: ['red'] }, { colours: ['blue'] }, null] }, { editIdx }).field('lines').recordDef?.[2]
  expect([0, 1, 2, undefined].map((line) => offered(line)?.source?.data)).toEqual([['red'], ['blue'], undefined, undefined])
})

describe('compiling', () => {
  const compile = library.transpileFields(args)

  it('gives functions by the key of the field, and none for blank texts', () => {
    const columns = [{ id: 'qty', type: 'number', validExpr: 'true' }]
    const compiled = compile('gateLog', [
      { id: 'items', type: 'recordset', expr: '  ', recordDef: columns },
      { id: 'note', path: 'attributes.note', type: 'text', visibleExpr: 'true' },
    ])
    expect(Object.keys(compiled)).toEqual(['items.qty', 'attributes.note'])
  })

  it('stops at a text that cannot be read', () => {
    expect(() => compile('gateLog', [{ id: 'a', type: 'text', validExpr: 'a &&' }])).toThrow(/^compile error : /)
  })

  it('keeps permissions by transaction', () => {
    const txns = { create: { id: 'create', permissions: '' }, close: { id: 'close', permissions: 'true' } }
    expect(Object.keys(library.transpileTxns(args)('gateLog', [], txns))).toEqual(['close'])
  })
})
