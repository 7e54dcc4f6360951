/** How operators treat values of every kind. A list, a record and a date count by their text, where they are not compared as such. */
import { isObject } from 'core/utils/vyx-utility/objects'

export function toText(value: unknown): string {
  if (Array.isArray(value)) return value.map((element) => (element === null || element === undefined ? '' : toText(element))).join(',')
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? 'Invalid Date' : value.toISOString()
  if (typeof value === 'object' && value !== null) return JSON.stringify(value)
  return String(value ?? null)
}

export function toNumber(value: unknown): number {
  if (typeof value === 'number') return value
  return value instanceof Date ? value.getTime() : Number(asScalar(value))
}

export function add(left: unknown, right: unknown): unknown {
  if (typeof left === 'number' && typeof right === 'number') return left + right
  if (isTextual(left) || isTextual(right)) return toText(left) + toText(right)
  return toNumber(left) + toNumber(right)
}

export function isEqual(left: unknown, right: unknown): boolean {
  if (left === right) return true
  if (typeof left === typeof right && typeof left !== 'object') return false
  if (left instanceof Date && right instanceof Date) return left.getTime() === right.getTime()
  if (isObject(left) && isObject(right)) return false
  if (left === null || left === undefined || right === null || right === undefined) return (left ?? null) === (right ?? null)
  // biome-ignore lint/suspicious/noDoubleEquals: a text equals the number that it spells
  return asScalar(left) == asScalar(right)
}

/** The form in which `<` and its kin compare: texts by their characters, everything else as numbers. */
export function toComparable(value: unknown): string | number {
  if (typeof value === 'number') return value
  const scalar = value instanceof Date ? value.getTime() : asScalar(value)
  return typeof scalar === 'string' ? scalar : Number(scalar)
}

function asScalar(value: unknown): unknown {
  return isObject(value) ? toText(value) : value
}

function isTextual(value: unknown): boolean {
  return typeof value === 'string' || isObject(value)
}
