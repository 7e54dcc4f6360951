/** The menu of a generic document folder. Some folders have entries of their own, told by the beginning of their id. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { AppMenuEntry, DoctypeArgs, QueryFn, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { currentFolderRow, folderMenu } from '../../components/kind/folder-kind'
import { savedViews } from '../../components/resources/saved-filters'
import { enumReports, type SavedReport } from '../../components/resources/saved-reports'
import { readSettings } from '../../components/settings'
import { checkPermissionGroups, txnRun } from '../../components/txns/txn-run'
import type { ReportConfigValues } from '../folders/starter-folders/starter-folder'
import { trackingTxns } from './tracking-txns'

type CheckTxn = (txnId: string) => boolean

/** Folders that can be filled from a spreadsheet. */
const uploadable = ['contracts', 'partners', 'employees', 'salarystructure', 'products', 'recruitment']

const payslipScreen = 'backoffice-generate-payslips-in-batch.html'

export function trackingMenu(vyxDoctypes: VyxDoctypes): QueryFn<AppMenuEntry[]> {
  return (args) => (inputs) => {
    const checkTxn = txnRun(vyxDoctypes).checkTxnFn(args)(inputs, { atxns: trackingTxns })
    const ofOwnBusiness = args.shared
      ? []
      : [
          ...savedViews(args, inputs, 'tracking-list.html'),
          ...reports(args, inputs),
          ...charts(args, inputs, checkTxn),
          ...gpsReports(vyxDoctypes, args, inputs),
        ]
    const entries = [
      ...txnEntries(args, inputs, checkTxn),
      { name: 'Filter', path: 'tracking-list-filters.html', check: true },
      ...ofOwnBusiness,
    ]
    return [...folderMenu(args, inputs, entries), ...predefinedReports(args, inputs)]
  }
}

function txnEntries(args: DoctypeArgs, { doctypeId }: QueryInputs, checkTxn: CheckTxn): AppMenuEntry[] {
  const startsWith = (...ids: string[]) => ids.some((id) => doctypeId.startsWith(id))
  const entry = (title: string, path: string, txnId: string, isOffered: boolean, opened = doctypeId): AppMenuEntry => ({
    name: title,
    path,
    params: { title, txnId, doctypeId: opened },
    check: isOffered && checkTxn(txnId),
  })
  const newRecord = {
    txnId: 'create',
    doctypeId,
    title: '$newTitle',
    row: { attributes: { customFields: {} } },
    targetBusinessId: args.businessId,
  }
  return [
    {
      name: `New ${currentFolderRow(args, doctypeId).label ?? ''}`,
      path: 'tracking-details.html',
      params: newRecord,
      check: !startsWith('payslips', 'attendancesheets') && checkTxn('create'),
    },
    entry('Generate Payroll', payslipScreen, 'generatePayroll', startsWith('payslips'), 'payslips'),
    entry('Payslip Model', payslipScreen, 'payslipRegister', startsWith('payslips'), 'payslips'),
    entry('Generate Invoice', 'backoffice-generate-invoice.html', 'generateInvoice', startsWith('invoices'), 'invoices'),
    entry('Upload Data', 'upload-data.html', 'uploadData', startsWith(...uploadable)),
    entry('Download Template', 'download-template.html', 'downloadTemplate', startsWith(...uploadable)),
  ]
}

function reports(args: DoctypeArgs, { doctypeId }: QueryInputs): AppMenuEntry[] {
  const isOne = (...ids: string[]) => ids.includes(doctypeId)
  return [
    {
      name: 'Reports',
      path: 'reports-list.html',
      params: { serviceName: 'vyxReportService', doctypeId, dataSource: doctypeId },
      check: true,
    },
    { name: 'SVR Report', path: 'svr-visit-report.html', params: { doctypeId: 'SVR' }, check: isOne('SVR') && seesLocations(args) },
    {
      name: 'Stock Register',
      path: 'inventory-stock-register.html',
      params: { doctypeId },
      check: isOne('purchase', 'inventoryAdjustments'),
    },
    { name: 'GSTR 1', path: 'gst-report-filter.html', params: { doctypeId, reportType: 'gstr1' }, check: isOne('invoices') },
  ]
}

/** Charts that came with the folder. */
function charts(args: DoctypeArgs, { doctypeId }: QueryInputs, checkTxn: CheckTxn): AppMenuEntry[] {
  const found = readSettings<ReportConfigValues[]>(args, 'resources', 'chart')[doctypeId] ?? []
  return found.map((reportParams) => ({
    name: String(reportParams.report?.title ?? ''),
    path: 'report.html',
    params: { reportParams },
    check: checkTxn('list'),
  }))
}

const gpsReportNames = {
  distanceInKms: 'Distance(Kms)',
  distanceInMiles: 'Distance(Miles)',
  timeSpent: 'Time Spent',
  visits: 'Visits',
}

/** Where the staff went, for businesses that track it, and for buyers. */
function gpsReports(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, { doctypeId }: QueryInputs): AppMenuEntry[] {
  if (doctypeId !== 'employees') return []
  const isBuyer = args.env?.role?.includes('buyer') ?? false
  const modules = askFolder<Record<string, boolean>>(vyxDoctypes, args, 'folders', 'getModulesConfig')
  if (!modules?.fieldAutomation && !isBuyer) return []
  const saved = new Map(enumReports(args)({ doctypeId, reportType: 'gps' }).map(({ id, config }): [string, SavedReport] => [id, config]))
  return [
    ...Object.entries(gpsReportNames).map(([id, name]) => ({
      name,
      path: 'report.html',
      params: { reportParams: saved.get(id) ?? {} },
      check: seesLocations(args) && !isBuyer,
    })),
    { name: 'Location Dashboard', path: 'team-dashboard.html', params: { doctypeId }, check: seesLocations(args) || isBuyer },
  ]
}

function predefinedReports(args: DoctypeArgs, { doctypeId }: QueryInputs): AppMenuEntry[] {
  const found = enumReports(args)({ doctypeId, reportType: 'predefined', reportDoctypeId: doctypeId })
  if (found.length === 0) return []
  const params = { title: 'Combined Reports', doctypeId }
  return [{ name: 'Predefined Reports', path: 'combined-report-list.html', params, check: true }]
}

const seesLocations = (args: DoctypeArgs) => checkPermissionGroups(args, ['admin', 'sales-manager'])
