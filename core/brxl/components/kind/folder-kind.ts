/**
 * What all kinds of folder share. A kind brings its own fields and built-in transactions, and gets the query table that
 * every screen asks:
 *
 *     const queries = folderKind(vyxDoctypes, { clientConfig, serverConfig, ownFields, atxns, filterScreen: 'devices-list-filters.html' })
 *     return { queries: { ...queries, fields: ... } }
 */
import type {
  AppMenuEntry,
  ClientConfig,
  DoctypeArgs,
  FieldDef,
  FolderRow,
  QueryFn,
  QueryInputs,
  ServerConfig,
  TxnDef,
  VyxDoctypes,
} from 'core/lib/vyx-doctypes'
import { answering } from '../answering'
import { appSettings } from '../app-settings/app-settings'
import { customFields } from '../resources/custom-fields'
import { beforeCustomFields } from '../resources/field-builders'
import { getCustomFilterFields } from '../resources/filter-fields'
import { customFilters, savedViews } from '../resources/saved-filters'
import { folderRowOf } from '../settings'
import { kindTxns } from '../txns/kind-txns'
import { txnEditorFields, txnPostValue } from '../txns/txn-editor'
import { checkPermissionGroups, txnRun } from '../txns/txn-run'

type FolderKind = {
  clientConfig: ClientConfig
  serverConfig: ServerConfig
  /** The fixed fields of a record, in their order and without display orders. */
  ownFields: (inputs: QueryInputs) => FieldDef[]
  /** The built-in transactions, each with its `check`. */
  atxns: QueryFn<TxnDef[]>
  /** Page of the list's filters. Without one the menu offers no filters. */
  filterScreen?: string
}

export function folderKind(vyxDoctypes: VyxDoctypes, kind: FolderKind) {
  const { clientConfig, serverConfig } = kind
  const ownFields = (inputs: QueryInputs) => beforeCustomFields(kind.ownFields(inputs))
  const addedFields = customFieldsOfForm(vyxDoctypes)
  const fields: QueryFn<FieldDef[]> = (args) => (inputs) => [...ownFields(inputs), ...addedFields(args)(inputs)]
  const filterFields: QueryFn<FieldDef[]> = (args) => (inputs) => [
    ...ownFields(inputs),
    ...getCustomFilterFields(vyxDoctypes)(args)(inputs),
  ]
  const appMenu: QueryFn<AppMenuEntry[]> = (args) => (inputs) => {
    const checkTxn = txnRun(vyxDoctypes).checkTxnFn(args)(inputs, kind)
    return folderMenu(args, inputs, [
      newRecordEntry(args, inputs, clientConfig.partials.edit, checkTxn('create')),
      ...(kind.filterScreen ? [{ name: 'Filter', path: kind.filterScreen, check: true }, ...customFilters(args)(inputs)] : []),
      ...(args.shared ? [] : savedViews(args, inputs, clientConfig.partials.list)),
    ])
  }

  return {
    fields,
    serverConfig: answering(serverConfig),
    clientConfig: answering(clientConfig),
    customFields: addedFields,
    filterFields,
    txnEditorFields,
    txnPostValue,
    ...kindTxns(vyxDoctypes, kind, ['permittedTxns', 'txns', 'editableTxns', 'txnClientHandler', 'txnServerHandler', 'userInputFields']),
    appMenu,
    appSettings: folderSettings,
  }
}

/** The folder's own fields. A new record gets its running numbers when it is stored, so the create form leaves them out. */
export function customFieldsOfForm(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) => (inputs) => {
    const fields = customFields(vyxDoctypes).getCustomFields(args)(inputs)
    return inputs.selTxn === 'create' ? fields.filter(({ isAutoIncrement }) => !isAutoIncrement) : fields
  }
}

/** The folder's settings, or an empty record for a folder that has none. */
export function currentFolderRow(args: DoctypeArgs, doctypeId: string): FolderRow {
  return folderRowOf(args, doctypeId) ?? {}
}

export const folderSettings: QueryFn = (args) => (inputs) =>
  appSettings(args)(inputs, { currentFolderRow: currentFolderRow(args, inputs.doctypeId) })

/** A menu of `entries` that ends with the way to the folder's settings. Only what the user may open stays. */
export function folderMenu(args: DoctypeArgs, { doctypeId }: QueryInputs, entries: AppMenuEntry[]): AppMenuEntry[] {
  const settings: AppMenuEntry = {
    name: 'Folder Settings',
    path: 'app-settings.html',
    // A copy, since menus write into the params of their entries.
    params: { ...currentFolderRow(args, doctypeId) },
    check: checkPermissionGroups(args, ['admin']),
  }
  return [...entries, settings].filter(({ check }) => check)
}

function newRecordEntry(args: DoctypeArgs, { doctypeId }: QueryInputs, path: string | undefined, check: boolean): AppMenuEntry {
  const label = `New ${currentFolderRow(args, doctypeId).label ?? ''}`
  return txnEntry(label, path, { txnId: 'create', doctypeId, label }, check)
}

/** Opens the screen of a transaction on a new record. */
export function txnEntry(name: string, path: string | undefined, params: Record<string, unknown>, check: boolean): AppMenuEntry {
  return { name, path, params: { ...params, row: {} }, check }
}

/** Where the database keeps the records of a kind, with the function that lists them. */
export const storedIn = (table: string, list = `vyxview_${table}_list`): ServerConfig => ({
  schema: 'applications',
  table,
  view: `vyxview_${table}`,
  queue: `vyxview_${table}_queue`,
  api: { sendNotifications: `${table}.sendNotifications` },
  sqlApi: { list },
})

/** For the checks of built-in transactions: those that need a record, and those that make one. */
export const onRecord = ({ row }: { row?: unknown }) => Boolean(row)
export const onNew = ({ row }: { row?: unknown }) => !row
