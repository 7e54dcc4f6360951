import { describe, expect, it, vi } from 'vitest'
import { type ListReportConfig, type ListReportRenderParams, vyxReportsCore } from './index'

const { getReportHtml, getReportArray } = vyxReportsCore

const config = (more: ListReportConfig = {}): ListReportConfig => ({
  dataSource: 'invoices',
  projections: {
    cols: [
      { header: 'Name', type: 'string', show: true },
      { header: 'Secret', type: 'string', show: false },
      { header: 'Day', type: 'date', format: 'dd-MM-yyyy', show: true },
      { header: 'Amount', type: 'number', format: '%.2f', show: true, agg: true, op: 'sum' },
    ],
  },
  displayProperties: { header: 'Business Name : <%=env.businessName %>', footer: '', displayHeaders: true, displayIndexes: true },
  exportOptions: { exportHeader: true, exportColumnHeaders: true },
  ...more,
})
const params = (more: Partial<ListReportRenderParams> = {}): ListReportRenderParams => ({
  config: config(),
  ctrlParams: { offset: 100, limit: 100 },
  rows: [
    { Name: 'A & <b>', Secret: 'x', Day: '2024-02-29T18:30:00.000Z', Amount: 12.5, 'sum[Amount]': 20 },
    { Name: 'B', Amount: null },
  ],
  env: { businessName: 'Safe & Co', timezone: '+05:30' },
  ...more,
})
const values = (lines: { value: unknown }[][]) => lines.map((line) => line.map(({ value }) => value))

describe('getReportHtml', () => {
  it('lays out a page for the screen', () => {
    const given = params()
    expect(getReportHtml(given)).toEqual({
      pageHeader: 'Business Name : Safe &amp; Co',
      pageFooter: null,
      reportBody:
        '<tr><td><table class="new-page list-report" style="width:100%;">' +
        '<thead class="print-header"><tr><th style="width: 10px !important;"> S.no </th><th> Name </th><th> Day </th><th> Amount </th></tr></thead>' +
        '<tr><td style="width: 15px !important; text-align:center;"> 101 </td><td style="text-align : left;">A &amp; &lt;b&gt;</td>' +
        '<td style="text-align : right;">01-03-2024</td><td style="text-align : right;">12.50</td></tr>' +
        '<tr><td style="width: 15px !important; text-align:center;"> 102 </td><td style="text-align : left;">B</td>' +
        '<td style="text-align : right;"></td><td style="text-align : right;"></td></tr>' +
        '<tr><td style="font-weight:bold;">Grand Summary</td><td style="text-align : left; font-weight:bold;"></td>' +
        '<td style="text-align : right; font-weight:bold;"></td><td style="text-align : right; font-weight:bold;">20.00</td></tr>' +
        '</table></td></tr>',
    })
    expect(Object.keys(given.fn ?? {})).toEqual(['getCellStyle', 'getCellValue', 'showReportFooter'])
  })

  it('takes the choices of the export options for print', () => {
    const { reportBody } = getReportHtml(params(), true)
    expect(reportBody).toContain(
      '<table class="new-page" style="width:100%;border-collapse:collapse;border: 0.5px solid black;overflow:hidden;">',
    )
    expect(reportBody).toContain('<td style="text-align : center;border: 0.5px solid black;overflow:hidden;">B</td>')
    expect(reportBody).not.toContain('S.no')
    expect(getReportHtml(params({ config: config({ exportOptions: {} }) }), true)).toMatchObject({ pageHeader: null })
  })

  it('draws attendance reports by their own template', () => {
    const own = config({
      dataSource: 'avReport',
      projections: undefined,
      displayProperties: { bodyTemplate: '${rows.length} of <%= rows[0].Name %>' },
    })
    expect(getReportHtml(params({ config: own })).reportBody).toBe('2 of A &amp; &lt;b&gt;')
    expect(getReportHtml(params({ config: { dataSource: 'avReport' } }))).toEqual({ pageHeader: null, pageFooter: null, reportBody: '' })
  })

  it('fails with a header that cannot be read', () => {
    vi.spyOn(console, 'log').mockImplementation(() => {})
    const broken = config({ displayProperties: { header: '<%= env. %>' } })
    expect(() => getReportHtml(params({ config: broken }))).toThrow('Line 1: Something is missing before the end of this tag.')
    vi.restoreAllMocks()
  })
})

describe('getReportArray', () => {
  it('gives the same page as cells, with bare values', () => {
    expect(values(getReportArray(params()))).toEqual([
      ['Business Name : Safe & Co'],
      ['S.no', 'Name', 'Day', 'Amount'],
      [101, 'A & <b>', '01-03-2024', '12.50'],
      [102, 'B', undefined, null],
      ['Grand Summary', undefined, undefined, '20.00'],
      [null],
    ])
  })

  it('has no summary without rows, or without a column that asks for it', () => {
    expect(values(getReportArray(params({ rows: [] }), true))).toEqual([['Business Name : Safe & Co'], ['Name', 'Day', 'Amount'], [null]])
    const plain = config({
      displayProperties: {},
      projections: { cols: [{ header: 'Amount', show: true, op: 'sum', agg: 'true' as never }] },
    })
    expect(values(getReportArray(params({ config: plain })))).toEqual([[null], [12.5], [null], [null]])
  })
})
