import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { ask, ids, settings } from '../../testing/business'
import type { ReportValues } from './report-config'

const customField: Record<string, FieldDef> = {
  hours: { type: 'number', label: 'Hours', displayOrder: 1 },
  secret: { type: 'number', label: 'Secret', displayOrder: 2, includeInReports: false },
  lines: { type: 'recordset', label: 'Lines', displayOrder: 3, recordDef: [{ id: 'qty', type: 'number', label: 'Qty' }] },
  state: { type: 'select', label: 'State', displayOrder: 4 },
  place: { type: 'select', label: 'Place', displayOrder: 5, dataExpr: 'map(lines, [line], line)' },
  note: { type: 'text', label: 'Note', displayOrder: 6 },
}
const query = ask({ bsettings: settings({ folders: { folder: { visits: { templateId: 'tracking', customField } } } }) })

it('offers numbers to report on, and choices to analyse them by', () => {
  const values: ReportValues = { numerics: { id: true, hours: true }, aggBy: { hours: 'avg' } }
  const form = Object.fromEntries(query('visits', 'recordChartSettings', { values }).map((field) => [field.id, field]))
  expect(ids(form.numerics.data as FieldDef[])).toEqual(['id', 'hours', 'lines.qty'])
  expect(ids(form.enum1.source!.data as FieldDef[])).toEqual(['createdBy', 'state', 'place', 'note'])
  expect(values).toMatchObject({ aggBy: { id: 'count', hours: 'avg' }, title: 'Report on: Number of Records, Hours' })
  const forms = form.form.source!.data as { value: string }[]
  expect(forms.map(({ value }) => value)).toEqual(['graph', 'table'])
})

it('has a control beside the chart where there is something to choose from', () => {
  const controls = (enum1: string, enum2: string) => query('visits', 'reportFields', { config: { enum1, enum2 } })
  expect(controls('state', 'createdBy')).toMatchObject([
    { id: 'state', type: 'select', allowMultiple: true },
    { id: 'createdBy', type: 'docpicker', allowMultipleSelection: true },
  ])
  expect(controls('note', 'place').map(({ type }) => type)).toEqual(['hidden', 'hidden'])
})
