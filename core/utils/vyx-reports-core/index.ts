/** Lays out saved list reports. */
import { getReportArray, getReportHtml } from './list-report'

export type * from './chart-answer'
export type { ListReportRenderParams, ReportCell, ReportRow } from './list-report'
export type * from './list-report-config'
export { filterProblem, reasonOf, refuseBarePicks } from './problems'
export { periodAsked, periodName, reportTitle, textAt } from './report-period'

export const vyxReportsCore = { getReportHtml, getReportArray }
