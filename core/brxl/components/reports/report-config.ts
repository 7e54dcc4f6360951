/**
 * The settings form of a statistical report: a chart, a map or a table that aggregates some fields of a folder (the numerics)
 * over time, analysed by up to two others.
 */
import type { FieldDef, QueryFn } from 'core/lib/vyx-doctypes'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { field, hidden, inFiltersAndReports, mapRoute, picker, section, select, toggle } from '../resources/field-builders'

/** What the form edits. It writes `title` and the two captions itself. */
export type ReportValues = {
  y?: string
  form?: string
  type?: string
  stacked?: boolean
  numerics?: Record<string, boolean> | null
  aggBy?: Record<string, string> | null
  enum1?: string | null
  enum2?: string | null
  title?: string
  labelEnum1?: string
  labelEnum2?: string
}

/** The two controls whose captions go into the report, and the numerics that make its title. */
interface ReportConfigParts {
  numerics: FieldDef
  enum1Def: FieldDef
  enum2Def: FieldDef
}

interface AnalysisChoices {
  first: FieldDef[]
  second: FieldDef[]
}

const reportTypes = { cumulative: 'Cumulative', rate: 'Rate', deltaRate: 'Change of Rate' }

const reportForms = { graph: 'Graphical', map: 'Map View', table: 'Tabular' }

const graphTypes = { line: 'Lines', area: 'Areas', column: 'Bars' }

const valueAggregations = {
  sum: 'Sum',
  avg: 'Average',
  count: 'Count',
  wff: 'First value in interval',
  wfl: 'Last value in interval',
}

const routeAggregations = {
  distanceInKms: 'Distance (Kms)',
  distanceInMiles: 'Distance (Miles)',
  timeSpent: 'Time Spent',
  visits: 'Visits',
}

const choose = (id: string, label: string, options: Record<string, string>) =>
  select(
    id,
    label,
    Object.entries(options).map(([value, text]) => ({ value, text })),
  )

/** Fields that a report can be on. */
export const getCustomReportOnFields: QueryFn<FieldDef[]> = () => () => reportOnFields()

export function reportOnFields(): FieldDef[] {
  const offered = { ...inFiltersAndReports, notnull: false }
  const documents = { service: 'vyxTrackingService', rowTemplateUrl: 'partials/tracking-row.html' }
  const pickedByName = { primaryFilterId: 'name', textFields: { name: true }, valueField: 'id' }
  return [
    picker('partners', 'Partners', {
      ...offered,
      displayOrder: 1,
      doctypeId: 'partners',
      source: { ...documents, doctypeId: 'partners' },
      ...pickedByName,
    }),
    mapRoute('route', 'GPS Route', { ...offered, displayOrder: 4, path: 'attributes.customFields.route' }),
    picker('employees.id', 'Team Members', {
      ...offered,
      displayOrder: 1,
      doctypeId: 'employees',
      allowMultipleSelection: true,
      source: { ...documents, doctypeId: 'employees', url: 'txn/list' },
      ...pickedByName,
    }),
  ]
}

/** `numericsData` are the fields that the report can be on. Refreshes title and captions in the `values` it is given. */
export const reportConfigFields: QueryFn<FieldDef[]> =
  () =>
  (inputs, { numericsData } = {}) => {
    const given = (inputs.values ?? {}) as ReportValues
    const values = withKeys(given)
    const choices = (numericsData ?? []) as FieldDef[]
    const isEmployees = inputs.doctypeId === 'employees'
    const isGraph = values.form === 'graph'
    const { first, second } = isEmployees ? employeeChoices(values) : analysisChoices(values, choices)
    const [firstCaption, secondCaption] =
      chosenNumerics(values).length > 1 ? ['Filter By', 'Analyze By'] : ['Analyze By', 'Further Analyze by']
    const byId = { textField: 'label', valueField: 'id' }

    const numerics = field('checkboxgroup', 'numerics', 'Report On', { data: choices, ...byId })
    const enum1Def = select('enum1', firstCaption, first, byId)
    const enum2Def = select('enum2', secondCaption, second, byId)
    Object.assign(given, reportTexts(values, { numerics, enum1Def, enum2Def }))

    return [
      choose('y', 'Report Type', reportTypes),
      choose('form', 'Report Form', reportForms),
      isGraph ? choose('type', 'Graph Type', graphTypes) : hidden('type', 'Graph Type'),
      isGraph ? toggle('stacked', 'Stacked Graph', { readonlyExpr: String(values.type !== 'column') }) : hidden('stacked', 'Stacked Graph'),
      numerics,
      section('aggBy', 'Aggregation Operation', isEmployees ? [routeAggregation()] : aggregations(values, choices), {
        path: '',
        textField: 'text',
        valueField: 'id',
      }),
      enum1Def,
      enum2Def,
    ]
  }

/** A form holds the chosen options whole. */
function withKeys({ aggBy, ...values }: ReportValues): ReportValues {
  const keyOf = (value: unknown) => (isPlainObject(value) ? (value.id ?? value.value) : value)
  const keysIn = (record: object) => Object.entries(record).map(([id, value]) => [id, id === 'numerics' ? value : keyOf(value)])
  return { ...Object.fromEntries(keysIn(values)), aggBy: aggBy && Object.fromEntries(keysIn(aggBy)) }
}

/** The report's title, and the captions of what it is analysed by. */
function reportTexts(values: ReportValues, { numerics, enum1Def, enum2Def }: ReportConfigParts): ReportValues {
  const labels = labelsById(numerics.data)
  const caption = (choice: FieldDef, id?: string | null) => `${choice.label} ${labelsById(choice.source?.data).get(id) ?? ''}`
  const chosen = chosenNumerics(values).map((id) => labels.get(id) ?? '')
  return {
    title: `Report on: ${chosen.join(', ')}`,
    labelEnum1: caption(enum1Def, values.enum1),
    labelEnum2: caption(enum2Def, values.enum2),
  }
}

function chosenNumerics({ numerics }: ReportValues): string[] {
  return Object.entries(numerics ?? {})
    .filter(([, chosen]) => chosen === true)
    .map(([id]) => id)
}

const labelsById = (fields: unknown) => new Map((fields as FieldDef[]).map(({ id, label }) => [id as string | null | undefined, label]))

/** What is reported on inside one recordset can be analysed by that recordset's columns; anything else by the record's own fields. */
function analysisChoices(values: ReportValues, choices: FieldDef[]): AnalysisChoices {
  if (!values.numerics) return { first: choices, second: choices }
  const chosen = chosenNumerics(values)
  const owners = new Set(choices.filter(({ id }) => chosen.includes(String(id))).map(({ recordsetId }) => recordsetId))
  const [recordsetId] = owners.size === 1 ? owners : []
  const ofRecord = choices.filter((choice) => !choice.recordsetId)
  if (!recordsetId) return { first: ofRecord, second: ofRecord }
  return {
    first: choices.filter((choice) => choice.recordsetId === recordsetId),
    second: choices.filter((choice) => !choice.recordsetId || choice.recordsetId === recordsetId),
  }
}

/** Employees are always reported on by their routes; only stays can be analysed by the partner visited. */
function employeeChoices({ aggBy }: ReportValues): AnalysisChoices {
  const [partners, , employees] = reportOnFields()
  const [aggregation] = Object.values(aggBy ?? {})
  return { first: [employees], second: aggregation === 'timeSpent' || aggregation === 'visits' ? [partners] : [] }
}

const routeAggregation = () => choose('route', 'GPS Route', routeAggregations)

function aggregations(values: ReportValues, choices: FieldDef[]): FieldDef[] {
  return chosenNumerics(values).map((id) => {
    const { label, type = '' } = choices.find((choice) => choice.id === id) ?? {}
    const isRoute = type === 'map-marker' || type === 'mapRoute'
    // The id itself may hold a dot.
    return { ...choose(id, label ?? '', isRoute ? routeAggregations : valueAggregations), path: `aggBy[${id}]` }
  })
}
