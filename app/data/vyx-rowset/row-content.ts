import type { Row } from './types'

/** A copy for the store. What is frozen never changes, so it is shared: settings of a business take megabytes. */
export function copyContent<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  if (Array.isArray(value)) return value.map(copyContent) as Value
  if (value instanceof Date) return value.toISOString() as Value
  const copy: Row = {}
  for (const name in value) {
    const member = (value as Row)[name]
    if (isContent(name, member)) copy[name] = copyContent(member)
  }
  return copy as Value
}

/** What the store itself writes into a row; no answer of the server has it. */
const marks = new Set(['_ident', 'rowIndex', 'rowCount', 'dirty'])

/**
 * Gives `held` a copy of the content of `fresh`. It keeps its own records, so that their holders see the new values. A list is
 * replaced: whoever holds the former one still knows what an unsaved change was made from.
 */
export function overwrite(held: Row, fresh: Row) {
  for (const name in held) if (fresh[name] === undefined && !marks.has(name)) delete held[name]
  for (const name in fresh) {
    const ours = held[name]
    const theirs = fresh[name]
    if (ours === theirs || !isContent(name, theirs)) continue
    if (isOpenRecord(ours) && isOpenRecord(theirs)) overwrite(ours, theirs)
    else held[name] = copyContent(theirs)
  }
}

/** Assigning to "__proto__" would change what all records inherit. */
const isContent = (name: string, member: unknown) => member !== undefined && typeof member !== 'function' && name !== '__proto__'

const isOpenRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date) && !Object.isFrozen(value)
