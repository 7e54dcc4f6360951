/** A whole report as a file: a spreadsheet, a csv text or a PDF. */
import { setImmediate } from 'node:timers/promises'
import {
  type ListReportConfig,
  type ReportCell,
  type ReportColumn,
  type ReportRow,
  reportTitle,
  vyxReportsCore,
} from 'core/utils/vyx-reports-core'
import { escapeHtml, formatBusinessDate, vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { businessOf, type Session } from 'server/accounts/sessions'
import { recordIn, textsIn } from 'server/body'
import { type Cell, pdfOf, type Sheet, workbookOf } from 'server/documents'
import type { StoredFile } from 'server/files'
import { toInstant } from 'server/records/dates'
import type { System } from 'server/system'
import { computing } from './computing'
import { definitionIn, type ReportDefinition } from './definition'
import {
  type CsvChoices,
  csvFile,
  explain,
  type FileType,
  fileName,
  fileTypeIn,
  inTurn,
  isForPortal,
  lineEnds,
  nameAndType,
  refuseTooLong,
  widthsOf,
} from './files'
import { openParts, refreshSources } from './open-parts'
import type { PartReader } from './part-reader'
import { readSource } from './read-source'

/** What a format is made of. */
interface Exported {
  session: Session
  config: ListReportConfig
  /** The title with the month or the day that was chosen. */
  heading?: string
  /** As the screen gets it, for the templates that lay a report out themselves. */
  answer: unknown
  sheets(options?: { isTyped: boolean }): Promise<Sheet[]>
  csv: CsvChoices
}

interface WholePart {
  config: ListReportConfig
  rows: ReportRow[]
}

const writers: Record<FileType, (exported: Exported) => Promise<Uint8Array>> = { xls: writeWorkbook, csv: writeCsv, pdf: writePdf }

/** Others work on the database between two blocks. */
const rowsAtOnce = 2000

export async function exportReport(
  system: System,
  session: Session,
  given: unknown,
  exportParams: unknown,
  queryName: string,
): Promise<StoredFile> {
  const definition = definitionIn(given)
  const { config } = definition
  const { csvDelimeter = '"', csvSeperator = ';' } = config.exportOptions ?? {}
  const usual = { exportType: 'xls', csvDelimeter, csvSeperator }
  const asked = textsIn({ ...usual, ...recordIn(exportParams ?? {}) }, 'exportType', 'csvDelimeter', 'csvSeperator', 'csvPlatform')
  const exportType = fileTypeIn(asked.exportType)
  const read = () =>
    definition.source ? sourceContent(system, session, definition) : partsContent(system, session, definition, exportType, queryName)
  const csv = { quote: asked.csvDelimeter, separator: asked.csvSeperator, lineEnd: lineEnds[asked.csvPlatform] ?? lineEnds.csvWindows }
  const heading = headingOf(definition, session)
  const make = async () => writers[exportType]({ session, config, heading, csv, ...(await read()) })
  const content = await inTurn(session, exportType, make).catch(explain)
  const name = fileName(heading ?? config.title, session)
  return system.files.keep(content, { businessId: businessOf(session), ...nameAndType(name, exportType, csv) })
}

/** "GPS Attendance Report, 5 August 2026". Other reports are of no certain time. */
function headingOf({ config, source }: ReportDefinition, { timezone }: Session): string | undefined {
  if (config.period) return reportTitle(config)
  const day = source && formatBusinessDate(config.date || new Date(), 'd MMMM yyyy', timezone)
  return day && `${config.title ?? 'Report'}, ${day}`
}

type Content = Pick<Exported, 'answer' | 'sheets'>

async function sourceContent(system: System, session: Session, { source, config }: ReportDefinition): Promise<Content> {
  const answer = await readSource(system, session, source!, config)
  const rows = source!.table(answer)
  return { answer, sheets: async () => [{ name: config.title ?? '', columns: widthsOf(rows), rows }] }
}

async function partsContent(
  system: System,
  session: Session,
  definition: ReportDefinition,
  exportType: FileType,
  queryName: string,
): Promise<Content> {
  const readers = await openParts(system, session, definition)
  await refreshSources(system, session, definition)
  const parts: WholePart[] = []
  for (const [at, reader] of readers.entries()) {
    parts.push({ config: partConfig(definition, at), rows: await readAll(system, session, reader, exportType, queryName) })
  }
  return {
    answer: definition.isCombined ? parts.map(({ rows }) => rows) : parts[0].rows,
    async sheets(options) {
      const sheets: Sheet[] = []
      for (const part of parts) {
        const rows = await linesOf(part, session, options)
        sheets.push({ name: part.config.title ?? '', columns: widthsOf(rows), rows })
      }
      return sheets
    },
  }
}

/** Reports with a page of their own have no settings for tables. */
function partConfig({ config, isCombined }: ReportDefinition, at: number): ListReportConfig {
  if (config.reportType !== 'predefined') return config
  const { title, dataSource, projections } = isCombined ? config.config![at] : config
  // What a column answers whole is for the page alone.
  const cols = (projections?.cols ?? [])
    .filter(({ isAttribute }) => !isAttribute)
    // Sums of groups stand in each row, and have no total below.
    .map((column) => ({ ...column, show: column.show ?? column.visible !== false, agg: column.agg && !column.groupBy?.length }))
  return { title, dataSource, projections: { cols }, exportOptions: { exportColumnHeaders: true } }
}

/** The keys are chosen at one moment, the rows follow in short transactions. The first row carries the totals. */
async function readAll(
  { db }: System,
  { timezone }: Session,
  reader: PartReader,
  exportType: FileType,
  queryName: string,
): Promise<ReportRow[]> {
  const { keys, summary } = await computing(reader, queryName, db, timezone, async (transaction) => {
    const found = await reader.keys(transaction)
    return { keys: found, summary: reader.hasTotals && found.length ? await reader.summary(transaction) : {} }
  })
  refuseTooLong(exportType, keys.length)
  const rows: ReportRow[] = []
  for (let from = 0; from < keys.length; from += rowsAtOnce) {
    const block = keys.slice(from, from + rowsAtOnce)
    rows.push(...(await computing(reader, queryName, db, timezone, (transaction) => reader.rows(transaction, block))))
    await setImmediate()
  }
  return rows.map((row, at) => ({ ...row, ...(at === 0 && summary), rowCount: keys.length }))
}

async function writeWorkbook({ session, config, heading, sheets }: Exported): Promise<Uint8Array> {
  return workbookOf(withHeading(config, heading, await sheets({ isTyped: true })), { timezone: session.timezone })
}

async function writeCsv({ session, config, heading, sheets, csv }: Exported): Promise<Uint8Array> {
  const plain = await sheets()
  return csvFile(isForPortal(csv) ? plain : withHeading(config, heading, plain), { ...csv, timezone: session.timezone })
}

/** The month stands above the page header. A report without one is read by machines. */
function withHeading(config: ListReportConfig, heading: string | undefined, sheets: Sheet[]): Sheet[] {
  const hasHeader = config.exportOptions?.exportHeader === true && config.displayProperties?.header
  return heading && hasHeader ? sheets.map((sheet) => ({ ...sheet, rows: [[heading], ...sheet.rows] })) : sheets
}

const columnsUpright = 8
/** Tables that scroll on the screen would lose their right border on paper: half of it lies outside of them. */
const unclipped = '<style>div { overflow: visible !important } :host { padding-right: 1px }</style>'

async function writePdf({ session, config, heading, answer }: Exported): Promise<Uint8Array> {
  const env = { ...session.env }
  const cols = config.projections?.cols ?? []
  const title = heading ? `<h3>${escapeHtml(heading)}</h3>` : ''
  const asked = { asker: session, records: [answer].flat(2).length }
  if (config.reportType === 'predefined') {
    const data = { rows: answer, env, vyxUtility, config }
    const text = vyxTemplate.processLodashTemplate(config.displayProperties?.bodyTemplate, data, { html: true })
    // The register of attendance has a column for each day besides.
    const paper = config.dataSource === 'attendancesheets' ? 'A3' : 'A4'
    return pdfOf(title + unclipped + text, { ...asked, ...pageFor(cols.length), paper })
  }
  const rows = answer as ReportRow[]
  const shown = cols.filter(({ show }) => show === true)
  const serials = config.exportOptions?.exportIndexes === true ? 1 : 0
  const { pageHeader, reportBody, pageFooter } = vyxReportsCore.getReportHtml({ config, ctrlParams: { offset: 0 }, rows, env }, true)
  const texts = [
    title,
    pageHeader && `<p>${pageHeader}</p>`,
    tableStyle(shown, serials),
    `<table>${reportBody}</table>`,
    pageFooter && `<p>${pageFooter}</p>`,
  ]
  return pdfOf(texts.filter(Boolean).join(''), { ...asked, ...pageFor(shown.length + serials) })
}

/** Wide reports lie on their side. */
const pageFor = (columns: number) => ({ landscape: columns > columnsUpright, fitsWidth: true, footer: true })

/** Rows stay whole, but for the outer one: it holds the table, which would begin on the next sheet. Dates do not break at their hyphens. */
function tableStyle(columns: ReportColumn[], serials: number): string {
  const isDate = ({ type, format }: ReportColumn) => type === 'date' || (format && !format.includes('%'))
  const dates = columns.flatMap((column, at) =>
    isDate(column) ? `.new-page td:nth-child(${at + serials + 1}) { white-space: nowrap }` : [],
  )
  return `<style>table { font-size: 12px } th, td { padding: 2px 4px } .new-page tr { break-inside: avoid } ${dates.join(' ')}</style>`
}

/** The lines of a sheet: page header, titles, rows, totals, page footer. */
async function linesOf({ config, rows }: WholePart, { env, timezone }: Session, { isTyped = false } = {}): Promise<Cell[][]> {
  const columns = (config.projections?.cols ?? []).filter(({ show }) => show === true)
  const layout = isTyped ? { ...config, projections: { cols: columns.map(withBareValues) } } : config
  const serials = config.exportOptions?.exportIndexes === true ? 1 : 0
  const titles = config.exportOptions?.exportColumnHeaders === true ? 1 : 0
  const lines: Cell[][] = []
  for (let from = 0; from === 0 || from < rows.length; from += rowsAtOnce) {
    const block = rows.slice(from, from + rowsAtOnce)
    const isLast = from + rowsAtOnce >= rows.length
    // Each block is laid out as a page, of which the first gives the head and the last the foot.
    if (from > 0) block[0] = { ...rows[0], ...block[0] }
    const { header, footer, ...display } = layout.displayProperties ?? {}
    const displayProperties = { ...display, header: from === 0 ? header : null, footer: isLast ? footer : null }
    const page = vyxReportsCore.getReportArray(
      { config: { ...layout, displayProperties }, ctrlParams: { offset: from }, rows: block, env: { ...env } },
      true,
    )
    const body = page.slice(from === 0 ? 0 : 1 + titles, isLast ? undefined : 1 + titles + block.length)
    for (const line of body) {
      const isFrame = line.length === 1 && (line === page[0] || line === page.at(-1))
      if (isFrame && !line[0].value) continue
      const columnOf = (at: number) => (isFrame ? undefined : columns[at - serials])
      lines.push(line.map((cell, at) => (isTyped ? typedCell(cell, columnOf(at), timezone) : textCell(cell))))
    }
    await setImmediate()
  }
  return lines
}

const isText = ({ type }: ReportColumn) => type === 'string' || type === 'text'

/** The spreadsheet formats numbers and dates itself, so that they can be added up and sorted. */
function withBareValues(column: ReportColumn): ReportColumn {
  const isBare = (column.format?.includes('%') && !isText(column)) || dateFormat(column)
  return isBare ? { ...column, format: null } : column
}

const textCell = ({ value }: ReportCell): Cell =>
  value === null || value === undefined ? null : typeof value === 'object' ? JSON.stringify(value) : String(value)

function typedCell(cell: ReportCell, column: ReportColumn | undefined, timezone: string): Cell {
  const { value } = cell
  if (typeof value === 'number' && !(column && isText(column))) return { value, format: numberFormat(column?.format) }
  const format = column && dateFormat(column)
  const moment = format && toInstant(value, timezone)
  return moment ? { value: new Date(moment), format } : textCell(cell)
}

/** "dd-MM-yyyy" is "dd-mm-yyyy" in a spreadsheet. */
const dateFormat = ({ type, format }: ReportColumn): string | undefined =>
  type === 'date' && format && /^[yMdHms\s,./:-]+$/.test(format) ? format.toLowerCase() : undefined

/** "%.2f" is "0.00" in a spreadsheet. */
function numberFormat(format: string | null | undefined): string | undefined {
  const decimals = /%\.?(\d*)f/.exec(format ?? '')?.[1]
  return decimals === undefined ? undefined : `0${Number(decimals) ? `.${'0'.repeat(Number(decimals))}` : ''}`
}
