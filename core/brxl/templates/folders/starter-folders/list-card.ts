/** The row of a record in its folder's list. What is stored is the finished text, since businesses edit it. */

type CardPair = [label: string, content: string]

/** One label with its value, or several that share a line where there is room for them. */
type CardLine = CardPair | CardPair[]

const isPair = (line: CardLine): line is CardPair => typeof line[0] === 'string'

const row = (content: string, style = '') => `<div class="preview-template-row"${style}>${content}</div>`

const labelled = ([label, content]: CardPair, style?: string) =>
  row(`<div class="preview-template-label">${label}</div><div class="preview-template-value">${content}</div>`, style)

/** A pair that shares its line moves to the next one as a whole. */
const sharing = ' style="display: inline-block; margin-right: 16px"'

/** Date, number and name of the record, then a line for each label. `name` is the path of another name. */
export function listCard(lines: CardLine[], name = 'row.name'): string {
  return [
    labelled(['', '<i>{{ row.txnDate | date:"dd-MMM-yyyy" }}</i>']),
    row(`<b>[ {{ row.id }} ] - {{ ${name} }}</b>`),
    ...lines.map((line) => (isPair(line) ? labelled(line) : row(line.map((pair) => labelled(pair, sharing)).join('')))),
  ].join('\n')
}

/** A value of the record's own fields: `cardValue('invoiceAmount', 'number:2')`. */
export function cardValue(path: string, filter?: string): string {
  return `{{ row.attributes.customFields.${path}${filter ? ` | ${filter}` : ''} }}`
}
