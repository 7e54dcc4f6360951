/** Rows as a table: each line of a row's markup is numbered, so that styles can give it a column, and the data says which deserve one. */

import type { Row } from 'app/data/vyx-rowset'
import { type MarkupOptions, renderMarkup } from 'core/utils/vyx-template'

/** A label with its value, as the markup of a row writes them. */
interface RowLine {
  label: string
  markup: string
}

export interface Column {
  /** Position of its line in the markup. */
  line: number
  label: string
  isFigure: boolean
  width: number
}

const lineStart = '<div class="preview-template-row"'
const attributesOfLine = /^((?:"[^"]*"|[^">])*)>/.source
const labelOfLine = /\s*(?:<div class="preview-template-label">([\s\S]*?)<\/div>\s*)?/.source
/** A date in the corner is no line. */
const valueOfLine = /<div class="preview-template-value">(?!<i>)[\s\S]*?<\/div>/.source
const lineParts = new RegExp(`${attributesOfLine}(${labelOfLine}${valueOfLine})`)

/** The heading, the date and whatever else a card draws stay as they are. */
export function numberLines(template: string): { template: string; lines: RowLine[] } {
  const lines: RowLine[] = []
  const [start, ...pieces] = template.split(lineStart)
  const numbered = pieces.map((piece) =>
    piece.replace(lineParts, (_found, attributes: string, content: string, label = '') => {
      const places = ['at', 'side', 'show'].map((name) => `--${name}: var(--${name}-${lines.length})`).join('; ')
      const own = /\sstyle="([^"]*)"/.exec(attributes)?.[1] ?? ''
      lines.push({ label: plainLabel(label), markup: `${lineStart}${attributes}>${content}</div>` })
      return `${attributes.replace(/\sstyle="[^"]*"/, '')} style="${places}; ${own}">${content}`
    }),
  )
  return { template: [start, ...numbered].join(lineStart), lines }
}

const plainLabel = (label: string) =>
  label
    .replace(/<[^>]+>/g, '')
    .replace(/:\s*$/, '')
    .trim()

const figure = /^-?\d{1,3}(,\d{2,3})*(\.\d+)?%?$/

export interface Room {
  width: number
  /** No column takes more, and longer values are cut. */
  widest: number
  gap: number
  widthOf(text: string): number
}

/** The lines that say something in these rows, from the first on, as far as there is room. */
export function chooseColumns(
  lines: RowLine[],
  rows: Row[],
  { width: left, widest, gap, widthOf }: Room,
  options: MarkupOptions,
): Column[] {
  return lines.flatMap(({ label, markup }, line) => {
    const values = rows.map((row) => valueIn(markup, row, options)).filter((value) => value !== undefined)
    const width = Math.min(widest, Math.max(...[label, ...values].map(widthOf)))
    if (values.length === 0 || width + gap > left) return []
    left -= width + gap
    return { line, label, isFigure: values.every((value) => figure.test(value)), width }
  })
}

/** The text beside the label. A picture has none, but shows something. */
function valueIn(markup: string, row: Row, options: MarkupOptions): string | undefined {
  const { html } = renderMarkup(markup, { row }, options)
  const value = html.slice(html.indexOf('"preview-template-value">') + '"preview-template-value">'.length)
  return html === '' ? undefined : value.replace(/<[^>]+>|&\w+;/g, '').trim()
}
