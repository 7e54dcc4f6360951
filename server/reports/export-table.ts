/**
 * A folder's table as a file. It has the lines of the screen: those of the page, of a monthly return all. Where the view has a layout
 * of its own, a PDF is that layout, and the other files have the lines of the view's function.
 */
import {
  createTabularReportHelper,
  hasOwnLines,
  type LaidOutTable,
  layoutMarkup,
  layoutOf,
  ownLines,
  type RegisterCell,
  type ReportFilterValues,
  type TableLine,
  type TableReply,
  type TabularColumn,
  type TabularReportHelper,
  tableLines,
  withAdditionalCols,
} from 'core/utils/vyx-tabular-report-helper'
import { escapeHtml } from 'core/utils/vyx-template'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { businessOf, type Session } from 'server/accounts/sessions'
import { type Cell, pdfOf, type Sheet, workbookOf } from 'server/documents'
import type { StoredFile } from 'server/files'
import { startOfDay } from 'server/records/dates'
import type { Filters } from 'server/records/filters'
import type { Folder } from 'server/records/folder'
import type { System } from 'server/system'
import { csvFile, explain, type FileType, fileName, fileTypeIn, inTurn, lineEnds, nameAndType, refuseTooLong, widthsOf } from './files'
import { readTable } from './table'
import type { Page } from './view-report'

const everything = 1_000_000

interface AskedTable {
  filters: Filters
  page: Page
  exportType: unknown
}

export async function exportTable(system: System, session: Session, folder: Folder, asked: AskedTable, queryName: string) {
  const exportType = fileTypeIn(asked.exportType)
  return inTurn(session, exportType, () => makeFile(system, session, folder, { ...asked, exportType }, queryName))
}

async function makeFile(
  system: System,
  session: Session,
  folder: Folder,
  { exportType, ...asked }: AskedTable & { exportType: FileType },
  queryName: string,
): Promise<StoredFile> {
  const values = asked.filters as ReportFilterValues
  const isReturn = /monthly|statutory/i.test(String(values.reportId ?? ''))
  const page = isReturn ? { offset: 0, limit: everything } : asked.page
  const helper = createTabularReportHelper(session.timezone)
  const isLaidOut = layoutOf(values) !== '' && (exportType === 'pdf' || hasOwnLines(values))
  const filters = isLaidOut ? asked.filters : withoutLayout(asked.filters)
  const table = (await readTable(system, session, folder, filters, page, queryName)) as TableReply
  const reply = withAdditionalCols(table, helper.getAdditionalCols(values, { ...session.env }))
  const choices = choicesOf(asked.filters, exportType)
  const env = { ...session.env, businessRow: await profileOf(system, session) }
  const { rows, records, markup } = isLaidOut
    ? laidOutContent(helper, { reply, filterValues: values, env }, choices)
    : plainContent(helper, reply, values, choices, session.timezone)
  refuseTooLong(exportType, records)

  const title = String(values.title || folder.label)
  const sheet: Sheet = { name: title, columns: widthsOf(rows), rows }
  const csv = {
    quote: choices.delimeter ?? '"',
    separator: choices.separator || ';',
    lineEnd: lineEnds[choices.chooseOS ?? ''] ?? lineEnds.csvWindows,
  }

  const businessId = businessOf(session)
  const writers: Record<FileType, () => Promise<Uint8Array>> = {
    xls: () => workbookOf([sheet], { timezone: session.timezone }),
    csv: async () => csvFile([sheet], { ...csv, timezone: session.timezone }),
    pdf: () => pdfOf(markup(), { asker: session, records, landscape: reply.meta.cols.length > 8, fitsWidth: true, footer: true }),
  }
  const number = Math.floor(page.offset / page.limit) + 1
  const name = fileName(title, session) + (isReturn ? '' : `_page_${number}`)
  return system.files.keep(await writers[exportType](), { businessId, ...nameAndType(name, exportType) })
}

interface Content {
  rows: Cell[][]
  records: number
  /** What a PDF is made of. */
  markup(): string
}

function plainContent(
  helper: TabularReportHelper,
  reply: TableReply,
  values: ReportFilterValues,
  choices: Choices,
  timezone: string,
): Content {
  const lines = tableLines(helper, reply, values)
  const titles = ['S.No.', ...reply.meta.cols.map(({ label }) => label)]
  const rows = [
    ...(choices.hideColumnNames ? [] : [titles.map((value) => ({ value, bold: true }))]),
    ...lines.map((line) => cellsOf(line, reply.meta.cols, timezone)),
  ]
  return {
    rows: choices.hideIndex ? rows.map((row) => row.slice(1)) : rows,
    records: lines.length,
    markup: () => markupOf(titles, lines),
  }
}

function laidOutContent(helper: TabularReportHelper, table: LaidOutTable, { hideIndex }: Choices): Content {
  const lines = hasOwnLines(table.filterValues) ? ownLines(helper, table, { hideIndex }) : []
  return {
    rows: lines.map((line) => line.map(registerCell)),
    records: table.reply.data.reduce((sum, { rows }) => sum + (rows?.length ?? 1), 0),
    markup: () => layoutPage(helper, table),
  }
}

function layoutPage(helper: TabularReportHelper, table: LaidOutTable): string {
  try {
    return layoutMarkup(helper, table)
  } catch (failure) {
    explain(failure)
  }
}

/** Then each line of a list is a row. */
function withoutLayout(filters: Filters): Filters {
  const { displayProperties } = filters
  return isPlainObject(displayProperties) ? { ...filters, displayProperties: { ...displayProperties, bodyTemplate: null } } : filters
}

const profileOf = (system: System, session: Session) =>
  system.inFirm(businessOf(session), async ({ businessRow }) => ({ ...valuesOf(businessRow), name: businessRow.name }), {
    createdBy: session.userId,
  })

/** Amounts have their paise, and counts do not. */
function registerCell({ value, isBold }: RegisterCell): Cell {
  const format = typeof value === 'number' && !Number.isInteger(value) ? '0.00' : undefined
  return { value: plainCell(value), bold: isBold === true, ...(format && { format }) }
}

interface Choices {
  delimeter?: string
  separator?: string
  chooseOS?: string
  hideIndex?: boolean
  hideColumnNames?: boolean
}

function choicesOf({ exportOptions }: Filters, exportType: FileType): Choices {
  const chosen = isPlainObject(exportOptions) ? exportOptions[exportType] : undefined
  return isPlainObject(chosen) ? (chosen as Choices) : {}
}

function cellsOf({ kind, cells }: TableLine, cols: TabularColumn[], timezone: string): Cell[] {
  return cells.map((value, place) => {
    const cell = typedCells[cols[place - 1]?.type]?.(value, timezone) ?? { value: plainCell(value) }
    return kind === 'row' ? cell : { ...cell, bold: true }
  })
}

const plainCell = (value: unknown) => (typeof value === 'number' ? value : (value ?? null) === null ? null : String(value))

/** The screen shows "1200.50": a file gets the number, which can be added up. */
function numberCell(value: unknown) {
  const [text, decimals = ''] = /^-?\d+(?:\.(\d+))?$/.exec(String(value)) ?? []
  const number = Number(text)
  if (text === undefined || number.toFixed(decimals.length) !== text) return undefined
  return { value: number, format: decimals ? `0.${'0'.repeat(decimals.length)}` : '0' }
}

const typedCells: Record<string, (value: unknown, timezone: string) => { value: number | Date; format?: string } | undefined> = {
  number: numberCell,
  date: dayCell,
}

/** "05-08-2026" as a date, which can be sorted. */
function dayCell(value: unknown, timezone: string) {
  const [, day, month, year] = /^(\d\d)-(\d\d)-(\d{4})$/.exec(String(value)) ?? []
  const start = startOfDay(`${year}-${month}-${day}`, timezone)
  return start ? { value: new Date(start) } : undefined
}

function markupOf(titles: string[], lines: TableLine[]): string {
  const cell = (tag: string, value: unknown, more = '') => `<${tag}${more}>${escapeHtml(String(value ?? ''))}</${tag}>`
  const rows = lines.map(({ kind, cells }) => {
    const more = kind === 'heading' ? ` colspan="${titles.length}"` : ''
    return `<tr class="${kind}">${cells.map((value) => cell('td', value, more)).join('')}</tr>`
  })
  return `<style>table { width: 100%; border-collapse: collapse; font-size: 12px } th, td { padding: 2px 4px; border: 0.5px solid black; text-align: left }
    tr { break-inside: avoid } .heading, .subTotal, .total { font-weight: bold }</style>
    <table><thead><tr>${titles.map((title) => cell('th', title)).join('')}</tr></thead>${rows.join('')}</table>`
}
