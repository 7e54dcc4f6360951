/** Combining, copying, comparing and clearing records, and conversions between lists and keyed objects. */
import { spendElements } from './budget'
import { dropMember, emptyStructured, isPresent, isStructured, memberNames, readMember, type Structured, writeMember } from './members'
import { deleteObjectByPath, getObjectValueByKey, type PathMap, setObjectValueByKey } from './record-paths'

/** Puts b over a, member by member, and changes a. What a lacks it shares with b. A list of a takes the length of b's. */
export function merge<A>(a: A, b: unknown): A {
  if (!isStructured(a) || !isStructured(b)) return a
  for (const name of memberNames(b)) {
    const ours = readMember(a, name)
    const theirs = readMember(b, name)
    if (sameStructure(ours, theirs)) merge(ours, theirs)
    else writeMember(a, name, theirs)
  }
  shortenList(a, b)
  return a
}

/** Makes `target` equal to `source` while it keeps its own lists and objects, so that their holders see the new content. */
export function extend<Target>(target: Target, source: unknown): Target {
  if (!isStructured(target) || !isStructured(source)) return target
  for (const name of memberNames(target)) {
    const ours = readMember(target, name)
    const theirs = readMember(source, name)
    if (sameStructure(ours, theirs)) extend(ours, theirs)
    else if (theirs === undefined) dropMember(target, name)
    else writeMember(target, name, theirs)
  }
  for (const name of memberNames(source)) {
    if (readMember(target, name) === undefined) writeMember(target, name, readMember(source, name))
  }
  shortenList(target, source)
  return target
}

/** A deep copy with the same sharing and the same cycles. Compiled functions and files are shared. A destination is emptied first. */
export function clone<Value>(source: Value, destination?: unknown): Value {
  const copies = new Map<unknown, unknown>()
  if (!isStructured(destination) || !isStructured(source)) return copyValue(source, copies) as Value
  if ((source as unknown) === destination) throw new Error("Can't copy! Source and destination are identical.")
  emptyStructured(destination)
  return copyMembers(source, destination, copies) as Value
}

/** Compares content. A date equals its ISO text, "true" equals true, NaN equals null; null and missing differ. */
export function isEqual(first: unknown, second: unknown): boolean {
  const a = comparable(first)
  const b = comparable(second)
  if (a === b) return true
  if (Array.isArray(a)) spendElements(a.length)
  if (Array.isArray(a) && Array.isArray(b)) return a.length === b.length && a.findIndex((element, at) => !isEqual(element, b[at])) === -1
  if (isStructured(a) && isStructured(b)) {
    const names = memberNames(a)
    return names.length === memberNames(b).length && names.every((name) => isEqual(readMember(a, name), readMember(b, name)))
  }
  return isBooleanLike(a) && isBooleanLike(b) && String(a) === String(b)
}

/** True when the list or object at the path holds a value at any depth. */
export function isObjectDirty(value: unknown, path?: string): boolean {
  const place = getObjectValueByKey(value, path)
  return isStructured(place) && memberNames(place).some((name) => holdsValue(readMember(place, name)))
}

/** Sets every value below the path to null and keeps the lists and objects around them. */
export function resetObject(value: unknown, path?: string): void {
  const place = getObjectValueByKey(value, path)
  if (!isStructured(place)) return
  for (const name of memberNames(place)) {
    const member = readMember(place, name)
    if (isStructured(member)) resetObject(member)
    else writeMember(place, name, null)
  }
}

export function objClear(value: unknown): void {
  if (isStructured(value)) emptyStructured(value)
}

/** Applies `changed` onto `target` and counts the values that changed. A null does not clear a list or an object. */
export function applyChanges(target: unknown, changed: unknown): number {
  if (!isStructured(target) || !isStructured(changed)) return 0
  let count = 0
  for (const name of memberNames(changed)) count += applyMember(target, name, readMember(changed, name))
  if (Array.isArray(target) && Array.isArray(changed)) shortenList(target, changed)
  else if (memberNames(target).length > memberNames(changed).length) dropUnknownMembers(target, changed)
  return count
}

export interface RecalcRequest {
  valueDiffs?: PathMap
  values?: unknown
  /** Keyed by item id, a dot and a path inside that item. */
  sourceDiffs?: { inserts?: PathMap; deletes?: PathMap; [itemPath: string]: unknown }
  source?: { id?: unknown }[]
  /** Goes up with every batch of value edits, so that a sheet knows the events that its own edits raise. */
  plock?: number
}

/** Applies one batch of edits to a property sheet: to its values, and to the definitions of its controls. */
export function applyRecalc(request: RecalcRequest): void {
  applyValueDiffs(request)
  applySourceDiffs(request)
}

/** The metadata of each changed path, or of the path one step above it. */
export function metaDiff(diff: PathMap, metadata: PathMap): PathMap {
  const found: PathMap = {}
  for (const path of memberNames(diff)) {
    const known = [path, path.split('.').slice(0, -1).join('.')].find((each) => isPresent(readMember(metadata, each)))
    if (known !== undefined) found[known] = metadata[known]
  }
  return found
}

/** The quotient as a whole number, halves going up; null where there is none. */
export function divide(x: unknown, y: unknown): number | null {
  if (typeof x !== 'number' || typeof y !== 'number' || Number.isNaN(x) || Number.isNaN(y) || y === 0) return null
  return Math.round(x / y)
}

export function subset(a: unknown, b: unknown): boolean | undefined {
  if (!Array.isArray(a) || !Array.isArray(b)) return undefined
  const known = new Set(b)
  return a.every((element) => known.has(element))
}

export function difference<Element>(
  a: readonly Element[] | null | undefined,
  b: readonly unknown[] | null | undefined,
): Element[] | undefined {
  if (!Array.isArray(a) || !Array.isArray(b)) return undefined
  const known = new Set(b)
  return distinct(a.filter((element) => !known.has(element)))
}

export function union<Element>(a: readonly Element[] | null | undefined, b: readonly Element[] | null | undefined): Element[] | undefined {
  return Array.isArray(a) && Array.isArray(b) ? distinct([...a, ...b]) : undefined
}

/** In the order of the longer list. */
export function intersection<Element>(a: readonly Element[] | null | undefined, b: readonly Element[] | null | undefined): Element[] {
  if (!Array.isArray(a) || !Array.isArray(b)) return []
  const [longer, shorter] = b.length > a.length ? [b, a] : [a, b]
  const known = new Set(shorter)
  return distinct(longer.filter((element) => known.has(element)))
}

/** True when both lists have the same elements, in any order and number. */
export function equal(a: unknown, b: unknown): boolean {
  return subset(a, b) === true && subset(b, a) === true
}

/** One of each element that is neither missing nor null. */
export function unique<Element>(list: readonly Element[] | null | undefined): NonNullable<Element>[] {
  return Array.isArray(list) ? distinct(list.filter(isPresent)) : []
}

/** The first element whose member `key` is the id. */
export function getObjById<Element>(list: readonly Element[] | null | undefined, id: unknown, key?: string): Element | null {
  return list?.find((element) => readMember(element, keyName(key)) === id) ?? null
}

export function objToArr<Member>(object: Record<string, Member> | null | undefined): Member[] {
  return isStructured(object) ? memberNames(object).map((name) => object[name]) : []
}

/** The elements by their member `key`; the last one of a key wins. */
export function arrToObj<Element>(list: readonly Element[] | null | undefined, key?: string): Record<string, Element> {
  const object: Record<string, Element> = {}
  for (const element of list ?? []) writeMember(object, String(readMember(element, keyName(key))), element)
  return object
}

/** True for a list, an object and a date. */
export function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}

/** `txnDate` gives `txn_date`, the name of the database column. */
export function camelToSnake(text: string): string {
  return text.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
}

export function snakeToCamel(text: string): string {
  return text.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())
}

/** The id of a map marker: c12 and "Main Gate (North)" give `c12__Main__Gate__North`. */
export function getUniqueID(place: { id?: unknown; name?: unknown } | null | undefined): string | undefined {
  if (!isPresent(place?.id) || !isPresent(place?.name)) return undefined
  const words = String(place.name).split(/[^A-Za-z0-9]+/)
  return `${place.id}__${words.filter((word) => word !== '').join('__')}`
}

/** Expressions pass the record after the written arguments, where the name of the key would stand. */
function keyName(key: unknown): string {
  return typeof key === 'string' ? key : 'id'
}

function distinct<Element>(list: readonly Element[]): Element[] {
  return [...new Set(list)]
}

function sameStructure(a: unknown, b: unknown): boolean {
  return isStructured(a) && isStructured(b) && Array.isArray(a) === Array.isArray(b)
}

function shortenList(target: Structured, model: Structured): void {
  if (Array.isArray(target) && Array.isArray(model) && target.length > model.length) target.length = model.length
}

function copyValue(source: unknown, copies: Map<unknown, unknown>): unknown {
  if (!isObject(source)) return source
  const known = copies.get(source)
  if (known !== undefined) return known
  if (isStructured(source)) return copyMembers(source, Array.isArray(source) ? [] : {}, copies)
  if (!(source instanceof Date)) return source
  const date = new Date(source.getTime())
  copies.set(source, date)
  return date
}

function copyMembers(source: Structured, destination: Structured, copies: Map<unknown, unknown>): Structured {
  copies.set(source, destination)
  if (Array.isArray(source) && Array.isArray(destination)) {
    destination.length = source.length
    spendElements(source.length)
    for (let at = 0; at < source.length; at++) if (at in source) destination[at] = copyValue(source[at], copies)
  } else {
    for (const name of memberNames(source)) writeMember(destination, name, copyValue(readMember(source, name), copies))
  }
  return destination
}

function comparable(value: unknown): unknown {
  if (value instanceof Date) return value.toJSON()
  return value === 'NaN' || Number.isNaN(value) ? null : value
}

function isBooleanLike(value: unknown): boolean {
  return typeof value === 'boolean' || value === 'true' || value === 'false'
}

function holdsValue(member: unknown): boolean {
  return isStructured(member) ? isObjectDirty(member) : isPresent(member)
}

function applyMember(target: Structured, name: string, theirs: unknown): number {
  const ours = readMember(target, name)
  if (sameStructure(ours, theirs)) return applyChanges(ours, theirs)
  if (theirs === null && isStructured(ours)) return 0
  if (theirs === null || isStructured(theirs)) {
    writeMember(target, name, theirs)
    return 0
  }
  if (sameScalar(ours, theirs) || (!isPresent(ours) && !isPresent(theirs))) return 0
  writeMember(target, name, theirs)
  if (name === 'id' && isPresent(ours)) dropMember(target, 'path')
  return 1
}

function sameScalar(a: unknown, b: unknown): boolean {
  return a === b || (a instanceof Date && b instanceof Date && a.getTime() === b.getTime())
}

function dropUnknownMembers(target: Structured, model: Structured): void {
  for (const name of memberNames(target)) {
    if (!Object.hasOwn(model, name) && typeof readMember(target, name) !== 'function') dropMember(target, name)
  }
}

function applyValueDiffs(request: RecalcRequest): void {
  const edits = request.valueDiffs ?? {}
  if (memberNames(edits).length === 0) return
  request.plock ??= 0
  if (!isPresent(request.values)) throw new Error('valueDiffs requested but values object not supplied')
  request.plock++
  for (const path of memberNames(edits)) setObjectValueByKey(request.values, path, edits[path])
  request.valueDiffs = {}
}

function applySourceDiffs(request: RecalcRequest): void {
  const { inserts = {}, deletes = {}, ...edits } = request.sourceDiffs ?? {}
  if (memberNames(request.sourceDiffs ?? {}).length === 0) return
  const { source } = request
  if (!source) throw new Error('sourceDiffs requested but source object not supplied')
  const each = (diffs: PathMap, apply: (item: unknown, path: string[], value: unknown) => void): void => {
    for (const itemPath of memberNames(diffs)) {
      const [id, ...path] = itemPath.split('.')
      for (const item of source) if (item.id === id) apply(item, path, diffs[itemPath])
    }
  }
  each(edits, (item, path, value) => setObjectValueByKey(item, path.join('.'), value))
  each(deletes, (item, path) => deleteObjectByPath(item, path))
  each(inserts, insertWhereMissing)
  request.sourceDiffs = { inserts: {}, deletes: {} }
}

function insertWhereMissing(item: unknown, path: string[], value: unknown): void {
  const parent = getObjectValueByKey(item, path.slice(0, -1))
  const last = path[path.length - 1]
  if (last !== undefined && !isPresent(readMember(parent, last))) writeMember(parent, last, value)
}
