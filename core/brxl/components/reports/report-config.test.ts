import { bindDoctypes, createDoctypes, type FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { ask, ids, settings } from '../../testing/business'
import { type ReportValues, reportConfigFields } from './report-config'

const numericsData: FieldDef[] = [
  { id: 'hours', label: 'Hours', type: 'number' },
  { id: 'route', label: 'Route', type: 'mapRoute' },
  { id: 'items.qty', label: 'Qty', type: 'number', recordsetId: 'items' },
  { id: 'items.rate', label: 'Rate', type: 'number', recordsetId: 'items' },
  { id: 'fines.sum', label: 'Fines', type: 'number', recordsetId: 'fines' },
]

function form(values: ReportValues, doctypeId = 'visits') {
  const fields = reportConfigFields({})({ doctypeId, values }, { numericsData })
  const byId = Object.fromEntries(fields.map((field) => [field.id, field]))
  const choices = (id: string) => ids(byId[id].source?.data as FieldDef[])
  return { byId, choices, aggregations: byId.aggBy.data as FieldDef[] }
}

const ofRecord = ['hours', 'route']

it.each([
  ['nothing set yet', undefined, ids(numericsData), ids(numericsData)],
  ['nothing chosen', { hours: false }, ofRecord, ofRecord],
  [
    'columns of one record list',
    { 'items.qty': true, 'items.rate': true },
    ['items.qty', 'items.rate'],
    [...ofRecord, 'items.qty', 'items.rate'],
  ],
  ['two record lists', { 'items.qty': true, 'fines.sum': true }, ofRecord, ofRecord],
  ['a column and a field of the record', { 'items.qty': true, hours: true }, ofRecord, ofRecord],
])('can be analysed by: %s', (_name, numerics, first, second) => {
  const { choices } = form({ numerics })
  expect(choices('enum1')).toEqual(first)
  expect(choices('enum2')).toEqual(second)
})

it('follows what is chosen', () => {
  const values: ReportValues = { numerics: { route: true, hours: true, 'items.qty': false }, enum1: 'hours', form: 'graph', type: 'line' }
  const { byId, aggregations } = form(values)
  expect(aggregations.map(({ id, source }) => [id, (source!.data as { value: string }[])[0].value])).toEqual([
    ['route', 'distanceInKms'],
    ['hours', 'sum'],
  ])
  expect(values).toMatchObject({ title: 'Report on: Route, Hours', labelEnum1: 'Filter By Hours', labelEnum2: 'Analyze By ' })
  expect(byId.stacked).toMatchObject({ type: 'switch', readonlyExpr: 'true' })
  expect(form({ form: 'map' }).byId.type.type).toBe('hidden')
})

it('follows a form, which holds the chosen options whole', () => {
  const chosen = (value: string) => ({ value, text: value }) as unknown as string
  const enum1 = { id: 'hours', label: 'Hours' } as unknown as string
  const values: ReportValues = { numerics: { hours: true }, enum1, form: chosen('graph'), type: chosen('column') }
  expect(form(values).byId.stacked).toMatchObject({ type: 'switch', readonlyExpr: 'false' })
  expect(values).toMatchObject({ labelEnum1: 'Analyze By Hours', form: { value: 'graph' } })
  expect(form({ aggBy: { route: chosen('visits') } }, 'employees').choices('enum2')).toEqual(['partners'])
})

it('reports on employees by their routes, and on stays by partner', () => {
  expect(ids(form({}, 'employees').aggregations)).toEqual(['route'])
  expect(form({ aggBy: { route: 'distanceInKms' } }, 'employees').choices('enum2')).toEqual([])
  expect(form({ aggBy: { route: 'visits' } }, 'employees').choices('enum2')).toEqual(['partners'])
})

const bsettings = settings({
  folders: { folder: { visits: { templateId: 'tracking', customField: { partners: { type: 'select', label: 'Firm', notnull: true } } } } },
})
const controls = (config: ReportValues, inputs = {}) => ask({ bsettings })('visits', 'reportFields', { config, ...inputs })

it('narrows a report by the fields it is analysed by', () => {
  expect(controls({})).toEqual([
    { id: 'enum1Dropdown', type: 'hidden' },
    { id: 'enum2Selected', type: 'hidden' },
  ])
  expect(controls({ enum1: 'partners', enum2: 'partners' })).toMatchObject([
    { type: 'select', label: 'Partners', path: '', notnull: false, displayOrder: 1 },
    { type: 'docpicker', visibleExpr: 'range == "1D"', displayOrder: 2 },
  ])
  expect(controls({ enum1: 'employees.id', enum2: 'employees.id' }).map(({ displayOrder }) => displayOrder)).toEqual([1, 2])
  expect(controls({ enum1: 'route' })[0]).toEqual({ label: 'GPS Route', path: '', displayOrder: 1, notnull: false })
})

it('narrows by partner only while the chart shows one day', () => {
  const { transpileFields, evaluateFields } = bindDoctypes(createDoctypes(), {})
  const isShown = (range: string) => {
    const fields = controls({ enum2: 'partners' })
    return evaluateFields('visits', fields, { row: { range }, transpiledFns: transpileFields('visits', fields) })[1].visible
  }
  expect([isShown('1D'), isShown('1M')]).toEqual([true, false])
})

it('tells the screen which control changed, where the screen wants to know', () => {
  const calls: string[] = []
  const diff = { 'result.enum1Dropdown': 5, 'result.enum2Selected': 7 }
  controls({}, { diff, row: { setEnum1Selected: () => calls.push('first') } })
  expect(calls).toEqual(['first'])
})
