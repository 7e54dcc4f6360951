/** Builders for the saved reports of starter folders. */
import type { ListReportConfig, ReportColumn, ReportDisplayProperties, ReportExportOptions } from 'core/utils/vyx-reports-core'
import type { ReportSeed } from './starter-folder'

const displayProperties: ReportDisplayProperties = {
  header: 'Business Name : <%=env.businessName %>',
  footer: '',
  displayHeaders: true,
  displayIndexes: true,
}

const exportOptions: ReportExportOptions = {
  defaultType: 'xls',
  csvDelimeter: '"',
  csvSeperator: ';',
  exportHeader: true,
  exportFooter: true,
  exportIndexes: true,
  exportColumnHeaders: true,
}

interface ListReportParts extends Omit<ListReportConfig, 'projections'> {
  title: string
  dataSource: string
  cols: ReportColumn[]
}

/** A paged table. `displayProperties` and `exportOptions` need only name what differs from the usual. */
export function listReport(id: string, { cols, ...parts }: ListReportParts): ReportSeed {
  const value: ListReportConfig = {
    reportType: 'list',
    predefined: true,
    filters: '',
    ...parts,
    projections: { cols },
    displayProperties: { ...displayProperties, ...parts.displayProperties },
    exportOptions: { ...exportOptions, ...parts.exportOptions },
  }
  return { id, value }
}

/** `column('Emp No', 'employeeId.id', 'number')`. Keys that are not given stay absent. */
export function column(header: string, expr: string, type?: ReportColumn['type'], keys?: Partial<ReportColumn>): ReportColumn {
  return { expr, header, ...(type && { type }), show: true, ...keys }
}

/** Keys of a column whose sum closes the report, and of one that states that it has none. */
export const summed = { agg: true, op: 'sum' } as const
export const notSummed = { agg: false, op: null } as const
