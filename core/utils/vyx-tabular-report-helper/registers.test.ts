import { describe, expect, it } from 'vitest'
import { createTabularReportHelper, type InvoiceSummary, ownLines, type TabularColumn } from './index'

const timezone = '+05:30'
const helper = createTabularReportHelper(timezone)
const fields = ['attributes', 'preview', 'attributes', 'customFields']
const filters = { recordset: 'items', attributes: { customFields: { month: '03', year: '2024' } as Record<string, unknown> } }

const row = (items: object[], more = {}) => ({ ...more, attributes: { preview: { attributes: { customFields: { items } } } } })
const itemColumn = (label: string, field: string, type = 'text'): TabularColumn => ({ label, type, path: [...fields, 'items', 0, field] })
const values = (lines: { value: unknown }[][]) => lines.map((line) => line.map(({ value }) => value))

describe('filterRecordset', () => {
  const items = [{ designation: [{ id: 1 }], rate: 5 }, { designation: [{ id: 2 }], rate: 5 }, { rate: '5' }]

  it.each([
    [undefined, [0, 1, 2]],
    [{ designation: [2] }, [1]],
    [{ designation: [] }, [0, 1, 2]],
    [{ rate: 5 }, [0, 1]],
    [{ rate: 5, designation: [1] }, [0]],
  ])('with %j passes the items %j', (itemFilter, expected) => {
    expect(helper.filterRecordset(items, itemFilter).map(({ index }) => index)).toEqual(expected)
    expect(items[0]).not.toHaveProperty('index')
  })
})

describe('getTabularRecordsetRecord', () => {
  const columns = [
    { label: 'Code', type: 'text', path: ['code'] },
    itemColumn('Designation', 'designation'),
    itemColumn('Bank Account No', 'account'),
    itemColumn('Basic', 'basic', 'number'),
  ]
  const payslip = row(
    [
      { designation: [{ name: 'Guard' }], account: '00123', basic: '' },
      { designation: [{ name: 'Driver' }], account: '456', basic: 1234.567 },
      { basic: '500.00' },
    ],
    { code: '00417' },
  )

  it('gives a line for each item, then their subtotals', () => {
    const lines = helper.getTabularRecordsetRecord(payslip, columns, filters, null, true)
    expect(values(lines)).toEqual([
      ['00417', 'Guard', '00123', ''],
      ['00417', 'Driver', '456', 1234.57],
      ['00417', undefined, undefined, 500],
      ['SUB TOTAL (EMP WISE)', null, null, 1734.57],
    ])
    expect(lines[3][3]).toEqual({ key: 'Basic', value: 1734.57, isBold: true, total: true })
    expect(helper.getTabularRecordsetRecord(row([]), columns, filters)).toEqual([])
    expect(helper.getTabularRecordsetRecord({}, columns, filters)).toEqual([])
  })

  it('numbers and aligns the lines of an export', () => {
    const { xrows, counter } = helper.getTabularRecordsetRecord(payslip, columns, filters, {}, false, 4)
    expect([xrows.map(([first]) => first.value), counter]).toEqual([[5, 6, 7, 'SUB TOTAL (EMP WISE)'], 7])
    expect([xrows[1][1].align, xrows[1][3].align, xrows[3][3]]).toEqual([
      'left',
      'right',
      { key: 'Basic', value: 1734.57, align: 'right', total: true },
    ])
    expect(helper.getTabularRecordsetRecord(payslip, columns, filters, { hideIndex: true }).xrows[0][0].value).toBe('00417')
  })
})

describe('getSummaryInvoice', () => {
  const columns = (...labels: [string, string][]) => [
    ...labels.map(([label, field]) => itemColumn(label, field)),
    itemColumn('Duties', 'duties'),
    itemColumn('Amount', 'amount'),
    { label: 'Igst', type: 'number', path: ['igst'] },
    { label: 'Invoice ID', type: 'text', path: ['id'] },
  ]
  const guard = { designation: [{ name: 'Guard' }], rate: 500, duties: 2, amount: 1000 }
  const summarise = (rows: object[], cols: TabularColumn[]) =>
    rows.reduce<InvoiceSummary>((summary, each) => helper.getSummaryInvoice(each, cols, filters, null, true, 0, undefined, summary), {})

  it.each([
    [
      'before',
      [
        ['Designation', 'designation'],
        ['Rate', 'rate'],
      ],
    ],
    [
      'after',
      [
        ['Rate', 'rate'],
        ['Designation', 'designation'],
      ],
    ],
  ] as [string, [string, string][]][])('adds each amount once, with the designation %s the rate', (_case, order) => {
    const summary = summarise([row([guard, guard], { id: 'A1', igst: 9 }), row([guard], { id: 'A2', igst: 1 }), row([])], columns(...order))
    const [entry, ...more] = Object.entries(summary).filter(([key]) => key !== 'total')
    expect(more).toEqual([])
    expect(entry[1]).toMatchObject({ Designation: 'Guard', Rate: 500, Duties: 6, Amount: 3000 })
    expect(summary.total).toEqual({ subTotal: 3000, igst: 10, cgst: 0, sgst: 0, serviceCharge: 0, otherTaxes: 0, id: 'A1\\A2' })
  })

  it('keeps pairs apart whose texts join to the same', () => {
    const other = { designation: [{ name: 'Guard1' }], rate: 500, duties: 1, amount: 1 }
    const items = [other, { ...guard, rate: 1500 }, other, { ...guard, rate: 1500 }]
    const summary = summarise([row(items)], columns(['Designation', 'designation'], ['Rate', 'rate']))
    const amounts = Object.entries(summary).flatMap(([key, entry]) => (key === 'total' ? [] : [entry.Amount]))
    expect(amounts).toEqual([2, 2000])
  })
})

describe('getGlobalSalReg', () => {
  const columns = [
    itemColumn('Employee Code', 'code'),
    itemColumn('Designation', 'designation'),
    itemColumn('Basic', 'basic'),
    itemColumn('HRA', 'hra'),
  ]
  const customer = (id: number, name: string) => [{ id, name, address1: '1 Road', city: 'Pune' }]
  const rows = [
    row([
      { customerId: customer(9, 'Port'), code: '00417', basic: 100, hra: 10 },
      { customerId: customer(2, 'Mill'), code: '00417', basic: 50 },
    ]),
    row([{ customerId: customer(9, 'Port'), code: '00418', basic: 200 }]),
  ]
  const env = { timezone, businessRow: { name: 'Safe', address1: 'A', address2: 'B', city: 'C', state: 'D' } }
  const make = () => helper.getGlobalSalReg(rows, columns, filters, env, true)

  it('numbers each establishment anew, below its heading', () => {
    const lines = values(make())
    expect(lines.length).toBe(2 * 11 + 3 * 2)
    expect([lines[5][1], lines[5][3]]).toEqual(['Safe A,B, C, D', 'Mill 1 Road,, Pune'])
    expect(lines[7][2]).toBe('WAGE PERIOD FOR THE MONTH 0FMar, 2024')
    expect(lines[10]).toEqual(['SL. No', 'Employee Code', 'Designation', 'Basic', 'HRA'])
    const numbered = lines.filter(([first]) => typeof first === 'number')
    expect(numbered.map((line) => line.slice(0, 4))).toEqual([
      [1, '00417', undefined, 50],
      [1, '00417', undefined, 100],
      [2, '00418', undefined, 200],
    ])
  })

  it('looks the same when it is made again, and leaves what it was given', () => {
    expect(make()).toEqual(make())
    expect(columns.length).toBe(4)
  })

  it('spreads the heading over the columns', () => {
    const spans = (forTemplate: boolean) =>
      helper.globalSalRegHeader(7, {}, env, filters, forTemplate).map((line) => line.map(({ colspan }) => colspan))
    expect([spans(true)[0], spans(true)[5], spans(true)[7]]).toEqual([[7], [2, 2, 2, 2], [2, 2, 4]])
    expect(spans(false)[7]).toEqual([undefined, undefined, undefined])
  })
})

describe('the stock register', () => {
  const { dayWise, summary } = helper.getStockRegisterMetaData()
  const period = { start: '2018-03-31T18:30:00.000Z', end: '2018-04-29T18:30:00.000Z' }
  const env = { timezone }

  it('comes out day by day', () => {
    const product = {
      ...period,
      productCode: '007',
      productName: 'Torch',
      registerRows: [{ txnDate: period.start, in: 5 }],
      totals: { in: 5 },
    }
    const lines = values(
      helper.getCustomExportData([product, product], { stockRegisterMode: 'dayWise', columns: { header: dayWise } }, env),
    )
    expect(lines.length).toBe(2 + 2 * 8)
    expect(lines[0]).toEqual([null, null, ' Stock Register(Day Wise) ', null, null])
    expect(lines.slice(2, 8)).toEqual([
      ['Product Code: ', '007'],
      ['Product Name: ', 'Torch'],
      ['From: ', '01-04-2018', 'To: ', '30-04-2018'],
      ['Date', 'Particular', 'Opening Stock', 'In', 'Out', 'Balance'],
      ['01-04-2018', undefined, undefined, 5, undefined, undefined],
      [undefined, undefined, undefined, 5, undefined, undefined],
    ])
  })

  it('comes out as a summary, and without rows as its title', () => {
    const query = { stockRegisterMode: 'summary', columns: { header: summary } }
    expect(values(helper.getCustomExportData([{ ...period, productCode: '007', balance: 3 }], query, env)).slice(2)).toEqual([
      ['From: ', '01-04-2018', 'To: ', '30-04-2018'],
      ['P. Code', 'P. Name', 'Opening Stock', 'In', 'Out', 'Balance'],
      ['007', undefined, undefined, undefined, undefined, 3],
    ])
    expect(helper.getCustomExportData([], query, env).length).toBe(2)
  })
})

describe('the lines of a table with a layout of its own', () => {
  const guard = { customerId: [{ id: 9, name: 'Port' }], designation: [{ name: 'Guard' }], rate: 500, duties: 2, amount: 1000 }
  const cols = [
    ...[itemColumn('Designation', 'designation'), itemColumn('Rate', 'rate'), itemColumn('Site', 'site'), itemColumn('Amount', 'amount')],
    { label: 'Igst', type: 'number', path: ['igst'] },
  ]
  const linesBy = (postFunction: string) => {
    const reply = {
      data: [{ rowType: 'group', rows: [row([guard, guard], { igst: 360 })] }],
      meta: { cols, groupBy: { path: [] }, total: [], subTotal: [] },
    }
    const filterValues = { ...filters, postFunction, displayProperties: { bodyTemplate: 'x' } }
    return values(ownLines(helper, { reply, filterValues, env: { timezone } }))
  }

  it('are the summary of invoices with its taxes', () => {
    const lines = linesBy('getSummaryInvoice')
    expect(lines.slice(0, 3)).toEqual([
      ['S.No.', 'Designation', 'Rate', 'Amount'],
      [1, 'Guard', 500, 2000],
      ['Sub Total', null, null, 2000],
    ])
    expect(lines).toContainEqual(['IGST', null, null, 360])
  })

  it('are the register of wages with its headings', () => {
    const lines = linesBy('getGlobalSalReg')
    expect(lines[0]).toEqual(['FORM 13 (CL)'])
    expect(lines.filter(([first]) => typeof first === 'number')).toHaveLength(2)
  })
})
