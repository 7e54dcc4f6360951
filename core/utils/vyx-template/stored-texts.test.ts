/** The hardest texts that businesses store, shortened. */
import { createTabularReportHelper } from 'core/utils/vyx-tabular-report-helper'
import { vyxUtility } from 'core/utils/vyx-utility'
import { expect, it } from 'vitest'
import { vyxTemplate } from './index'

const timezone = '+05:30'
const asRead = (text: string) => text.replace(/\s+/g, ' ').trim()

it('an invoice decides its tax columns by its lines', () => {
  const layout = `<% var fields = row.attributes.customFields, has = {}, isGst = fields.year > 2017 || (fields.year == 2017 && fields.month >= "07")
    _.forEach(fields.items, function (item) { if (item.igst > 0) has.igst = true; if (item.cgst > 0) has.cgst = true }) %>
    {{ isGst ? "GST" : "Service tax" }}<% if (has.igst) { %> IGST<% } %><% if (has.cgst) { %> CGST<% } %>
    <% _.forEach(fields.items, function (item, i) { %>{{ i + 1 }}. {{ item.description || item.designation[0].name }}<% if (has.cgst) { %> {{ item.cgst || 0 }}<% } %>; <% }) %>
    {{ row.attributes.customFields.poNumber }}{{ ext.amountToWords(fields.total) }}`
  const items = [{ designation: [{ name: 'Guard' }], cgst: 9 }, { description: 'Night' }]
  const print = (month: string) => {
    return asRead(
      vyxTemplate.processTemplate(layout, { row: { attributes: { customFields: { year: '2017', month, items, total: 49.998 } } } }),
    )
  }
  expect(print('07')).toBe('GST CGST 1. Guard 9; 2. Night 0; FIFTY RUPEES ONLY')
  expect(print('06')).toMatch(/^Service tax CGST/)
})

it('a payslip names the contract of its customer, else all customers', () => {
  const layout = `<% var lines = row.contracts, own = null
    for (var i = 0; i < lines.length; i++) { if (row.customerId && lines[i].customerId[0].id == row.customerId[0].id) { own = lines[i] } }
    if (own) { %>{{ own.customerId[0].name }}: {{ own.days }}<% } else { _.forEach(lines, function (line, at) { %>{{ line.customerId[0].name }}<% if (at < lines.length - 1) { %>, <% } }) } %>`
  const contracts = [
    { customerId: [{ id: 1, name: 'Mill' }], days: 5 },
    { customerId: [{ id: 2, name: 'Port' }], days: 21 },
  ]
  expect(vyxTemplate.processTemplate(layout, { row: { contracts, customerId: [{ id: 2 }] } })).toBe('Port: 21')
  expect(vyxTemplate.processTemplate(layout, { row: { contracts } })).toBe('Mill, Port')
})

it('an attendance register adds a column for each day to the columns of its report', () => {
  const template = `<% var cols = JSON.parse(JSON.stringify(config.projections.cols))
    var days = vyxUtility.getDatesFromDateRange(vyxUtility.getFirstDateOfMonth(rows[0].month, rows[0].year, env.timezone), vyxUtility.getLastDateOfMonth(rows[0].month, rows[0].year, env.timezone))
    _.forEach(days, function (day, i) { cols.push({ header: i + 1, path: ["data", day.dtString, "type"] }) })
    %>\${cols.length} \${config.projections.cols.length} <% _.forEach(rows, function (row) { _.forEach(cols, function (col) {
      var value = col.path ? vyxUtility.getObjectValueByKey(row, col.path) : row[col.header] %>\${value || "-"}<% }) }) %>`
  const data = {
    vyxUtility,
    env: { timezone },
    config: { projections: { cols: [{ header: 'Name' }] } },
    rows: [{ Name: 'Asha', month: '02', year: '2024', data: { '2024-02-01T18:30:00.000Z': { type: 'P' } } }],
  }
  expect(asRead(vyxTemplate.processLodashTemplate(template, data))).toBe(`30 1 Asha-P${'-'.repeat(27)}`)
  expect(data.config.projections.cols).toEqual([{ header: 'Name' }])
})

it('an office report fills fixed slots with the rows that there are', () => {
  const template = `<% var slots = []; for (var i = 0; i < 12; i++) slots.push({ label: ext.toMonthStr(i + 1, "Mon") })
    _.forEach(rows[1], function (row) { slots[parseInt(row.month, 10) - 1].epf = row.monthlyEpf })
    var first = rows[1][0] || {} %><% _.forEach(slots, function (slot) { %>\${slot.label}=\${ext.applyFormat("%.2f", slot.epf || 0)} <% }) %>Total \${ext.applyFormat("%.2f", first.annualEpf || 0)}`
  const result = vyxTemplate.processLodashTemplate(template, { rows: [[], [{ month: '08', monthlyEpf: 12.5, annualEpf: 12.5 }]] })
  expect(result).toMatch(/^Jan=0.00 .*Jul=0.00 Aug=12.50 Sep=0.00 .*Dec=0.00 Total 12.50$/)
})

it('a table report collects a summary over its rows and prints it, then its totals', () => {
  const template = `<% var summary = {}; _.forEach(rows, function (row) { summary = getcustomFn(row, cols, filters, null, true, 0, null, summary) }) %><%
    _.forEach(summary, function (entry, key) { if (key != "total") { %>\${entry.Designation}: \${entry.Amount}; <% } }) %>Total \${summary.total.subTotal} (\${summary.total.id})`
  const items = [{ designation: [{ name: 'Guard' }], rate: 500, amount: 1000 }]
  const row = (id: string) => ({ id, attributes: { preview: { attributes: { customFields: { items } } } } })
  const path = ['attributes', 'preview', 'attributes', 'customFields', 'items', 0]
  const cols = [
    { label: 'Invoice ID', type: 'text', path: ['id'] },
    { label: 'Designation', type: 'text', path: [...path, 'designation'] },
    { label: 'Rate', type: 'number', path: [...path, 'rate'] },
    { label: 'Amount', type: 'number', path: [...path, 'amount'] },
  ]
  const data = {
    rows: [row('A1'), row('A2')],
    cols,
    filters: { recordset: 'items' },
    getcustomFn: createTabularReportHelper(timezone).getSummaryInvoice,
  }
  expect(vyxTemplate.processLodashTemplate(template, data)).toBe('Guard: 2000; Total 2000 (A1\\A2)')
})
