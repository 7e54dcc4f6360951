/** What the records of a folder say over time: how many there are, and what stands in their fields. */
import { askFolder, type FieldDef } from 'core/lib/vyx-doctypes'
import type { ChartAnswer } from 'core/utils/vyx-reports-core'
import { shownFieldIds } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { isEmpty, labelOf } from 'server/records/values'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { computing } from '../computing'
import { openPartOf } from '../part-reader'
import type { Period } from './periods'
import { chartOf, type Series } from './series'
import { operations, type SumRow, sumsOverTime } from './sums-over-time'

type Values = Record<string, unknown>

/** `report` and `chart` are sections of a chart's settings. */
interface RecordQuestion {
  report: Values
  /** Here stands what was picked beside the chart, by the ids of the fields. */
  chart: Values
  periods: Period[]
  queryName: string
}

/** The day of a run says nothing about its records: they are those of their month. */
const ofMonths = ['attendancesheets', 'payslips']
const rangesInMonths = ['6M', '1Ym', '1Yq']

/**
 * Tests every right; what it answers reads the chart. There is one series for each field reported on, or of a single field one for
 * each value that it is analysed by.
 */
export function openRecords(system: System, session: Session, folder: Folder, question: RecordQuestion): () => Promise<ChartAnswer> {
  const { report, chart, periods, queryName } = question
  const { measures, groups, series } = planOf(system, folder, report)
  const months = ofMonths.includes(folder.id) && { month: 'month.id', year: 'year.id' }
  const texts = [
    ...measures.map(({ field }) => fieldId(field)),
    ...groups.flatMap((field) => [keyText(field), nameText(field)]),
    ...(months ? [months.month, months.year] : []),
  ]
  const cols = [...new Set(texts)].map((text) => ({ header: text, expr: text }))
  const reader = openPartOf(system, session, folder, { dataSource: folder.id, filters: '', distinctOn: [], orderBy: [], cols })
  const asked = sumsOverTime({
    measures: measures.map(({ field, operation }) => ({ column: fieldId(field), operation })),
    periods,
    group: series && { key: keyText(series), name: nameText(series) },
    picks: groups.flatMap((field) => {
      const values = choicesIn(chart, fieldId(field))
      return values.length ? [{ column: keyText(field), values }] : []
    }),
    months: months ? { ...months, areWhole: rangesInMonths.includes(String(chart.range)) } : undefined,
  })

  return async () => {
    const rows = await computing(reader, queryName, system.db, session.timezone, (db) => reader.ask<SumRow>(db, asked))
    if (series) return { ...chartOf(periods, await seriesByValue(system, folder, series, periods, rows)), of: rows[0]?.of ?? 0 }
    const ofMeasure = ({ field }: Measure, at: number) => ({
      id: fieldId(field),
      name: labelOf(field),
      values: valuesOf(periods, rows, at),
    })
    return chartOf(periods, measures.map(ofMeasure))
  }
}

/** The keys of what was picked, which may be whole records or options. */
function choicesIn(chart: Values, id: string): string[] {
  const given = [vyxUtility.getObjectValueByKey<unknown>(chart, id)].flat().filter((each) => !isEmpty(each))
  return given.map((each) => String(idOf(each)))
}

interface Measure {
  field: FieldDef
  operation: string
}

interface Plan {
  measures: Measure[]
  /** The fields that it is analysed by. */
  groups: FieldDef[]
  /** The one whose values are the series. */
  series?: FieldDef
}

/** Only fields that the folder offers for charts pass. */
function planOf({ doctypes }: System, folder: Folder, { numerics, aggBy, enum1, enum2 }: Values): Plan {
  const offered = askFolder<FieldDef[]>(doctypes, folder.args, folder.id, 'recordChartFields') ?? []
  const fieldOf = (id: unknown) => offered.find((field) => field.id === id) ?? refuse(`${folder.label} has no such field.`)
  const measures = Object.entries(recordIn(numerics ?? {})).flatMap(([id, isOn]): Measure[] => {
    if (isOn !== true) return []
    const operation = String(recordIn(aggBy ?? {})[id])
    return [
      { field: fieldOf(id), operation: Object.hasOwn(operations, operation) ? operation : refuse('Hint: aggregate operator missing') },
    ]
  })
  const groups = [...new Set([enum1, enum2].filter((id) => !isEmpty(id)))].map(fieldOf)
  // A value of the record would count once for each line.
  const lists = new Set(measures.map(({ field }) => field.recordsetId))
  if (lists.size !== 1 || groups.some(({ recordsetId }) => recordsetId && !lists.has(recordsetId))) refuse()
  return { measures, groups, series: measures.length === 1 && !isEmpty(enum1) ? groups[0] : undefined }
}

function refuse(hint = ''): never {
  throw new Refusal(422, `Invalid report configuration. ${hint}`)
}

/** Who made a record is no field that texts can follow. */
const isPicked = ({ id, type }: FieldDef) => type === 'docpicker' && id !== 'createdBy'

const keyText = (field: FieldDef) => (isPicked(field) || field.type === 'select' ? `${fieldId(field)}.id` : fieldId(field))

function nameText(field: FieldDef): string {
  if (!isPicked(field)) return field.type === 'select' ? `${fieldId(field)}.label` : fieldId(field)
  return `${fieldId(field)}.${showsNumber(field) ? 'name' : shownFieldIds(field)[0]}`
}

/** Nobody knows a record by its number, so its name stands beside it. */
const showsNumber = (field: FieldDef) => isPicked(field) && shownFieldIds(field)[0] === 'id'

async function seriesByValue(system: System, folder: Folder, field: FieldDef, periods: Period[], rows: SumRow[]): Promise<Series[]> {
  const byKey = grouped(rows, ({ key }) => key)
  const names = field.id === 'createdBy' ? await creatorNames(system, folder, [...byKey.keys()]) : switchNames
  const nameIn = ({ key, name }: SumRow) => (showsNumber(field) && name ? `${key} ${name}` : (name ?? key))
  return [...byKey].map(([key, ofKey]) => ({
    id: field.type === 'docpicker' && /^\d+$/.test(key) ? Number(key) : key,
    name: key === '' ? `No ${labelOf(field)}` : (field.type !== 'text' && names.get(key)) || nameIn(ofKey[0]),
    values: valuesOf(periods, ofKey, 0),
  }))
}

const switchNames = new Map([
  ['true', 'Yes'],
  ['false', 'No'],
])

/** Whoever sees a record sees who made it. */
async function creatorNames({ db }: System, { ownerBusinessId }: Folder, ids: string[]): Promise<Map<string, string>> {
  const found = await db.rows<{ id: number; name: string }>(
    `select id, coalesce(attributes #>> '{customFields,employeeName}', name) as name from applications.docs
     where owner_business_id = $1 and type = 'employees' and id = any($2::bigint[])`,
    [ownerBusinessId, ids.filter(Boolean)],
  )
  return new Map(found.map(({ id, name }) => [String(id), name]))
}

function valuesOf(periods: Period[], rows: SumRow[], measure: number): number[] {
  const values = periods.map(() => 0)
  for (const row of rows) values[row.part - 1] = row[`v${measure}`] ?? 0
  return values
}
