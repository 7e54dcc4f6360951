import type { DoctypeArgs, FieldDef } from 'core/utils/vyx-utility/records'
import type { TranspiledFn } from 'expressions/compile/js/transpiled-fn'
import type { ScopeParams, SqlExpr } from 'expressions/compile/sql'

export type { Budget } from 'core/utils/vyx-utility/budget'
export type { BusinessSettings, DoctypeArgs, FieldDef, FieldSource, PartnerEnv, UserEnv } from 'core/utils/vyx-utility/records'

/*
 * Stored and answered records are type aliases, not interfaces, so that they also pass as plain records
 * to the object operations of the utilities.
 */

/** One entry of a folder's `referencePaths`: where its records hold picked documents. */
export type ReferencePath = {
  type: 'docpicker' | 'recordset'
  /** Record path of the picked documents. In a recordset "{rowIndex}" stands for the line. */
  path: string
  /** Recordset only: record path of the list. */
  rsPath?: string
  /** The folder that is referred to; in `referencedBy` the folder that refers. */
  doctypeId?: string
}

/** One transaction of a folder: a built-in one, one of the folder's own, or both merged. */
export type TxnDef = {
  id: string
  label?: string
  displayOrder?: number | null
  conditions?: string | null
  /** Assignments that the server applies; older records hold the text in `data`. */
  actions?: string | { data?: string | null } | null
  permissions?: string | null
  sharedGroups?: string[] | null
  sharedPermissions?: string | null
  notifications?: unknown
  system?: boolean
  editable?: boolean
  shareable?: boolean
  /** Built-in transactions only: the kind's own permission, worked out for the record of the call. */
  check?: boolean
  txnClientHandler?: string | null
  txnServerHandler?: string | null
  txnWorkerHandler?: string | null
  txnPostHandler?: string | null
  txnPrefillConfig?: Record<string, unknown> | null
}

/** Settings of one folder. */
export type FolderRow = {
  id?: string
  label?: string
  /** The kind of folder that answers for it. */
  templateId?: string
  folderType?: string
  enabled?: boolean
  canDisable?: boolean
  canShare?: boolean
  copyFrom?: boolean
  allowOfflineOperation?: boolean
  enableOfflineOperation?: boolean
  disableTxnDateSelection?: boolean
  appPath?: string
  iconPath?: string
  constraints?: string | null
  printPreviewTemplate?: string | null
  rowTemplate?: string | null
  customField?: Record<string, FieldDef | null>
  txn?: Record<string, TxnDef>
  referencePaths?: ReferencePath[]
  referencedBy?: ReferencePath[]
  displayOrder?: number | null
}

/** A named source of options: a static list in `data`, or the records of a folder. */
export type DataSourceDef = {
  id?: string
  label?: string
  data?: Record<string, unknown>[]
  /** Options that are not offered any more. Records may still have them. */
  retired?: Record<string, unknown>[]
  doctypeId?: string | null
  filters?: string | null
  forceServerFetch?: boolean | null
  /** Only sources that every business has carry the next three. */
  url?: string
  service?: string
  rowTemplateUrl?: string
}

/** A named number sequence. `value` is what an administrator entered, the running number lives apart. */
export type SequenceDef = { id?: string; label?: string; value?: number }

/** Screens (under "partials/") and server routes of a doctype. */
export type ClientConfig = {
  partials: { list?: string; edit?: string; print?: string; create?: string; copy?: string; configure?: string }
  urls?: { list?: string; txn?: string; report?: string }
}

/** Database objects of a doctype. */
export type ServerConfig = {
  schema: string
  table: string
  view?: string
  queue?: string
  api?: { sendNotifications?: string }
  sqlApi?: { list?: string }
}

/** One entry of a folder's menu. Only entries whose `check` is true are answered. */
export type AppMenuEntry = {
  name: string
  path?: string
  params?: Record<string, unknown>
  type?: string
  check: boolean
  [key: string]: unknown
}

/** The named inputs of a query. `doctypeId` is always the id that was asked about. */
export type QueryInputs = {
  doctypeId: string
  /** Context in which fields or menus are asked for: "create", "edit", "view", "filter", "brixel", a transaction id ... */
  selTxn?: string
  /** Current values of the form. */
  values?: Record<string, unknown>
  /** Paths that the last edit changed, with their new values. */
  diff?: Record<string, unknown>
  /** The record that a transaction, menu or permission is about. */
  row?: Record<string, unknown> | null
  overrideFields?: Record<string, unknown>
  id?: string
  txnId?: string
  [key: string]: unknown
}

/** What a kind hands to a shared component. Questions through the library carry none. */
export type LocalInputs = {
  atxns?: QueryFn<TxnDef[]>
  clientConfig?: ClientConfig
  currentFolderRow?: FolderRow
  [key: string]: unknown
}

/** One query of a kind, and the form of every operation that kinds share. */
export type QueryFn<Answer = unknown> = (args: DoctypeArgs) => (inputs: QueryInputs, localInputs?: LocalInputs) => Answer

export type QueryTable = Record<string, QueryFn>

/** What the module of a kind of folder or of a system table makes. */
export interface DoctypeModule {
  queries: QueryTable
}

/** What one installation fixes for all businesses. */
export interface Deployment {
  /** The business that operates the platform. Without one, nobody is offered the platform's own transactions. */
  homeBusinessId?: number
}

/** The module itself. It keeps the library and calls none of its members while it is being made. */
export type DoctypeFactory = (vyxDoctypes: VyxDoctypes, deployment: Deployment) => DoctypeModule

interface Doctype {
  id: string
  rules: []
  queries: QueryTable
}

/** `[{ fields: 1 }]`: the first key of the first element names the query. */
export type Query = Record<string, unknown>[]

/** `[[{ selTxn: 'edit' }], [{ row }]]`, or the same without the inner brackets. */
export type QueryData = (Record<string, unknown> | Record<string, unknown>[])[]

/** Compiled texts by field key and property (`readonlyExpr` ...). */
export type CompiledFields = Record<string, Record<string, TranspiledFn>>

/** Compiled permissions by transaction id. */
export type CompiledTxns = Record<string, { permissions: TranspiledFn }>

export interface EvaluationInputs {
  /** The record that the texts read and write. */
  row?: Record<string, unknown> | null
  lookup?: Record<string, unknown>
  transpiledFns?: CompiledFields
  /** Expression properties to leave alone, defaults included. */
  excludeProps?: string[]
  /** Line that is being edited when the form is one line of a recordset. */
  editIdx?: number
  selTxn?: string
}

/** The library object: every member takes the business context first. */
export interface VyxDoctypes {
  getBsettings(args: DoctypeArgs): <Entry = unknown>(application: string, type: string, businessId?: number) => Record<string, Entry>
  getDocTemplateId(args: DoctypeArgs): <Id extends string | string[]>(doctypeId: Id) => Id extends string ? string : string[]
  getCallbacks(args: DoctypeArgs): (scope?: unknown) => Record<string, never>
  getDoctype(args: DoctypeArgs): (doctypeId: string) => Doctype
  /** The answer of a query, or null where the doctype has no such query. */
  queryDoctype(args: DoctypeArgs): <Answer = unknown>(doctypeId: string, query: Query, data?: QueryData | null) => Answer | null
  /** The same on a doctype that was found before. Forms ask it after every edit. */
  recalcDoctype(args: DoctypeArgs): <Answer = unknown>(doctype: Doctype, query: Query, data?: QueryData | null) => Answer | null
  getReferencePaths(args: DoctypeArgs): (doctypeId?: string) => ReferencePath[] | undefined
  getReferencedByPaths(args: DoctypeArgs): (doctypeId?: string) => ReferencePath[] | undefined
  isReferencePathValid(args: DoctypeArgs): (doctypeId: string, path: string) => boolean
  getReferences(args: DoctypeArgs): (record: Record<string, unknown>, paths?: ReferencePath[]) => Record<string, unknown[]>
  parseExprToSql(args: DoctypeArgs): (text: string, scope: ScopeParams) => SqlExpr[]
  transpileFields(args: DoctypeArgs): (doctypeId: string, fields: FieldDef[], currentPath?: string) => CompiledFields
  transpileTxns(args: DoctypeArgs): (doctypeId: string, fields: FieldDef[], txns?: Record<string, TxnDef>) => CompiledTxns
  evaluateFields(args: DoctypeArgs): (doctypeId: string, fields: FieldDef[], inputs: EvaluationInputs, currentPath?: string) => FieldDef[]
}

/** The library bound to one business: the same members without the first argument. */
export type BoundDoctypes = { [Member in keyof VyxDoctypes]: ReturnType<VyxDoctypes[Member]> }
