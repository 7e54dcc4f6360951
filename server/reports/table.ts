/**
 * The records of a folder as a table: its columns, groups and sums. The rows are records in the form of list rows; sums and groups
 * are those of the whole table, whatever the page.
 */
import { type Projections, type TableColumn, tableColumns } from 'core/brxl/components/reports/table-columns'
import type { ReportColumn, ReportRow } from 'core/utils/vyx-reports-core'
import type { TabularColumn } from 'core/utils/vyx-tabular-report-helper'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import type { Session } from 'server/accounts/sessions'
import type { Filters } from 'server/records/filters'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { listRecords } from 'server/records/list'
import type { StoredRecord } from 'server/records/stored-record'
import type { System } from 'server/system'
import { computing } from './computing'
import type { ReportPart } from './definition'
import { openPartOf, type RowKey } from './part-reader'
import type { Page } from './view-report'

interface TablePage {
  /** Records, or groups that hold them. */
  data: Record<string, unknown>[]
  meta: {
    cols: TabularColumn[]
    groupBy: { path: (string | number)[]; type?: string }
    total: string[]
    subTotal: string[]
  }
}

const recordsAtOnce = 1000

/** `page.limit` counts records, with hidden rows groups. */
export async function readTable(
  system: System,
  session: Session,
  folder: Folder,
  filters: Filters,
  page: Page,
  queryName: string,
): Promise<TablePage> {
  const plan = planOf(folder, filters)
  const { columns, group, hidesRows } = plan
  const reader = openPartOf(system, session, folder, partOf(folder, plan, filters), { filters, reads: columns.map(({ expr }) => expr) })
  const found = await computing(reader, queryName, system.db, session.timezone, async (db) => {
    const keys = hidesRows && !group ? [] : await reader.keys(db, page)
    return { keys, rows: await reader.rows(db, keys), summary: await reader.summary(db) }
  })
  const records = hidesRows ? [] : await readRecords(system, session, folder, found.keys, { ...plan, queryName })
  const rowCount = Number(found.summary.rowCount)
  const data = entriesOf(plan, { records, rowCount, ...found })
  return {
    data: data.map((entry) => ({ ...entry, rowCount })),
    meta: {
      cols: columns.map(({ expr: _expr, ...column }) => column),
      groupBy: group ? { path: group.path, type: group.type } : { path: [] },
      total: plan.totals.map(({ path }) => String(path.at(-1))),
      subTotal: plan.subTotals.map(({ path }) => String(path.at(-1))),
    },
  }
}

/** What a view wants to see. */
interface TablePlan {
  columns: TableColumn[]
  totals: TableColumn[]
  subTotals: TableColumn[]
  group?: Group
  hidesRows: boolean
  /** A layout of its own reads whole records. */
  hasLayout: boolean
  /** The list whose lines are the rows, with one of its columns. */
  line?: { list: string; expr: string }
}

function planOf(folder: Folder, filters: Filters): TablePlan {
  const columns = tableColumns(folder.fields, folder.fieldsOf, filters.projections as Projections)
  const group = groupOf(folder, filters.groupBy)
  const { bodyTemplate, hideRows } = isPlainObject(filters.displayProperties) ? filters.displayProperties : {}
  const totals = columns.filter(({ includeInTotal }) => includeInTotal)
  const ofList = bodyTemplate ? undefined : columns.find(({ expr }) => isOfList(folder, expr))
  return {
    columns,
    totals,
    subTotals: columns.filter(({ includeInSubTotal }) => includeInSubTotal),
    group,
    hidesRows: hideRows === true && (group !== undefined || totals.length > 0),
    hasLayout: Boolean(bodyTemplate),
    line: ofList && { list: ofList.expr.split('.')[0], expr: ofList.expr },
  }
}

/** The same as a report: its columns are the group, the sums and what decides the order. */
function partOf(folder: Folder, { totals, subTotals, group, hidesRows, line }: TablePlan, filters: Filters): ReportPart {
  const summed = (header: string, { expr }: TableColumn): ReportColumn => ({ header, expr, agg: true, op: 'sum' })
  const groupBy = group ? [group.expr] : []
  const order = orderOf(folder, filters.orderBy)
  return {
    dataSource: folder.id,
    filters: '',
    cols: [
      ...(group ? [{ header: 'group', expr: group.expr }] : []),
      ...totals.map((column, at) => summed(`total ${at}`, column)),
      ...(group ? subTotals.map((column, at) => ({ ...summed(`sub ${at}`, column), groupBy })) : []),
      ...(order ? [{ header: 'order', expr: order }] : []),
      ...(line ? [{ header: 'line', expr: line.expr }] : []),
    ],
    distinctOn: hidesRows ? groupBy : [],
    orderBy: [
      ...(group ? [{ header: 'group', order: 'asc' as const }] : []),
      ...(order ? [{ header: 'order', order: filters.orderDir === 'desc' ? ('desc' as const) : ('asc' as const) }] : []),
    ],
  }
}

interface Found {
  rows: ReportRow[]
  /** One for each row. */
  records: StoredRecord[]
  summary: Record<string, unknown>
  rowCount: number
}

function entriesOf(
  { totals, subTotals, group, hidesRows }: TablePlan,
  { rows, records, summary, rowCount }: Found,
): Record<string, unknown>[] {
  if (!rowCount) return []
  const sums = Object.fromEntries(totals.map((column, at) => [sumKey(column), summary[`sum[total ${at}]`]]))
  const whole = { rowType: 'group', ...sums, rows: group ? [] : records, ...(hidesRows && { groupRowCount: group ? rowCount : 1 }) }
  if (!group) return totals.length ? [whole] : records
  const groups: (Record<string, unknown> & { rows: StoredRecord[] })[] = []
  rows.forEach((row, at) => {
    const value = row.group ?? null
    if (at === 0 || value !== (rows[at - 1].group ?? null)) {
      const ofGroup = Object.fromEntries(subTotals.map((column, each) => [sumKey(column), row[`sub ${each}`]]))
      const entry = { rowType: 'subGroup', [String(group.path.at(-1))]: value, ...ofGroup, rows: [] }
      if (hidesRows) vyxUtility.setObjectValueByKey(entry, group.path.join('.'), value)
      groups.push(entry)
    }
    if (!hidesRows) groups.at(-1)!.rows.push(records[at])
  })
  if (totals.length) return [...groups, whole]
  if (hidesRows && groups.length) groups.at(-1)!.groupRowCount = rowCount
  return groups
}

const sumKey = ({ path }: TableColumn) => `sum.${path.at(-1)}`

/** As the list shows them, in the order of the table. Each row of a list holds its own line alone. */
async function readRecords(
  system: System,
  session: Session,
  folder: Folder,
  keys: RowKey[],
  { line, hasLayout, queryName }: Pick<TablePlan, 'line' | 'hasLayout'> & { queryName: string },
): Promise<StoredRecord[]> {
  const ids = [...new Set(keys.map(({ id }) => id))]
  const byId = new Map<unknown, StoredRecord>()
  for (let from = 0; from < ids.length; from += recordsAtOnce) {
    const block = ids.slice(from, from + recordsAtOnce)
    const request = { filters: { id: block }, page: { offset: 0, limit: block.length }, queryName }
    for (const record of (await listRecords(system, session, folder, request)).result) byId.set(record.id, record)
  }
  return keys.map(({ id, at }) => {
    const record = byId.get(id) ?? { id }
    const { attributes } = record
    const values = valuesOf(record)
    if (line) {
      const lines = values[line.list] as unknown[] | undefined
      return { ...record, attributes: { ...attributes, customFields: { ...values, [line.list]: [lines?.[at - 1]] } } }
    }
    return hasLayout
      ? { ...record, attributes: { ...attributes, customFields: values, preview: { attributes: { customFields: values } } } }
      : record
  })
}

interface Group {
  expr: string
  path: (string | number)[]
  type?: string
}

const isOfList = ({ fields }: Folder, expr: string) =>
  fields.some((field) => field.type === 'recordset' && expr.startsWith(`${fieldId(field)}.`))

/** "attributes.customFields.customerId.name" as the form of columns writes it. */
function groupOf(folder: Folder, groupBy: unknown): Group | undefined {
  if (typeof groupBy !== 'string' || !groupBy) return undefined
  const [id, inner] = groupBy.replaceAll('attributes.customFields.', '').split('.')
  const field = folder.fields.find((each) => fieldId(each) === id)
  const shown = inner ? folder.fieldsOf(field?.doctypeId ?? '').find((each) => fieldId(each) === inner) : field
  // Months are named by the app, in the order of the year.
  const expr = id === 'month' ? 'month.id' : inner ? `${id}.${inner}` : id
  const path = vyxUtility.getPathTokens(groupBy)
  const position = path.indexOf(id) + 1
  return { expr, path: inner ? [...path.slice(0, position), 0, ...path.slice(position)] : path, type: shown?.type }
}

/** The field by which the view is ordered, as text. */
function orderOf({ fields }: Folder, orderBy: unknown): string | undefined {
  const field = fields.find((each) => typeof orderBy === 'string' && [fieldId(each), fieldPath(each)].includes(orderBy))
  if (!field || field.type === 'recordset' || fieldId(field) === 'createdBy') return undefined
  return field.type === 'docpicker' ? `${fieldId(field)}.name` : fieldId(field)
}
