import type { ReportDisplayProperties, ReportExportOptions } from './list-report-config'

/** How a report looks, and its files, before anybody has changed that. */
export const usualDisplay: ReportDisplayProperties = {
  header: 'Business Name : <%=env.businessName %>',
  footer: '',
  displayHeaders: true,
  displayIndexes: true,
}

export const usualExport: ReportExportOptions = {
  defaultType: 'xls',
  csvDelimeter: '"',
  csvSeperator: ';',
  exportHeader: true,
  exportFooter: true,
  exportIndexes: true,
  exportColumnHeaders: true,
}
