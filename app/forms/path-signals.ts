import { type ShallowRef, shallowRef } from 'vue'
import { vyxUtility } from 'core/utils/vyx-utility'

/** Lets controls follow single places of a plain record, which the core changes without telling anybody. */
export interface PathSignals {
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
        const now = look(valueAt(path))
        if (isSameLook(reader.seen, now)) continue
        reader.seen = now
        reader.version.value++
      }
    },
  }
}

/** Members two levels deep. A list counts by its elements, which are replaced and not changed. */
function look(value: unknown, levels = 2): unknown {
  if (value instanceof Date) return value.toJSON()
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return [...value]
  if (levels === 0) return value
  return Object.entries(value).flatMap(([name, member]) => [name, look(member, levels - 1)])
}

function isSameLook(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (!Array.isArray(one) || !Array.isArray(other) || one.length !== other.length) return false
  return one.every((each, at) => isSameLook(each, other[at]))
}
