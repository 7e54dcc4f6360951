import { inThread } from 'server/threads'
import type { Sheet } from './sheets'
import { type WorkbookInput, workbookFile } from './workbook-file'

/** The type of the file. */
export const workbookType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

const manyRows = 1000

export async function workbookOf(sheets: Sheet[], { timezone }: { timezone: string }): Promise<Uint8Array> {
  const input: WorkbookInput = { sheets, timezone }
  const rows = sheets.reduce((sum, sheet) => sum + sheet.rows.length, 0)
  return rows < manyRows ? workbookFile(input) : inThread('workbook', input)
}
