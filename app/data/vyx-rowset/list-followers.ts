import type { Events } from 'app/data/events'
import { type ShallowRef, shallowRef } from 'vue'
import type { List } from './list'
import type { PageRange } from './pages'
import type { Row } from './types'

interface Caller {
  resolve(): void
  reject(reason: unknown): void
}

export type ListFollowers = ReturnType<typeof createListFollowers>

/** Whoever follows a list by its name: views that show it or a row of it, callers who wait for its rows, and the event bus. */
export function createListFollowers(events: Events) {
  const counters = new Map<string, ShallowRef<number>>()
  const failures = new Map<string, ShallowRef<string | undefined>>()
  const rowVersions = new WeakMap<Row, ShallowRef<number>>()
  const waiting = new Map<string, Caller[]>()

  return {
    changes: (name: string) => counterOf(name).value,
    changed,
    follow(row: Row): Row {
      const version = rowVersions.get(row) ?? shallowRef(0)
      rowVersions.set(row, version)
      void version.value
      return row
    },
    rowChanged(row: Row) {
      const version = rowVersions.get(row)
      if (version) version.value++
    },
    failure: (name: string) => failureOf(name).value,
    /** Once: when the next rows are in, or will not come. */
    callBack: (name: string, caller: Caller) => void waiting.set(name, [...(waiting.get(name) ?? []), caller]),

    rowsArrived(list: List, { start, end }: PageRange) {
      const event = list.awaits ?? 'vyxRowsetRowsFetched'
      const { name } = list
      list.awaits = undefined
      failureOf(name).value = undefined
      changed(name)
      for (const { resolve } of takeWaiting(name)) resolve()
      events.broadcast(event, { name, startIndex: start, endIndex: end })
    },
    failed({ name }: List, { start }: PageRange, failure: Error) {
      failureOf(name).value = failure.message
      for (const { reject } of takeWaiting(name)) reject(failure)
      events.broadcast('vyxRowsetFailed', { name, message: failure.message, startIndex: start })
    },
    closed(name: string) {
      changed(name)
      for (const { reject } of takeWaiting(name)) reject(new Error('This list has been closed.'))
    },
  }

  function changed(name: string) {
    counterOf(name).value++
  }

  function counterOf(name: string) {
    const counter = counters.get(name) ?? shallowRef(0)
    counters.set(name, counter)
    return counter
  }

  function failureOf(name: string) {
    const failure = failures.get(name) ?? shallowRef()
    failures.set(name, failure)
    return failure
  }

  function takeWaiting(name: string) {
    const callers = waiting.get(name) ?? []
    waiting.delete(name)
    return callers
  }
}
