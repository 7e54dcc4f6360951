/**
 * What a folder's file is written with. A starter folder is data: its row, its fields and its transactions, and with them the
 * saved views, reports and first records that a new business receives. `leaves.ts` shows every ordinary element.
 *
 * A key that is not given is absent from the stored definition and takes the default of the field's type; a null replaces it.
 */
import type { FieldDef, FolderRow, TxnDef } from 'core/lib/vyx-doctypes'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { inNeither, link, picker } from '../../../components/resources/field-builders'
import type { SavedFilter } from '../../../components/resources/saved-filters'
import type { ServerFunction } from '../../../components/txns/server-functions'

export {
  date,
  inFilters,
  inFiltersAndReports,
  inNeither,
  location,
  mapMarker,
  media,
  number,
  password,
  picker,
  range,
  recordset,
  select,
  tel,
  text,
  textarea,
  toggle,
} from '../../../components/resources/field-builders'

/** An entry of the settings, stored under its id. */
interface Seed<Value> {
  id: string
  value: Value
}

/** A saved report. Statistical GPS reports and tax returns have forms of their own. */
export type ReportSeed = Seed<ListReportConfig | { reportType: 'gps' | 'gstr'; [key: string]: unknown }>

/** Settings of a folder's chart page. */
export interface ReportConfigValues {
  chart?: Record<string, unknown>
  report?: Record<string, unknown>
  control?: Record<string, unknown>
}

/** A first record. The server adds id, date, creator and folder. */
export interface SeedRecord {
  name: string
  attributes: { customFields: Record<string, unknown> }
}

/** What a new business receives of one folder. */
export interface StarterFolder {
  doctypeId: string
  config: FolderRow
  filters: Seed<SavedFilter>[]
  reports: ReportConfigValues[]
  listReportsConfig: ReportSeed[]
  records: SeedRecord[]
}

/** The row says what an administrator may do with the folder. Most spread `ordinary` and say whether it can work offline. */
type StarterRow = Omit<FolderRow, 'customField' | 'txn' | 'referencePaths' | 'referencedBy'> & {
  id: string
  label: string
  canDisable: boolean
  canShare: boolean
  copyFrom: boolean
  allowOfflineOperation: boolean
}

/** Can be switched off, shared and copied. Where it can work offline at all, that begins switched off. */
export const ordinary = { canDisable: true, canShare: true, copyFrom: true, enableOfflineOperation: false }

/** A transaction that names only functions which the server has. */
export type StarterTxn = Omit<TxnDef, 'txnServerHandler' | 'txnWorkerHandler' | 'txnPostHandler'> & {
  txnServerHandler?: ServerFunction | null
  txnWorkerHandler?: ServerFunction | null
  txnPostHandler?: ServerFunction | null
  /** Stored with the transaction. No screen asks for it. */
  visibleExpr?: string
}

interface StarterFolderParts {
  row: StarterRow
  fields: FieldDef[]
  txns: StarterTxn[]
  filterConfigs?: Seed<SavedFilter>[]
  reportConfigs?: ReportConfigValues[]
  listReportsConfig?: ReportSeed[]
  records?: SeedRecord[]
}

/** Nothing of a folder is made before somebody asks for it, and everybody who asks gets his own. */
export function starterFolder(parts: () => StarterFolderParts): () => StarterFolder {
  return () => {
    const { row, fields, txns, filterConfigs = [], reportConfigs = [], listReportsConfig = [], records = [] } = parts()
    const filters = filterConfigs.map(({ id, value }) => ({ id, value: { doctypeId: row.id, ...value } }))
    return { doctypeId: row.id, config: folderConfig(row, fields, txns), filters, reports: reportConfigs, listReportsConfig, records }
  }
}

function folderConfig(row: StarterRow, fields: FieldDef[], txns: StarterTxn[]): FolderRow {
  return {
    folderType: 'local',
    enabled: true,
    templateId: 'tracking',
    appPath: 'tracking-list.html',
    ...row,
    customField: byId(inOrder(fields)),
    txn: byId(txns),
  }
}

/** A later entry of the same id replaces the earlier one in its place. */
export function byId<Entry extends { id?: string }>(entries: Entry[]): Record<string, Entry> {
  return Object.fromEntries(entries.map((entry) => [entry.id ?? '', entry]))
}

/** Numbers the fields 1, 2, 3 ... A field that brings a number of its own keeps it and uses up none. */
function inOrder(fields: FieldDef[]): FieldDef[] {
  let position = 0
  return fields.map((field) => {
    if (!('displayOrder' in field)) return { ...field, displayOrder: ++position }
    const { displayOrder, ...unnumberedField } = field
    return displayOrder === undefined ? unnumberedField : field
  })
}

/** The field stands right after the one before it, whatever number that has. */
export function unnumbered(field: FieldDef): FieldDef {
  return { ...field, displayOrder: undefined }
}

// Fields

/** Picks an employee, who is shown and searched by name. */
export function employeePicker(id: string, label: string | undefined, keys?: FieldDef): FieldDef {
  return picker(id, label, 'employeeId', {
    textFields: { employeeName: true },
    valueField: 'id',
    primaryFilterId: 'employeeName',
    ...keys,
  })
}

/** A line that opens another folder or page: `dest` with `txnId` and `filters` or `inputs`, or `partial`. */
export function linkTo(id: string, label: string, keys: FieldDef & { src: string; displayOrder: number }): FieldDef {
  return link(id, label, { defaults: null, ...inNeither, ...keys })
}

// Transactions

export const admin = 'env.employee.groups contains "admin"'
export const team = 'env.employee.groups contains "team"'
export const guards = 'env.employee.groups contains "guards"'
export const nobody = 'false'

/** What nearly every transaction states, if only as null. A business's administrators may run it unless `keys` say otherwise. */
const stated = { actions: null, conditions: null, permissions: admin, displayOrder: null, notifications: null }

/** A transaction with functions of its own: `txn('print', 'Print', { txnServerHandler: 'vyx_payslips_print_preview' })`. */
export function txn(id: string, label: string, keys?: Partial<StarterTxn>): StarterTxn {
  return { id, label, system: true, ...stated, ...keys }
}

/** A transaction that states only what it is given; everything else comes from the kind of folder. */
export function bareTxn(id: string, keys: Partial<StarterTxn>): StarterTxn {
  return { id, system: true, ...keys }
}

export const createTxn = (keys?: Partial<StarterTxn>) => txn('create', 'Create', { txnServerHandler: 'vyx_tracking_txn_create', ...keys })
export const editTxn = (keys?: Partial<StarterTxn>) => txn('edit', 'Edit', { txnServerHandler: 'vyx_tracking_txn_edit', ...keys })
export const deleteTxn = (keys?: Partial<StarterTxn>) => txn('delete', 'Delete', { txnServerHandler: 'vyx_tracking_txn_delete', ...keys })
export const viewTxn = (keys?: Partial<StarterTxn>) => txn('view', 'View', keys)
export const listTxn = (keys?: Partial<StarterTxn>) => txn('list', 'List', keys)

type FolderWith<Step extends string> = ServerFunction extends infer Name
  ? Name extends `vyx_${infer Folder}_${Step}`
    ? Folder
    : never
  : never

/** The five transactions of a folder that has work of its own on the server when a record is created, edited or deleted. */
export const standardTxns = (folder: FolderWith<'create'> & FolderWith<'edit'> & FolderWith<'delete'>): StarterTxn[] => [
  createTxn({ txnWorkerHandler: `vyx_${folder}_create` }),
  editTxn({ txnWorkerHandler: `vyx_${folder}_edit` }),
  deleteTxn({ txnWorkerHandler: `vyx_${folder}_delete` }),
  viewTxn(),
  listTxn(),
]

/** Without a label of its own: a transaction keeps that of its kind, a field shows its value alone. */
export function unlabelled<Entry extends { label?: string }>({ label: _label, ...entry }: Entry): Omit<Entry, 'label'> {
  return entry
}

/** Filling the folder from a spreadsheet. */
export const spreadsheetTxns = (): StarterTxn[] => [
  bareTxn('uploadData', { label: 'Upload Data', permissions: admin, displayOrder: null, notifications: null }),
  bareTxn('downloadTemplate', { label: 'Download Template', permissions: admin, displayOrder: null, notifications: null }),
]

interface StatusMove {
  /** The select that holds the state. */
  status: string
  /** The states in which the step is offered, by the ids of their options. */
  from: string | string[]
  to: string
}

/** A step from one state to another. It asks for nothing and applies at once. */
export function statusMove(id: string, label: string, { status, from, to }: StatusMove, keys?: Partial<StarterTxn>): StarterTxn {
  return txn(id, label, {
    system: false,
    editable: true,
    txnServerHandler: 'vyx_tracking_txn_edit',
    conditions: Array.isArray(from) ? `${status}.id containedIn ${JSON.stringify(from)}` : `${status}.id == "${from}"`,
    actions: `${status} = "${to}" ;`,
    ...keys,
  })
}

// Saved views

/** A view in the folder's menu: `savedView('freeGuards', 'Free Guards', { groups: ['guards'] })`. */
export function savedView(id: string, title: string, values: SavedFilter): Seed<SavedFilter> {
  return { id, value: { title, ...values } }
}
