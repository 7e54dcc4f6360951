/**
 * Answers repeat the records that their rows picked. Packed, each is written once under `records`, and `{"$": 3}` stands for
 * the entry at position 3. An own key that begins with "$" gets one more on the way, so that no stored value is taken for such
 * a place.
 */
import { isStructured, memberNames, type Structured } from './members'

export interface PackedAnswer {
  records: unknown[]
  answer: unknown
}

/** Finds records by identity: whoever builds an answer shares the objects that are equal. */
export function packRecords(answer: unknown): PackedAnswer {
  const met = new Set<object>()
  const repeated = new Set<object>()
  const start = Array.isArray(answer) ? row : list
  let hasOwnMarks = false
  look(answer, start)
  if (repeated.size === 0 && !hasOwnMarks) return { records: [], answer }

  const records: unknown[] = []
  const places = new Map<object, { $: number }>()
  return { records, answer: write(answer, start) }

  function look(value: unknown, level: number) {
    if (!isContent(value)) return
    if (level === inside) {
      if (met.has(value)) return void repeated.add(value)
      met.add(value)
    }
    if (Array.isArray(value)) for (const element of value) look(element, level)
    else {
      for (const key in value) {
        if (isMark(key)) hasOwnMarks = true
        look((value as Record<string, unknown>)[key], below(level))
      }
    }
  }

  function write(value: unknown, level: number): unknown {
    if (!isContent(value)) return value
    return level === inside && repeated.has(value) ? placeOf(value) : copy(value, level)
  }

  /** What a record holds comes before it, so that a reader finds every place filled. */
  function placeOf(record: Structured) {
    const known = places.get(record)
    if (known) return known
    const entry = copy(record, inside)
    const place = { $: records.push(entry) - 1 }
    places.set(record, place)
    return place
  }

  function copy(value: Structured, level: number): unknown {
    if (Array.isArray(value)) return value.map((element) => write(element, level))
    const written: Record<string, unknown> = {}
    for (const key of memberNames(value)) written[isMark(key) ? `$${key}` : key] = write(value[key], below(level))
    return written
  }
}

/** Each record is one frozen object in all its places. The rows themselves are open. */
export function unpackRecords<Answer = unknown>({ records = [], answer }: Partial<PackedAnswer>): Answer {
  for (const [position, record] of records.entries()) records[position] = read(record, true)
  return read(answer, false) as Answer

  function read(value: unknown, freezes: boolean): unknown {
    if (!isStructured(value)) return value
    if (Object.hasOwn(value, '$')) return records[(value as { $: number }).$]
    const names = Object.keys(value)
    const target = names.some(isMark) ? {} : value
    for (const name of names) {
      const member = read((value as Record<string, unknown>)[name], freezes)
      ;(target as Record<string, unknown>)[isMark(name) ? name.slice(1) : name] = member
    }
    return freezes ? Object.freeze(target) : target
  }
}

const dollar = '$'.charCodeAt(0)
const isMark = (name: string) => name.charCodeAt(0) === dollar

/**
 * The elements of an answered list are written out, because lists of the app note things on them. The list is the answer, or a
 * member of it.
 */
const list = 2
const row = 1
const inside = 0
const below = (level: number) => Math.max(inside, level - 1)

/** A value that writes itself, as a date does, is no record. */
const isContent = (value: unknown): value is Structured =>
  isStructured(value) && typeof (value as { toJSON?: unknown }).toJSON !== 'function'
