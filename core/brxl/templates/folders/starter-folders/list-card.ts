/** The row of a record in its folder's list. What is stored is the finished text, since businesses edit it. */

const row = (content: string) => `<div class="preview-template-row">${content}</div>`

const labelled = ([label, content]: CardLine) =>
  row(`<div class="preview-template-label">${label}</div><div class="preview-template-value">${content}</div>`)

export type CardLine = [label: string, content: string]

/** Date, number and name of the record, then a line for each label. `name` is the path of another name. */
export function listCard(lines: CardLine[], name = 'row.name'): string {
  return [
    row(
      `<div class="preview-template-label"></div><div class="preview-template-value"><i>{{ row.txnDate | date:"dd-MMM-yyyy" }}</i></div>`,
    ),
    row(`<b>[ {{ row.id }} ] - {{ ${name} }}</b>`),
    ...lines.map(labelled),
  ].join('\n')
}

/** A value of the record's own fields: `cardValue('invoiceAmount', 'number:2')`. */
export function cardValue(path: string, filter?: string): string {
  return `{{ row.attributes.customFields.${path}${filter ? ` | ${filter}` : ''} }}`
}
