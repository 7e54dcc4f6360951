/** Spreadsheets of what a screen already shows, made without the server. */
import { loadCode } from 'app/data/load-code'
import type { Services } from 'app/services'
import type { Sheet } from 'write-excel-file/browser'

type SheetCell = string | number | Date | null | undefined

/** By their names, in their order. */
export type ExportSheets = Record<string, { columns?: SheetCell[]; dataRows?: SheetCell[][] }>

interface ExportOptions {
  /** Without its ending. */
  filename?: string
  bookType?: 'xlsx' | 'csv'
  /** What was chosen on the screen; "xls" gives an xlsx file as well. */
  exportType?: string
}

/** Hands the person a file of all sheets. A csv file has them one below the other. */
export async function exportSheets(
  sheets: ExportSheets,
  { filename = `File_${Date.now()}`, bookType, exportType }: ExportOptions,
  { device }: Pick<Services, 'device'>,
): Promise<void> {
  const isText = (bookType ?? exportType) === 'csv'
  const tables = Object.entries(sheets).map(([name, { columns = [], dataRows = [] }]) => ({
    name,
    rows: [columns, ...dataRows].map((row) => row.map(plainCell)),
  }))
  const file = isText ? new Blob([csvOf(tables)], { type: 'text/csv' }) : await workbookOf(tables)
  await device.files.open(file, `${filename}.${isText ? 'csv' : 'xlsx'}`)
}

type Cell = string | number | null
interface Table {
  name: string
  rows: Cell[][]
}

const plainCell = (cell: SheetCell): Cell => (cell instanceof Date ? cell.toISOString() : (cell ?? null))

const loadWriter = () => import('write-excel-file/browser')

async function workbookOf(tables: Table[]): Promise<Blob> {
  const { default: writeExcelFile } = await loadCode(loadWriter)
  return writeExcelFile(tables.map(({ name, rows }): Sheet<Blob> => ({ sheet: name, data: rows.map((row) => row.map(fileCell)) }))).toBlob()
}

/** A text stays a text, whatever it looks like. */
const fileCell = (value: Cell) => (typeof value === 'string' ? { type: String, value, format: '@' } : value)

/** Spreadsheet programs read Hindi only behind a byte order mark. */
function csvOf(tables: Table[]): string {
  const texts = tables
    .filter(({ rows }) => rows.some((row) => row.length > 0))
    .map(({ rows }) => rows.map((row) => row.map(csvCell).join(',')).join('\r\n'))
  return `\ufeff${texts.join('\r\n\r\n')}`
}

function csvCell(value: Cell): string {
  if (typeof value !== 'string') return String(value ?? '')
  // A spreadsheet program would run it.
  const text = /^[=+\-@\t\r]/.test(value) ? `'${value}` : value
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
