import { describe, expect, it } from 'vitest'
import { createTabularReportHelper, type ReportRow, type TabularColumn, tableLines, vyxTabularReportHelper } from './index'

const timezone = '+05:30'
const env = { timezone }
const helper = createTabularReportHelper(timezone)
const { getFieldValue } = helper

const column = (field: string, more: Partial<TabularColumn> = {}): TabularColumn => ({
  label: field,
  type: 'text',
  path: ['attributes', 'customFields', field],
  ...more,
})
const record = (customFields: Record<string, unknown>, more: ReportRow = {}): ReportRow => ({ attributes: { customFields }, ...more })
const month = (reportId: string, month?: string, year?: string) => ({ reportId, attributes: { customFields: { month, year } } })

describe('cells', () => {
  it.each([
    ['a number format', column('a', { format: '%d' }), record({ a: 1234.9 }), '1234'],
    ['a number format on a text', column('a', { format: '%.2f' }), record({ a: 'none' }), 'none'],
    ['a business date', column('a', { type: 'date' }), record({ a: '2018-03-31T18:30:00.000Z' }), '01-04-2018'],
    ['a position', column('a', { type: 'location' }), record({ a: { longitude: 72.8, latitude: 19 } }), '72.8, 19'],
    ['half a position', column('a', { type: 'location' }), record({ a: { latitude: 19 } }), '19'],
    ['a picked record', column('a', { type: 'docpicker' }), record({ a: { name: 'Mill' } }), 'Mill'],
    ['picked records', column('a', { type: 'docpicker' }), record({ a: [{ name: 'Mill' }, { name: 'Port' }] }), 'Mill, Port'],
    ['a choice', column('a', { type: 'select' }), record({ a: { id: 'GA', label: 'Goa' } }), 'Goa'],
    ['a period', column('a', { type: 'range' }), record({ a: { min: '2018-03-31T18:30:00.000Z' } }), '2018-04-01'],
    ['nothing', column('a', { type: 'date', format: '%d' }), record({}), undefined],
    ['a total', column('a', { includeInTotal: true }), { rowType: 'subGroup', 'sum.a': 7 }, 7],
    ['no value beside totals', column('a'), record({ a: 1 }, { rowType: 'group' }), undefined],
    ['nothing in a row of another kind', column('a'), record({ a: 1 }, { rowType: 'total' }), undefined],
  ])('show %s', (_case, col, row, expected) => {
    expect(getFieldValue(row, col, {})).toBe(expected)
  })

  it('show the values of a group that stands for its rows', () => {
    expect(getFieldValue(record({ a: 1 }, { rowType: 'group' }), column('a'), { displayProperties: { hideRows: true } })).toBe(1)
  })

  it('name groups', () => {
    expect(helper.getGroupFieldValue({ month: '11' }, { path: ['customFields', 'month'] })).toBe('Nov')
    expect(helper.getGroupFieldValue({ day: '2018-03-31T18:30:00.000Z' }, { path: ['day'], type: 'date' })).toBe('01-04-2018')
    expect(helper.getGroupFieldValue({ a: 1 }, {})).toBeUndefined()
  })

  it.each([
    ['03', '2018', 'Mar, 2018'],
    [undefined, '2018', '2018'],
    ['3', '2018', ', 2018'],
    [undefined, undefined, ' -- : --'],
  ])('tell the period of month %s and year %s', (m, y, expected) => {
    expect(helper.getTimePeriod(month('', m, y))).toBe(expected)
  })
})

it('names the months of groups, and those without one', () => {
  const path = ['attributes', 'customFields', 'month']
  const meta = { cols: [column('month')], groupBy: { path, type: 'select' }, total: [], subTotal: [] }
  const data = ['01', null].map((month) => ({ rowType: 'subGroup', month, attributes: { customFields: { month } }, rows: [] }))
  const cells = (hideRows: boolean) => tableLines(helper, { data, meta }, { displayProperties: { hideRows } }).map((line) => line.cells)
  expect(cells(false)).toEqual([['For Jan :'], ['Without a value :']])
  expect(cells(true)).toEqual([
    [1, 'Jan'],
    [2, null],
  ])
})

describe('statutory returns', () => {
  it('add their own columns, new ones each time', () => {
    const columns = helper.getAdditionalCols({ reportId: 'pfStatutoryReportEcr' }, env)
    expect(columns).toEqual([
      { label: 'EDLI WAGES', order: 6, type: 'number', path: ['attributes', 'customFields', 'epsSalary'], format: '%d' },
    ])
    columns[0].label = 'changed'
    expect(helper.getAdditionalCols({ reportId: 'pfStatutoryReportEcr' }, env)[0].label).toBe('EDLI WAGES')
    const joiners = helper.getAdditionalCols({ reportId: 'pfStatutoryReportNewMembers' }, env)
    expect([joiners.length, joiners[12].label, joiners[12].order]).toEqual([14, 'Name as On PAN ', 28])
    for (const reportId of ['PFStatutoryReportECR', 'constructor', undefined])
      expect(helper.getAdditionalCols({ reportId }, env)).toEqual([])
  })

  it('mark a missing member number, and keep the mark for the page', () => {
    const validity = {}
    const read = (uanNo?: string) => getFieldValue(record({ uanNo }), column('uanNo'), { reportId: 'pfStatutoryReportEcr' }, validity)
    read('100200')
    expect(validity).toEqual({})
    read('')
    read('100200')
    expect(validity).toEqual({ uanNo: false })
  })

  it('write dates with slashes where the authority wants them', () => {
    const row = record({ dateOfLeaving: '2018-03-14T18:30:00.000Z' })
    const read = (field: string) => getFieldValue(row, column(field, { type: 'date' }), { reportId: 'pfStatutoryReportExitMembers' })
    expect([read('dateOfLeaving'), read('dateOfJoining')]).toEqual(['15/03/2018', undefined])
  })

  it.each([
    ['the month of the report', '2018-03-15T00:00:00.000Z', '15-03-2018', 2],
    ['its first business day', '2018-02-28T18:30:00.000Z', '01-03-2018', 2],
    ['the first business day after it', '2018-03-31T18:30:00.000Z', null, 0],
    ['no month', undefined, null, 0],
  ])('report leavers of %s', (_case, dateOfLeaving, day, reason) => {
    const employeeId = [record({ dateOfLeaving })]
    const filters = month('esicStatutoryReport', '03', '2018')
    for (const row of [
      record({ employeeId, dateOfLeaving, reasonOfLeavingForEsi: 2 }),
      { ...record({ dateOfLeaving, reasonOfLeavingForEsi: 2 }), employeeId },
    ]) {
      expect(getFieldValue(row, column('dateOfLeaving', { type: 'date' }), filters)).toBe(day)
      expect(getFieldValue(row, column('reasonOfLeavingForEsi'), filters)).toBe(reason)
    }
  })

  it('give the attendance register a column for each business day', () => {
    const filters = month('monthlyAttendanceRegister', '02', '2019')
    const days = vyxTabularReportHelper.getAdditionalCols(filters, env)
    expect([days.length, days[0].label, days[27].label, days[0].order, days[27].order]).toEqual([28, '01', '28', 20, 47])
    expect(days[0].path).toEqual(['attributes', 'customFields', 'attendanceData', '2019-01-31T18:30:00.000Z', 'attType'])
    const cell = (day?: object) => getFieldValue(record({ attendanceData: { '2019-01-31T18:30:00.000Z': day } }), days[0], filters)
    expect(cell({ attType: 'P', workingHrs: 8, overtimeHrs: 4 })).toBe('P (8+4)')
    expect(cell({ attType: 'P', workingHrs: 8, overtimeHrs: 0 })).toBe('P (8)')
    expect(cell()).toBe('')
    expect(helper.getAdditionalCols(month('monthlyAttendanceRegister'), env)).toEqual([])
  })

  it('know the month also where somebody has chosen it in the filter', () => {
    const customFields = { month: { id: '02', label: 'Feb' }, year: { id: '2019', label: '2019' } }
    const filters = { reportId: 'monthlyAttendanceRegister', attributes: { customFields } }
    expect(helper.getAdditionalCols(filters, env)).toHaveLength(28)
    expect(helper.getTimePeriod(filters)).toBe('Feb, 2019')
  })
})
