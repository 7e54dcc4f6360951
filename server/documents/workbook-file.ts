/** Runs in a thread of its own when there is much to write. */
import writeExcelFile, { type Feature, type Cell as FileCell } from 'write-excel-file/node'
import { type Cell, cellRecord, isMidnight, type Sheet, shownInUtc } from './sheets'

export interface WorkbookInput {
  sheets: Sheet[]
  timezone: string
}

const longestText = 32_767
const usualWidth = 14

export async function workbookFile({ sheets, timezone }: WorkbookInput): Promise<Uint8Array> {
  const names = sheetNames(sheets)
  const written = sheets.map(({ columns = [], rows }, at) => ({
    sheet: names[at],
    columns: columns.map(({ width, isText }) => ({ width: width ?? (isText ? usualWidth : undefined), isText })),
    data: rows.map((row) => row.map((cell) => fileCell(cell, timezone))),
  }))
  return writeExcelFile(written, { features: [textColumns] }).toBuffer()
}

/** A text stays a text, whatever it looks like: neither a formula nor a number. */
function fileCell(cell: Cell, timezone: string): FileCell {
  const { value, format, bold, ...others } = cellRecord(cell)
  const look = { ...others, ...(bold && { fontWeight: 'bold' as const }) }
  if (typeof value === 'string') return { ...look, type: String, value: value.slice(0, longestText), format: '@' }
  if (value instanceof Date && !Number.isNaN(value.getTime())) {
    const shown = shownInUtc(value, timezone)
    return { ...look, type: Date, value: shown, format: format ?? (isMidnight(shown) ? 'dd-mm-yyyy' : 'dd-mm-yyyy hh:mm') }
  }
  if (typeof value === 'boolean') return { ...look, type: Boolean, value }
  if (typeof value === 'number' && Number.isFinite(value)) return { ...look, type: Number, value: asShown(value, format), format }
  return Object.keys(look).length ? { ...look, value: undefined } : null
}

/** Sums such as 7620.530000000001 would come to light as soon as somebody calculates with them. */
function asShown(value: number, format = ''): number {
  const [isPlain, decimals = ''] = /^[#,0]*0(?:\.(0+))?$/.exec(format) ?? []
  return isPlain ? Number(value.toFixed(decimals.length)) : value
}

/** Far above the numbers that the library gives to the looks of cells. */
const textStyle = 250

/** The library writes looks of cells only. This gives whole columns the look "text". */
const textColumns: Feature<any> = {
  files: {
    transform: {
      'xl/worksheets/sheet{id}.xml': {
        transformElementAttributes(tag, attributes, index, { columns = [] }) {
          const { isText } = (tag === 'col' && (columns[index ?? -1] as { isText?: boolean })) || {}
          return isText ? { ...attributes, style: textStyle } : attributes
        },
      },
      'xl/styles.xml': {
        transform(content) {
          const known = Number(/<cellXfs count="(\d+)"/.exec(content)?.[1])
          const between = '<xf></xf>'.repeat(Math.max(0, textStyle - known))
          return content
            .replace(/<cellXfs count="\d+"/, `<cellXfs count="${textStyle + 1}"`)
            .replace('</cellXfs>', `${between}<xf numFmtId="49" applyNumberFormat="1"></xf></cellXfs>`)
        },
      },
    },
  },
}

/** Spreadsheets refuse long and equal names, and some signs. */
function sheetNames(sheets: Sheet[]): string[] {
  const taken = new Set<string>()
  return sheets.map(({ name }, at) => {
    const plain =
      name
        .replace(/[[\]/\\:*?']/g, ' ')
        .trim()
        .slice(0, 28) || `Sheet ${at + 1}`
    let free = plain
    for (let count = 2; taken.has(free.toLowerCase()); count++) free = `${plain} ${count}`
    taken.add(free.toLowerCase())
    return free
  })
}
