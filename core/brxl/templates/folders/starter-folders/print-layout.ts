/**
 * Pieces of print layouts. What is stored is the finished text, since businesses edit it. It carries its look inline: the same
 * text becomes the preview on the screen and the PDF. `docs/templates.md` explains the language.
 */

const cell = 'padding: 3px 6px 3px 0; vertical-align: top; text-align: left;'
const headingCell = `${cell} font-weight: bold; border-bottom: 1px solid #ccc;`

/** What `value('fields.city')` and conditions can read without asking first whether it is there. */
const names = `<% var fields = (row.attributes || {}).customFields || {} %>
<% var preview = (row.attributes || {}).preview || {} %>`

/** The whole page: each part becomes a row of one table as wide as the paper. */
export function printPage(...parts: string[]): string {
  const rows = parts.map((part) => `<tr><td style="padding: 0;">${part}</td></tr>`)
  return `${names}
<table style="width: 100%; border-collapse: collapse; font-family: Arial, sans-serif; font-size: 13px; line-height: 1.4; color: #222;">
${rows.join('\n')}
</table>`
}

/** Name and address of the business. */
export const businessHeading = [
  '<div style="text-align: center; font-size: 16px;"><b>{{ env.businessName }}</b></div>',
  '<div style="text-align: center;">{{ businessRow.address1 }}<% if (businessRow.address2) { %>, {{ businessRow.address2 }}<% } %></div>',
  '<div style="text-align: center;">{{ businessRow.city }}<% if (businessRow.zipcode) { %> - {{ businessRow.zipcode }}<% } %></div>',
].join('\n')

export const rule = '<hr style="border: 0; border-top: 1px solid #ccc; margin: 8px 0;">'

export const heading = (caption: string) => `<div><b>${caption}</b></div>`

export const bold = (content: string) => `<b>${content}</b>`

/** A value by its path: `value('fields.employeeId[0].name')`. A missing one prints nothing. */
export const value = (path: string) => `{{ ${path} }}`

export const dateValue = (path: string, format = 'dd MMM yyyy') => `{{ ext.formatDate(${path}, "${format}") }}`

export const numberValue = (path: string, format = '%.2f') => `{{ ext.applyFormat("${format}", ${path}) }}`

/** A label and what stands beside it. */
export type Pair = [label: string, content: string]

/** Lines of one or two pairs. A pair alone has the whole line. */
export function pairs(...lines: Pair[][]): string {
  const line = ([left, right]: Pair[]) => `<tr>${right ? pairCells(left) + pairCells(right) : pairCells(left, 3)}</tr>`
  return `<table style="width: 100%; border-collapse: collapse; table-layout: fixed;">\n${lines.map(line).join('\n')}\n</table>`
}

function pairCells([label, content]: Pair, span = 1): string {
  return `<td style="${cell}">${label}</td><td colspan="${span}" style="${cell} overflow-wrap: anywhere;">${content}</td>`
}

/** One row for each entry of the list at `path`; contents read the entry as `item` and its place as `index`. */
export function linesTable(path: string, columns: [heading: string, content: string][]): string {
  const headings = columns.map(([caption]) => `<th style="${headingCell}">${caption}</th>`)
  const contents = columns.map(([, content]) => `<td style="${cell}">${content}</td>`)
  return `<table style="width: 100%; border-collapse: collapse;">
<tr>${headings.join('')}</tr>
<% _.forEach(${path}, function (item, index) { %><tr>${contents.join('')}</tr>
<% }) %></table>`
}
