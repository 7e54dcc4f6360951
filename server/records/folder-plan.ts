import { folderRowOf, keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, FieldDef, FolderRow, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { type RecordTable, tableOf } from './tables'
import { fieldTypeOf } from './values'

/** What a folder's records are made of, whoever asks. Its fields are shared, so read only. */
export interface FolderPlan {
  id: string
  label: string
  row?: FolderRow
  /** The kind of folder that answers for it. */
  kind: string
  table: RecordTable
  fields: FieldDef[]
  /** Custom fields whose stored value is sent in another form. */
  converted: FieldDef[]
  /** Custom fields that are never sent. */
  secret: string[]
  /** Values of the kind that have no column. They lie in `attributes` and are sent at the top. */
  ownValues: string[]
}

const kept = keptPerSettings<FolderPlan | null>()
const columns = ['id', 'type', 'name', 'txnDate', 'createdBy', 'ownerBusinessId']
const ownPaths = /^(?!attributes\.)/

/** Nothing for an unknown folder, and for doctypes that hold no records. */
export function folderPlan(doctypes: VyxDoctypes, args: DoctypeArgs, id: string): FolderPlan | null {
  return kept(args, id, () => makePlan(doctypes, args, id))
}

function makePlan(doctypes: VyxDoctypes, args: DoctypeArgs, id: string): FolderPlan | null {
  const ask = doctypes.queryDoctype(args)
  const table = tableOf(ask(id, [{ serverConfig: 1 }]))
  if (!table) return null
  const row = folderRowOf(args, id)
  const kind = doctypes.getDocTemplateId(args)(id) as string
  const fields = ask<FieldDef[]>(id, [{ fields: 1 }], [[{ selTxn: 'view' }]]) ?? []
  const custom = fields.filter(isCustom)
  return {
    id,
    label: row?.label ?? id,
    row,
    kind,
    table,
    fields,
    converted: custom.filter((field) => fieldTypeOf(field).send),
    secret: custom.filter(({ type }) => type === 'password').map(fieldId),
    ownValues: kind === 'tracking' ? [] : ownValuesOf(table, fields),
  }
}

function ownValuesOf({ ownValues = [] }: RecordTable, fields: FieldDef[]): string[] {
  const own = fields.filter(({ path, id = '' }) => ownPaths.test(path || id)).map(fieldId)
  return [...own.filter((id) => !columns.includes(id)), ...ownValues]
}

export const fieldId = ({ id }: FieldDef): string => id ?? ''

export const isCustom = (field: FieldDef): boolean => fieldPath(field).startsWith('attributes.customFields.')
