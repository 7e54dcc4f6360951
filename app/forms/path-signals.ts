import { vyxUtility } from 'core/utils/vyx-utility'
import { type ShallowRef, shallowRef } from 'vue'

/** Lets controls follow single places of a plain record, which the core changes without telling anybody. */
interface PathSignals {
  /** The value at the path. A view that asks while it draws is drawn again when the value has changed. */
  read(path: string): unknown
  /** To be called after every change, wherever it was. */
  check(): void
}

export function createPathSignals(record: () => object): PathSignals {
  const readers = new Map<string, { version: ShallowRef<number>; seen: unknown }>()
  const valueAt = (path: string) => vyxUtility.getObjectValueByKey(record(), path)

  return {
    read(path) {
      const value = valueAt(path)
      const reader = readers.get(path) ?? { version: shallowRef(0), seen: look(value) }
      readers.set(path, reader)
      void reader.version.value
      return value
    },
    check() {
      for (const [path, reader] of readers) {
        const value = valueAt(path)
        if (isSeen(reader.seen, value)) continue
        reader.seen = look(value)
        reader.version.value++
      }
    },
  }
}

/**
 * How a list or record looked: a record three levels deep, with the entries of its lists. Of a list itself the entries count,
 * not what is in them: each has a view of its own.
 */
class Look {
  constructor(
    readonly names: string[] | undefined,
    readonly members: unknown[],
  ) {}
}

const levels = 3

function look(value: unknown, level = levels): unknown {
  if (value instanceof Date) return value.toJSON()
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value))
    return new Look(undefined, level === levels || level === 0 ? [...value] : value.map((each) => look(each, level - 1)))
  if (level === 0) return value
  const names = Object.keys(value)
  return new Look(
    names,
    names.map((name) => look((value as Record<string, unknown>)[name], level - 1)),
  )
}

/** Runs for every line of a list after every edit, so it makes nothing. */
function isSeen(seen: unknown, value: unknown): boolean {
  if (!(seen instanceof Look)) return Object.is(seen, value) || (value instanceof Date && seen === value.toJSON())
  if (typeof value !== 'object' || value === null || value instanceof Date || Array.isArray(value) !== !seen.names) return false
  const { names, members } = seen
  if (Array.isArray(value)) {
    if (value.length !== members.length) return false
    for (let at = 0; at < members.length; at++) if (!isSeen(members[at], value[at])) return false
    return true
  }
  let at = 0
  for (const name in value) {
    if (name !== names![at] || !isSeen(members[at], (value as Record<string, unknown>)[name])) return false
    at++
  }
  return at === names!.length
}
