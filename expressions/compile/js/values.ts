/** How operators treat values of every kind. A list, a record and a date count by their text, where they are not compared as such. */
import { madeText, spend, spendContent, spendElements, spendText } from 'core/utils/vyx-utility/budget'
import { isObject } from 'core/utils/vyx-utility/objects'
import type { Operator } from 'expressions/parse'
import type { Value } from './evaluation'

/**
 * Each works out its operands itself: a step between would cost as much as most operations do. Operators without an entry work only
 * in conditions of the database.
 */
export const operations: Partial<Record<Operator, (left: Value, right: Value) => Value>> = {
  and: (left, right) => (evaluation) => left(evaluation) && right(evaluation),
  or: (left, right) => (evaluation) => left(evaluation) || right(evaluation),
  '+': (left, right) => (evaluation) => add(left(evaluation), right(evaluation)),
  '-': (left, right) => (evaluation) => toNumber(left(evaluation)) - toNumber(right(evaluation)),
  '*': (left, right) => (evaluation) => toNumber(left(evaluation)) * toNumber(right(evaluation)),
  '/': (left, right) => (evaluation) => toNumber(left(evaluation)) / toNumber(right(evaluation)),
  '%': (left, right) => (evaluation) => toNumber(left(evaluation)) % toNumber(right(evaluation)),
  '==': (left, right) => (evaluation) => isEqual(left(evaluation), right(evaluation)),
  '!=': (left, right) => (evaluation) => !isEqual(left(evaluation), right(evaluation)),
  '<': (left, right) => (evaluation) => {
    const a = left(evaluation)
    const b = right(evaluation)
    return toComparable(a, b) < toComparable(b, a)
  },
  '<=': (left, right) => (evaluation) => {
    const a = left(evaluation)
    const b = right(evaluation)
    return toComparable(a, b) <= toComparable(b, a)
  },
  '>': (left, right) => (evaluation) => {
    const a = left(evaluation)
    const b = right(evaluation)
    return toComparable(a, b) > toComparable(b, a)
  },
  '>=': (left, right) => (evaluation) => {
    const a = left(evaluation)
    const b = right(evaluation)
    return toComparable(a, b) >= toComparable(b, a)
  },
  contains: (left, right) => (evaluation) => contains(left(evaluation), right(evaluation)),
  containedIn: (left, right) => (evaluation) => {
    const element = left(evaluation)
    return contains(right(evaluation), element)
  },
}

function contains(container: unknown, element: unknown): boolean {
  if (Array.isArray(container)) return listContains(container, element)
  const text = typeof container === 'string' ? container : isPlain(element) && isRecord(container) ? toText(container.id) : undefined
  if (text === undefined) throw new Error('only a list or a text can contain something')
  const part = toText(isRecord(element) ? element.id : element)
  spendText(text.length)
  // A text that almost fits is compared at each place.
  spend(Math.ceil((text.length * part.length) / 64))
  return text.includes(part)
}

function listContains(list: unknown[], element: unknown): boolean {
  spendElements(list.length)
  if (typeof element === 'string') spendText(list.length * element.length)
  if (list.includes(element)) return !Number.isNaN(element)
  // Most lists hold texts, such as the groups of the user.
  if (isPlain(element)) return isObject(list[0]) && list.some((each) => isRecord(each) && each.id === element)
  const ids = idsIn(element)
  if (ids === element) return false
  const wanted = [ids].flat()
  spendElements(list.length * wanted.length)
  return wanted.every((id) => list.includes(id))
}

/** Beside a text or a number a chosen record counts as its id, and a picked list as its ids. */
export function idsIn(value: unknown): unknown {
  if (!Array.isArray(value)) return isRecord(value) ? value.id : value
  spendElements(value.length)
  return value.length > 0 && value.every(isRecord) ? value.map(({ id }) => id) : value
}

function isRecord(value: unknown): value is { id: string | number } {
  return isObject(value) && Object.hasOwn(value, 'id') && isPlain((value as { id: unknown }).id)
}

function isPlain(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number'
}

export function toText(value: unknown): string {
  if (typeof value === 'string') {
    spendText(value.length)
    return value
  }
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? 'Invalid Date' : value.toISOString()
  if (typeof value !== 'object' || value === null) return String(value ?? null)
  spendContent(value)
  return Array.isArray(value) ? listText(value) : JSON.stringify(value)
}

function listText(list: unknown[]): string {
  return list.map((element) => (element === null || element === undefined ? '' : toText(element))).join(',')
}

export function toNumber(value: unknown): number {
  if (typeof value === 'number') return value
  return value instanceof Date ? value.getTime() : Number(asScalar(value))
}

function add(left: unknown, right: unknown): unknown {
  if (typeof left === 'number' && typeof right === 'number') return left + right
  if (isTextual(left) || isTextual(right)) return madeText(toText(left) + toText(right))
  return toNumber(left) + toNumber(right)
}

function isEqual(left: unknown, right: unknown): boolean {
  if (typeof left === 'string') spendText(left.length)
  if (left === right) return true
  if (typeof left === typeof right && typeof left !== 'object') return false
  if (left instanceof Date && right instanceof Date) return left.getTime() === right.getTime()
  if (isObject(left) && isObject(right)) return false
  if (left === null || left === undefined || right === null || right === undefined) return (left ?? null) === (right ?? null)
  const [a, b] = [isPlain(right) ? idsIn(left) : left, isPlain(left) ? idsIn(right) : right]
  // biome-ignore lint/suspicious/noDoubleEquals: a text equals the number that it spells
  return asScalar(a) == asScalar(b)
}

/**
 * The form in which `<` and its kin compare a value with another: texts by their characters, everything else as numbers. Records
 * carry dates as texts, so beside a date a text is one.
 */
function toComparable(value: unknown, other: unknown): string | number {
  if (typeof value === 'number') return value
  if (typeof value === 'string' && value && other instanceof Date) return Date.parse(toText(value))
  const scalar = value instanceof Date ? value.getTime() : asScalar(value)
  return typeof scalar === 'string' ? scalar : Number(scalar)
}

function asScalar(value: unknown): unknown {
  return isTextual(value) ? toText(value) : value
}

function isTextual(value: unknown): boolean {
  return typeof value === 'string' || isObject(value)
}
