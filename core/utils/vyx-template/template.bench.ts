/*
 * Measures stored templates and markup, two of the three groups beside a handwritten function that
 * builds similar HTML. The inputs are built once and shared, so that their making is not measured.
 * The invoice group instead compares layout texts that change with one that stays the same.
 */
import { bench, describe } from 'vitest'
import { escapeHtml } from './escape'
import { renderMarkup, vyxTemplate } from './index'

const columns = Array.from({ length: 20 }, (_, at) => `column ${at}`)
/**
 * Odd columns hold numbers and even ones hold texts with `<` and `>`, so that escaping has work to
 * do: in row 3, column 5 is 15 and column 4 is `value <4>`.
 */
const rows = Array.from({ length: 500 }, (_, row) =>
  Object.fromEntries(columns.map((column, at) => [column, at % 2 ? row * at : `value <${at}>`])),
)

describe('a report body of 500 rows with 20 cells', () => {
  // The backslash keeps `${` in the template as a tag, instead of filling it in here.
  const template = `<table><% _.forEach(rows, function (row, i) { %><tr><td>\${i + 1}</td><%
    for (var c = 0; c < columns.length; c++) { %><td>\${row[columns[c]]}</td><% } %></tr><% }) %></table>`
  bench('stored template', () => void vyxTemplate.processLodashTemplate(template, { rows, columns }, { html: true }))
  bench('a function', () => {
    const cells = (row: Record<string, unknown>) => columns.map((column) => `<td>${escapeHtml(String(row[column]))}</td>`).join('')
    void `<table>${rows.map((row, i) => `<tr><td>${i + 1}</td>${cells(row)}</tr>`).join('')}</table>`
  })
})

describe('500 list rows', () => {
  const people = rows.map((_, at) => ({ name: `Guard ${at}`, mobile: '98200', siteId: [{ name: 'North gate' }], tags: ['a', 'b'] }))
  const markup = `<div class="row" vyx-if="row.name"><b vyx-tap="open(row)">{{ row.name | vyxTruncate:30 }}</b>
    <span vyx-each="tag, i in row.tags">{{ i + 1 }}. {{ tag || "---" }}</span> {{ row.siteId[0].name }} <a href="tel:{{ row.mobile }}">{{ row.mobile }}</a></div>`
  const open = () => {}
  bench('stored markup', () => {
    for (const row of people) renderMarkup(markup, { row, open }, { timezone: '+05:30' })
  })
  bench('a function', () => {
    for (const row of people) {
      const tags = row.tags.map((tag, i) => `<span>${i + 1}. ${escapeHtml(tag || '---')}</span>`).join('')
      const name = row.name.length > 30 ? `${row.name.slice(0, 30)}..` : row.name
      void [
        `<div class="row"><b data-tap="0">${escapeHtml(name)}</b>${tags} ${escapeHtml(row.siteId[0].name)}`,
        () => open(),
        row.mobile,
      ].join('')
    }
  })
})

describe('an invoice layout', () => {
  const lines = Array.from(
    { length: 10 },
    (_, at) => `<td>{{ row.fields.value${at} || "-" }}</td><% if (row.fields.rate${at} > 0) { %>{{ row.fields.rate${at} }}<% } %>`,
  )
  const layout = `${lines.join('\n')}{{ ext.amountToWords(row.total) }}`
  // `fields` is empty, so each `value` falls back to "-". Every pass gets a new record.
  const data = () => ({ row: { total: 1234.5, fields: {} } })
  let version = 0
  // The growing number at the end makes each layout a text that was not rendered before.
  bench('the first rendering', () => void vyxTemplate.processTemplate(`${layout}${version++}`, data()))
  bench('the tenth', () => void vyxTemplate.processTemplate(layout, data()))
})
