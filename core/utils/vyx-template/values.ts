/** How values of the template language behave: their text, comparison and members. Nothing here reaches inherited members. */
import { forbiddenKeys } from 'core/utils/vyx-utility/members'
import { type AnyFunction, LimitError, limits, type Run } from './run'
import { TemplateError } from './template-error'

/** A function of the language itself. It gets the rendering, so that it can count what it does. */
export class Builtin {
  constructor(readonly call: (run: Run, args: unknown[]) => unknown) {}
}

/** Functions that texts have written themselves. */
export const ownFunctions = new WeakSet<AnyFunction>()

export type Structured = Record<PropertyKey, unknown>

export function isRecord(value: unknown): value is Structured {
  return typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date) && !(value instanceof Builtin)
}

export function isFunction(value: unknown): boolean {
  return typeof value === 'function' || value instanceof Builtin
}

export function assertAllowedKey(key: unknown): void {
  if (typeof key === 'string' && forbiddenKeys.has(key)) throw new TemplateError(`“${key}” cannot be used in a text.`)
}

/** The text of a value as the language sees it; what is missing inside a list is empty. */
export function textOf(run: Run, value: unknown, depth = 0): string {
  if (typeof value === 'string') return value
  if (typeof value !== 'object' || value === null) return typeof value === 'function' ? '' : String(value)
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString()
  if (value instanceof Builtin) return ''
  if (!Array.isArray(value)) return '[object Object]'
  return joinTexts(run, value, ',', depth)
}

export function joinTexts(run: Run, list: unknown[], separator: string, depth = 0): string {
  if (depth > limits.depth) throw new LimitError('This text writes a list that holds itself.')
  run.charge(list.length * 2 + 8)
  const texts: string[] = []
  let length = 0
  for (const element of list) {
    const text = element === null || element === undefined ? '' : textOf(run, element, depth + 1)
    length += text.length + separator.length
    if (length > limits.text) throw new LimitError('This text makes a value that is too long.')
    texts.push(text)
  }
  run.chargeText(length)
  return texts.join(separator)
}

/** A record, list or function as the text that operators work with; other values stay. */
function primitive(run: Run, value: unknown): unknown {
  return (typeof value === 'object' && value !== null) || typeof value === 'function' ? textOf(run, value) : value
}

/** The same, with dates as numbers, so that they can be compared and subtracted. */
export function comparable(run: Run, value: unknown): any {
  if (value instanceof Date) return value.getTime()
  const plain = primitive(run, value)
  if (typeof plain === 'string') run.chargeText(plain.length)
  return plain
}

export function equals(run: Run, left: unknown, right: unknown): boolean {
  if (typeof left === 'string' && typeof right === 'string' && left.length === right.length) run.chargeText(left.length)
  return left === right
}

/** `"7" == 7` holds, and a missing value equals null. */
export function looselyEquals(run: Run, left: unknown, right: unknown): boolean {
  if (isMissing(left) || isMissing(right)) return isMissing(left) && isMissing(right)
  if (typeof left === typeof right) return equals(run, left, right)
  // biome-ignore lint/suspicious/noDoubleEquals: this is the language's loose comparison
  return primitive(run, left) == (primitive(run, right) as any)
}

export function isMissing(value: unknown): value is null | undefined {
  return value === null || value === undefined
}

export function add(run: Run, left: unknown, right: unknown): unknown {
  if (typeof left === 'number' && typeof right === 'number') return left + right
  const [first, second] = [primitive(run, left), primitive(run, right)]
  if (typeof first === 'string' || typeof second === 'string') return run.checkText(`${first as any}${second as any}`)
  return (first as any) + (second as any)
}

/** An own member. Lists and texts also have their `length`. */
export function readMember(run: Run, target: unknown, key: unknown): unknown {
  run.step()
  const name = typeof key === 'number' ? key : keyText(run, key)
  assertAllowedKey(name)
  if (typeof target === 'string') return name === 'length' || position.test(String(name)) ? (target as any)[name] : undefined
  if (typeof target !== 'object' || target === null || target instanceof Date || target instanceof Builtin) return undefined
  // Read first: a page that watches the record then notices a member that appears later.
  const member = (target as Structured)[name]
  return member === undefined || Object.hasOwn(target, name) ? member : undefined
}

const position = /^\d+$/

export function writeMember(run: Run, target: unknown, key: unknown, value: unknown): void {
  run.step()
  const name = keyText(run, key)
  assertAllowedKey(name)
  run.beforeChange()
  if (Array.isArray(target)) writeElement(run, target, name, value)
  else if (isRecord(target)) {
    if (!Object.hasOwn(target, name)) run.charge(40)
    target[name] = value
  } else throw new TemplateError(`“${name}” can only be set in a record or a list.`)
}

function writeElement(run: Run, list: unknown[], name: string, value: unknown): void {
  const length = name === 'length' ? Number(value) : Number(name) + 1
  if (!Number.isInteger(length) || length < 0) throw new TemplateError(`A list has no place “${name}”.`)
  run.checkList(length)
  if (length > list.length) run.charge(length - list.length)
  if (name === 'length') list.length = length
  else list[length - 1] = value
}

function keyText(run: Run, key: unknown): string {
  const text = textOf(run, key)
  run.chargeText(text.length)
  return text
}

/** Counts everything in a value as often as it would be written out. */
export function chargeContent(run: Run, value: unknown, depth = 0): void {
  if (typeof value === 'string') run.chargeText(value.length)
  if (typeof value !== 'object' || value === null || value instanceof Date || value instanceof Builtin) return
  if (depth > limits.depth) throw new LimitError('This text uses a record that holds itself.')
  const members = Array.isArray(value) ? value : Object.values(value)
  run.charge(members.length + 1)
  for (const member of members) chargeContent(run, member, depth + 1)
}

/** A copy of the caller's data that a text may change, and the functions it holds. */
export function copyData(data: Structured, names: readonly string[]): { copy: Structured; functions: Set<unknown> } {
  const functions = new Set<unknown>()
  const copies = new Map<object, unknown>()
  const copyOf = (value: unknown): unknown => {
    if (typeof value === 'function') functions.add(value)
    if (typeof value !== 'object' || value === null) return value
    if (value instanceof Date) return new Date(value)
    const known = copies.get(value)
    if (known) return known
    const copy: any = Array.isArray(value) ? new Array(value.length) : {}
    copies.set(value, copy)
    for (const key of Object.keys(value)) if (!forbiddenKeys.has(key)) copy[key] = copyOf((value as Structured)[key])
    return copy
  }
  const copy: Structured = {}
  for (const name of names) if (Object.hasOwn(data, name)) copy[name] = copyOf(data[name])
  return { copy, functions }
}

export function withoutForbiddenKeys(key: string, value: unknown): unknown {
  return forbiddenKeys.has(key) ? undefined : value
}
