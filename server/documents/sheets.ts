import { timezoneToOffset } from 'core/utils/vyx-utility/business-time'

export interface Sheet {
  name: string
  /** In a column with `isText` the empty cells below take texts too, so that 00417 can be typed there. */
  columns?: { width?: number; isText?: boolean }[]
  rows: Cell[][]
}

export type CellValue = string | number | boolean | Date | null

/** Cells that a span covers stand in the row as null. A `format` is written as in spreadsheets: "0.00", "#,##0", "dd-mm-yyyy". */
export type Cell =
  CellValue | { value: CellValue; format?: string; bold?: boolean; align?: 'left' | 'center' | 'right'; columnSpan?: number }

type CellRecord = Exclude<Cell, CellValue>

export const cellRecord = (cell: Cell): CellRecord =>
  typeof cell === 'object' && cell !== null && !(cell instanceof Date) ? cell : { value: cell }

/** A date whose UTC day and time are those that the clock of the business shows. */
export const shownInUtc = (date: Date, timezone?: string) =>
  new Date(date.getTime() - (timezone ? timezoneToOffset(timezone, 0) : 0) * 60_000)

export const isMidnight = (shown: Date) => shown.getUTCHours() === 0 && shown.getUTCMinutes() === 0
