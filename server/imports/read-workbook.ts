/** Runs in a thread of its own: a large workbook takes a second. */
import readSheets, { type CellValue } from 'read-excel-file/node'
import { Refusal } from 'server/refusal'

/** Dates are days in UTC, whatever the clock of the business. */
export type Cell = CellValue | null

export interface ReadSheet {
  name: string
  /** Also empty ones, so that a row keeps its number. */
  rows: Cell[][]
}

export async function readWorkbook(content: Uint8Array): Promise<ReadSheet[]> {
  try {
    const sheets = await readSheets(Buffer.from(content))
    return sheets.map(({ sheet, data }) => ({ name: sheet, rows: data }))
  } catch {
    throw new Refusal(422, 'This file cannot be read. Please save it as an Excel workbook (.xlsx).')
  }
}
