/** Runs in a thread of its own: a large workbook takes a second. */
import { unzipSync } from 'fflate'
// This way to read takes the sizes that the zip names for granted, so that none of them can be larger than we have looked at.
import readSheets, { type CellValue } from 'read-excel-file/universal'
import { Refusal } from 'server/refusal'
import { isRead, textOf, withShownCells } from './shown-cells'

/** Dates are days in UTC, whatever the clock of the business. */
export type Cell = CellValue | null

export interface ReadSheet {
  name: string
  /** Also empty ones, so that a row keeps its number. */
  rows: Cell[][]
}

export async function readWorkbook(content: Uint8Array): Promise<ReadSheet[]> {
  try {
    const files = sheetFiles(content)
    refuseMerged(files)
    const sheets = await readSheets(withShownCells(content, files))
    return sheets.map(({ sheet, data }) => ({ name: sheet, rows: data.map((row) => row.map(shownDay)) }))
  } catch (failure) {
    if (failure instanceof Refusal) throw failure
    throw new Refusal(422, 'This file cannot be read. Please save it as an Excel workbook (.xlsx) without a password.')
  }
}

/** A telephone number in a cell for dates is no day, and people see only this. */
const shownDay = (cell: Cell): Cell => (cell instanceof Date && !(cell.getTime() < afterLastDay) ? '########' : cell)

const afterLastDay = Date.UTC(10_000, 0)

const megabyte = 1024 * 1024
const mostUnpacked = 200 * megabyte
const mostCells = 5_000_000

/**
 * The sheets as they lie in the file. One of 2 KB can ask for all the memory there is: by what it unpacks to, and by one cell far
 * away from the others.
 */
function sheetFiles(content: Uint8Array): Record<string, Uint8Array> {
  let unpacked = 0
  const sheets = unzipSync(content, {
    filter(file) {
      if (isRead(file)) unpacked += file.originalSize
      return unpacked <= mostUnpacked && /sheet[^/]*\.xml$/i.test(file.name)
    },
  })
  if (unpacked > mostUnpacked) {
    const size = Math.ceil(unpacked / megabyte).toLocaleString('en')
    throw new Refusal(422, `This file is too large: it unpacks to ${size} MB, and 200 MB are the most. Please split it into several.`)
  }
  for (const sheet of Object.values(sheets)) {
    const { row, column, cells } = lastCorner(textOf(sheet))
    if (cells > mostCells) {
      const reason = `a sheet reaches down to row ${row} and right to column ${column}`
      throw new Refusal(422, `This file is too large: ${reason}. Please delete what stands far away from the table.`)
    }
  }
  return sheets
}

/** Of cells that are one for the eye, only the first has a value: the other lines would come without it. */
function refuseMerged(sheets: Record<string, Uint8Array>) {
  for (const sheet of Object.values(sheets)) {
    for (const [, from, to] of textOf(sheet).matchAll(/<(?:\w+:)?mergeCell\s+ref="([A-Z]+\d+):([A-Z]+\d+)"/g)) {
      if (from.replace(/\D/g, '') === to.replace(/\D/g, '')) continue
      const way = /\D1$/.test(from) ? 'keep one row of headings' : 'write the value into each line'
      throw new Refusal(422, `The cells ${from} to ${to} are merged. Please unmerge them, and ${way}.`)
    }
  }
}

/** The last row and the last column in which something stands. Cells that only have a look are closed at once. */
function lastCorner(sheet: string): { row: number; column: string; cells: number } {
  let [row, width, column] = [0, 0, 'A']
  for (const [, attributes] of sheet.matchAll(/<(?:\w+:)?c\s([^<>]*)>/g)) {
    const [, letters, digits] = (!attributes.endsWith('/') && /(?:^|\s)r\s*=\s*["']([A-Z]{1,3})(\d+)["']/.exec(attributes)) || []
    if (!letters) continue
    row = Math.max(row, Number(digits))
    const place = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0)
    if (place > width) [width, column] = [place, letters]
  }
  return { row, column, cells: row * width }
}
