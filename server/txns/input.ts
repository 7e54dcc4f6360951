/** What a client posted, as changes of stored rows: only fields that the transaction may change, converted by their types. */
import { type FieldDef, isWrittenByServer, undeclaredValues } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { valueOfField, valuesOf } from 'core/utils/vyx-utility/record-values'
import { hashPassword } from 'server/accounts/passwords'
import type { Session } from 'server/accounts/sessions'
import { toInstant } from 'server/records/dates'
import type { Folder } from 'server/records/folder'
import { fieldId, isCustom } from 'server/records/folder-plan'
import type { Attributes, RecordRow } from 'server/records/tables'
import { HashedPassword, isEmpty, isUnknown, pickedFolder, storedValue } from 'server/records/values'

type Values = Record<string, unknown>

/** A null clears what is stored, and so a null that is to be stored needs a sign of its own. */
const storedNull = Symbol('null')

export interface Changes {
  name?: string | null
  txnDate?: string | null
  attributes: Attributes
  /** The ids of the fields that were posted. */
  posted: Set<string>
}

/** The server decides about these, whatever is posted. */
const ignoredFields = ['id', 'createdBy', 'ownerBusinessId']

/** Edits name their fields nested or by path. */
export function nestedInput(input: Values): Values {
  const nested: Values = {}
  for (const [key, value] of Object.entries(input)) {
    if (/[.[]/.test(key)) vyxUtility.setObjectValueByKey(nested, key, value)
    else if (isPlainObject(nested[key]) && isPlainObject(value)) vyxUtility.merge(nested[key], value)
    else nested[key] = value
  }
  return nested
}

export const hasPasswords = (folder: Folder, input: Values) => passwordsIn(folder, input).length > 0

/** Hashing takes long, so it happens before the database transaction. */
export async function hashPasswords(folder: Folder, input: Values, session: Session): Promise<void> {
  for (const [id, password, values] of passwordsIn(folder, input)) values[id] = new HashedPassword(await hashPassword(password, session))
}

function passwordsIn({ secret }: Folder, input: Values): [id: string, password: string, values: Values][] {
  const values = vyxUtility.getObjectValueByKey<Values>(input, 'attributes.customFields') ?? {}
  return secret.flatMap((id) => (typeof values[id] === 'string' && values[id] ? [[id, values[id], values]] : []))
}

/** `isOwnWork` lets the server write what people cannot. */
export function readChanges(folder: Folder, fields: FieldDef[], input: Values, isOwnWork = false): Changes {
  const changes: Changes = { attributes: {}, posted: new Set() }
  for (const field of fields) {
    const id = fieldId(field)
    const value = valueOfField(input, field)
    if (value === undefined || ignoredFields.includes(id) || (id === 'type' && folder.table.ofContacts)) continue
    changes.posted.add(id)
    if (id === 'txnDate') changes.txnDate = dateOf(folder, field, value)
    else writeValue(changes, field, isUnknown(field, value) ? storedNull : (storedValue(field, value, folder.values) ?? null))
  }
  keepUndeclared(folder, input, changes, isOwnWork)
  const overrides = allowedOverrides(folder, vyxUtility.getObjectValueByKey(input, 'attributes.overrides'))
  if (overrides) changes.attributes.overrides = overrides
  return changes
}

/** Writes a stored value into a row, where the field has its place. */
export function writeValue(row: { name?: string | null; attributes: Attributes }, field: FieldDef, value: unknown) {
  const id = fieldId(field)
  if (isCustom(field)) {
    row.attributes.customFields ??= {}
    row.attributes.customFields[id] = value
  } else if (id === 'name') row.name = (value ?? null) as string | null
  else row.attributes[id] = value
}

/** What of a row has values: all of it, or only the changes that somebody has sent. */
export type Valued = Pick<RecordRow, 'attributes'> & Partial<RecordRow>

/** A copy in which values can be written. */
export const openRow = <Row extends Valued>(row: Row) => ({
  ...row,
  attributes: { ...row.attributes, customFields: { ...valuesOf(row) } },
})

export function readValue({ attributes, ...columns }: Valued, field: FieldDef): unknown {
  const id = fieldId(field)
  if (isCustom(field)) return valuesOf({ attributes })[id]
  return id === 'name' || id === 'txnDate' ? columns[id] : attributes[id]
}

/** Only a folder without a choice of dates keeps the time. */
export function dateOf({ row, values }: Folder, field: FieldDef, value: unknown): string | null {
  const day = storedValue(field, value, values)
  return ((row?.disableTxnDateSelection && day ? toInstant(value, values.timezone) : day) ?? null) as string | null
}

function keepUndeclared({ id }: Folder, input: Values, { attributes }: Changes, isOwnWork: boolean) {
  for (const path of undeclaredValues[id] ?? []) {
    const isRead = !path.includes('[]') && (isOwnWork || !isWrittenByServer(path))
    const value = isRead ? vyxUtility.getObjectValueByKey(input, path) : undefined
    if (value !== undefined) vyxUtility.setObjectValueByKey({ attributes }, path, isEmpty(value) ? null : value)
  }
}

/** Values that a record has for a record that it picked, of the fields that its picker opens for that. */
function allowedOverrides(folder: Folder, overrides: unknown): Values | undefined {
  if (!isPlainObject(overrides)) return undefined
  const allowed = Object.entries(overrides).map(([key, value]) => [key, isPlainObject(value) ? allowedValues(folder, key, value) : null])
  return Object.fromEntries(allowed.filter(([, value]) => value !== undefined))
}

function allowedValues(folder: Folder, key: string, value: Values): Values | undefined {
  const open = openFields(folder, key)
  if (!open) return undefined
  const keep = (values: Values) => Object.fromEntries(Object.entries(values).filter(([id]) => Boolean(open[id])))
  const { attributes, ...columns } = value
  const customFields = vyxUtility.getObjectValueByKey<Values>(attributes, 'customFields')
  return { ...keep(columns), ...(customFields && { attributes: { customFields: keep(customFields) } }) }
}

/** The key leads through one picker or several: "attributes.customFields.contractId[0]:12". */
function openFields(folder: Folder, key: string): Values | undefined {
  const steps = vyxUtility.getPathTokens(key.split(':')[0]).filter((step) => !/^(\d+|attributes|customFields)$/.test(step))
  let fields = folder.fields
  let picker: FieldDef | undefined
  for (const step of steps) {
    picker = fields.find((field) => fieldId(field) === step)
    if (!picker) return undefined
    fields = picker.recordDef ?? folder.fieldsOf(pickedFolder(picker))
  }
  return picker?.overrideFields ?? undefined
}

/** Merges member by member; lists and overrides are replaced whole. */
export function mergeChanges(row: RecordRow, { name, txnDate, attributes }: Changes): RecordRow {
  const { overrides, ...others } = attributes
  const merged = mergeRecords(row.attributes, others) as Attributes
  const kept = Object.entries({ ...row.attributes.overrides, ...overrides }).filter(([, value]) => value !== null)
  if (kept.length) merged.overrides = Object.fromEntries(kept)
  else delete merged.overrides
  return { ...row, ...(name !== undefined && { name }), ...(txnDate && { txnDate }), attributes: merged }
}

function mergeRecords(stored: Values, changes: Values): Values {
  const merged = { ...stored }
  for (const [key, value] of Object.entries(changes)) {
    if (value === null) delete merged[key]
    else if (value === storedNull) merged[key] = null
    else if (isPlainObject(value)) {
      merged[key] = mergeRecords(isPlainObject(merged[key]) ? merged[key] : {}, value)
      // A range without ends is no value.
      if (key !== 'customFields' && Object.keys(merged[key] as Values).length === 0) delete merged[key]
    } else merged[key] = value
  }
  return merged
}
