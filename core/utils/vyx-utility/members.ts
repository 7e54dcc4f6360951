/**
 * Reading and writing one member of a value. Everything that walks records goes through here, so that a text from outside
 * reaches own data only: never a prototype, a list's `length`, or a function that every object inherits.
 */
import { noteWritten, spendElements } from './budget'

export type Key = string | number
export type Structured = unknown[] | Record<string, unknown>

export const forbiddenKeys: ReadonlySet<Key> = new Set<Key>(['__proto__', 'constructor', 'prototype'])
const position = /^\d+$/
/** Growing a list to any position written would let one wrong path use up the memory. */
const lastPosition = 999_999

/** What browsers and servers make of a file. */
declare const Blob: new () => object

/** True for a list or an object with members; a date and a file are values like a number. */
export function isStructured(value: unknown): value is Structured {
  return typeof value === 'object' && value !== null && !(value instanceof Date) && !(value instanceof Blob)
}

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return isStructured(value) && !Array.isArray(value)
}

export function isPresent<Value>(value: Value): value is NonNullable<Value> {
  return value !== null && value !== undefined
}

/** The names of a value's own members, whole numbers first; the filled positions of a list. */
export function memberNames(value: Structured): string[] {
  const names = Object.keys(value)
  spendElements(names.length)
  return names.some((name) => forbiddenKeys.has(name)) ? names.filter((name) => !forbiddenKeys.has(name)) : names
}

export function readMember(value: unknown, key: Key): unknown {
  if (!isStructured(value) || !isMemberKey(value, key)) return undefined
  // Read first: a screen that watches the record then notices a member that appears later.
  const member = (value as Record<Key, unknown>)[key]
  return Object.hasOwn(value, key) ? member : undefined
}

/** Does nothing where the key is no place of its own in `target`. */
export function writeMember(target: unknown, key: Key, value: unknown): void {
  if (!isStructured(target) || !isMemberKey(target, key)) return
  if (Array.isArray(target) && Number(key) > lastPosition) return
  noteWritten(target, key, value)
  ;(target as Record<Key, unknown>)[key] = value
}

/** Deletes a member. A list keeps its length, the position then holds no value. */
export function dropMember(target: unknown, key: Key): void {
  if (isStructured(target) && isMemberKey(target, key)) delete (target as Record<Key, unknown>)[key]
}

/** Empties a list or an object in place, so that everyone who holds it sees it empty. */
export function emptyStructured(value: Structured): void {
  if (Array.isArray(value)) value.length = 0
  else for (const name of Object.keys(value)) delete value[name]
}

function isMemberKey(container: Structured, key: Key): boolean {
  return Array.isArray(container) ? position.test(String(key)) : !forbiddenKeys.has(key)
}
