/** One page of a saved list report, as HTML for the screen and for print, and as rows of cells for a spreadsheet. */
import { escapeHtml, formatBusinessDate, vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { ListReportConfig, ReportColumn, ReportDisplayProperties } from './list-report-config'

export type ReportRow = Record<string, unknown>

export interface ListReportRenderParams {
  config: ListReportConfig
  /** `offset`: the rows before this page. */
  ctrlParams: { offset: number; limit?: number }
  rows: ReportRow[]
  env: { timezone?: string; [key: string]: unknown }
  /** Left here for the templates of reports that lay out their own cells. */
  fn?: CellFunctions
}

export interface ReportHtml {
  pageHeader: string | null
  pageFooter: string | null
  reportBody: string
}

export interface ReportCell {
  value: unknown
}

interface CellFunctions {
  getCellStyle: typeof getCellStyle
  getCellValue(row: ReportRow, column: ReportColumn, aggregate?: boolean): unknown
  showReportFooter: typeof showReportFooter
}

/** What the screen and the print variant take from the report. */
interface Layout {
  header: string
  footer: string
  columnHeaders: boolean
  serials: boolean
  columns: ReportColumn[]
}

const border = 'border: 0.5px solid black;overflow:hidden;'

/** These sources shape their own page by the body template. */
const sourcesWithBody = ['gps_attendance', 'avReport']

/** `print` takes the choices of the export options and draws borders. */
export function getReportHtml(params: ListReportRenderParams, print?: boolean): ReportHtml {
  const { config } = params
  if (!config.displayProperties && Object.isExtensible(config)) config.displayProperties = {}
  const layout = layoutOf(config, print)
  const render = (template?: string | null) => vyxTemplate.processLodashTemplate(template, params, { html: true })
  const pageHeader = layout.header ? render(layout.header) : null
  const pageFooter = layout.footer ? render(layout.footer) : null
  const hasOwnBody = sourcesWithBody.includes(config.dataSource ?? '')
  const reportBody = hasOwnBody ? render(config.displayProperties?.bodyTemplate) : standardBody(params, layout, print)
  return { pageHeader, pageFooter, reportBody }
}

/** The first row is the page header and the last one the page footer, also when they are empty. */
export function getReportArray(params: ListReportRenderParams, print?: boolean): ReportCell[][] {
  const layout = layoutOf(params.config, print)
  const render = (template: string) => (template ? vyxTemplate.processLodashTemplate(template, params) : null)
  const [pageHeader, pageFooter] = [render(layout.header), render(layout.footer)]
  const titles = layout.columnHeaders ? [rowOf(layout, 'S.no', ({ header }) => header)] : []
  const rows = [[pageHeader], ...titles, ...valueRows(params, layout), [pageFooter]]
  return rows.map((values) => values.map((value) => ({ value })))
}

function layoutOf(config: ListReportConfig, print?: boolean): Layout {
  const display: ReportDisplayProperties = config.displayProperties ?? {}
  const exported = config.exportOptions ?? {}
  return {
    header: (!print || exported.exportHeader === true) && display.header ? display.header : '',
    footer: (!print || exported.exportFooter === true) && display.footer ? display.footer : '',
    columnHeaders: Boolean(print ? exported.exportColumnHeaders : display.displayHeaders),
    serials: Boolean(print ? exported.exportIndexes : display.displayIndexes),
    columns: (config.projections?.cols ?? []).filter(({ show }) => show === true),
  }
}

function rowOf(layout: Layout, serial: unknown, read: (column: ReportColumn) => unknown): unknown[] {
  const values = layout.columns.map(read)
  return layout.serials ? [serial, ...values] : values
}

/** The page's rows and, where a column has an aggregate, the summary. The first row carries the aggregates. */
function valueRows({ rows, ctrlParams, config, env }: ListReportRenderParams, layout: Layout): unknown[][] {
  const read = cellReader(env.timezone)
  const lines = rows.map((row, at) => rowOf(layout, ctrlParams.offset + at + 1, (column) => read(row, column)))
  if (hasSummary(rows, config)) lines.push(rowOf(layout, 'Grand Summary', (column) => read(rows[0], column, true)))
  return lines
}

function hasSummary(rows: ReportRow[], config: ListReportConfig): boolean {
  return rows.length > 0 && showReportFooter(config.projections?.cols ?? [])
}

function standardBody(params: ListReportRenderParams, layout: Layout, print?: boolean): string {
  const { rows, config, env } = params
  params.fn = { getCellStyle, getCellValue: cellReader(env.timezone), showReportFooter }
  const line = print ? border : ''
  const styles = layout.columns.map((column) => getCellStyle(column, false, print))
  const data = { serial: `width: 15px !important; text-align:center;${line}`, cells: styles.map((style) => style + line) }
  const summary = { serial: `font-weight:bold;${line}`, cells: styles.map((style) => `${style} font-weight:bold;${line}`) }
  const lines = valueRows(params, layout).map((values, at) => {
    const isSummary = at === rows.length && hasSummary(rows, config)
    const { serial, cells } = isSummary ? summary : data
    const [first, ...rest] = layout.serials ? values : [undefined, ...values]
    const firstCell = layout.serials ? cell('td', serial, isSummary ? first : ` ${first} `) : ''
    return `<tr>${firstCell}${rest.map((value, place) => cell('td', cells[place], value)).join('')}</tr>`
  })
  const table = print
    ? `<table class="new-page" style="width:100%;border-collapse:collapse;${border}">`
    : '<table class="new-page list-report" style="width:100%;">'
  return `<tr><td>${table}${headerRow(layout, line)}${lines.join('')}</table></td></tr>`
}

function headerRow(layout: Layout, line: string): string {
  if (!layout.columnHeaders) return ''
  const serial = layout.serials ? cell('th', `width: 10px !important;${line}`, ' S.no ') : ''
  const titles = layout.columns.map(({ header }) => cell('th', line, ` ${header} `))
  return `<thead class="print-header"><tr>${serial}${titles.join('')}</tr></thead>`
}

function cell(tag: 'th' | 'td', style: string, value: unknown): string {
  return `<${tag}${style && ` style="${style}"`}>${value === null || value === undefined ? '' : escapeHtml(String(value))}</${tag}>`
}

const alignments: Record<string, string> = { number: 'right', date: 'right', string: 'left' }

function getCellStyle({ type }: ReportColumn, aggregate?: boolean, print?: boolean): string {
  const alignment = print ? 'center' : (alignments[type ?? ''] ?? 'center')
  return `text-align : ${alignment};${aggregate ? 'font-weight:bold;' : ''}`
}

function showReportFooter(columns: ReportColumn[]): boolean {
  return columns.some(({ agg }) => agg === true)
}

function cellReader(timezone?: string): CellFunctions['getCellValue'] {
  return (row, { header, op, format }, aggregate) => {
    const value = aggregate ? (op ? row[`${op}[${header}]`] : undefined) : row[header]
    if (!format || value === null || value === undefined) return value
    if (format.includes('%')) return vyxUtility.applyFormat(format, value)
    return formatBusinessDate(value, format, timezone) || value
  }
}
