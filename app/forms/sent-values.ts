/** What a form sends: picked records and options as their keys, and of a stored record only what changed. */
import { listMarks } from 'app/data/list-marks'
import { withPickedIds } from 'app/data/picked-ids'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { toRaw } from 'vue'
import { typeOf, valueFields } from './field-list'

type Row = Record<string, unknown>

export function wholeRecord(fields: FieldDef[], record: Row): Row {
  const sent = withKeys(fields, record)
  for (const mark of listMarks) delete sent[mark]
  return sent
}

interface ChangedForm {
  readonly fields: FieldDef[]
  readonly record: Row
  changes(): Row
}

/** The changes of a form. What was `sent` without an answer may be stored, so a value that is set back is one of them. */
export function changesAfter({ fields, record, changes }: ChangedForm, sent: string[]): Row {
  const changed = changes()
  const setBack = sent.filter((path) => vyxUtility.getObjectValueByKey(changed, path) === undefined)
  if (setBack.length === 0) return changed
  const now = wholeRecord(fields, toRaw(record))
  for (const path of setBack) vyxUtility.setObjectValueByKey(changed, path, vyxUtility.getObjectValueByKey(now, path) ?? null)
  return changed
}

export const holdsPassword = ({ type, recordDef }: FieldDef): boolean => type === 'password' || recordDef?.some(holdsPassword) === true

/** For a phone's files: passwords are typed anew. */
export function withoutPasswords(fields: FieldDef[], sent: Row): Row {
  const rest = vyxUtility.clone(sent)
  for (const field of fields.filter(holdsPassword)) vyxUtility.deletePathFromObject(rest, fieldPath(field))
  return rest
}

/** A copy with keys in place of picked records and options. An option without one, which a text has made, is no choice. */
function withKeys(fields: FieldDef[], record: Row): Row {
  const sent = withPickedIds(fields, record)
  for (const list of fields.filter((field) => typeOf(field) === 'recordset')) {
    const lines = valueOfField(sent, list)
    const selects = (list.recordDef ?? []).filter((column) => typeOf(column) === 'select' && !column.allowMultiple)
    for (const line of Array.isArray(lines) ? (lines as Row[]) : []) {
      for (const { id } of selects) if (vyxUtility.isObject(line[id!])) line[id!] = null
    }
  }
  return sent
}

interface Comparison {
  fields: FieldDef[]
  record: Row
  /** The record as the server has it. */
  baseline: Row
  /** Whether somebody entered something at the path or below it. */
  isWritten(path: string): boolean
  /** Places that were written, with or without a field. */
  writtenPaths: string[]
  /** Only entered values count: the record stands for several. */
  onlyWritten: boolean
}

/** The changed fields as a nested record. Lists go whole; what was cleared is null, or an empty list. */
export function changedValues({ fields, record, baseline, isWritten, writtenPaths, onlyWritten }: Comparison): Row {
  const all = valueFields(fields)
  // What is locked is computed again by the server.
  const counting = all.filter((field) => isWritten(fieldPath(field)) || !(onlyWritten || field.readonly))
  const known = counting.filter((field) => !knowsUnknown(field))
  const places = known.map(fieldPath)
  const isBranch = (path: string) => places.some((place) => place.startsWith(`${path}.`))
  const isOther = (path: string) =>
    !isSameValue(vyxUtility.getObjectValueByKey(record, path), vyxUtility.getObjectValueByKey(baseline, path))
  const others = known.filter((field) => isOther(fieldPath(field)))
  const changed = (differences(sentValues(others, record), sentValues(others, baseline), isBranch) ?? {}) as Row

  for (const path of counting.filter(knowsUnknown).map(fieldPath)) {
    const [now, before] = [record, baseline].map((row) => vyxUtility.getObjectValueByKey(row, path))
    if (now !== before) vyxUtility.setObjectValueByKey(changed, path, now === undefined ? '' : now)
  }
  for (const path of writtenPaths) {
    if (path === overridesPath || all.some((field) => isWithin(path, fieldPath(field)))) continue
    const now = vyxUtility.getObjectValueByKey(record, path)
    if (!isSameValue(now, vyxUtility.getObjectValueByKey(baseline, path)))
      vyxUtility.setObjectValueByKey(changed, path, vyxUtility.clone(now) ?? null)
  }
  const overrides = changedOverrides(record, baseline)
  if (overrides) vyxUtility.setObjectValueByKey(changed, overridesPath, overrides)
  return changed
}

/**
 * What stood in the fields of `changed`, and from when that is: the server keeps what colleagues have changed since. Beside lists
 * only entered values count. What only the folder has computed anew in a list counts as known.
 */
export function valuesBefore({ fields, record, baseline, isWritten }: Comparison, changed: Row): Row | undefined {
  const isTold = (field: FieldDef) => typeOf(field) === 'recordset' || (isWritten(fieldPath(field)) && !holdsPassword(field))
  const isSent = (field: FieldDef) => valueOfField(changed, field) !== undefined
  const overridden = Object.keys(vyxUtility.getObjectValueByKey<Row>(changed, overridesPath) ?? {})
  // They are sent by the places of their lines.
  const hasOverrides = (field: FieldDef) =>
    typeOf(field) === 'recordset' && overridden.some((place) => place.startsWith(`${fieldPath(field)}[`))
  const told = valueFields(fields).filter((field) => (isSent(field) && isTold(field)) || hasOverrides(field))
  if (!told.length) return undefined
  const before: Row = { lastModified: baseline.lastModified }
  for (const path of told.map(fieldPath)) {
    const value = vyxUtility.getObjectValueByKey(isWritten(path) ? baseline : record, path)
    vyxUtility.setObjectValueByKey(before, path, value ?? null)
  }
  return withKeys(told, before)
}

/**
 * What differs, as a nested record: null or an empty list where a value is gone, nothing where all is the same. Branches are
 * compared member by member, everything else as a whole. Of a list that is a branch all entries are there, the unchanged ones empty.
 */
export function differences(now: unknown, before: unknown, isBranch: (path: string) => boolean, path = ''): unknown {
  if (isSameValue(now, before)) return undefined
  if (!isParted(now) || (path && !isBranch(path))) return isNothing(now) ? nothingLike(now, before) : now
  const [ours, theirs] = [now, before ?? {}] as [Row, Row]
  const differing = (name: string) => differences(ours[name], theirs[name], isBranch, path ? `${path}.${name}` : name)
  if (Array.isArray(now)) {
    const parts = now.map((_each, at) => differing(String(at)))
    return parts.some((part) => part !== undefined) ? parts.map((part, at) => part ?? (isParted(now[at]) ? {} : now[at])) : undefined
  }
  const names = [...new Set([...Object.keys(ours), ...Object.keys(theirs)])]
  const parts = names.map((name) => [name, differing(name)]).filter(([, value]) => value !== undefined)
  return parts.length > 0 ? Object.fromEntries(parts) : undefined
}

const isParted = (value: unknown) => vyxUtility.isObject(value) && !(value instanceof Date)

/** With "OR Unknown" a null is a value, and no date is an empty text. */
const knowsUnknown = ({ allowNullValue }: FieldDef) => allowNullValue === true

export const overridesPath = 'attributes.overrides'

/** True for the path itself and for every place below it. */
export const isWithin = (path: string, place: string) =>
  path === place || (path.startsWith(place) && (path[place.length] === '.' || path[place.length] === '['))

/** Each key with its whole present value; null removes it. The keys hold paths and are no paths themselves. */
function changedOverrides(record: Row, baseline: Row): Row | undefined {
  const now = vyxUtility.getObjectValueByKey<Row>(record, overridesPath) ?? {}
  const before = vyxUtility.getObjectValueByKey<Row>(baseline, overridesPath) ?? {}
  const keys = [...new Set([...Object.keys(before), ...Object.keys(now)])].filter(
    (key) => !vyxUtility.isEqual(now[key] ?? null, before[key] ?? null),
  )
  return keys.length > 0 ? Object.fromEntries(keys.map((key) => [key, vyxUtility.clone(now[key]) ?? null])) : undefined
}

/** The values of the fields alone, as they are sent. */
function sentValues(fields: FieldDef[], record: Row): Row {
  const values = {}
  for (const path of fields.map(fieldPath)) {
    vyxUtility.setObjectValueByKey(values, path, vyxUtility.getObjectValueByKey(record, path))
  }
  return withKeys(fields, values)
}

function isSameValue(one: unknown, other: unknown): boolean {
  return (isNothing(one) && isNothing(other)) || vyxUtility.isEqual(one, other)
}

function isNothing(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0
  if (value instanceof Date) return false
  return (value ?? '') === '' || (typeof value === 'object' && !vyxUtility.isObjectDirty(value))
}

const nothingLike = (now: unknown, before: unknown) => (Array.isArray(now) || Array.isArray(before) ? [] : null)
