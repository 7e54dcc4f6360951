/** The records that every room reads: a field of a form, and the business context of every question to the core. */

import type { Budget } from './budget'

/** Kinds of field that a business can store in a folder. */
export type StoredFieldType =
  | 'tel'
  | 'text'
  | 'password'
  | 'textarea'
  | 'date'
  | 'number'
  | 'range'
  | 'switch'
  | 'map-marker'
  | 'mapRoute'
  | 'select'
  | 'categories'
  | 'docpicker'
  | 'location'
  | 'media'
  | 'recordset'
  | 'link'

/** Where a select, document picker or grid takes its rows. */
export interface FieldSource {
  id?: string
  label?: string
  /** Static options, `{ id, label }` or `{ text, value }`. */
  data?: unknown
  url?: string
  service?: string
  handler?: string
  type?: string
  by?: string
  args?: unknown[]
  doctypeId?: string | null
  /** A brixel condition, or a map of filter values. */
  filters?: string | Record<string, unknown> | null
  forceServerFetch?: boolean | null
  rowTemplateUrl?: string
  rowsetName?: string
  controlParams?: Record<string, unknown>
  path?: string
  [key: string]: unknown
}

/**
 * One field: of a folder, a filter, a report or a form of the engine itself.
 * A missing key takes the default of the field's type, a null overrides it.
 */
export interface FieldDef {
  /** A stored type, or one that only forms use: hidden, label, checkbox, radio, propertysheet, grid ... Missing reads as "text". */
  type?: string
  id?: string
  label?: string
  /** Where the value lives in the record; forms use `id` when it is missing. */
  path?: string
  displayOrder?: number | null
  includeInFilters?: boolean
  includeInReports?: boolean
  /** Of a recordset's column that stands alone in a filter or report: the recordset's id. */
  recordsetId?: string

  previewTemplate?: string | null
  cellTemplate?: string | null
  cellFreeze?: boolean
  visible?: boolean | null
  readonly?: boolean | null
  valid?: boolean | null
  validFailMsg?: string | null
  /** printf form, such as "%.2f". */
  format?: string | null
  placeholder?: string | null
  hideLabel?: boolean

  expr?: string | null
  dataExpr?: string | null
  readonlyExpr?: string | null
  visibleExpr?: string | null
  validExpr?: string | null
  overrideExpr?: string | null

  defaults?: unknown
  notnull?: boolean
  allowNullValue?: boolean
  isAutoIncrement?: boolean | null
  rangeType?: string

  /** Name of a data source, from which `source` is made; starter folders may also store the source itself. */
  datasource?: string | FieldSource | null
  source?: FieldSource | null
  textField?: string | null
  valueField?: string | null
  allowMultiple?: boolean
  absolute?: boolean | null
  targetBusinessId?: number | null
  preload?: boolean | null
  /** The folder whose documents are picked. On a text that is edited: the folder whose fields it may name. */
  doctypeId?: string | null
  textFields?: Record<string, boolean> | null
  primaryFilterId?: string | null
  allowMultipleSelection?: boolean
  allowSelectAll?: boolean
  allowTextFieldEdit?: boolean
  overrideFields?: Record<string, unknown> | null
  categories?: unknown
  disableAttachments?: boolean
  /** Which files may be chosen, such as ".xlsx". Then no photo is taken. */
  fileTypes?: string

  src?: string | null
  dest?: string | null
  txnId?: string | null
  inputs?: string | null
  filters?: unknown
  conditions?: string | null
  partial?: string | null
  params?: Record<string, unknown>

  recordDef?: FieldDef[] | null
  /** Recordset: "list" or "grid". */
  template?: string | null

  /** Radio: the options. Propertysheet: the fields. Checkbox: `{ trueValue, falseValue }`. Grid: the rows. */
  data?: unknown
  /** Grid: the columns. */
  fields?: FieldDef[]
  rows?: number
  /** Which kind of text an expression editor offers: "txnPermissions", "txnActions" ... */
  domain?: string
  /** Limits on what may be typed, such as "alphanumeric". */
  vyxConstraint?: string[]

  /** Controls may bring keys of their own, which are carried through unchanged. */
  [key: string]: unknown
}

/** Some definitions give the type as a record whose first key names it. */
export function typeOf({ type }: FieldDef): string {
  const given = type as unknown
  if (typeof given === 'string' && given) return given
  return typeof given === 'object' && given ? (Object.keys(given)[0] ?? 'text') : 'text'
}

/** Where a field stands in a record. */
export const fieldPath = ({ path, id }: FieldDef): string => path || id || ''

/** What every record has without a field: columns of the tables, and what an answer brings along. */
export const recordMembers = [
  ...['id', 'type', 'name', 'txnDate', 'createdBy', 'createdByUserName', 'creationDate', 'lastModified'],
  ...['ownerBusinessId', 'attributes', 'systemGroup'],
]

/** The signed-in user. Expressions see it as `env.employee`, with `id` = `employeeId`. */
export interface UserEnv {
  userId?: number
  employeeId?: number
  businessId?: number
  /** Names of the user's groups. */
  groups?: string[]
  role?: string[]
  /** Business timezone, such as "+05:30". */
  timezone?: string
  loginName?: string
  /** What the user signs in with, beside the password. */
  account?: { bxhandle: string; employeeName: string }
  loginCountryId?: number
  [key: string]: unknown
}

/** The user's partner record as the owner of a shared folder sees it. */
export interface PartnerEnv {
  id?: number
  groups?: string[]
  role?: string[]
  [key: string]: unknown
}

/** Settings of a business by application, setting type, business id and the entry's own id. The order of keys carries meaning. */
export type BusinessSettings = Record<string, Record<string, Record<string, unknown>>>

/** The business context. Every question to the core starts with it. Missing members read as empty. */
export interface DoctypeArgs {
  /** The business whose settings apply. */
  businessId?: number
  /** Frozen by its owner, a version of the settings lets the core keep what it composed from it. */
  bsettings?: BusinessSettings
  env?: UserEnv
  partnerEnv?: PartnerEnv
  /** True when the business is not the user's own. Never taken from a request. */
  shared?: boolean
  /** The user's own settings; only the server has them. */
  usettings?: Record<string, unknown>
  /** What the rules of one request may use up together. */
  budget?: Budget
}
