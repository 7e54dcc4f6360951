import type { Row } from 'app/data/vyx-rowset'
import { renderMarkup } from 'core/utils/vyx-template'
import { expect, test } from 'vitest'
import { chooseColumns, numberLines } from './row-columns'

const line = (label: string, value: string, style = '') =>
  `<div class="preview-template-row"${style}><div class="preview-template-label">${label}</div><div class="preview-template-value">${value}</div></div>`

/** As businesses store them: a date and a heading, and lines that share one. */
const card = [
  line('', '<i>{{ row.date }}</i>'),
  '<div class="preview-template-row"><b>{{ row.name }}</b></div>',
  line('<b>Town:</b>', '{{ row.town }}'),
  `<div class="preview-template-row">${line('Net Salary:', '{{ row.net }}', ' style="color: {{ row.colour }}"')}${line('Remark:', '{{ row.remark }}')}</div>`,
  line('Mobile:', '{{ row.mobile }}'),
].join('\n')

const rows = [
  { town: 'Pune', net: '1,20,164.00', mobile: '9822011220', colour: 'red' },
  { town: 'Navi Mumbai', net: '9,464.00', remark: '' },
] as unknown as Row[]
const room = { width: 60, widest: 10, gap: 2, widthOf: (text: string) => text.length }

test('columns are the lines that say something, as wide as their longest value, as far as they fit', () => {
  const { lines } = numberLines(card)
  expect(lines.map(({ label }) => label)).toEqual(['Town', 'Net Salary', 'Remark', 'Mobile'])
  expect(chooseColumns(lines, rows, room, {})).toEqual([
    { line: 0, label: 'Town', isFigure: false, width: 10 },
    { line: 1, label: 'Net Salary', isFigure: true, width: 10 },
    { line: 3, label: 'Mobile', isFigure: false, width: 10 },
  ])
  expect(chooseColumns(lines, rows, { ...room, width: 25 }, {})).toHaveLength(2)
})

test('a numbered line keeps its own style and takes its place from the list', () => {
  const { html } = renderMarkup(numberLines(card).template, { row: rows[0] })
  expect(html).toContain('style="--at: var(--at-1); --side: var(--side-1); --show: var(--show-1); color: red"')
  expect(html).not.toContain('Remark')
})
