/** Builders for the saved reports of starter folders. */
import type { ListReportConfig, ReportColumn } from 'core/utils/vyx-reports-core'
import { usualDisplay, usualExport } from 'core/utils/vyx-reports-core/usual-look'
import type { ReportSeed } from './starter-folder'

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
    displayProperties: { ...usualDisplay, ...parts.displayProperties },
    exportOptions: { ...usualExport, ...parts.exportOptions },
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
