/**
 * Pieces of print layouts. What is stored is the finished text, since businesses edit it. It carries its look inline: the same
 * text becomes the preview on the screen and the PDF. `docs/templates.md` explains the language.
 */

const cell = 'padding: 3px 6px 3px 0; vertical-align: top; text-align: left;'
const headingCell = `${cell} font-weight: bold; border-bottom: 1px solid #ccc;`

/** What `value('fields.city')` and conditions can read without asking first whether it is there. */
const names = `<% var fields = (row.attributes || {}).customFields || {} %>
<% var preview = (row.attributes || {}).preview || {} %>`

const font = 'font-family: Arial, sans-serif; font-size: 13px; line-height: 1.4; color: #222;'

/** The whole page: each part becomes a row of one table as wide as the paper. */
export function printPage(...parts: string[]): string {
  const rows = parts.map((part) => `<tr><td style="padding: 3px 0;">${part}</td></tr>`)
  return `${names}
<table style="width: 100%; table-layout: fixed; border-collapse: collapse; ${font}">
${rows.join('\n')}
</table>`
}

/** Name and address of the business. */
export const businessHeading = [
  '<div style="text-align: center; font-size: 16px;"><b>{{ env.businessName }}</b></div>',
  '<div style="text-align: center;">{{ businessRow.address1 }}<% if (businessRow.address2) { %>, {{ businessRow.address2 }}<% } %></div>',
  '<div style="text-align: center;">{{ businessRow.city }}<% if (businessRow.zipcode) { %> - {{ businessRow.zipcode }}<% } %></div>',
].join('\n')

/** Name and address of a picked customer or distributor: `partnerAddress('customerId')`. */
export const partnerAddress = (fieldId: string) =>
  [
    `<% var partner = (fields.${fieldId} || [])[0] || {} %>`,
    '<div><b>{{ partner.name }}</b></div>',
    '<div>{{ partner.address1 }}<% if (partner.address2) { %>, {{ partner.address2 }}<% } %></div>',
    '<div>{{ partner.city }}<% if (partner.zipcode) { %> - {{ partner.zipcode }}<% } %></div>',
  ].join('\n')

/** A block with a few labelled values at its right, on a phone below it. */
export function sideBySide(left: string, facts: Pair[]): string {
  const lines = facts.map(
    ([label, content]) =>
      `<tr><td style="${cell} padding-right: 16px; white-space: nowrap;">${label}</td><td style="${cell}">${content}</td></tr>`,
  )
  return `<div style="display: flex; flex-wrap: wrap; gap: 8px 24px;"><div style="flex: 1 1 240px;">${left}</div>
<div style="flex: 1 1 240px;"><table style="border-collapse: collapse;">${lines.join('')}</table></div></div>`
}

export const rule = '<hr style="border: 0; border-top: 1px solid #ccc; margin: 5px 0;">'

/** No sheet ends in the middle of it. */
export const together = (...parts: string[]) => `<div style="break-inside: avoid;">${parts.join('\n')}</div>`

export const heading = (caption: string) => `<div><b>${caption}</b></div>`

export const bold = (content: string) => `<b>${content}</b>`

/** A value by its path: `value('fields.employeeId[0].name')`. A missing one prints nothing. */
export const value = (path: string) => `{{ ${path} }}`

export const dateValue = (path: string, format = 'dd MMM yyyy') => `{{ ext.formatDate(${path}, "${format}") }}`

export const numberValue = (path: string, format = '%.2f') => `{{ ext.applyFormat("${format}", ${path}) }}`

/** A label and what stands beside it. */
export type Pair = [label: string, content: string]

/** Lines of one or two pairs, each in its half of the page. On a phone every pair has a line of its own. */
export function pairs(...lines: Pair[][]): string {
  const half = (pair?: Pair) => `<div style="display: flex; flex: 1 1 260px;">${pair ? pair.map(pairCell).join('') : ''}</div>`
  return lines.map(([left, right]) => `<div style="display: flex; flex-wrap: wrap;">${half(left)}${half(right)}</div>`).join('\n')
}

const pairCell = (content: string) =>
  `<div style="box-sizing: border-box; flex: 0 0 50%; padding: 3px 6px 0 0; overflow-wrap: anywhere;">${content}</div>`

export type LineColumn = [heading: string, content: string, align?: 'right']

/** One row for each entry of the list at `path`; contents read the entry as `item` and its place as `index`. */
export function linesTable(path: string, columns: LineColumn[]): string {
  const aligned = (align?: string) => (align ? ` text-align: ${align};` : '')
  const headings = columns.map(([caption, , align]) => `<th style="${headingCell}${aligned(align)}">${caption}</th>`)
  const contents = columns.map(([, content, align]) => `<td style="${cell}${aligned(align)}">${content}</td>`)
  return `<table style="width: 100%; border-collapse: collapse;">
<thead><tr>${headings.join('')}</tr></thead>
<tbody><% _.forEach(${path}, function (item, index) { %><tr style="break-inside: avoid;">${contents.join('')}</tr>
<% }) %></tbody></table>`
}
