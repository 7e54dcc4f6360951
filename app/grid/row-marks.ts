import { perApp } from 'app/per-app'
import type { Services } from 'app/services'
import type { LocalStore } from 'app/shell/local-store'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { type ShallowRef, shallowRef } from 'vue'

/** The marks of a folder's rows, kept on the device. */
interface RowMarks {
  isMarked(id: number | string, key: string): boolean
  mark(id: number | string, key: string, isMarked: boolean): void
  /** Goes up with every change. */
  readonly version: number
  /** A new record has got its id. */
  rename(from: number | string, to: number | string): void
  /** Forgets the marks of all other rows. */
  keepOnly(ids: Iterable<number | string>): void
  trackChanges: boolean
}

type Marks = Record<string, Record<string, boolean>>

const storedUnder = 'grid'
const trackingKey = '_trackChanges'
/** Marking many rows writes once. */
const pause = 300

/** Open lists of one folder share their marks. */
const useRowMarks = perApp(({ localStore }) => {
  const byGrid = new Map<string, RowMarks>()
  return (gridId: string) => {
    const marks = byGrid.get(gridId) ?? createRowMarks(localStore, gridId)
    byGrid.set(gridId, marks)
    return marks
  }
})

export const rowMarks = (services: Services, gridId: string): RowMarks => useRowMarks(services)(gridId)

function createRowMarks(localStore: LocalStore, gridId: string): RowMarks {
  const marks = marksIn(stored()[gridId])
  const version: ShallowRef<number> = shallowRef(0)
  let isWaiting = false
  let trackChanges = stored()[trackingKey] === true

  return {
    isMarked: (id, key) => Object.hasOwn(marks, id) && marks[id]![key] === true,
    mark(id, key, isMarked) {
      const ofRow = { ...marks[id], [key]: true }
      if (!isMarked) delete ofRow[key]
      if (Object.keys(ofRow).length > 0) marks[id] = ofRow
      else delete marks[id]
      changed()
    },
    get version() {
      return version.value
    },
    rename(from, to) {
      if (from === to || !Object.hasOwn(marks, from)) return
      marks[to] = marks[from]!
      delete marks[from]
      changed()
    },
    keepOnly(ids) {
      const known = new Set([...ids].map(String))
      const gone = Object.keys(marks).filter((id) => !known.has(id))
      for (const id of gone) delete marks[id]
      if (gone.length > 0) changed()
    },
    get trackChanges() {
      return trackChanges
    },
    set trackChanges(value) {
      trackChanges = value
      changed()
    },
  }

  function changed() {
    version.value++
    if (isWaiting) return
    isWaiting = true
    setTimeout(write, pause)
  }

  function write() {
    isWaiting = false
    const states = Object.fromEntries(Object.entries(marks).map(([id, marked]) => [id, { marked }]))
    localStore.set(storedUnder, { ...stored(), [trackingKey]: trackChanges, [gridId]: states })
  }

  function stored(): Record<string, unknown> {
    try {
      const content = JSON.parse(localStore.get(storedUnder) ?? '{}')
      return isPlainObject(content) ? content : {}
    } catch {
      return {}
    }
  }
}

/** Only what is a mark: anybody can write into the device's store. */
function marksIn(content: unknown): Marks {
  const marks: Marks = Object.create(null)
  if (!isPlainObject(content)) return marks
  for (const [id, state] of Object.entries(content)) {
    const marked = isPlainObject(state) && isPlainObject(state.marked) ? state.marked : {}
    const ofRow = Object.entries(marked).filter(([, isMarked]) => isMarked === true)
    if (ofRow.length > 0) marks[id] = Object.fromEntries(ofRow) as Record<string, boolean>
  }
  return marks
}
