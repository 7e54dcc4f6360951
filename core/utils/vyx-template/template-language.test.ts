import { vyxUtility } from 'core/utils/vyx-utility'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { checkTemplate, vyxTemplate } from './index'

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

const print = vyxTemplate.processTemplate
const report = vyxTemplate.processLodashTemplate

describe('both modes', () => {
  it('take their own tags and leave those of the other as text', () => {
    const data = { label: 'Rate', n: 3 }
    expect(print('{{ label }} ${label}<% if (n > 2) { %>!<% } %>', data)).toBe('Rate ${label}!')
    expect(report('{{ label }} ${label} <%= n %><% if (n > 2) { %>!<% } %>', data)).toBe('{{ label }} Rate 3!')
  })

  it.each([
    ['{{ 7 / 2 }} {{ 7 % 4 }} {{ -n }} {{ "07" > 6 }} {{ "7" == 7 }} {{ "7" === 7 }}', '3.5 3 -4 true true false'],
    ['{{ null }}|{{ undefined }}|{{ false }}|{{ 0 }}|{{ [1, null, [2]] }}|{{ {} }}', '||false|0|1,,2|[object Object]'],
    ['<% var a = 1 %><% let b = 2 %><% a += b; a++ %>{{ a }}', '4'],
    ['<% undeclared = 5 %>{{ undeclared + 1 }}{{ typeof nobody }}', '6undefined'],
    ['<% for (var i = 0; i < 9; i++) { if (i == 1) continue; if (i == 3) break; %>{{ i }}<% } %>', '02'],
    ['<% for (const x of list) { %>{{ x }}<% } %><% for (var k in record) { %>{{ k }}<% } %>', '312ab'],
    ['<% var i = 3; while (i--) { %>{{ i }}<% } %>', '210'],
    [
      '<% var all = []; for (let i = 0; i < 4; i++) { if (i == 1) { i++; continue }; all.push(() => i) } %>{{ all.map(read => read()) }}',
      '0,3',
    ],
    [
      '<% var all = [], sum = 0; for (const x of list) { let y = x * 2; sum += x; all.push(() => x + y) } %>{{ all.map(read => read()) }} {{ sum }}',
      '9,3,6 6',
    ],
    ['<% var find = () => { for (var x of list) { if (list.some(y => y < x)) return x } } %>{{ find() }}', '3'],
    ['<% var twice = function (x) { return x * 2 }; var add = (a, b) => a + b %>{{ add(twice(2), 1) }}', '5'],
    ['<% var down = function step(n) { return n ? n + step(n - 1) : 0 } %>{{ down(3) }}', '6'],
    ['<% var copy = list.slice().sort(); copy.push("x"); copy[5] = 9 %>{{ copy }} {{ copy.length }}', '1,2,3,x,,9 6'],
    ['{{ list.map(x => x * 2).filter(x => x > 2).reduce((a, b) => a + b, 0) }} {{ list.indexOf(2) }}', '10 2'],
    ['{{ " ab ".trim().toUpperCase().padStart(4, "0") }} {{ "a-b-c".split("-").length }} {{ (2.345).toFixed(1) }}', '00AB 3 2.3'],
    ['{{ Object.keys(record) }} {{ Math.max(1, n) }} {{ parseInt("12px") }} {{ Number("") }} {{ String(null) }}', 'a,b 4 12 0 null'],
    ['<% var c = JSON.parse(JSON.stringify(record)); c.a = 9 %>{{ c.a }}{{ record.a }}', '91'],
    [
      '{{ ext.toMonthStr(11, "Month") }} {{ ext.toMonthStr("04", "mon") }} {{ ext.toMonthStr(4, "x") }} {{ ext.toMonthStr(13, "mon") }}',
      'November Apr 4 ',
    ],
    ['[{{ ext.formatDate(null, "dd") }}{{ ext.getDayToDate(undefined) }}{{ ext.amountToWords(null) }}{{ ext.toUpperCase(null) }}]', '[]'],
  ])('%s', (template, expected) => {
    expect(print(template, { n: 4, list: [3, 1, 2], record: { a: 1, b: 2 } })).toBe(expected)
  })

  it('walk lists and records with the functions of _', () => {
    const data = {
      list: [
        { n: 2, t: 'b' },
        { n: 1, t: 'a' },
        { n: 2, t: 'a' },
      ],
      record: { x: 1, y: 2 },
      missing: null,
    }
    const cases: [string, string][] = [
      ['_.map(_.sort(list, "n", "t"), function (e) { return e.n + e.t })', '1a,2a,2b'],
      ['_.map(record, function (value, key) { return key + value })', 'x1,y2'],
      ['_.filter(record, function (value) { return value > 1 })', '2'],
      ['_.reduce(list, function (sum, e) { return sum + e.n }, 0)', '5'],
      ['_.some(missing, function () { return true })', 'false'],
      ['_.join(_.reverse(_.split("a,b,c", ",", 2)), "-")', 'b-a'],
      ['_.replace("a1b22", /\\d+/g, "#") + _.replace("a.b.c", ".", "-")', 'a#b#a-b.c'],
      ['_.isEmpty("") && _.isEmpty([]) && _.isEmpty({}) && _.isEmpty(missing) && !_.isEmpty(list)', 'true'],
    ]
    for (const [value, expected] of cases) expect([value, print(`{{ ${value} }}`, data)]).toEqual([value, expected])
    expect(print('<% _.forEach(list, function (e, i) { %>{{ i }}<% return i < 1 }) %>', data)).toBe('01')
  })

  it('print amounts in words', () => {
    const words = {
      0: 'ZERO RUPEES ONLY',
      1: 'ONE RUPEES ONLY',
      101: 'ONE HUNDRED ONE RUPEES ONLY',
      1234.56: 'ONE THOUSAND TWO HUNDRED THIRTY FOUR RUPEES AND FIFTY SIX PAISE ONLY',
      2500000: 'TWENTY FIVE LAKH RUPEES ONLY',
      123456789: 'TWELVE CRORE THIRTY FOUR LAKH FIFTY SIX THOUSAND SEVEN HUNDRED EIGHTY NINE RUPEES ONLY',
      0.5: 'ZERO RUPEES AND FIFTY PAISE ONLY',
      10.995: 'TEN RUPEES AND NINETY NINE PAISE ONLY',
      49.998: 'FIFTY RUPEES ONLY',
      1000000000: 'NUMBER OUT OF RANGE! RUPEES ONLY',
      '-5': 'NUMBER OUT OF RANGE! RUPEES ONLY',
    }
    for (const [amount, expected] of Object.entries(words)) expect(print('{{ ext.amountToWords(amount) }}', { amount })).toBe(expected)
  })

  it('print dates by the business clock, on any machine', () => {
    const template = '{{ ext.formatDate(at, "dd-MM-yyyy HH:mm") }} {{ ext.getDayToDate(at) }}'
    const at = '2024-02-29T18:30:00.000Z'
    expect(print(template, { at, env: { timezone: '+05:30' } })).toBe('01-03-2024 00:00 Friday')
    expect(print(template, { at, env: { timezone: '+05:30' } }, { timezone: '-05:00' })).toBe('29-02-2024 13:30 Thursday')
    expect(print('{{ ext.formatDate("2024-03-01", "dd-MM-yyyy") }}', {}, { timezone: '-05:00' })).toBe('01-03-2024')
  })

  it('write values as text where the result is HTML', () => {
    const data = { name: '<i>North</i> & Sons' }
    expect(print('<b title="{{ name }}">{{ name }}</b>', data)).toBe('<b title="<i>North</i> & Sons"><i>North</i> & Sons</b>')
    expect(print('<b>{{ name }}</b>', data, { html: true })).toBe('<b>&lt;i&gt;North&lt;/i&gt; &amp; Sons</b>')
  })

  it('render a missing template as nothing', () => {
    expect([print(undefined, {}), report('', {})]).toEqual(['', ''])
  })
})

describe('missing values in a print layout', () => {
  it('print nothing for a path, and leave null there', () => {
    const data = { row: {} as any }
    expect(print('[{{ row.attributes.customFields.invoiceNo }}{{ row.staff[0].name }}{{ nobody }}]', data)).toBe('[]')
    expect(data.row.attributes.customFields).toEqual({ invoiceNo: null })
    expect(data.row.staff[0]).toEqual({ name: null })
  })

  it('do not stop a path that begins at the element of a loop', () => {
    const data = { row: { items: [{}, { who: [{ name: 'Asha' }] }] } }
    expect(print('<% _.forEach(row.items, function (item) { %>{{ item.who[0].name }};<% }) %>', data)).toBe(';Asha;')
    expect(data).not.toHaveProperty('item')
  })

  it('do not make an absent record look present', () => {
    const logo = '<% if (!_.isEmpty(row.logo)) { %><img src="{{ row.logo[0].id }}"><% } %>'
    expect(print(logo, { row: {} })).toBe('')
    expect(print(`${logo}<% if (row.logo[0].id) { %>logo<% } %>`, { row: { logo: [{ id: 7 }] } })).toBe('<img src="7">logo')
    expect(print('<% if (row.logo[0].id) { %>logo<% } %>{{ row.logo[0].id }}', { row: {} })).toBe('')
  })

  it('stop everything else, with the line', () => {
    expect(() => print('\n{{ row.a.b ? 1 : 2 }}', { row: {} })).toThrow('Line 2: “b” is read from a record that is missing.')
    expect(() => report('${nobody}', {})).toThrow('“nobody” is not known here.')
    expect(console.log).toHaveBeenCalledWith(['processLodashTemplate error : ', '${nobody}', expect.stringContaining('nobody')])
  })

  it('leave the environment and frozen records alone', () => {
    const businessRow = {}
    const data = { env: { businessRow }, businessRow, row: Object.freeze({}) }
    expect(print('{{ env.a.b }}{{ businessRow.logo[0].id }}{{ row.name }}', data)).toBe('')
    expect(data).toEqual({ env: { businessRow: {} }, businessRow: {}, row: {} })
  })
})

describe('a text cannot', () => {
  it('change the data of its caller', () => {
    const data = { row: { items: [2, 1], name: 'a' }, vyxUtility, env: Object.freeze({ groups: Object.freeze(['admin']) }) }
    const before = structuredClone({ row: data.row, env: data.env })
    const template = `<% row.items.sort(); row.name = "b"; env.groups.push("root"); vyxUtility.formatDate = 1
      _.reverse(row.items); vyxUtility.objClear(row.items) %>{{ row.items.length }}{{ row.name }}{{ env.groups }}`
    for (const _ of [1, 2]) expect(print(template, data)).toBe('0badmin,root')
    expect({ row: data.row, env: data.env }).toEqual(before)
    expect(vyxUtility.formatDate).toBeTypeOf('function')
  })

  it.each([
    '{{ row.constructor }}',
    '{{ row["__pro" + "to__"] }}',
    '<% row["constructor"] = 1 %>',
    '{{ {}["constructor"]["constructor"]("return 1")() }}',
    '{{ _.map.call(null, []) }}',
    '{{ "a".constructor }}',
    '<% var o = {"__proto__": 1} %>',
    '{{ arguments }}',
    '{{ this }}',
    '{{ new Date() }}',
    '{{ `a` }}',
    '{{ row?.name }}',
    '{{ row instanceof Object }}',
    '{{ vyxUtility.getObjectValueByKey(row, "constructor")("x") }}',
    '{{ vyxUtility.objToArr({ f: vyxUtility.formatDate })[0].bind(1) }}',
    '{{ console.log(1) }}',
    '{{ globalThis }}x{{ globalThis.process + 1 }}{{ process.env + 1 }}{{ eval("1") }}',
  ])('reach out of its data: %s', (template) => {
    expect(() => print(template, { row: {}, vyxUtility })).toThrow()
    expect(Object.prototype).not.toHaveProperty('polluted')
  })

  it('bring a forbidden member in by JSON', () => {
    expect(print('<% var a = JSON.parse(text) %>{{ Object.keys(a) }}', { text: '{"__proto__": {"x": 1}, "b": 1}' })).toBe('b')
  })

  it.each([
    '<% while (true) {} %>',
    '<% var f = function () { return f() }; f() %>',
    '<% var a = [1]; while (true) a = a.concat(a) %>',
    '<% var a = [1]; while (true) a.push(1) %>',
    '<% var a = []; a[4000000000] = 1 %>',
    '<% var a = "x"; while (true) a += a %>',
    '<% var a = "x"; while (true) { a += "yyyyyyyy"; a.charAt(1) } %>',
    '<% var a = [1]; for (var i = 0; i < 60; i++) a = [a, a] %>{{ a }}',
    '<% var a = [1]; for (var i = 0; i < 60; i++) a = [a, a] %>{{ JSON.stringify(a) }}',
    '<% var a = [1]; for (var i = 0; i < 60; i++) a = [a, a] %>{{ vyxUtility.clone(a) }}',
    '<% var a = []; a.push(a); %>{{ a }}',
    '{{ vyxUtility.getDatesFromDateRange(0, 8000000000000000) }}',
    '<% while (true) { %>text<% } %>',
    '{{ _.replace(many, /a*a*b/, "") }}{{ _.replace(many, /a*a*b/, "") }}{{ _.replace(many, /a*a*b/, "") }}',
    '{{ _.replace(many, /(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)(a|a)b/, "") }}',
    '{{ _.replace(many, /(a+)+b/, "") }}',
    '{{ _.replace(many, /a*a*a*b/, "") }}',
    '{{ _.replace(many, /(a)\\1/, "") }}',
    '<% var b = many; for (var i = 0; i < 14; i++) b += b; while (true) b.indexOf(many + "b") %>',
    '<% var r = many; while (true) r = _.replace(r, "a", "$`$`$`$`") %>',
    '<% var a = []; for (var i = 0; i < 100000; i++) a.push("a" + i); while (true) a.sort() %>',
    '<% for (var i = 0; true; i++) vyxUtility.startTimer("a" + i) %>',
    '<% while (true) vyxUtility.log(1) %>',
  ])('go on or grow without end: %s', (template) => {
    const start = process.cpuUsage()
    expect(() => print(template, { vyxUtility, many: 'a'.repeat(990) })).toThrow()
    const { user, system } = process.cpuUsage(start) // a clock would also count the tests that run beside this one
    expect((user + system) / 1000).toBeLessThan(10_000)
    expect(vi.mocked(console.log).mock.calls.length).toBeLessThan(1000)
  })
})

describe('checkTemplate', () => {
  it.each([
    ['print', 'a\n<% if (row.x { %>\nb<% } %>', 2, 'The bracket ( is not closed.'],
    ['print', 'a\n\n{{ row.items[0 }}', 3, 'The bracket [ is not closed.'],
    ['print', '<% } %>', 1, 'The bracket } closes nothing.'],
    ['print', '\n<% row.x = %>\ntext', 2, 'The code before this place is not finished.'],
    ['print', '{{ a, b }}', 1, 'Only one value can stand in a tag.'],
    ['print', '{{ }}', 1, 'There is no value in {{ }}.'],
    ['report', '<% const a = 1 %>\n<% a = 2 %>', 2, '“a” is a constant and cannot be changed.'],
    ['report', '\n${_.cloneDeep(rows)}', 2, '_.cloneDeep is not available in these texts.'],
    ['report', '<% switch (a) {} %>', 1, '“switch” is not available in these texts. Use “if” and “else”.'],
    ['row', '<div>\n  <b>\n</div>', 2, '<b> is not closed.'],
    ['row', '<div>\n{{ row.name | vyxTruncat:3 }}</div>', 2, 'There is no filter “vyxTruncat”.'],
    ['field', '<% var a = 1;\n %>\n${label}\n{{ row.${path} + }}', 4, 'Something is missing before the end of this tag.'],
  ] as const)('%s: %j', (kind, text, line, message) => {
    expect(checkTemplate(kind, text)).toEqual({ line, message })
  })
})
