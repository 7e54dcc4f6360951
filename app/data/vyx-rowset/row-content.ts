import type { Row } from '.'

/** A copy for the store. What is frozen never changes, so it is shared: settings of a business take megabytes. */
export function copyContent<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  if (Array.isArray(value)) return value.map(copyContent) as Value
  if (value instanceof Date) return value.toISOString() as Value
  const copy: Row = {}
  for (const name of namesOf(value as Row)) {
    const member = (value as Row)[name]
    if (member !== undefined && typeof member !== 'function') copy[name] = copyContent(member)
  }
  return copy as Value
}

/** Gives `held` a copy of the content of `fresh`. It keeps its own records and lists, so that their holders see the new values. */
export function overwrite(held: Row, fresh: Row) {
  for (const name of Object.keys(held)) if (fresh[name] === undefined) delete held[name]
  for (const name of namesOf(fresh)) {
    const ours = held[name]
    const theirs = fresh[name]
    if (isOpenRecord(ours) && isOpenRecord(theirs)) overwrite(ours, theirs)
    else if (isOpenList(ours) && isOpenList(theirs)) refill(ours, theirs)
    else held[name] = copyContent(theirs)
  }
}

function refill(list: unknown[], elements: unknown[]) {
  list.length = 0
  for (const element of elements) list.push(copyContent(element))
}

/** Assigning to this name would change what all records inherit. */
const namesOf = (record: Row) => Object.keys(record).filter((name) => name !== '__proto__' && record[name] !== undefined)

const isOpenList = (value: unknown): value is unknown[] => Array.isArray(value) && !Object.isFrozen(value)

const isOpenRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date) && !Object.isFrozen(value)
