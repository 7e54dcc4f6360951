/** Tables whose view has a layout of its own: as markup for screen and print, and as lines for files that are added up. */
import { vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { TabularReportHelper } from './index'
import type { ReportEnv, ReportFilterValues, ReportRow, TabularColumn } from './records'
import type { InvoiceSummary, RegisterCell, RegisterExportOptions } from './registers'
import type { TableReply } from './table-lines'

export interface LaidOutTable {
  reply: TableReply
  filterValues: ReportFilterValues
  /** With the profile of the business as `businessRow`. */
  env: ReportEnv
}

type Lines = RegisterCell[][]

interface Listed {
  rows: ReportRow[]
  cols: TabularColumn[]
  filterValues: ReportFilterValues
  env: ReportEnv
  options: RegisterExportOptions
}

/** By the name that a view gives as its `postFunction`. */
const lineFunctions = {
  getTabularRecordsetRecord(helper, { rows, cols, filterValues, options }) {
    const columns = options.hideIndex ? cols : [serial, ...cols]
    let counter = 0
    const lines = rows.flatMap((row) => {
      const ofRow = helper.getTabularRecordsetRecord(row, columns, filterValues, options, false, counter)
      counter = ofRow.counter
      return ofRow.xrows.map((line) => line.map((cell) => ({ ...cell, isBold: cell.total })))
    })
    return [titlesOf(columns), ...lines]
  },
  getSummaryInvoice(helper, { rows, cols, filterValues }) {
    const { total, ...entries } = rows.reduce<InvoiceSummary>(
      (summary, row) => helper.getSummaryInvoice(row, cols, filterValues, null, true, 0, undefined, summary),
      {},
    )
    if (!total) return []
    // All other columns differ from line to line.
    const columns = [serial, ...cols.filter(({ label }) => ['Designation', 'Rate', 'Duties', 'Amount'].includes(label))]
    const lines = Object.values(entries).map((entry, at) =>
      columns.map(({ label }, place): RegisterCell => ({ value: place === 0 ? at + 1 : entry[label] })),
    )
    const sums = Object.entries(summaryTotals).map(([key, label]) =>
      columns.map((_column, place): RegisterCell => {
        const value = place === 0 ? label : place === columns.length - 1 ? total[key as keyof typeof summaryTotals] : null
        return { value, isBold: true }
      }),
    )
    return [titlesOf(columns), ...lines, ...sums]
  },
  getGlobalSalReg: (helper, { rows, cols, filterValues, env }) => helper.getGlobalSalReg(rows, cols, filterValues, env),
} satisfies Record<string, (helper: TabularReportHelper, listed: Listed) => Lines>

const summaryTotals = {
  subTotal: 'Sub Total',
  serviceCharge: 'Service Charge',
  igst: 'IGST',
  cgst: 'CGST',
  sgst: 'SGST',
  otherTaxes: 'Other Taxes',
}

const serial: TabularColumn = { label: 'S.No.', type: 'number', path: [] }

const titlesOf = (columns: TabularColumn[]) => columns.map(({ label }): RegisterCell => ({ value: label, isBold: true }))

type FunctionName = keyof typeof lineFunctions

function functionOf({ postFunction }: ReportFilterValues): FunctionName | undefined {
  return typeof postFunction === 'string' && Object.hasOwn(lineFunctions, postFunction) ? (postFunction as FunctionName) : undefined
}

/** The layout's page. Throws what is wrong with its template. */
export function layoutMarkup(helper: TabularReportHelper, { reply, filterValues, env }: LaidOutTable): string {
  const name = functionOf(filterValues)
  const data = {
    cols: reply.meta.cols,
    rows: reply.data,
    getFieldValue: (row: ReportRow, column: TabularColumn) => helper.getFieldValue(row, column, filterValues),
    getObjectValueByKey: vyxUtility.getObjectValueByKey,
    getcustomFn: name && helper[name],
    env,
    filters: filterValues,
  }
  return vyxTemplate.processLodashTemplate(layoutOf(filterValues), data, { html: true })
}

/** The template of the view, if it has one. */
export function layoutOf({ displayProperties }: ReportFilterValues): string {
  const template = isPlainObject(displayProperties) ? displayProperties.bodyTemplate : undefined
  return template ? String(template) : ''
}

/** Whether the lines of files come from a function, and not from the table itself. */
export const hasOwnLines = (filterValues: ReportFilterValues): boolean =>
  layoutOf(filterValues) !== '' && functionOf(filterValues) !== undefined

/** What the function of the view makes of the records, with titles. */
export function ownLines(
  helper: TabularReportHelper,
  { reply, filterValues, env }: LaidOutTable,
  options: RegisterExportOptions = {},
): Lines {
  const rows = reply.data.flatMap((entry): ReportRow[] => (entry.rowType ? (entry.rows ?? []) : [entry]))
  return lineFunctions[functionOf(filterValues)!](helper, { rows, cols: reply.meta.cols, filterValues, env, options })
}
