/** Charts of a folder's own records: how many there are, and what stands in their fields. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { customFields } from '../resources/custom-fields'
import { type ReportValues, reportConfigFields } from './report-config'

/** The number of records is a chart on their ids. */
const records: FieldDef = { id: 'id', label: 'Number of Records', type: 'number' }

const countable = ['number']
/** By what records can be told apart. */
const groupable = ['docpicker', 'select', 'switch', 'text']
const narrowing = ['docpicker', 'select']

/** All that such a chart can be on, or be analysed by. */
export function recordChartFields(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) =>
    ({ doctypeId }) => {
      const creator = filterFields(vyxDoctypes, args, doctypeId).filter(({ id }) => id === 'createdBy')
      const own = customFields(vyxDoctypes).getCustomFields(args)({ doctypeId }).filter(isReported).flatMap(withColumns)
      const offered = ofTypes([...countable, ...groupable], [...creator, ...own])
      return [records, ...offered.filter(({ recordsetId }) => !recordsetId), ...offered.filter(({ recordsetId }) => recordsetId)]
    }
}

/** The form of its settings, which begins with what it is on. What is ticked gets its usual operation in the `values`. */
export function recordChartSettings(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) => (inputs) => {
    const values = (inputs.values ?? {}) as ReportValues
    values.aggBy = { ...usualOperations(values), ...values.aggBy }
    const numericsData = recordChartFields(vyxDoctypes)(args)(inputs)
    // The form of employees is one of their ways.
    const form = reportConfigFields(args)({ ...inputs, doctypeId: '', values }, { numericsData })
    const hasPosition = customFields(vyxDoctypes).fieldDef(args)({ ...inputs, fieldId: 'location' }).type === 'location'
    const [type, shape, graph, isStacked, ...content] = form.map((field) => narrowed[field.id ?? '']?.(field) ?? field)
    return [...content, type, hasPosition ? shape : withOptions(shape, ({ value }) => value !== 'map'), graph, isStacked]
  }
}

/** A control beside the chart for one of the fields that it is analysed by. Any number of choices can be made. */
export function recordChartFilter(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, id: string): FieldDef | undefined {
  // The charts that come with Attendance are of one type each.
  if (doctypeId === 'attendance' && id === 'attendanceType') return undefined
  // Options that are worked out from the record are none where there is no record.
  const offered = ofTypes(narrowing, filterFields(vyxDoctypes, args, doctypeId)).filter(({ dataExpr }) => !dataExpr)
  const field = offered.find((each) => [id, `attributes.customFields.${id}`].includes(fieldPath(each)))
  return field && { ...field, id, path: '', allowMultipleSelection: true, allowMultiple: true, visibleExpr: null, notnull: false }
}

const filterFields = (vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string) =>
  askFolder<FieldDef[]>(vyxDoctypes, args, doctypeId, 'filterFields', { selTxn: 'filter' }) ?? []

const isReported = ({ includeInReports }: FieldDef) => includeInReports !== false

/** A list stands for its columns. */
function withColumns(field: FieldDef): FieldDef[] {
  if (field.type !== 'recordset') return [field]
  const columns = (field.recordDef ?? []).filter(isReported)
  return columns.map((column) => ({
    ...column,
    id: `${field.id}.${column.id}`,
    label: `${field.label} / ${column.label}`,
    recordsetId: field.id,
  }))
}

const ofTypes = (types: string[], fields: unknown) => (fields as FieldDef[]).filter(({ type = '' }) => types.includes(type))

function usualOperations({ numerics }: ReportValues): Record<string, string> {
  const ticked = Object.entries(numerics ?? {}).filter(([, isOn]) => isOn === true)
  return Object.fromEntries(ticked.map(([id]) => [id, id === records.id ? 'count' : 'sum']))
}

/** A select that offers less. */
function withOptions(field: FieldDef, isOffered: (option: FieldDef) => boolean): FieldDef {
  const options = field.source?.data as FieldDef[]
  return { ...field, source: { ...field.source, data: options.filter(isOffered) } }
}

const groups = (field: FieldDef) => withOptions(field, ({ type = '' }) => groupable.includes(type))
const onlyCounted = (field: FieldDef) => withOptions(field, ({ value }) => value === 'count')

/** What the form offers less of, by its fields. */
const narrowed: Record<string, ((field: FieldDef) => FieldDef) | undefined> = {
  numerics: (field) => ({ ...field, data: ofTypes(countable, field.data) }),
  aggBy: (field) => ({ ...field, data: (field.data as FieldDef[]).map((each) => (each.id === records.id ? onlyCounted(each) : each)) }),
  enum1: groups,
  enum2: groups,
}
