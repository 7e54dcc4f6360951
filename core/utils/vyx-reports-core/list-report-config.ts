/** Saved reports: what the starter folders seed, the designer writes, and the viewer, the exports and the server read. */

type ReportColumnType = 'number' | 'string' | 'text' | 'boolean' | 'date'
export type AggregateOperation = 'sum' | 'count' | 'avg' | 'min' | 'max'

export interface ReportColumn {
  /** brixel, computed by the server for each row: a field id, a path through references, or a function. */
  expr?: string
  /** Title of the column, and the key under which each row carries its value. Unique within a report. */
  header: string
  type?: ReportColumnType
  /** printf form when it holds "%", else a date pattern. */
  format?: string | null
  show?: boolean
  /** One such column adds the summary row. */
  agg?: boolean
  op?: AggregateOperation | null
  /** Expressions whose equal values make one group for this column's aggregate; "*" is the whole filtered set. */
  groupBy?: string[]
  /** `expr` names no field of the data source. */
  virtual?: boolean
  /** False: the body template of a predefined report leaves the column out. */
  visible?: boolean
  /** The column answers the stored value at `path` whole. */
  isAttribute?: boolean
  path?: string[]
}

interface ReportProjections {
  cols: ReportColumn[]
  /** Sub-reports only: one row for each distinct combination of these expressions. */
  distinctOn?: string[]
}

export interface ReportOrder {
  header: string
  order: 'ASC' | 'DESC'
}

export interface ReportDisplayProperties {
  /** Stored templates: page header, page footer, and the body that replaces the table. */
  header?: string | null
  footer?: string | null
  bodyTemplate?: string
  displayHeaders?: boolean
  /** Shows the first column "S.no". */
  displayIndexes?: boolean
}

export interface ReportExportOptions {
  defaultType?: 'xls' | 'csv' | 'pdf'
  /** The quote character around CSV values; empty for none. */
  csvDelimeter?: string
  csvSeperator?: string
  exportHeader?: boolean
  exportFooter?: boolean
  exportIndexes?: boolean
  exportColumnHeaders?: boolean
}

/** One part of a combined report. */
export interface SubReport {
  title: string
  dataSource: string
  /** brixel condition; empty for every record. */
  filters?: string | null
  projections: ReportProjections
}

/** The month for which a report is asked, "01" to "12", and its year. A report over a year has no month. */
export interface ReportPeriod {
  month?: string
  year: string
}

export interface ListReportConfig {
  /** "list" is a paged table, "predefined" is drawn by its own body template. "gps" and "gstr" reports have forms of their own. */
  reportType?: 'list' | 'predefined'
  title?: string
  /** Id of the folder queried, or one of the server's own report sources. */
  dataSource?: string
  predefined?: boolean
  filters?: string | null
  projections?: ReportProjections
  orderBy?: ReportOrder[]
  displayProperties?: ReportDisplayProperties
  exportOptions?: ReportExportOptions
  /** The parts of a predefined report. */
  config?: SubReport[]
  /** In which form a predefined report is exported; without it as "pdf". */
  exportType?: 'xls' | 'csv' | 'pdf'
  /** The day chosen on the viewer for the sources "gps_attendance" and "avReport". Never stored. */
  date?: string
  /** Chosen on the viewer, in place of the month that the clock shows. Never stored. */
  period?: ReportPeriod
}
