import { type Cell, cellRecord, isMidnight, type Sheet, shownInUtc } from './sheets'

interface CsvOptions {
  /** An empty one is for files that authorities read: nothing is added, and what would break the line leaves the values. */
  quote?: string
  separator?: string
  lineEnd?: string
  /** Of the business, for dates. */
  timezone?: string
}

export function csvOf({ rows }: Pick<Sheet, 'rows'>, { quote = '"', separator = ',', lineEnd = '\n', timezone }: CsvOptions = {}): string {
  return rows.map((row) => row.map((cell) => written(cell)).join(separator) + lineEnd).join('')

  function written(cell: Cell): string {
    const { value, format } = cellRecord(cell)
    if (typeof value === 'number') return enclosed(Number.isFinite(value) ? formattedNumber(value, format) : '')
    if (value instanceof Date) return enclosed(formattedDate(shownInUtc(value, timezone)))
    const text = String(value ?? '')
    // A spreadsheet program would run it. A number it only reads.
    return enclosed(quote && /^[=+\-@\t\r]/.test(text) && !/^-\d+(\.\d+)?$/.test(text) ? `'${text}` : text)
  }

  function enclosed(text: string): string {
    if (!quote) return (separator ? text.replaceAll(separator, ' ') : text).replace(/[\r\n]+/g, ' ')
    return quote + text.replaceAll(quote, quote + quote) + quote
  }
}

/** "0.00" and "#,##0.00" as spreadsheets write them. */
function formattedNumber(value: number, format?: string): string {
  const [, whole, part = '', percent] = /([#0,]*[#0])(?:\.([#0]+))?(%?)/.exec(format ?? '') ?? []
  if (whole === undefined) return String(value)
  return new Intl.NumberFormat(/#,##,/.test(whole) ? 'en-IN' : 'en-US', {
    useGrouping: whole.includes(','),
    minimumIntegerDigits: Math.max(1, whole.replace(/[^0]/g, '').length),
    minimumFractionDigits: part.replace(/[^0]/g, '').length,
    maximumFractionDigits: part.length,
    style: percent ? 'percent' : 'decimal',
  }).format(value)
}

function formattedDate(shown: Date): string {
  if (Number.isNaN(shown.getTime())) return ''
  const [year, month, day, time] = shown.toISOString().split(/[-T]/)
  return `${day}-${month}-${year}${isMidnight(shown) ? '' : ` ${time.slice(0, 5)}`}`
}
