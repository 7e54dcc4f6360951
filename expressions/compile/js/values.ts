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
  if (typeof container === 'string') {
    const text = toText(element)
    spendText(container.length)
    // A text that almost fits is compared at each place.
    spend(Math.ceil((container.length * text.length) / 64))
    return container.includes(text)
  }
  if (!Array.isArray(container)) throw new Error('only a list or a text can contain something')
  spendElements(container.length)
  if (typeof element === 'string') spendText(container.length * element.length)
  return container.includes(element) && !Number.isNaN(element)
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
  // biome-ignore lint/suspicious/noDoubleEquals: a text equals the number that it spells
  return asScalar(left) == asScalar(right)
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
