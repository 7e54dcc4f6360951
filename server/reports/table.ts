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
import type { FieldRead } from 'expressions/compile/sql'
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
  const { columns, group, hidesRows, list } = plan
  const reads = columns.flatMap((column) => readBy(folder, column))
  const reader = openPartOf(system, session, folder, partOf(folder, plan, filters), { filters, reads, list })
  const found = await computing(reader, queryName, system.db, session.timezone, async (db) => {
    const lines = hidesRows && !group ? [] : await reader.keys(db, page)
    // A sum over lines lists each of them, and a layout reads them from the whole record.
    const keys = plan.hasLayout ? lines.filter(({ at }) => at <= 1) : lines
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
  /** The list whose lines are the rows. */
  list?: string
  /** What is added up of the records: it stands on their first line only. */
  ofRecords: TableColumn[]
}

function planOf(folder: Folder, filters: Filters): TablePlan {
  const columns = tableColumns(folder.fields, folder.fieldsOf, filters.projections as Projections)
  const group = groupOf(folder, filters.groupBy)
  const { bodyTemplate, hideRows } = isPlainObject(filters.displayProperties) ? filters.displayProperties : {}
  const totals = columns.filter(({ includeInTotal }) => includeInTotal)
  const subTotals = columns.filter(({ includeInSubTotal }) => includeInSubTotal)
  const ofList = bodyTemplate ? undefined : columns.find(({ expr }) => isOfList(folder, expr))
  return {
    columns,
    totals,
    subTotals,
    group,
    hidesRows: hideRows === true && (group !== undefined || totals.length > 0),
    hasLayout: Boolean(bodyTemplate),
    list: ofList?.expr.split('.')[0],
    ofRecords: [...new Set([...totals, ...subTotals])].filter(({ expr }) => !isOfList(folder, expr)),
  }
}

/** The same as a report: its columns are the group, the sums and what decides the order. */
function partOf(folder: Folder, { totals, subTotals, group, hidesRows }: TablePlan, filters: Filters): ReportPart {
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
  { list, ofRecords, hasLayout, queryName }: Pick<TablePlan, 'list' | 'ofRecords' | 'hasLayout'> & { queryName: string },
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
    if (list) {
      const lines = values[list] as unknown[] | undefined
      const row = { ...record, attributes: { ...attributes, customFields: { ...values, [list]: [lines?.[at - 1]] } } }
      return at > 1 && ofRecords.length ? without(row, ofRecords) : row
    }
    return hasLayout
      ? { ...record, attributes: { ...attributes, customFields: values, preview: { attributes: { customFields: values } } } }
      : record
  })
}

function without(record: StoredRecord, columns: TableColumn[]): StoredRecord {
  const copy = vyxUtility.clone(record)
  for (const { path } of columns) vyxUtility.deleteObjectByPath(copy, path)
  return copy
}

/** A column shows a field of the record, of its lines or of what it picked. */
function readBy({ id, fields, fieldsOf }: Folder, { expr }: TableColumn): FieldRead[] {
  const [first, inner] = expr.split('.')
  const field = fields.find((each) => fieldId(each) === first)!
  const doctypeId = (field.type === 'docpicker' && field.doctypeId) || ''
  const picked = fieldsOf(doctypeId).find((each) => fieldId(each) === inner)
  return [{ doctypeId: id, field, reach: 'row' }, ...(picked ? [{ doctypeId, field: picked, reach: 'joined' as const }] : [])]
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
