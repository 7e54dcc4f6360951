/** The value of each cell and heading of a tabular report. */
import { formatBusinessDate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { ReportEnv, ReportFilterValues, ReportRow, TabularColumn, Validity } from './records'
import { columnId, statutoryReport } from './statutory-reports'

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
    const stored = /date|location/i.test(column.type)
      ? formatValue(storedValue(row, column, filterValues), column.type)
      : storedValue(row, column, filterValues)
    const value = report?.transform ? report.transform(row, column, filterValues, stored, timezone) : stored
    if (validity && report?.validations?.[id]?.(value) === false) validity[id] = false
    return vyxUtility.applyFormat(column.format, value)
  }

  /** The heading of a group row. */
  function getGroupFieldValue(row: ReportRow, groupBy?: { path?: (string | number)[]; type?: string }): unknown {
    const key = groupBy?.path?.at(-1)
    if (key === undefined) return undefined
    const value = groupBy?.type === 'date' ? formatValue(row[key], 'date') : row[key]
    return key === 'month' ? shortMonth(value) : value
  }

  function formatValue(value: unknown, type: string): unknown {
    if (value === null || value === undefined) return value
    if (type === 'date') return formatBusinessDate(value, 'dd-MM-yyyy', timezone)
    if (type === 'location') return positionText(value as Record<string, unknown>)
    return value
  }

  return { getAdditionalCols, getFieldValue, getGroupFieldValue }
}

/** "Mar, 2018" */
export function getTimePeriod(filterValues: ReportFilterValues): string {
  const { month, year } = filterValues.attributes?.customFields ?? {}
  const parts = [...(month ? [shortMonth(month) ?? ''] : []), ...(year ? [year] : [])]
  return parts.length > 0 ? parts.join(', ') : ' -- : --'
}

function storedValue(row: ReportRow, column: TabularColumn, filterValues: ReportFilterValues): unknown {
  if (!row.rowType) return fieldValue(row, column)
  if (!/group/i.test(row.rowType)) return undefined
  if (column.includeInTotal || column.includeInSubTotal) return row[`sum.${columnId(column)}`]
  return filterValues.displayProperties?.hideRows === true ? fieldValue(row, column) : undefined
}

function fieldValue(row: ReportRow, column: TabularColumn): unknown {
  const value = vyxUtility.getObjectValueByKey<any>(row, column.path)
  if (column.type !== 'docpicker' || typeof value !== 'object') return value
  return Array.isArray(value) ? value.map((picked) => picked?.name ?? picked).join(', ') : value?.name
}

function positionText({ longitude, latitude }: Record<string, unknown>): string {
  return [longitude, latitude].filter((part) => part !== null && part !== undefined).join(', ')
}
