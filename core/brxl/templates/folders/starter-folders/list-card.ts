/** The row of a record in its folder's list. What is stored is the finished text, since businesses edit it. */

const row = (content: string) => `<div class="preview-template-row">${content}</div>`

const labelled = ([label, content, ...second]: CardLine | CardPair): string =>
  `<div class="preview-template-label">${label}</div><div class="preview-template-value">${content}</div>${second.length ? labelled(second as CardPair) : ''}`

type CardPair = [label: string, content: string]

/** One label with its value, or two in a line. */
export type CardLine = CardPair | [...CardPair, ...CardPair]

/** Date, number and name of the record, then a line for each label. `name` is the path of another name. */
export function listCard(lines: CardLine[], name = 'row.name'): string {
  return [
    row(
      `<div class="preview-template-label"></div><div class="preview-template-value"><i>{{ row.txnDate | date:"dd-MMM-yyyy" }}</i></div>`,
    ),
    row(`<b>[ {{ row.id }} ] - {{ ${name} }}</b>`),
    ...lines.map((line) => row(labelled(line))),
  ].join('\n')
}

/** A value of the record's own fields: `cardValue('invoiceAmount', 'number:2')`. */
export function cardValue(path: string, filter?: string): string {
  return `{{ row.attributes.customFields.${path}${filter ? ` | ${filter}` : ''} }}`
}
