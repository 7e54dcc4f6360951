/** Registers: reports with one line for each item of a recordset, such as the salary lines of a payslip. */
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type GetFieldValue, getTimePeriod } from './cells'
import type { ReportEnv, ReportFilterValues, ReportRow, TabularColumn } from './records'

type RecordsetItem = Record<string, any>

/** An item with its place in the unfiltered recordset and, away from it, its report row. */
export type ListedItem = RecordsetItem & { index: number; orgRow?: ReportRow }

export interface RegisterCell {
  value: unknown
  key?: string
  align?: 'left' | 'right' | 'center'
  isBold?: boolean
  /** A cell of a subtotal line. */
  total?: boolean
  isHeaderField?: boolean
  colspan?: number
}

export interface RegisterExportOptions {
  /** The first column holds its field instead of the serial number. */
  hideIndex?: boolean
  [key: string]: unknown
}

interface InvoiceTotals {
  subTotal: number
  igst: number
  cgst: number
  sgst: number
  serviceCharge: number
  otherTaxes: number
  /** The ids of the invoices seen, parted by backslashes. */
  id: string
}

/** The totals, and one entry for each designation and rate: its cells by label. */
export type InvoiceSummary = Record<string, any> & { total?: InvoiceTotals }

type Lines = RegisterCell[][]

interface GetTabularRecordsetRecord {
  (
    row: ReportRow | null | undefined,
    columns: TabularColumn[],
    filterValues: ReportFilterValues,
    exportOptions: RegisterExportOptions,
    forTemplate?: boolean,
    counter?: number,
    items?: ListedItem[],
  ): { xrows: Lines; counter: number }
  (
    row: ReportRow | null | undefined,
    columns: TabularColumn[],
    filterValues: ReportFilterValues,
    exportOptions?: null,
    forTemplate?: boolean,
    counter?: number,
    items?: ListedItem[],
  ): Lines
}

const subtotalLabel = 'SUB TOTAL (EMP WISE)'

/** Codes such as "00417" and long account numbers are texts. */
const plainDecimal = /^-?(0|[1-9]\d{0,14})(\.\d+)?$/

/**
 * The items that pass: for a list of record ids, the first record picked in the item is one of them; any other value is the
 * item's own. Each comes as a copy with its `index`.
 */
export function filterRecordset(items: RecordsetItem[], itemFilter?: Record<string, unknown> | null): ListedItem[] {
  const tests = Object.entries(itemFilter ?? {}).filter(([, wanted]) => !Array.isArray(wanted) || wanted.length > 0)
  const passes = (item: RecordsetItem) =>
    tests.every(([key, wanted]) => (Array.isArray(wanted) ? wanted.includes(idOf(item[key])) : item[key] === wanted))
  return items.map((item, index) => ({ ...item, index })).filter(passes)
}

export function createRegisters(getFieldValue: GetFieldValue) {
  /** The lines of one report row and, after them, their subtotals. With export options also the counter after them. */
  const getTabularRecordsetRecord = ((row, columns, filterValues, exportOptions, forTemplate, start, items) => {
    const counter = start ?? 0
    const listed = row ? passingItems(row, filterValues) : (items ?? [])
    const readers = columns.map((column) => columnReader(column, filterValues.recordset))
    const numbered = Boolean(exportOptions) && exportOptions?.hideIndex !== true
    const subtotals: RegisterCell[] = columns.map(({ label }, at) => ({ key: label, value: at === 0 ? subtotalLabel : null }))
    const lines = listed.map((item, at) => {
      const read = (place: number) =>
        numbered && place === 0 ? counter + at + 1 : getFieldValue(row ?? item.orgRow ?? {}, readers[place](item.index), filterValues)
      return columns.map(({ label }, place) => {
        const isCode = label.includes('Bank Account')
        const value = isCode ? read(place) : rounded(read(place))
        const subtotal = subtotals[place]
        const align = typeof value === 'number' ? 'right' : 'left'
        if (!forTemplate) subtotal.align = align
        if (typeof value === 'number' && place > 0 && !isCode) subtotal.value = Number(subtotal.value ?? 0) + value
        return forTemplate ? { key: label, value } : { value, align }
      })
    }) as Lines
    if (lines.length > 0) lines.push(subtotals.map((cell) => ({ ...cell, ...(forTemplate && { isBold: true }), total: true })))
    return exportOptions ? { xrows: lines, counter: counter + listed.length } : lines
  }) as GetTabularRecordsetRecord

  /** Adds one invoice to the summary. Body templates call it for each row with the same summary. */
  function getSummaryInvoice(
    row: ReportRow | null | undefined,
    columns: TabularColumn[],
    filterValues: ReportFilterValues,
    _exportOptions?: unknown,
    _forTemplate?: boolean,
    counter?: number,
    items?: ListedItem[],
    accumulated?: InvoiceSummary | null,
  ): InvoiceSummary {
    const summary = accumulated ?? {}
    const lines = getTabularRecordsetRecord(row, columns, filterValues, null, true, counter, items).filter((line) => !line[0]?.total)
    if (lines.length === 0) return summary
    summary.total ??= { subTotal: 0, igst: 0, cgst: 0, sgst: 0, serviceCharge: 0, otherTaxes: 0, id: '' }
    for (const line of lines) addInvoiceLine(summary, summary.total, line)
    addInvoiceTaxes(summary.total, cellsByLabel(lines[0]))
    return summary
  }

  /** The register of wages, one establishment after the other. */
  function getGlobalSalReg(
    rows: ReportRow[],
    columns: TabularColumn[],
    filterValues: ReportFilterValues,
    env: ReportEnv,
    forTemplate?: boolean,
  ): Lines {
    const numberedColumns = [{ label: 'SL. No', type: 'number', path: [] }, ...columns]
    const labels = numberedColumns.map(({ label }): RegisterCell => ({ value: label, align: 'center', isBold: true }))
    const items = rows.flatMap((row) => passingItems(row, filterValues).map((item): ListedItem => ({ ...item, orgRow: row })))
    // As members of a record the establishments stand in the order of their numbers.
    const establishments = Object.values(Object.fromEntries(grouped(items, (item) => String(idOf(item.customerId)))))
    return establishments.flatMap((employees) => {
      const lines = [...globalSalRegHeader(numberedColumns.length, employees[0], env, filterValues, forTemplate), labels]
      employees.forEach((item, at) => {
        lines.push(...getTabularRecordsetRecord(null, numberedColumns, filterValues, {}, forTemplate, at, [item]).xrows)
      })
      return lines
    })
  }

  return { getTabularRecordsetRecord, getSummaryInvoice, getGlobalSalReg }
}

/** The ten heading rows of one establishment's register of wages. */
export function globalSalRegHeader(
  columnCount: number,
  item: RecordsetItem,
  env: ReportEnv,
  filterValues: ReportFilterValues,
  forTemplate?: boolean,
): Lines {
  const quarter = Math.round(columnCount / 4)
  const half = Math.round(columnCount / 2)
  const cell = (value: unknown, colspan?: number): RegisterCell => {
    return { value, isHeaderField: true, align: 'center', isBold: true, ...(colspan !== undefined && { colspan }) }
  }
  const wide = (value: string | null) => [cell(value, columnCount)]
  const parts = (...cells: [value: string, colspan: number][]) =>
    cells.map(([value, colspan]) => cell(value, forTemplate ? colspan : undefined))
  const contractor = env.businessRow ?? {}
  return [
    wide('FORM 13 (CL)'),
    wide('[SEE RULE (77)(I)(a)(i)]'),
    wide('REGISTER OF WAGES'),
    wide(null),
    wide(null),
    parts(
      ['Name and address of the Contractor:', quarter],
      [`${address(contractor)}, ${contractor.state ?? ''}`, quarter],
      ['Name and Address of Establishment :', quarter],
      [address(firstPicked(item.customerId) ?? {}), quarter],
    ),
    wide(null),
    parts(
      ['Nature and location of work', quarter],
      ['Security Servcies', quarter],
      [`WAGE PERIOD FOR THE MONTH 0F${getTimePeriod(filterValues)}`, half],
    ),
    wide(null),
    wide(null),
  ]
}

function address({ name, address1, address2, city }: Record<string, unknown>): string {
  return `${name ?? ''} ${address1 ?? ''},${address2 ?? ''}, ${city ?? ''}`
}

function passingItems(row: ReportRow, filterValues: ReportFilterValues): ListedItem[] {
  const { recordset = '' } = filterValues
  const items = valuesOf(row.attributes?.preview)[recordset]
  return Array.isArray(items) ? filterRecordset(items, valuesOf(filterValues)[recordset] as Record<string, unknown>) : []
}

/** The column as it reads the item at a place of the recordset: its path holds 0 there. */
function columnReader(column: TabularColumn, recordset?: string): (index: number) => TabularColumn {
  const place = recordset !== undefined && column.path.includes(recordset) ? column.path.indexOf(0) : -1
  const end = /desi/i.test(column.label) ? [0, 'name'] : [] // a designation shows the name of the first one picked
  return (index) => ({ ...column, path: [...column.path.map((key, at) => (at === place ? index : key)), ...end] })
}

function rounded(value: unknown): unknown {
  const number = typeof value === 'string' && plainDecimal.test(value) ? Number(value) : value
  return typeof number === 'number' ? Number(number.toFixed(2)) : value
}

function cellsByLabel(line: RegisterCell[]): Record<string, unknown> {
  return Object.fromEntries(line.map(({ key, value }) => [key, value]))
}

const amountOf = (value: unknown): number => Number(value) || 0

function addInvoiceLine(summary: InvoiceSummary, totals: InvoiceTotals, line: RegisterCell[]): void {
  const pair = line.filter(({ key }) => key === 'Designation' || key === 'Rate').map(({ value }) => value)
  if (pair.length < 2 || pair[0] === null || pair[0] === undefined || pair[0] === '') return
  const cells = cellsByLabel(line)
  const key = summaryKey(summary, pair, cells)
  const entry = summary[key]
  if (entry) {
    entry.Duties = amountOf(entry.Duties) + amountOf(cells.Duties)
    entry.Amount = amountOf(entry.Amount) + amountOf(cells.Amount)
  } else summary[key] = cells
  totals.subTotal += amountOf(cells.Amount)
}

/** Both values joined; "Guard1" at 500 and "Guard" at 1500 would meet there, so the later of them gets a key of its own. */
function summaryKey(summary: InvoiceSummary, pair: unknown[], { Designation, Rate }: Record<string, unknown>): string {
  const key = pair.join('')
  const entry = Object.hasOwn(summary, key) ? summary[key] : undefined
  const taken = key === 'total' || key === '__proto__' || (entry && (entry.Designation !== Designation || entry.Rate !== Rate))
  return taken ? JSON.stringify(pair) : key
}

const taxes = { Igst: 'igst', Cgst: 'cgst', Sgst: 'sgst', 'Service Charge': 'serviceCharge', 'Other Taxes': 'otherTaxes' } as const

/** Taxes belong to the invoice, so its first line counts for all. */
function addInvoiceTaxes(totals: InvoiceTotals, cells: Record<string, unknown>): void {
  const invoiceId = cells['Invoice ID']
  if (invoiceId !== null && invoiceId !== undefined && invoiceId !== '') totals.id += `${totals.id ? '\\' : ''}${invoiceId}`
  for (const [label, name] of Object.entries(taxes)) totals[name] += amountOf(cells[label])
}
