import { describe, expect, it, vi } from 'vitest'
import { displayFilters, expandFieldTemplate, markupPaths, renderMarkup, renderMarkupText } from './index'

const timezone = '+05:30'
const html = (markup: string, scope: object) => renderMarkup(markup, scope, { timezone }).html

describe('renderMarkup', () => {
  it('repeats, tests and inserts, and gives an empty row for an empty record', () => {
    const markup = `<div><b vyx-if="row.items.length > 0">{{ row.name }}</b><i vyx-each="item, i in row.items" vyx-if="item.n > 1">{{ i }}{{ item.n }}</i>
<u vyx-each="value, key in row.tags" title="{{ key }}">{{ value.toUpperCase() }}</u></div>`
    expect(html(markup, { row: { name: 'A<', items: [{ n: 1 }, { n: 2 }], tags: { x: 'y' } } })).toBe(
      '<div><b>A&lt;</b><i>12</i>\n<u title="x">Y</u></div>',
    )
    expect(html(markup, { row: {} })).toBe('<div>\n</div>')
    expect(html('{{ a.b.c() }}{{ a() }}{{ JSON.parse("{") }}{{ [].reduce(x) }}', {})).toBe('')
  })

  it('reads a single record at position 0 as the record itself', () => {
    const markup = '{{ row.site[0].name }}'
    expect([html(markup, { row: { site: { name: 'N' } } }), html(markup, { row: { site: [{ name: 'N' }] } })]).toEqual(['N', 'N'])
  })

  it('offers taps on functions of the page, each with the item it stood on', () => {
    const open = vi.fn()
    const { html, actions } = renderMarkup('<b vyx-each="item in row.items" vyx-tap="open(item, $event)" vyx-hold="open(row.id)">x</b>', {
      row: { id: 7, items: ['a', 'b'] },
      open,
    })
    expect(html).toBe('<b data-tap="0" data-hold="1">x</b><b data-tap="2" data-hold="3">x</b>')
    for (const at of [2, 0, 1]) actions[at]('event')
    expect(open.mock.calls).toEqual([['b', 'event'], ['a', 'event'], [7]])
  })

  it.each([
    '<b vyx-tap="row.constructor()">x</b>',
    '<b vyx-tap="_.map(row)">x</b>',
    '<b vyx-tap="a = 1">x</b>',
    '{{ row.a = 1 }}',
    '{{ row.items.push(1) }}',
    '{{ row.a++ }}',
    '{{ (function () { return 1 })() }}',
    '{{ row.__proto__ }}',
    '<script>alert(1)</script>',
    '<div><b></div>',
    '</div>',
    '<b title="x>y</b>',
    '{{ row.name | nothing }}',
  ])('refuses %s', (markup) => {
    expect(() => renderMarkup(markup, { row: { items: [] } })).toThrow()
  })

  it('reaches no inherited function and changes nothing', () => {
    const row = { items: [2, 1] }
    const { actions } = renderMarkup('<b vyx-tap="hasOwnProperty(1)">{{ row.items["so" + "rt"]() }}</b>', { row })
    expect(() => actions[0](null)).toThrow('no function “hasOwnProperty”')
    expect(row.items).toEqual([2, 1])
  })

  it('keeps values out of tags, other attributes and other style rules', () => {
    const value = '"><img src=x onerror=alert(1)> '
    expect(html('<a title="{{ v }}" href={{ v }}>{{ v }}</a>', { v: value })).not.toContain('<img')
    const style = (v: string) => html('<i style="color: {{ v }}">x</i>', { v })
    expect([style('#ff0 12.5%'), style('red; background: url(x)')]).toEqual([
      '<i style="color: #ff0 12.5%">x</i>',
      '<i style="color: ">x</i>',
    ])
  })

  it('sends values through filters, with "or" and texts left alone', () => {
    const own = { shout: (value: string, sign: string) => value.toUpperCase() + sign }
    const markup = '{{ row.a || "x|y" | vyxTruncate:(row.long ? 9 : 2) | shout:"!|:" }}'
    expect(renderMarkup(markup, { row: {} }, { filters: own }).html).toBe('X|..!|:')
  })
})

it('renderMarkupText shows what a reader sees', () => {
  const markup =
    '<style>b { color: red }</style><div>{{ row.name }}&nbsp;&amp; co</div><div title="{{ row.id }}">{{ true | vyxBoolean | vyxShowHtml }}</div>'
  expect(renderMarkupText(markup, { row: { name: 'A <b>', id: 1 } })).toBe('A <b> & co ✔')
})

it('markupPaths names what a row text reads, and no more', () => {
  const markup = `<b vyx-if="isObject(row)" vyx-tap="rowClickHandler(row, row.secret)" title="{{ row.id }}">{{ row.siteId[0].name.trim() | date:row.format }}</b>
    <i vyx-each="item in row.items">{{ item.name }} {{ row.items[0].rate }} {{ row.rates[row.key].value }} {{ row.tags.length }}</i>`
  expect(markupPaths(markup).sort()).toEqual(['format', 'id', 'items', 'key', 'rates', 'siteId[0].name', 'tags'])
})

describe('expandFieldTemplate', () => {
  const preview = `<% var ids = _.filter(Object.keys(textFields).sort(), function (id) { return textFields[id] === true }) %>
    <div>\${label}:</div><% _.forEach(ids, function (id, i) { %>
    <b style="color: {{ row.isRowDirty ? 'red' : 'black' }}">{{ row.\${path}[0].\${id} || row.\${path}[0].attributes.customFields.\${id} || "---" }}</b><% }) %>`

  it('shows the chosen fields of a picked record, in order', () => {
    const field = { label: 'Site', path: 'siteId', textFields: { name: true, code: true, city: true, phone: false } }
    const markup = expandFieldTemplate(preview, field)
    const row = { isRowDirty: true, siteId: [{ name: 'North', attributes: { customFields: { code: 'N1' } } }] }
    expect(renderMarkupText(markup, { row })).toBe('Site: --- N1 North')
    expect(html(markup, { row })).toContain('color: red')
  })

  it('shows a label exactly as it is written, and keeps settings inside the text they stand in', () => {
    const label = 'Rate < {{x}} & Co </div><b>"\'\\'
    expect(renderMarkupText(expandFieldTemplate('<div>${label}</div>', { label }), { x: 1 })).toBe(label)
    const markup = expandFieldTemplate('{{ row.a || "${label}" | vyxReplace:"${missing}":"" }}', { label: '" + row.secret + "' })
    expect(renderMarkupText(markup, { row: { secret: 1 } })).toBe('" + row.secret + "')
  })

  it('lays out the records of a recordset by the type of each sub-field', () => {
    const template = `<table vyx-if="isArray(row.\${path}) && row.\${path}.length > 0"><tr><% _.forEach(recordDef, function (def) { %><th>\${def.label}</th><% }) %></tr>
      <tr vyx-each="item in row.\${path}"><% _.forEach(recordDef, function (def) { %><td><% if (def.type == "date") { %>{{ item.\${def.id} | vyxDateToLocalTimezone | date:"dd-MM-yyyy" }}<%
        } else if (def.type == "docpicker") { %>{{ item.\${def.id}[0].name }}<% } else { %>{{ item.\${def.id} | vyxFormat:"\${def.format}" }}<% } %></td><% }) %></tr></table>`
    const recordDef = [
      { id: 'day', label: 'Day', type: 'date' },
      { id: 'who', label: 'Who', type: 'docpicker' },
      { id: 'rate', label: 'Rate', type: 'number', format: '%.2f' },
    ]
    const markup = expandFieldTemplate(template, { path: 'items', recordDef })
    const scope = { isArray: Array.isArray, row: { items: [{ day: '2024-02-29T18:30:00.000Z', who: [{ name: 'Asha' }], rate: 5 }, {}] } }
    expect(renderMarkup(markup, scope, { timezone }).html).toContain('<tr><td>01-03-2024</td><td>Asha</td><td>5.00</td></tr>')
    expect(html(markup, { isArray: Array.isArray, row: {} })).toBe('')
  })
})

describe('displayFilters', () => {
  const filters = displayFilters(timezone)
  const at = '2017-02-12T08:37:09.000Z'

  it.each([
    ['date', [at, 'dd-MM-yyyy @ h:mma'], '12-02-2017 @ 2:07PM'],
    ['date', [at, 'EEE d MMMM HH:mm'], 'Sun 12 February 14:07'],
    ['date', ['2017-02-12', 'dd MMM'], '12 Feb'],
    ['date', [null], ''],
    ['number', [1234567.5, 2], '1,234,567.50'],
    ['number', [-999.9996], '-1,000'],
    ['number', ['x', 2], ''],
    ['vyxBoolean', [true, 'unknown'], '&#x2714;'],
    ['vyxBoolean', ['true'], '&#x1F5F6;'],
    ['vyxFormat', ['12.5', '%.2f'], '12.50'],
    ['vyxFormat', [12.5, ''], 12.5],
    ['vyxFormat', [12.5, '%q'], 12.5],
    ['vyxFormatRange', ['2017-02-11T18:30:00.000Z'], '2017-02-12'],
    ['vyxFormatRange', ['2017-02-11'], '2017-02-11'],
    ['vyxFormatRange', ['Plan Z'], 'Plan Z'],
    ['vyxDateToLocalTimezone', ['2017-02-12'], '2017-02-12'],
    ['vyxDateToLocalTimezone', ['Plan Z'], 'Plan Z'],
    ['vyxRelativeTimeFromNow', ['soon'], 'soon'],
    ['vyxDueDate', ['1709577000000', 0], 'Tue Mar 05 2024'],
    ['vyxDueDate', ['1709577000000', null], ''],
    ['vyxTruncate', ['Attendance', 4], 'Atte..'],
    ['vyxTruncate', ['Attendance', 10], 'Attendance'],
    ['vyxTruncate', ['Attendance', 0], '..'],
    ['vyxTruncate', ['Attendance'], 'Attendance'],
    ['vyxTruncate', [undefined, 3], ''],
    ['vyxUcase', ['folder'], 'Folder'],
    ['vyxUcase', [''], undefined],
    ['vyxReplace', ['a@b@c', '@.*$', ''], 'a'],
    ['vyxReplace', ['aab', '(a+)+', ''], 'aab'],
    ['vyxSingularize', ['boxes'], 'box'],
    ['vyxSingularize', ['class'], 'clas'],
    ['vyxStripHtml', ['<b>x</b>'], 'x'],
    ['vyxParseMessageText', ['<b>Hello</b>  all of you in this long message'], ' Hello   all of you in this lo..'],
    ['vyxParseMessageText', ['<img src="a" onload="x()">'], '<img src="a" >'],
  ])('%s(%j)', (name, args, expected) => {
    expect((filters[name] as (...args: unknown[]) => unknown)(...args)).toBe(expected)
  })

  it('tells the age of a date', () => {
    vi.useFakeTimers({ now: Date.parse('2024-03-10T12:00:00Z') })
    const ago = (milliseconds: number, ...more: number[]) =>
      filters.vyxRelativeTimeFromNow(new Date(Date.now() - milliseconds).toISOString(), ...more)
    const day = 86_400_000
    expect(ago(3_725_000)).toBe('1 h, 2 m ago')
    expect(ago(2 * day + 11_040_000, 0, 1)).toBe('2 d ago')
    expect(ago(3_600_000)).toBe('60 m ago')
    expect([0, 1000, 1001].map((milliseconds) => ago(milliseconds))).toEqual(['just now', 'just now', '1 s ago'])
    expect(ago(5 * day)).toBe('5 d ago')
    expect(ago(40 * day, 60)).toBe('1 mth, 10 d ago')
    expect(ago(6 * day)).toBe('04-03-2024')
    vi.useRealTimers()
  })

  it('shows references and line breaks as markup, and nothing else', () => {
    expect(html('{{ text | vyxShowHtml }}', { text: '&#x2714;<br/><b>x</b>' })).toBe('&#x2714;<br>&lt;b&gt;x&lt;/b&gt;')
  })
})
