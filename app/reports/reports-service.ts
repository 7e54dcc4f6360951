/** The saved reports of the business, which live in its settings. Settings are frozen: pages work on copies. */
import { perApp } from 'app/per-app'
import type { Services } from 'app/services'
import type { AliasTable } from 'core/brxl/components/reports/report-aliases'
import type { SavedFilter } from 'core/brxl/components/resources/saved-filters'
import type { AppMenuEntry, TxnDef } from 'core/lib/vyx-doctypes'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'

/** A definition that is only tried out has no id yet. */
export interface ReportRow {
  id?: string
  config: ListReportConfig
}

/** The settings of a chart, as its folder keeps them. */
export interface SavedChart {
  id: string
  title: string
  doctypeId: string
  reportParams: Record<string, unknown>
}

interface ReportsService {
  /** Whose fields a report over a folder can show beside its own. */
  getArrayTables(folderId: string): AliasTable
  /** Stores what a transaction of reports has changed. */
  applyTransaction(params: { edits: Record<string, unknown>; scope: 'business' }, txnId: string): Promise<unknown>
  getPermittedTxns(row: ReportRow): TxnDef[]
  deleteReport(id: string): Promise<unknown>

  /** Those of one kind, in the order of the settings. */
  list(reportType: 'list' | 'predefined', dataSource?: string): Required<ReportRow>[]
  /** Of all folders. */
  charts(): SavedChart[]
  menu(): AppMenuEntry[]
  /** Charts and returns have ids of the same kind. */
  isTaken(id: string): boolean
  /** Keeps a definition under its id. */
  save(id: string, config: ListReportConfig, txnId: 'create' | 'edit'): Promise<unknown>
  /** A combined report as it was last edited here, else as it is stored. Edits last until the settings change. */
  edited(row: Required<ReportRow>): ListReportConfig
  keepEdited(id: string, config: ListReportConfig): void
  /** What a data source is called by people. */
  sourceLabel(dataSource: string): string
}

/** Sources that the server computes. */
const serverSources: Record<string, string> = { gps_attendance: 'GPS Attendance', avReport: 'Attendance Verification' }

export const useReports = perApp(createReportsService)

function createReportsService({ vyxDoctypeService, vyxShell }: Services): ReportsService {
  const doctypes = () => vyxDoctypeService.forBusiness(vyxShell.getEnv().businessId)
  const pathOf = (id: string) => `resources.report.${vyxShell.getEnv().businessId}.${id}`

  const edits = new WeakMap<object, Map<string, ListReportConfig>>()
  const editsOfNow = () => {
    const tree = vyxShell.getBsettings()
    if (!edits.has(tree)) edits.set(tree, new Map())
    return edits.get(tree)!
  }

  const service: ReportsService = {
    getArrayTables: (folderId) => doctypes().reportAliases(folderId),
    applyTransaction: (params, txnId) => vyxShell.applyAppSettings(params, txnId),
    getPermittedTxns: (row) => doctypes().ask<TxnDef[]>('reports', 'permittedTxns', row.id ? { row } : {}) ?? [],
    deleteReport: (id) => vyxShell.deleteAppSettings({ scope: 'business', path: pathOf(id) }),
    list: (reportType, reportDoctypeId) =>
      doctypes().ask<Required<ReportRow>[]>('reports', 'enumReports', { reportType, reportDoctypeId }) ?? [],
    charts: () =>
      Object.entries(doctypes().getBsettings<SavedFilter>('resources', 'filter'))
        .filter(([, { reportingModel }]) => reportingModel === 'statistical')
        .map(([id, saved]) => ({ id, title: saved.title ?? id, doctypeId: saved.doctypeId ?? '', reportParams: saved })),
    menu: () => doctypes().ask<AppMenuEntry[]>('reports', 'appMenu', { doctypeId: 'reports' }) ?? [],
    isTaken: (id) => !vyxShell.mayBeWritten(pathOf(id)) && Object.hasOwn(doctypes().getBsettings('resources', 'report'), id),
    save: (id, config, txnId) => service.applyTransaction({ edits: { [pathOf(id)]: config }, scope: 'business' }, txnId),
    edited: ({ id, config }) => editsOfNow().get(id) ?? config,
    keepEdited: (id, config) => void editsOfNow().set(id, config),
    sourceLabel: (dataSource) => serverSources[dataSource] ?? String(vyxShell.getFolderById(dataSource)?.label ?? dataSource),
  }
  return service
}
