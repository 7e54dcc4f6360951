/** Reports that were saved: those of the business, and those of the user as entries of the folder's menu. */
import type { AppMenuEntry, QueryFn } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { readSettings } from '../settings'

export type SavedReport = {
  /** "list", "predefined", "gps" ... */
  reportType?: string
  /** The folder, or the server's source, that it reports on. */
  dataSource?: string
  [key: string]: unknown
}

export interface SavedReportEntry {
  id: string
  config: SavedReport
}

/** Settings of a report that a user saved. */
export type CustomReport = { reportingModel?: string; control?: { doctypeId?: string }; [key: string]: unknown }

/** The only report that buyers see, where the business has it. */
const buyerReport = 'gpsAttendance'

export const enumReports: QueryFn<SavedReportEntry[]> =
  (args) =>
  ({ reportType = 'list', reportDoctypeId }) => {
    const reports = Object.entries(readSettings<SavedReport>(args, 'resources', 'report'))
    const forBuyer = args.env?.role?.includes('buyer') ? reports.filter(([id]) => id === buyerReport) : []
    return (forBuyer.length ? forBuyer : reports)
      .filter(([, config]) => config.reportType === reportType && (!reportDoctypeId || config.dataSource === reportDoctypeId))
      .map(([id, config]) => ({ id, config }))
  }

export const customReports: QueryFn<AppMenuEntry[]> =
  ({ usettings }) =>
  ({ doctypeId }) => {
    const saved = vyxUtility.getObjectValueByKey<Record<string, CustomReport>>(usettings, [doctypeId, 'customReport']) ?? {}
    return Object.entries(saved).map(([name, report]) => ({
      name,
      path: reportPath(report),
      params: { reportParams: report, doctypeId: report.control?.doctypeId, type: 'customReport' },
      check: true,
    }))
  }

/** The page that shows a saved report. */
export function reportPath({ reportingModel }: CustomReport): string {
  if (reportingModel === 'svrVisit') return 'svr-visit-report.html'
  if (reportingModel === 'distanceVisit') return 'addressbook-distance-visit.html'
  return 'report.html'
}
