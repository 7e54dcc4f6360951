/*
 * Checks what the default templates of field types show, by running them through the real
 * expansion and rendering. A case builds a field with `defined`, then `shown` expands its preview
 * and cell templates for that field and renders both against a scope with one row. Texts come back
 * in the order list row, grid cell, while the html is that of the list row alone.
 */
import { expandFieldTemplate, renderMarkup, renderMarkupText } from 'core/utils/vyx-template'
import type { FieldDef, StoredFieldType } from 'core/utils/vyx-utility/records'
import { describe, expect, it } from 'vitest'
import { resourceDefinitions } from './resource-definitions'

/**
 * Keys given by a case are spread last, so they win over the defaults. The path has to match the
 * key under `row` in the scope of `shown`.
 */
const defined = (type: StoredFieldType, keys: FieldDef = {}) => ({ ...resourceDefinitions[type](), label: 'Site', path: 'site', ...keys })

/** What stands in a list row and in a grid cell for this value. */
function shown(field: FieldDef, site: unknown) {
  const scope = {
    row: { site },
    webServerBaseUrl: 'https://x',
    isArray: Array.isArray,
    // Also true for null and for arrays, as typeof gives 'object' for both.
    isObject: (value: unknown) => typeof value === 'object',
  }
  const markup = [field.previewTemplate, field.cellTemplate].map((text) => expandFieldTemplate(text, field))
  // Only the texts are rendered with the timezone, so expectations about dates belong on them.
  return {
    texts: markup.map((text) => renderMarkupText(text, scope, { timezone: '+05:30' })),
    html: renderMarkup(markup[0], scope).html,
  }
}

it('gives a new record at every call', () => {
  const first = resourceDefinitions.docpicker()
  // Changes the nested object, because a shallow copy of one shared default would pass if only a
  // key of the outer record were changed.
  Object.assign(first.textFields as object, { code: true })
  expect(resourceDefinitions.docpicker().textFields).toEqual({})
})

describe('a list row and a grid cell show', () => {
  const guard = { name: 'Asha', code: 7, attributes: { customFields: { city: 'Pune' } } }

  // Each row gives title, field, value, list row and grid cell. The date moves to the next day:
  // 20:00 UTC plus 5:30 is 01:30 on 1 February. With no chosen fields a picked record shows its
  // name in the list row and nothing in the cell. With chosen ones, `name: false` is left out, the
  // missing `area` becomes dashes, and the order is Area, City, Code although the keys came as
  // code, city, area.
  it.each([
    ['a number', defined('number'), 3, 'Site: 3.00', '3.00'],
    ['a text', defined('tel'), '98 <b>', 'Site: 98 <b>', '98 <b>'],
    ['only the caption of a long text', defined('textarea'), 'long', 'Site:', 'long'],
    ['a password as dots', defined('password'), 'secret', 'Site: ••••••', '••••••'],
    ['a date of the business', defined('date'), '2024-01-31T20:00:00Z', 'Site: 01 Feb 2024', '01 Feb 2024'],
    ['a choice', defined('select'), { id: 1, name: 'Day' }, 'Site: Day', 'Day'],
    ['a place', defined('location'), { latitude: 1.5, longitude: 2 }, 'Site: [ lat : 1.5, lng : 2 ]', '[ lat : 1.5, lng : 2 ]'],
    ['the name of a picked record', defined('docpicker'), [guard], 'Site: Name: Asha', ''],
    [
      'chosen fields of a picked record',
      defined('docpicker', { textFields: { name: false, code: true, city: true, area: true } }),
      [guard],
      'Site: Area: ---, City: Pune, Code: 7',
      '---, Pune, 7',
    ],
  ])('%s', (_what, field, value, preview, cell) => {
    expect(shown(field, value).texts).toEqual([preview, cell])
  })

  it('several choices, and thumbnails', () => {
    expect(shown(defined('select', { allowMultiple: true }), ['Day', { name: 'Night' }]).texts[0]).toBe('Site: Day, Night')
    expect(shown(defined('media'), [{ id: 5 }]).html).toContain('src="https://x/media/thumbnail/5"')
  })

  it('a record list as a table, with each column by its type, and nothing while it is empty', () => {
    // The path stays 'site', a key that none of the lines has, so the values of a column must be
    // found by its id.
    const column = (type: StoredFieldType, id: string, keys?: FieldDef) => ({ ...defined(type, keys), id, label: id })
    const recordDef = [
      column('date', 'day'),
      column('docpicker', 'guard'),
      column('number', 'hours'),
      column('select', 'shift'),
      column('password', 'pin'),
    ]
    const field = defined('recordset', { recordDef })
    // The second line has a null picker and lacks the other keys, so the table must also cope with
    // absent values.
    const lines = [{ day: '2024-01-31T20:00:00Z', guard: [guard], hours: 8, shift: { name: 'Night' }, pin: '4711' }, { guard: null }]
    const { texts, html } = shown(field, lines)
    expect(texts[0]).toMatch(/Site.*day.*guard.*hours.*shift.*01-02-2024.*Name: Asha.*8\.00.*Night/)
    // One heading row plus the two lines.
    expect(html.match(/<tr/g)).toHaveLength(3)
    expect(html).not.toContain('4711')
    // An empty list hides the caption too, unlike a long text, which keeps it.
    expect(shown(field, []).texts[0]).toBe('')
  })

  it.each(['range', 'switch', 'map-marker', 'mapRoute', 'categories', 'link'] as StoredFieldType[])(
    'nothing odd for an empty %s',
    (type) => {
      expect(shown(defined(type), undefined).texts.join()).not.toMatch(/undefined|null|\{\{/)
    },
  )
})
