import type { Services } from 'app/services'
import { abandon, fetchPages, type PageRequest, pageRequest } from './fetching'
import type { List } from './list'
import type { ListFollowers } from './list-followers'
import { type PageRange, pageStarts } from './pages'
import type { KeptLists, ListReply, Row, RowsetArgs } from './types'

const keptPages = 4
const mostWholeRows = 10_000
/** A list that changes all the time is shown as it was met the last time. */
const mostPasses = 5
/** A fast scroll asks for many ranges and stays at the last one. */
const scrollPause = 100

interface LoadingOptions {
  services: Services
  followers: ListFollowers
  /** Who holds the list on this device. */
  keeperOf(args: RowsetArgs): KeptLists | undefined
  isOpen(list: List): boolean
}

export type ListLoading = ReturnType<typeof createListLoading>

/** Brings the rows of lists: the pages around what is looked at, or all of them. A list has one request at a time. */
export function createListLoading({ services, followers, keeperOf, isOpen }: LoadingOptions) {
  return { fetch, fetchSoon, fetchWhole, renewSoon, showKept, stop }

  function fetchSoon(list: List, range: PageRange) {
    if (list.delayed?.start === range.start && list.delayed.end === range.end) return
    clearTimeout(list.delayed?.timer)
    const timer = setTimeout(() => {
      list.delayed = undefined
      fetch(list, range)
    }, scrollPause)
    list.delayed = { ...range, timer }
  }

  async function fetch(list: List, range: PageRange): Promise<void> {
    const { running, moves, updates } = list
    if (range.end <= range.start || (running && running.start <= range.start && running.end >= range.end)) return
    const request = begin(list, range)
    try {
      const keeper = keeperOf(list.args)
      const rows = keeper && (await keeper.rows(list.args))
      const reply = rows ? { result: rows } : await fetchPages(services, list.args, request, list.held.total)
      if (list.running !== request) return
      list.running = undefined
      if (list.moves !== moves || list.updates !== updates) return fetch(list, range)
      if (rows) return showKept(list, rows)
      keeper?.arrived(list.args, reply)
      arrived(list, range, reply)
    } catch (failure) {
      if (list.running !== request) return
      list.running = undefined
      followers.failed(list, range, failure as Error)
    }
  }

  /** The first rows are shown as they come. Later ones take their place together, and the rows that stay keep their objects. */
  async function fetchWhole(list: List, pass = 1): Promise<void> {
    const { held, moves, updates, args } = list
    const { pageSize } = args.params
    const isFirst = held.rows.length === 0
    const rows: (Row | null)[] = []
    let counted: number | undefined
    let hasChanged = false
    list.isStale = false
    for (let start = 0; start < Math.min(counted ?? 1, mostWholeRows); start += pageSize) {
      const isLast = start + pageSize >= (counted ?? 0)
      const reply = await fetchOne(list, { start, end: start + pageSize }, isLast ? null : counted!)
      if (!reply) return
      const count = Number(reply.rowCount ?? reply.result.length)
      hasChanged ||= counted !== undefined && counted !== count
      counted = count
      rows.push(...reply.result)
      if (isFirst) showPage(list, start, reply.result, count)
    }
    hasChanged ||= moves !== list.moves || updates !== list.updates
    if (hasChanged && pass < mostPasses) return fetchWhole(list, pass + 1)
    list.isWhole = true
    if (isFirst) return followers.changed(list.name)
    list.awaits = 'vyxRowsetRefreshed'
    showPage(list, 0, rows, counted!)
  }

  async function fetchOne(list: List, range: PageRange, rowCount: number | null): Promise<ListReply | undefined> {
    const request = begin(list, range)
    try {
      const reply = await fetchPages(services, list.args, request, rowCount)
      if (list.running === request) return reply
    } catch (failure) {
      if (list.running === request) followers.failed(list, range, failure as Error)
    } finally {
      if (list.running === request) list.running = undefined
    }
    return undefined
  }

  function begin(list: List, range: PageRange): PageRequest {
    if (list.running) abandon(services, list.running)
    list.running = pageRequest(range)
    return list.running
  }

  /** A running pass notices by itself that it has to begin anew. */
  function renewSoon(list: List) {
    if (list.delayed || list.running) return
    const timer = setTimeout(() => {
      list.delayed = undefined
      if (isOpen(list)) fetchWhole(list)
    }, scrollPause)
    list.delayed = { start: 0, end: 0, timer }
  }

  function stop(list: List) {
    clearTimeout(list.delayed?.timer)
    if (list.running) abandon(services, list.running)
    list.running = undefined
  }

  function showKept(list: List, rows: Row[]) {
    list.isStale = false
    showPage(list, 0, rows, rows.length)
  }

  function showPage(list: List, start: number, rows: (Row | null)[], count: number) {
    const { held } = list
    held.place(rows, start)
    held.forget(start + rows.length, Number.POSITIVE_INFINITY)
    held.setTotal(count)
    followers.rowsArrived(list, { start, end: start + rows.length })
  }

  function arrived(list: List, range: PageRange, { result, rowCount }: ListReply) {
    const { held } = list
    if (list.isStale) dropOtherPages(list, range)
    held.setTotal(lengthOf(range, result.length, Number(rowCount ?? held.total ?? result.length)))
    held.place(result, range.start)
    keepPages(list, range)
    followers.rowsArrived(list, range)
  }
}

/** After a change that only the server could place, nothing is known about rows outside of the pages that arrived. */
function dropOtherPages(list: List, { start, end }: PageRange) {
  list.held.forget(0, start)
  list.held.forget(end, Number.POSITIVE_INFINITY)
  list.loaded = []
  list.isStale = false
}

function keepPages(list: List, range: PageRange) {
  const { pageSize } = list.args.params
  const arrivedPages = pageStarts(range, pageSize)
  list.loaded = [...list.loaded.filter((start) => !arrivedPages.includes(start)), ...arrivedPages]
  const most = Math.max(keptPages, arrivedPages.length)
  for (const start of list.loaded.splice(0, list.loaded.length - most)) list.held.forget(start, start + pageSize)
}

/** A page of later positions that comes back short is the end of the list, whatever was counted before. */
function lengthOf({ start, end }: PageRange, arrived: number, counted: number): number {
  return start > 0 && arrived < end - start ? Math.min(counted, start + arrived) : counted
}
