/** The value of each cell and heading of a tabular report. */
import { displayText } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { ReportEnv, ReportFilterValues, ReportRow, TabularColumn, Validity } from './records'
import { columnId, periodIn, statutoryReport } from './statutory-reports'

export type GetFieldValue = (row: ReportRow, column: TabularColumn, filterValues?: ReportFilterValues, validity?: Validity) => unknown

/** "Mar" for "03". A month without its leading zero has no name. */
function shortMonth(month: unknown): string | undefined {
  return typeof month === 'string' && month.length === 2 ? vyxUtility.getMonthName(month)?.slice(0, 3) : undefined
}

export function createCells(timezone?: string) {
  /** The columns that a statutory report computes, new ones each time. The caller sorts all columns by `order`. */
  function getAdditionalCols(filterValues: ReportFilterValues, env: ReportEnv = {}): TabularColumn[] {
    const report = statutoryReport(filterValues.reportId)
    return report?.columns?.(filterValues, { ...env, timezone: env.timezone ?? timezone }) ?? []
  }

  const getFieldValue: GetFieldValue = (row, column, filterValues = {}, validity) => {
    const id = columnId(column)
    const report = statutoryReport(filterValues.reportId)
    const stored = asText(storedValue(row, column, filterValues), column.type)
    const value = report?.transform ? report.transform(row, column, filterValues, stored, timezone) : stored
    if (validity && report?.validations?.[id]?.(value) === false) validity[id] = false
    return vyxUtility.applyFormat(column.format, value)
  }

  /** The heading of a group row. */
  function getGroupFieldValue(row: ReportRow, groupBy?: { path?: (string | number)[]; type?: string }): unknown {
    const key = groupBy?.path?.at(-1)
    if (key === undefined) return undefined
    const value = groupBy?.type === 'date' ? asText(row[key], 'date') : row[key]
    return key === 'month' ? shortMonth(value) : value
  }

  /** Numbers, texts and switches stay what they are: a spreadsheet goes on with them. */
  function asText(value: unknown, type: string): unknown {
    if (value === null || value === undefined || (typeof value !== 'object' && !type.includes('date'))) return value
    return type === 'location' ? positionText(value as Record<string, unknown>) : displayText({ type }, value, timezone)
  }

  return { getAdditionalCols, getFieldValue, getGroupFieldValue }
}

/** "Mar, 2018" */
export function getTimePeriod(filterValues: ReportFilterValues): string {
  const { month, year } = periodIn(filterValues)
  const parts = [...(month ? [shortMonth(month) ?? ''] : []), ...(year ? [year] : [])]
  return parts.length > 0 ? parts.join(', ') : ' -- : --'
}

function storedValue(row: ReportRow, column: TabularColumn, filterValues: ReportFilterValues): unknown {
  if (!row.rowType) return vyxUtility.getObjectValueByKey(row, column.path)
  if (!/group/i.test(row.rowType)) return undefined
  if (column.includeInTotal || column.includeInSubTotal) return row[`sum.${columnId(column)}`]
  if (filterValues.displayProperties?.hideRows !== true) return undefined
  const value = vyxUtility.getObjectValueByKey(row, column.path)
  return column.path.at(-1) === 'month' ? (shortMonth(value) ?? value) : value
}

function positionText({ longitude, latitude }: Record<string, unknown>): string {
  return [longitude, latitude].filter((part) => part !== null && part !== undefined).join(', ')
}
