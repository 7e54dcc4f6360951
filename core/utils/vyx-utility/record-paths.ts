/**
 * Record paths such as `attributes.customFields.lines[0].qty`: the one syntax that names a place inside a record, and the
 * operations that read, write, delete, flatten and rebuild records by it.
 */
import { noteWritten, spend } from './budget'
import { log } from './logging'
import {
  dropMember,
  emptyStructured,
  isPlainObject,
  isStructured,
  type Key,
  memberNames,
  readMember,
  type Structured,
  writeMember,
} from './members'
import { remember } from './remember'

/** From record path to the value at that path. `lines[-1]` mapped to null marks a list that was emptied. */
export type PathMap = Record<string, unknown>

/** One step of a path: `lines[0][qty]` has the name "lines" and the keys "0" and "qty". */
export interface PathStep {
  name: string
  keys: string[]
}

/** The steps between the dots. Dots and brackets inside a bracket group belong to its key. */
export function readPath(path: string): PathStep[] {
  const steps: PathStep[] = []
  let step: PathStep | undefined
  let depth = 0
  let start = 0
  const begin = (end: number) => {
    step = { name: path.slice(start, end), keys: [] }
    steps.push(step)
    return step
  }
  for (let at = 0; at < path.length; at++) {
    const character = path[at]
    if (character === '[') {
      if (depth === 0) {
        step ??= begin(at)
        start = at + 1
      }
      depth++
    } else if (character === ']' && depth > 0) {
      depth--
      if (depth === 0) step!.keys.push(path.slice(start, at))
    } else if (character === '.' && depth === 0) {
      if (!step) begin(at)
      step = undefined
      start = at + 1
    }
  }
  if (depth > 0) step!.keys.push(path.slice(start))
  else if (!step) begin(path.length)
  return steps
}

/** `a[b[0]].c` gives a, b[0], c. */
export function getPathTokens(path: string): string[] {
  if (path === null || path === undefined) {
    const failure = new Error('Path is null')
    log('getPathTokens', failure, failure.stack)
    throw failure
  }
  return readPath(path).flatMap(({ name, keys }) => [name, ...keys])
}

/** The value at the path; the value itself without a path; null at a path that is neither text nor a list of keys. */
export function getObjectValueByKey<Value = unknown>(value: unknown, path?: string | readonly Key[] | null): Value | null | undefined
export function getObjectValueByKey(value: unknown, path?: unknown): unknown {
  if (path === null || path === undefined || path === '') return value
  const tokens = typeof path === 'string' ? knownTokens(path) : path
  return Array.isArray(tokens) ? walk(value, tokens) : null
}

/**
 * Writes in place and makes missing steps as objects. A list or object that already stands there stays and takes over the
 * new content, so that everyone who holds it sees the change.
 */
export function setObjectValueByKey<Value>(target: unknown, path: string, value: Value): Value {
  const tokens = getPathTokens(path)
  const last = tokens.pop() as string
  const parent = walkMakingObjects(target, tokens)
  const old = readMember(parent, last)
  if (old === value) return value
  if (Array.isArray(old) && Array.isArray(value)) refillList(old, value)
  else if (isPlainObject(old) && isPlainObject(value)) refillObject(old, value)
  else writeMember(parent, last, value)
  return value
}

/** Splits a text at every dot and reads no brackets: `lines.1` takes the element out and the following ones move up. */
export function deleteObjectByPath<Value>(value: Value, path: string | readonly Key[] | null | undefined): Value {
  if (path === null || path === undefined) return value
  const tokens = typeof path === 'string' ? path.split('.') : path
  if (tokens.length === 0) return value
  const last = tokens[tokens.length - 1]
  const parent = walk(value, tokens.slice(0, -1))
  const old = readMember(parent, last)
  if (old === null || old === undefined) return value
  if (Array.isArray(parent)) parent.splice(Number(last), 1)
  else dropMember(parent, last)
  return value
}

/** Deletes what stands at the path. A list keeps its length, the position is emptied. */
export function deletePathFromObject<Value>(value: Value, path: string): Value {
  if (typeof path !== 'string') return value
  const tokens = getPathTokens(path)
  const last = tokens.pop() as string
  dropMember(walk(value, tokens), last)
  return value
}

/** Copies the named places of `source`, and nothing else, to the same places of `target`. */
export function constructObject(source: unknown, paths: readonly string[], target: Record<string, unknown> = {}): Record<string, unknown> {
  for (const path of paths) setObjectValueByKey(target, path, getObjectValueByKey(source, path))
  return target
}

/** `{ lines: [{ qty: 4 }] }` gives `{ 'lines[0].qty': 4 }`. */
export function objectToPaths(value: unknown): PathMap {
  return flatten(value, () => {})
}

/** As `objectToPaths`, and beside the leaves of a list of like records one entry a column: `lines.qty` with all values. */
export function objectToPathsMakeCols(value: unknown): PathMap {
  return flatten(value, addColumns)
}

/** The reverse of `objectToPaths`: missing steps become lists where a position follows, objects elsewhere. */
export function pathsToObject(paths: PathMap): Record<string, unknown> {
  const result = {}
  for (const path of memberNames(paths)) placeValue(result, getPathTokens(path), paths[path])
  return result
}

/** Each leaf that is exactly false, by its path with plain dots: `filters.0.active`. */
export function getFalsyValuePaths(value: unknown): Record<string, false> {
  const paths: Record<string, false> = {}
  for (const tokens of falseLeaves(value)) paths[tokens.join('.')] = false
  return paths
}

/** Takes out every false leaf, and the lists and objects that are empty without it. Lists keep their length. */
export function removeFalsyValues<Value>(value: Value): Value {
  for (const tokens of falseLeaves(value)) {
    dropMember(walk(value, tokens.slice(0, -1)), tokens[tokens.length - 1])
    for (let level = tokens.length - 1; level > 0; level--) {
      const enclosing = walk(value, tokens.slice(0, level))
      if (isStructured(enclosing) && memberNames(enclosing).length === 0) {
        dropMember(walk(value, tokens.slice(0, level - 1)), tokens[level - 1])
      }
    }
  }
  return value
}

/** Screens and expressions read the same few paths for every record. */
const knownTokens = remember(2000, (path): readonly string[] => getPathTokens(path))

function walk(value: unknown, tokens: readonly Key[]): unknown {
  let place = value
  for (const token of tokens) {
    if (place === null || place === undefined) return place
    place = readMember(place, token)
  }
  return place
}

function walkMakingObjects(target: unknown, tokens: readonly string[]): unknown {
  let place = target
  for (const token of tokens) {
    if (readMember(place, token) === null || readMember(place, token) === undefined) writeMember(place, token, {})
    place = readMember(place, token)
  }
  return place
}

function refillList(list: unknown[], elements: readonly unknown[]): void {
  list.length = elements.length
  for (let at = 0; at < elements.length; at++) {
    noteWritten(list, at, elements[at])
    list[at] = elements[at]
  }
}

function refillObject(target: Record<string, unknown>, source: Record<string, unknown>): void {
  // Read before emptying: the source may be the target itself, seen through a reactive wrapper.
  const members = memberNames(source).map((name) => [name, source[name]] as const)
  emptyStructured(target)
  for (const [name, member] of members) {
    noteWritten(target, name, member)
    target[name] = member
  }
}

type ListVisitor = (map: PathMap, path: string, list: unknown[]) => void

function flatten(value: unknown, onInnerList: ListVisitor): PathMap {
  const map: PathMap = {}
  const visit = (part: unknown, path: string, top: boolean): void => {
    // Lists that hold each other have many more paths than elements.
    spend(path.length)
    const names = isStructured(part) ? memberNames(part) : []
    if (names.length === 0) {
      map[path] = part
      return
    }
    if (Array.isArray(part) && !top) onInnerList(map, path, part)
    for (const name of names) visit(readMember(part, name), memberPath(part as Structured, path, name, top), false)
  }
  visit(value, '', true)
  return map
}

function memberPath(container: Structured, path: string, name: string, top: boolean): string {
  if (top) return name
  if (Array.isArray(container)) return `${path}[${name}]`
  return path === '' ? name : `${path}.${name}`
}

function addColumns(map: PathMap, path: string, list: unknown[]): void {
  if (!isStructured(list[0]) || !list.every(isStructured)) return
  const columns = memberNames(list[0]).sort()
  const signature = JSON.stringify(columns)
  if (!list.every((row) => JSON.stringify(memberNames(row as Structured).sort()) === signature)) return
  for (const column of columns) map[`${path}.${column}`] = list.map((row) => readMember(row, column))
}

const signedNumber = /^[-+]?(\d+\.?\d*|\.\d+)?$/

function placeValue(result: Record<string, unknown>, tokens: readonly string[], value: unknown): void {
  const last = tokens.length - 1
  let place: unknown = result
  let at = 0
  const enter = (made: Structured): void => {
    writeMember(place, tokens[at], made)
    place = made
    at++
  }
  while (at < last) {
    const next = readMember(place, tokens[at])
    if (next !== null && next !== undefined) {
      place = next
      at++
      continue
    }
    while (at < last && signedNumber.test(tokens[at + 1])) enter([])
    if (at < last) enter({})
    else if (Number(tokens[last]) === -1) return
  }
  writeMember(place, tokens[last], value)
}

function falseLeaves(value: unknown): string[][] {
  const leaves: string[][] = []
  const visit = (part: unknown, tokens: string[]): void => {
    if (part === false && tokens.length > 0) leaves.push(tokens)
    if (isStructured(part)) for (const name of memberNames(part)) visit(readMember(part, name), [...tokens, name])
  }
  visit(value, [])
  return leaves
}
