import { readFileSync } from 'node:fs'
import { createTabularReportHelper } from 'core/utils/vyx-tabular-report-helper'
import { vyxUtility } from 'core/utils/vyx-utility'
import { describe, expect, it } from 'vitest'
import { checkTemplate, displayFilters, expandFieldTemplate, renderMarkup, type TemplateKind, vyxTemplate } from './index'

const page = readFileSync('docs/templates.md', 'utf8')
const timezone = '+05:30'

/** What the pages add to the data of the examples. */
const pageFunctions = {
  vyxUtility,
  getFieldValue: createTabularReportHelper(timezone).getFieldValue,
  getTimePeriod: () => 'Mar, 2024',
  isReportInvalid: () => true,
  rowClickHandler: () => {},
}

const render: Record<string, (text: string, data: any) => string> = {
  print: (text, data) => vyxTemplate.processTemplate(text, data, { html: true, timezone }),
  report: (text, data) => vyxTemplate.processLodashTemplate(text, data, { html: true, timezone }),
  row: (text, data) => renderMarkup(text, data, { timezone }).html,
  field: (text, { field, row }) => renderMarkup(expandFieldTemplate(text, field), { row }, { timezone }).html,
}

const asRead = (html: string) => html.replace(/\s+/g, ' ').replace(/> </g, '><').trim()

describe('the page for administrators', () => {
  const examples = [
    ...page.matchAll(/```html (print|report|row|field)\n([\s\S]*?)```\n\n```json\n([\s\S]*?)```\n\n```html result\n([\s\S]*?)```/g),
  ]

  it('has an example of every kind of text', () => {
    expect(examples.length).toBe(page.match(/```html result/g)?.length)
    expect(new Set(examples.map(([, kind]) => kind))).toEqual(new Set(['print', 'report', 'row', 'field']))
  })

  it.each(examples.map(([, kind, text, data, result]) => ({ kind, text, data, result })))(
    'shows what $text gives',
    ({ kind, text, data, result }) => {
      expect(asRead(render[kind](text, { ...pageFunctions, ...JSON.parse(data) }))).toBe(asRead(result))
      expect(checkTemplate(kind as TemplateKind, text)).toBeNull()
    },
  )

  it('names every filter', () => {
    expect(Object.keys(displayFilters()).filter((name) => !new RegExp(`\\b${name}\\b`).test(page))).toEqual([])
  })

  const faults = [...page.matchAll(/^\| (print|report|row): `(.*?)` \| (.*?) \|/gm)]
  it.each(faults.map(([, kind, text, message]) => ({ kind, text, message })))(
    'explains the message for $text',
    ({ kind, text, message }) => {
      expect(checkTemplate(kind as TemplateKind, text)).toEqual({ line: 1, message })
    },
  )

  const functions = [...page.matchAll(/^\| `(ext\..*?)` \| (.*?) \|/gm)]
  it.each(functions.map(([, call, result]) => ({ call, result })))('shows the result of $call', ({ call, result }) => {
    const text = call.split('`, `').map((each) => `{{ ${each} }}`)
    expect(vyxTemplate.processTemplate(text.join(', '), { row: { txnDate: '2024-03-04T18:30:00.000Z' } }, { timezone })).toBe(result)
  })
})
