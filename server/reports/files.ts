/** What all files of reports have in common. */
import { TemplateError } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { Session } from 'server/accounts/sessions'
import { fairTurns } from 'server/at-most'
import { type Cell, cellRecord, csvOf, type Sheet, workbookType } from 'server/documents'
import { Refusal } from 'server/refusal'

const fileTypes = {
  xls: { ending: 'xlsx', type: workbookType },
  csv: { ending: 'csv', type: 'text/csv' },
  pdf: { ending: 'pdf', type: 'application/pdf' },
}

export type FileType = keyof typeof fileTypes

export function fileTypeIn(asked: unknown): FileType {
  if (typeof asked !== 'string' || !Object.hasOwn(fileTypes, asked)) throw new Refusal(422, 'Please choose a format.')
  return asked as FileType
}

export function nameAndType(name: string, fileType: FileType, csv?: Pick<CsvChoices, 'separator'>) {
  const { ending, type } = fileType === 'csv' && csv && isForPortal(csv) ? portalFile : fileTypes[fileType]
  return { name: `${name}.${ending}`, type }
}

const portalFile = { ending: 'txt', type: 'text/plain' }

/** Spreadsheet programs know separators of one sign only. The portal of the provident fund wants "#~#", and a text file. */
export const isForPortal = ({ separator }: Pick<CsvChoices, 'separator'>) => separator.length > 1

const mostPrinted = 5000

/** A PDF of more rows takes minutes. */
export function refuseTooLong(fileType: FileType, rows: number) {
  if (fileType === 'pdf' && rows > mostPrinted) throw new Refusal(422, 'This is too long for a PDF. Choose XLS or CSV.')
}

/** A firm writes the templates of its reports itself, so it can mend them. */
export function explain(failure: unknown): never {
  throw failure instanceof TemplateError ? new Refusal(422, `Invalid configuration\n${failure.message}`) : failure
}

const inFairTurn = fairTurns()

/** Large tables take much memory and all processors. A PDF has its turn where it is printed. */
export function inTurn<Result>(session: Session, fileType: FileType, make: () => Promise<Result>): Promise<Result> {
  return fileType === 'pdf' ? make() : inFairTurn(session, make)
}

/** By the chosen system. */
export const lineEnds: Record<string, string> = { csvWindows: '\r\n', csvMac: '\n', csvLinux: '\n' }

export interface CsvChoices {
  quote: string
  separator: string
  lineEnd: string
}

/** The sheets one below the other, with an empty line between. */
export function csvFile(sheets: Sheet[], { timezone, ...csv }: CsvChoices & { timezone: string }): Uint8Array {
  const texts = sheets.map((sheet) => {
    const text = csvOf(sheet, { ...csv, timezone })
    return text.slice(0, text.length - csv.lineEnd.length)
  })
  // By this mark spreadsheet programs know that the letters of Hindi may follow. Authorities read the first byte as a value.
  return Buffer.from((csv.quote ? '\ufeff' : '') + texts.join(csv.lineEnd + csv.lineEnd))
}

/** Title and day: "PF_Statutory_Report_ECR_2026-08-31". */
export function fileName(title = '', { timezone }: Session): string {
  const today = vyxUtility.formatDate(vyxUtility.translateDateToBusinessTimezone(new Date(), timezone), 'yyyy-MM-dd')
  return [title.replace(/[^\p{L}\p{M}\p{N}]+/gu, '_').replace(/^_|_$/g, '') || 'Report', today].join('_')
}

/** Wide enough for what stands in the first lines. */
export function widthsOf(rows: Cell[][]): { width: number }[] {
  const widths: number[] = []
  for (const row of rows.slice(0, 100)) {
    if (row.length > 1) row.forEach((cell, at) => (widths[at] = Math.max(widths[at] ?? 8, lengthOf(cell) + 2)))
  }
  return widths.map((width) => ({ width: Math.min(width, 40) }))
}

function lengthOf(cell: Cell): number {
  const { value, format = 'dd-mm-yyyy' } = cellRecord(cell)
  return value instanceof Date ? format.length : String(value ?? '').length
}
