/** The business's saved reports, which live in its settings. */
import type { AppMenuEntry, ClientConfig, DoctypeModule, FieldDef, QueryFn, ServerConfig, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { answering } from '../../components/answering'
import { hidden, radio, text } from '../../components/resources/field-builders'
import { enumReports } from '../../components/resources/saved-reports'
import { readSettings } from '../../components/settings'
import { kindTxns } from '../../components/txns/kind-txns'
import { txnRun } from '../../components/txns/txn-run'
import { type SystemTxn, systemTxns, type TxnCall } from '../system-doctype'

type ReportRow = { id: string; config?: Record<string, unknown> }

const clientConfig: ClientConfig = {
  partials: {
    create: 'edit-report.html',
    edit: 'edit-report.html',
    copy: 'edit-report.html',
    list: 'reports-list.html',
    configure: 'report-config-ui.html',
  },
  urls: { txn: '/settings/applyTransaction', list: '/reports/list' },
}

const serverConfig: ServerConfig = {
  schema: 'applications',
  table: 'settings',
  view: '',
  queue: '',
  api: {},
  sqlApi: { list: 'vyxview_reports_list' },
}

const isAdminsReport = ({ row, isAdmin }: TxnCall<ReportRow>) => Boolean(row) && isAdmin

const txns: SystemTxn<ReportRow>[] = [
  { id: 'create', label: 'Save', txnServerHandler: 'vyx_apply_app_settings', check: ({ row, isAdmin }) => !row && isAdmin },
  { id: 'configure', label: 'Configure', check: () => true },
  {
    id: 'view',
    label: 'View',
    txnServerHandler: 'vyx_apply_app_settings',
    check: ({ row, isAdmin, env }) => Boolean(row) && (isAdmin || env.groups?.includes('guards') === true),
  },
  { id: 'edit', label: 'Update', txnServerHandler: 'vyx_apply_app_settings', check: isAdminsReport },
  { id: 'copy', label: 'Save As New', txnServerHandler: 'vyx_apply_app_settings', check: isAdminsReport },
  { id: 'delete', label: 'Delete', txnServerHandler: 'vyx_delete_app_settings', check: isAdminsReport },
]

const fields: QueryFn<FieldDef[]> =
  () =>
  ({ selTxn }) => [
    text('id', 'Report Id', { vyxConstraint: ['alphanumeric'], readonly: selTxn === 'edit' }),
    text('title', 'Report Title', { path: 'config.title' }),
    hidden('permissionExpr', 'Permission Expr'),
  ]

/** The server receives the values under these very ids. */
const exportReportFields: QueryFn<FieldDef[]> =
  () =>
  ({ exportOptions }) => {
    const options = (exportOptions ?? { csvDelimeter: '"', csvSeperator: ';' }) as Record<string, string | undefined>
    const forCsv = { visibleExpr: 'exportType == "csv"' }
    return [
      radio(
        'exportType',
        'Export Format',
        [
          { value: 'xls', text: 'XLS' },
          { value: 'pdf', text: 'PDF' },
          { value: 'csv', text: 'CSV' },
        ],
        { defaults: options.defaultType || 'xls' },
      ),
      text('csvDelimeter', 'CSV Delimeter', { defaults: options.csvDelimeter, ...forCsv }),
      text('csvSeperator', 'CSV Seperator', { defaults: options.csvSeperator, ...forCsv }),
      radio(
        'csvPlatform',
        'OS Type',
        [
          { value: 'csvWindows', text: 'Windows' },
          { value: 'csvMac', text: 'Mac' },
          { value: 'csvLinux', text: 'Linux' },
        ],
        { defaults: 'csvWindows', ...forCsv },
      ),
    ]
  }

/** What is stored when a report is saved. An update keeps what the form doesn't carry. */
const reportPostValue: QueryFn<ReportRow | undefined> =
  (args) =>
  ({ selTxn, values }) => {
    const { id, config } = (values ?? {}) as ReportRow
    if (selTxn === 'create') return { id, config }
    if (selTxn !== 'edit') return undefined
    const stored = vyxUtility.getObjectValueByKey<ReportRow>(readSettings(args, 'resources', 'report'), [id])
    return { ...vyxUtility.clone(stored), id, config }
  }

export function createReportsDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const atxns = systemTxns(txns)

  /** The list of reports knows the entry by its name. */
  const appMenu: QueryFn<AppMenuEntry[]> = (args) => (inputs) => {
    if (!txnRun(vyxDoctypes).checkTxnFn(args)(inputs, { atxns })('create')) return []
    const params = { label: 'New Report', row: {}, txnId: 'create', doctypeId: inputs.doctypeId }
    return [{ name: 'Configure New', path: 'report-config-ui.html', params, check: true }]
  }

  return {
    queries: {
      clientConfig: answering(clientConfig),
      serverConfig: answering(serverConfig),
      fields,
      exportReportFields,
      enumReports,
      reportPostValue,
      appMenu,
      ...kindTxns(vyxDoctypes, { atxns, clientConfig }, ['permittedTxns', 'txnServerHandler', 'txnClientHandler']),
    },
  }
}
