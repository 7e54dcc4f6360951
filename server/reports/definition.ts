/** What a request asks a report for. Everything comes from outside, so only known words pass. */
import { type AggregateOperation, type ListReportConfig, type ReportColumn, type ReportPeriod, textAt } from 'core/utils/vyx-reports-core'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { recordIn } from 'server/body'
import { longestFilter } from 'server/records/filters'
import { Refusal, unreadable } from 'server/refusal'
import { chosenText } from './chosen-text'
import { type ReportSource, reportSources } from './sources'

/** One table of rows: a whole list report, or a part of a combined one. */
export interface ReportPart {
  dataSource: string
  filters: string
  cols: ReportColumn[]
  /** Of the rows that agree in these texts the first one counts. */
  distinctOn: string[]
  orderBy: { header: string; order: Direction }[]
}

export interface ReportDefinition {
  config: ListReportConfig
  /** Computes the rows in place of the parts. */
  source?: ReportSource
  parts: ReportPart[]
  /** The answer is a list of parts, also when there is one. */
  isCombined: boolean
}

type Direction = 'asc' | 'desc'

const directions: Record<string, Direction> = { ASC: 'asc', DESC: 'desc' }
const operations: Record<AggregateOperation, true> = { sum: true, count: true, avg: true, min: true, max: true }
const mostColumns = 200
/** Each column may be added up by some, and each of them is compiled. */
const mostGroups = 20
const mostParts = 10
/** Different ones, over all parts. Everybody waits while they are compiled. */
const mostTexts = 500

export function definitionIn(given: unknown): ReportDefinition {
  const config = recordIn(given)
  const isCombined = config.reportType === 'predefined' && config.config !== undefined && config.config !== null
  const parts = isCombined ? listIn(config.config) : [config]
  if (parts.length > mostParts) throw new Refusal(422, `A report can have ${mostParts} parts.`)
  const dataSource = textIn(config.dataSource)
  const source = !isCombined && Object.hasOwn(reportSources, dataSource) ? reportSources[dataSource] : undefined
  const period = config.period === undefined ? undefined : periodIn(recordIn(config.period))
  const asked = parts.map(partIn)
  refuseManyTexts(asked)
  return {
    config: { ...config, period } as ListReportConfig,
    source,
    parts: period ? asked.map((part) => partAt(part, period)) : asked,
    isCombined,
  }
}

/** Of a report over a year only the year is chosen. */
export function periodIn({ month, year }: Record<string, unknown>): ReportPeriod {
  const period = { ...(month !== undefined && { month: chosenText(month).padStart(2, '0') }), year: chosenText(year) }
  const isMonth = period.month === undefined || /^(0[1-9]|1[0-2])$/.test(period.month)
  if (!isMonth || !/^[1-9]\d{3}$/.test(period.year)) throw new Refusal(422, 'Please choose a month and a year.')
  return period
}

function partAt(part: ReportPart, period: ReportPeriod): ReportPart {
  const at = (text: string) => textAt(text, period)
  return {
    ...part,
    filters: at(part.filters),
    cols: part.cols.map((column) => ({ ...column, expr: at(column.expr ?? ''), groupBy: column.groupBy?.map(at) })),
    distinctOn: part.distinctOn.map(at),
  }
}

function partIn(part: Record<string, unknown>): ReportPart {
  const projections = recordIn(part.projections ?? {})
  const cols = listIn(projections.cols).map(columnIn)
  if (cols.length > mostColumns) throw new Refusal(422, `A report can have ${mostColumns} columns.`)
  refuseTakenNames(cols)
  const orderBy = listIn(part.orderBy)
  if (orderBy.length > mostColumns) throw unreadable()
  return {
    dataSource: textIn(part.dataSource),
    filters: textIn(part.filters).trim(),
    cols,
    distinctOn: textsOf(projections.distinctOn),
    orderBy: orderBy.map((each) => ({ header: textIn(each.header), order: directionIn(each.order) })),
  }
}

function columnIn(column: Record<string, unknown>): ReportColumn {
  const { op, isAttribute, path, virtual, agg } = column
  const header = textIn(column.header)
  if (!header) throw new Refusal(422, 'Column Name Cant be empty')
  if (typeof op === 'string' && !Object.hasOwn(operations, op)) throw new Refusal(422, `"${header}" has an unknown total.`)
  return {
    header,
    expr: textIn(column.expr),
    agg: agg === true && typeof op === 'string',
    op: typeof op === 'string' ? (op as AggregateOperation) : null,
    groupBy: textsOf(column.groupBy),
    virtual: virtual === true,
    isAttribute: isAttribute === true,
    path: textsOf(path),
  }
}

function refuseManyTexts(parts: ReportPart[]) {
  const ofColumns = parts.flatMap(({ cols }) => cols.flatMap(({ expr, groupBy }) => [expr, ...(groupBy ?? [])]))
  const texts = new Set([...ofColumns, ...parts.flatMap(({ distinctOn }) => distinctOn)])
  if (texts.size > mostTexts) throw new Refusal(422, 'This report computes too much. Please make several reports of it.')
}

/** The keys under which a row carries its values must differ. */
function refuseTakenNames(cols: ReportColumn[]) {
  const totals = cols.filter(({ agg }) => agg).map(totalKey)
  const taken = new Set(['rowCount', ...totals])
  for (const { header } of cols) {
    if (taken.has(header)) throw new Refusal(422, `"${header}": Please give this column another name.`)
    taken.add(header)
  }
}

export const totalKey = ({ op, header }: ReportColumn): string => `${op}[${header}]`

function directionIn(value: unknown): Direction {
  const text = textIn(value) || 'ASC'
  if (!Object.hasOwn(directions, text)) throw unreadable()
  return directions[text]
}

function textIn(value: unknown): string {
  if (value === undefined || value === null) return ''
  if (typeof value !== 'string') throw unreadable()
  if (value.length > longestFilter) throw new Refusal(422, 'A filter or column of this report is too long. Please shorten it.')
  return value
}

function listIn(value: unknown): Record<string, unknown>[] {
  const list = value ?? []
  if (!Array.isArray(list) || !list.every(isPlainObject)) throw unreadable()
  return list
}

function textsOf(value: unknown): string[] {
  const list = value ?? []
  if (!Array.isArray(list) || list.length > mostGroups) throw unreadable()
  return list.map(textIn)
}
