/**
 * The one table of what a field's type means: how a posted value is stored, how a stored one is sent, and which records a
 * filter value finds.
 */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { StoredFieldType } from 'core/utils/vyx-utility/records'
import { Refusal } from 'server/refusal'
import { endOfDay, endOfMonth, startOfDay, startOfMonth, toInstant } from './dates'
import type { Place } from './places'
import { chosenOption, optionId } from './select-options'
import type { StoredRecord } from './stored-record'

/** What a value is read with: the clock of the business, and which of its folders name their records by texts. */
export interface ValueContext {
  timezone: string
  isNamed(doctypeId: string): boolean
  /** Keys of a list's lines that no column declares. "*" for any. */
  undeclared?(listId: string): string[]
  /** The value was computed: what makes no sense in it counts as no value. */
  isComputed?: boolean
}

/** Gives the record that was picked, as deep as records go. */
type Pick = (doctypeId: string, id: number | string) => StoredRecord

interface FieldType {
  /** The stored form. Nothing for an empty value; a refusal for one that makes no sense. */
  store(value: unknown, field: FieldDef, context: ValueContext): unknown
  /** The sent form, where it differs from the stored one. */
  send?(value: unknown, field: FieldDef, pick: Pick): unknown
  /** The condition of a filter value. Null where nothing can be found by it: `filterable` says so to the filter pages. */
  match: ((place: Place, value: unknown, field: FieldDef, context: ValueContext) => string) | null
}

/** A password that was hashed on its way in. Nothing else is ever stored in its place. */
export class HashedPassword {
  constructor(readonly hash: string) {}
}

const text: FieldType = { store: storeText, match: contains }

const types = {
  text,
  tel: text,
  textarea: text,
  number: {
    store: storeNumber,
    match: isNear,
  },
  switch: {
    store: storeSwitch,
    match: (place, value, field) =>
      storeSwitch(value, field) ? place.has([true]) : place.is((stored) => `(${stored} = 'true') is not true`),
  },
  date: { store: (value, field, { timezone }) => startOfDay(value, timezone) ?? refuse(field, 'a date'), match: onDay },
  range: { store: storeRange, match: overlaps },
  select: { store: storeSelect, send: sendSelect, match: hasOption },
  docpicker: {
    store: storePicked,
    send: (value, field, pick) => listOf(value).map((id) => pick(pickedFolder(field), id as number)),
    match: (place, value, field, context) => place.has(storePicked(value, field, context).map((id) => [id])),
  },
  recordset: { store: storeLines, send: sendLines, match: touchesMonth },
  media: { store: (value, field) => filled(listOf(value).map((id) => mediaId(id, field))), match: null },
  location: {
    store: (value, field) =>
      isPlainObject(value) && [value.latitude, value.longitude].every(Number.isFinite) ? value : refuse(field, 'a position'),
    match: null,
  },
  'map-marker': {
    store: (value, field) => (isPlainObject(value) && Array.isArray(value.features) ? value : refuse(field, 'a place on the map')),
    match: null,
  },
  categories: {
    store: (value, field) => (listOf(value).every((each) => typeof each === 'string') ? value : refuse(field, 'a list of texts')),
    match: (place, value) => place.has([listOf(value)]),
  },
  password: { store: (value) => (value instanceof HashedPassword ? value.hash : undefined), match: null },
  hidden: { store: storeScalar, match: equals },
  radio: { store: storeScalar, match: equals },
  link: { store: () => undefined, match: null },
  mapRoute: { store: () => undefined, match: null },
} satisfies Record<StoredFieldType | 'hidden' | 'radio', FieldType>

/** Types that only forms know are texts by now. */
export function fieldTypeOf({ type }: FieldDef): FieldType {
  return Object.hasOwn(types, type ?? 'text') ? types[(type ?? 'text') as keyof typeof types] : text
}

/** A date that is known to be unknown is stored as null, which is not the same as no date. */
export const isUnknown = ({ type, allowNullValue }: FieldDef, value: unknown) =>
  value === null && type === 'date' && allowNullValue === true

/** The stored form of a value; nothing for an empty one. Throws a refusal that names the field. */
export function storedValue(field: FieldDef, value: unknown, context: ValueContext): unknown {
  return isEmpty(value) ? undefined : fieldTypeOf(field).store(value, field, context)
}

/** The same for a value that a rule computed, which nobody can correct. */
export function storedResult(field: FieldDef, value: unknown, context: ValueContext): unknown {
  try {
    return storedValue(field, value, { ...context, isComputed: true })
  } catch (failure) {
    if (failure instanceof Refusal) return undefined
    throw failure
  }
}

export function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)
}

/** The folder that a picker or select takes its records from, or none. */
export function pickedFolder(field: FieldDef): string {
  const { type, doctypeId, source } = field
  return picksLine(field) ? '' : (type === 'docpicker' && doctypeId) || source?.doctypeId || ''
}

/** A select may offer the lines of a record in place of records. It stores the position of a line. */
const picksLine = ({ type, source, textField }: FieldDef) => type === 'select' && Boolean(source?.doctypeId && textField?.includes('.'))

/** The id of a record as clients send it: a number, its digits or the record. Nothing for what can be none. */
export function pickedId(value: unknown, isNamed: boolean): number | string | undefined {
  const id = isPlainObject(value) ? value.id : value
  if (isNamed) return typeof id === 'string' || typeof id === 'number' ? String(id) : undefined
  const number = typeof id === 'string' && /^\d+$/.test(id) ? Number(id) : id
  return Number.isSafeInteger(number) ? (number as number) : undefined
}

/** The database finds records by names and unique values, and takes no longer ones for that. */
const mostLetters = 500
/** A longer text is not searched for without a look at the clock. */
const quicklySearched = 50

const isTooLong = (text: string) => [...text].length > mostLetters

export const shortened = (text: string) => [...text].slice(0, mostLetters).join('')

export function refuseTooLong(field: FieldDef, text: string) {
  if (isTooLong(text)) throw new Refusal(422, `${labelOf(field)} may have up to ${mostLetters} letters.`)
}

export const labelOf = ({ label, id = '' }: FieldDef): string => label || id

function refuse(field: FieldDef, expected: string): never {
  throw new Refusal(422, `${labelOf(field)} is not ${expected}.`)
}

function refuseChoice(field: FieldDef): never {
  throw new Refusal(422, `Please choose ${labelOf(field)} from its list.`)
}

// Storing

/** What a rule decided stays yes or no, so that rules can compare it. */
function storeText(value: unknown, field: FieldDef, { isComputed }: Partial<ValueContext> = {}): string | boolean {
  if (isComputed && typeof value === 'boolean') return value
  return typeof value === 'object' ? refuse(field, 'a text') : String(value)
}

function storeNumber(value: unknown, field: FieldDef): number {
  const number = typeof value === 'string' && /^\s*[-+]?(\d+\.?\d*|\.\d+)\s*$/.test(value) ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : refuse(field, 'a number')
}

function storeSwitch(value: unknown, field: FieldDef): boolean {
  const known = { true: true, false: false, 1: true, 0: false }[String(value).toLowerCase()]
  return known ?? refuse(field, 'yes or no')
}

/** An end that is cleared stays as null until it is merged into what is stored. */
function storeRange(value: unknown, field: FieldDef, context: ValueContext) {
  if (!isPlainObject(value)) return refuse(field, 'a range')
  const end = (name: 'min' | 'max') => {
    if (value[name] === undefined) return {}
    if (isEmpty(value[name])) return { [name]: null }
    if (field.rangeType === 'time') return { [name]: storeScalar(value[name], field) }
    const isDate = field.rangeType === 'date' || field.rangeType === 'datetime-local'
    return {
      [name]: isDate ? (toInstant(value[name], context.timezone) ?? refuse(field, 'a range of dates')) : storeNumber(value[name], field),
    }
  }
  const range = { ...end('min'), ...end('max') }
  return Object.keys(range).length ? range : undefined
}

function storeSelect(value: unknown, field: FieldDef, context: ValueContext): unknown {
  if (pickedFolder(field)) {
    const ids = storePicked(value, field, context)
    return field.allowMultiple ? filled(ids) : ids[0]
  }
  // An option without an id is the empty choice.
  const idOf = (each: unknown) => optionId(field, each) ?? (isPlainObject(each) ? undefined : refuseChoice(field))
  return field.allowMultiple ? filled(listOf(value).map(idOf)) : idOf(Array.isArray(value) ? value[0] : value)
}

function storePicked(value: unknown, field: FieldDef, { isNamed }: ValueContext): (number | string)[] {
  const named = isNamed(pickedFolder(field))
  return listOf(value).map((each) => pickedId(each, named) ?? refuseChoice(field))
}

/** The columns of a list. A list inside an entry that has none of its own holds entries of the same kind. */
export function columnsOf({ recordDef = [] }: FieldDef): FieldDef[] {
  return (recordDef ?? []).map((column) => (column.type === 'recordset' && !column.recordDef?.length ? { ...column, recordDef } : column))
}

function storeLines(value: unknown, field: FieldDef, context: ValueContext) {
  const columns = new Map(columnsOf(field).map((column) => [column.id ?? '', column]))
  const undeclared = context.undeclared?.(field.id ?? '') ?? []
  const isKept = (key: string) => !columns.has(key) && (undeclared.includes(key) || undeclared.includes('*'))
  const store = context.isComputed ? storedResult : storedValue
  return listOf(value).map((line) => {
    if (!isPlainObject(line)) return refuse(field, 'a list of entries')
    const kept = Object.entries(line).filter(([key, each]) => !isEmpty(each) && isKept(key))
    const declared = [...columns].map(([key, column]): [string, unknown] => [key, store(column, line[key], context)])
    const values = [...kept.map(([key, each]) => [key, withoutRecords(each)]), ...declared]
    return Object.fromEntries(values.filter(([, each]) => each !== undefined))
  })
}

/** Rules copy lines with the records that they pick. Only their names are kept: the records change, and are not for everybody. */
function withoutRecords(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutRecords)
  if (!isPlainObject(value)) return value
  if (isPlainObject(value.attributes) && value.attributes.customFields) return { id: value.id, name: value.name }
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, withoutRecords(each)]))
}

function mediaId(value: unknown, field: FieldDef): number {
  const id = Number(isPlainObject(value) ? value.id : value)
  return Number.isSafeInteger(id) && id > 0 ? id : refuse(field, 'a list of uploaded files')
}

function storeScalar(value: unknown, field: FieldDef): unknown {
  return typeof value === 'object' ? refuse(field, 'a text') : value
}

// Sending

function sendSelect(value: unknown, field: FieldDef, pick: Pick): unknown {
  if (field.allowMultiple || isEmpty(value) || picksLine(field)) return value
  const folder = pickedFolder(field)
  return folder ? pick(folder, value as number) : chosenOption(field, value)
}

function sendLines(value: unknown, field: FieldDef, pick: Pick): unknown {
  const columns = columnsOf(field).filter((column) => fieldTypeOf(column).send)
  return listOf(value).map((line) => {
    const sent = { ...(line as Record<string, unknown>) }
    for (const column of columns) {
      const id = column.id ?? ''
      if (!isEmpty(sent[id])) sent[id] = fieldTypeOf(column).send?.(sent[id], column, pick)
    }
    return sent
  })
}

// Finding

function contains(place: Place, value: unknown, field: FieldDef): string {
  const text = storeText(value, field)
  // Each letter of a long one would be looked for in all the letters of a longer one.
  refuseTooLong(field, String(text))
  const inTime = (stored: string) => (String(text).length > quicklySearched ? `vyx_in_time(${stored}) and ` : '')
  return place.is((stored) => `(${inTime(stored)}strpos(lower(${stored} #>> '{}'), lower(${place.param(text)})) > 0)`)
}

function equals(place: Place, value: unknown): string {
  const text = isPlainObject(value) ? value.id : value
  return place.is((stored) => `${stored} #>> '{}' = ${place.param(String(text))}`)
}

/** People look for the amount that they read, and it was rounded to the paisa. More decimals count when they are asked for. */
function isNear(place: Place, value: unknown, field: FieldDef): string {
  const wanted = `${place.param(String(storeNumber(value, field)))}::numeric`
  return place.is((stored) => `abs(vyx_number(${stored} #>> '{}') - ${wanted}) <= 0.5 * 10::numeric ^ -greatest(scale(${wanted}), 2)`)
}

function onDay(place: Place, value: unknown, field: FieldDef, { timezone }: ValueContext): string {
  return within(place, (stored) => [stored, stored], field, timezone, datesMeant(value, field, timezone))
}

function overlaps(place: Place, value: unknown, field: FieldDef, context: ValueContext): string {
  const ends = (stored: string) => [`(${stored} -> 'min')`, `(${stored} -> 'max')`]
  if (field.rangeType === 'date' || field.rangeType === 'datetime-local') {
    return within(place, ends, field, context.timezone, datesMeant(value, field, context.timezone))
  }
  const end = (each: unknown) => (isEmpty(each) ? undefined : JSON.stringify(storeRange({ min: each }, field, context)?.min))
  const [first, last] = isPlainObject(value) ? [end(value.min), end(value.max)] : [end(value), end(value)]
  if (!first && !last) return 'true'
  return place.is((stored) => {
    const [from, to] = ends(stored)
    return overlap(stored, [
      last && `coalesce(${from} <= ${place.param(last)}::jsonb, true)`,
      first && `coalesce(${to} >= ${place.param(first)}::jsonb, true)`,
    ])
  })
}

interface Ends {
  min?: unknown
  max?: unknown
}

/** A range, or the whole of one day. */
function datesMeant(value: unknown, field: FieldDef, timezone: string): Ends {
  if (isPlainObject(value)) return value
  return { min: startOfDay(value, timezone) ?? refuse(field, 'a date'), max: endOfDay(value, timezone) }
}

/** Stored dates are ISO texts, so their order is that of their characters, whatever else an old record may hold there. */
function within(place: Place, ends: (stored: string) => string[], field: FieldDef, timezone: string, { min, max }: Ends): string {
  const instant = (value: unknown) => (isEmpty(value) ? undefined : (toInstant(value, timezone) ?? refuse(field, 'a date')))
  const [first, last] = [instant(min), instant(max)]
  // Nothing is asked for, and a value that no part of the query names would be refused.
  if (!first && !last) return 'true'
  return place.is((stored) => {
    const [from, to] = ends(stored).map((end) => `(${end} #>> '{}') collate "C"`)
    return overlap(stored, [
      last && `coalesce(${from} <= ${place.param(last)}, true)`,
      first && `coalesce(${to} >= ${place.param(first)}, true)`,
    ])
  })
}

function overlap(stored: string, tests: (string | undefined)[]): string {
  return `(${[`${stored} is not null`, ...tests.filter(Boolean)].join(' and ')})`
}

function hasOption(place: Place, value: unknown, field: FieldDef, context: ValueContext): string {
  const ids =
    pickedFolder(field) && !field.allowMultiple ? storePicked(value, field, context) : listOf(value).map((each) => optionId(field, each))
  // The id of an option is a text or a number, whatever the client makes of it.
  const either = ids.flatMap((id) => (typeof id === 'string' && id.trim() !== '' && Number.isFinite(Number(id)) ? [id, Number(id)] : [id]))
  return place.has(either.map((id) => (field.allowMultiple ? [id] : id)))
}

function touchesMonth(place: Place, value: unknown, field: FieldDef, context: ValueContext): string {
  const { timezone } = context
  const { month, year } = isPlainObject(value) ? value : {}
  // Anything else that stands there belongs to the columns of the list.
  if (isEmpty(month) && isEmpty(year)) return 'true'
  const named = (field.recordDef ?? []).filter(({ id }) => id === 'month' || id === 'year')
  if (named.length) return hasLine(place, named, { month, year }, context)
  const first = startOfMonth(month, year, timezone) ?? refuse(field, 'a month')
  const last = endOfMonth(month, year, timezone) ?? refuse(field, 'a month')
  return place.someLine(
    (line) =>
      `coalesce((${line} ->> 'min') collate "C" <= ${place.param(last)}, true) and coalesce((${line} ->> 'max') collate "C" >= ${place.param(first)}, true)`,
  )
}

/** One line has all of the given values. */
function hasLine(place: Place, columns: FieldDef[], values: Record<string, unknown>, context: ValueContext): string {
  const stored = columns.map((column) => [column.id, storedValue(column, values[column.id!], context)])
  return place.has([[Object.fromEntries(stored.filter(([, value]) => value !== undefined))]])
}

function listOf(value: unknown): unknown[] {
  if (isEmpty(value)) return []
  return Array.isArray(value) ? value : [value]
}

const filled = (list: unknown[]) => (list.length ? vyxUtility.unique(list) : undefined)
