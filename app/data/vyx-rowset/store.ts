import type { Services } from 'app/services'
import { clone, isEqual } from 'core/utils/vyx-utility/objects'
import { type ShallowRef, shallowRef } from 'vue'
import { abandon, fetchPages, type PageRequest, pageRequest } from './fetching'
import { createHeldRows, type HeldRows, type RowChange } from './held-rows'
import { type PageRange, pageStarts, pagesAround } from './pages'
import { keysIn } from './row-keys'
import type { KeptLists, ListReply, Row, Rowset, RowsetArgs, RowsetControlParams, RowsetParams, RowsetStore } from './types'

interface List extends Rowset {
  held: HeldRows
  /** Starts of the loaded pages, the oldest first. */
  loaded: number[]
  running?: PageRequest
  delayed?: PageRange & { timer: ReturnType<typeof setTimeout> }
  /** The next page that arrives is the first one, or the first after a refresh. */
  awaits?: 'vyxRowsetInitialized' | 'vyxRowsetRefreshed'
  /** Rows have come or gone that the list cannot place by itself. */
  isStale: boolean
  /** Goes up when positions move, so that a page that was asked for before is asked for again. */
  moves: number
  /** Goes up with every row that was changed here. */
  updates: number
  /** Every row is here, of a list that is fetched whole. */
  isWhole: boolean
  selected?: number
}

const defaultPageSize = 500
const keptPages = 4
const mostWholeRows = 10_000
/** A list that changes all the time is shown as it was met the last time. */
const mostPasses = 5
/** A fast scroll asks for many ranges and stays at the last one. */
const scrollPause = 100

/** These say whose rows are listed, not which of them. */
const scopeFilters = ['doctypeId', 'targetBusinessId', 'queryName']

export function createRowset(services: Services): RowsetStore {
  const { events } = services
  const lists = new Map<string, List>()
  const counters = new Map<string, ShallowRef<number>>()
  const failures = new Map<string, ShallowRef<string | undefined>>()
  const rowVersions = new WeakMap<Row, ShallowRef<number>>()
  const waiting = new Map<string, { resolve(): void; reject(reason: unknown): void }[]>()
  let kept: KeptLists | undefined

  const actions = {
    create: (list: List, data: unknown) => change(list, data, true),
    update: (list: List, data: unknown) => change(list, data, list.held.isComplete()),
    upsert: (list: List, data: unknown) => change(list, data, list.held.isComplete()),
    delete: remove,
    reload: ({ args: { settings, filters, params } }: List) => void create(settings, filters, params),
  }

  return {
    create,
    load: (params, filters, control) =>
      new Promise((resolve, reject) => {
        waiting.set(params.name, [...(waiting.get(params.name) ?? []), { resolve: () => resolve(params), reject }])
        create(params, filters, control)
      }),
    arr(name) {
      changes(name)
      return lists.get(name)?.held.rows
    },
    changes,
    follow(row) {
      const version = rowVersions.get(row) ?? shallowRef(0)
      rowVersions.set(row, version)
      void version.value
      return row
    },
    getRows,
    getRowCount(name) {
      changes(name)
      const list = lists.get(name)
      return list && (list.held.total ?? 0)
    },
    getFailure: (name) => failureOf(name).value,
    getPageSize: (name) => lists.get(name)?.args.params.pageSize,
    isWhole(name) {
      changes(name)
      return lists.get(name)?.isWhole ?? false
    },
    getRowset: (name) => lists.get(name) ?? null,
    getRowByKey(name, field, value) {
      const row = lists.get(name)?.held.rows.find((each) => each?.[field] === value)
      return row ? clone(row) : null
    },
    getSelectedRow(name) {
      const list = lists.get(name)
      return list?.selected === undefined ? undefined : list.held.rows[list.selected]
    },
    setSelectedRow(name, position) {
      const list = lists.get(name)
      if (list) list.selected = position
    },
    async updateRowset(names, action, data) {
      if (!data && action !== 'reload') throw new Error(`No data received for ${names}`)
      if (action !== 'reload') kept?.change(names, action, data)
      for (const list of withCopies(names)) actions[action](list, data)
    },
    replaceRow(names, temporaryKey, row, madeIn) {
      kept?.change(names, 'upsert', row)
      for (const list of withCopies(names)) {
        list.held.rename(temporaryKey, list.getUniqueKey(row))
        upsert(list, [row], list.name === madeIn ? 'surely' : true)
      }
    },
    createPreviewRow(name, row) {
      const list = lists.get(name)
      if (!list) return
      upsert(list, [row], true)
      events.broadcast('vyxRowsetUpdated', { name, action: 'create', pos: list.args.settings.insertPos, data: row })
    },
    setFilters(params, filters) {
      const { settings, params: control } = lists.get(params.name)?.args ?? {}
      create(settings ?? params, filters, control)
    },
    isDirty: (name) => lists.get(name)?.held.rows.some((row) => row?.dirty === true) ?? false,
    clearDirty(name) {
      for (const row of lists.get(name)?.held.rows ?? []) delete row?.dirty
    },
    clearRowsets(names = 'all') {
      const given = typeof names === 'string' ? names.split(',') : names
      for (const name of given.includes('all') ? [...lists.keys()] : given) forget(name)
    },
    getExistingRowsets: () => [...lists.keys()],
    keepIn: (given) => void (kept = given),
    async refreshKept(name) {
      const list = lists.get(name)
      const rows = list && (await kept?.rows(list.args))
      if (!rows || lists.get(name) !== list) return
      // New objects, because others keep what they have made from a row.
      list.held.forget(0, Number.POSITIVE_INFINITY)
      list.awaits = 'vyxRowsetRefreshed'
      showKept(list, rows)
    },
  }

  function create(
    params: RowsetParams,
    filters: Record<string, unknown> = {},
    control: RowsetControlParams = { pageSize: defaultPageSize },
  ) {
    const args = clone({ settings: params, filters, params: control })
    const { name } = params
    const before = lists.get(name)
    if (before) stop(before)
    const isSame = before !== undefined && !keeperOf(args) && isEqual(before.args, args)
    if (isSame && control.whole && before.held.rows.length > 0) {
      fetchWhole(before)
      return params
    }
    const list = newList(name, args, isSame ? before : undefined)
    lists.set(name, list)
    changed(list)
    if (!isSame) events.broadcast('vyxRowsetInitialFetchStart', { name })
    if (control.whole) fetchWhole(list)
    else fetch(list, pagesAround(0, control.pageSize, control.pageSize))
    return params
  }

  /** The same list once more keeps its length meanwhile, so that the place of a scrolled view stays. */
  function newList(name: string, args: RowsetArgs, before?: List): List {
    const held = createHeldRows(args.settings)
    held.setTotal(before?.held.total ?? args.params.rowCount ?? null)
    return {
      name,
      args,
      held,
      loaded: [],
      awaits: before ? 'vyxRowsetRefreshed' : 'vyxRowsetInitialized',
      isStale: false,
      moves: 0,
      updates: 0,
      isWhole: false,
      getUniqueKey: held.keyOf,
      getRowByLookup: held.find,
    }
  }

  function getRows(name: string, first: number, last = first + defaultPageSize): true | null | undefined {
    const list = lists.get(name)
    if (!list) return undefined
    const { held } = list
    if (list.awaits === 'vyxRowsetInitialized') list.awaits = undefined
    const end = Math.min(last, (held.total ?? 0) - 1)
    const isHeld = held.total !== null && held.holds(first, end)
    if (!isHeld || list.isStale) fetchSoon(list, pagesAround(first, end, list.args.params.pageSize))
    return isHeld ? true : null
  }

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
    if (running) abandon(services, running)
    const request = pageRequest(range)
    list.running = request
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
      failed(list, range, failure as Error)
    }
  }

  /** Sheets ask the server for all their rows. */
  function keeperOf({ settings, params }: RowsetArgs): KeptLists | undefined {
    return settings.cache && !params.whole ? kept : undefined
  }

  function showKept(list: List, rows: Row[]) {
    list.isStale = false
    showPage(list, 0, rows, rows.length)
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
    if (isFirst) return changed(list)
    list.awaits = 'vyxRowsetRefreshed'
    showPage(list, 0, rows, counted!)
  }

  async function fetchOne(list: List, range: PageRange, rowCount: number | null): Promise<ListReply | undefined> {
    if (list.running) abandon(services, list.running)
    const request = pageRequest(range)
    list.running = request
    try {
      const reply = await fetchPages(services, list.args, request, rowCount)
      if (list.running === request) return reply
    } catch (failure) {
      if (list.running === request) failed(list, range, failure as Error)
    } finally {
      if (list.running === request) list.running = undefined
    }
    return undefined
  }

  function showPage(list: List, start: number, rows: (Row | null)[], count: number) {
    const { held } = list
    held.place(rows, start)
    held.forget(start + rows.length, Number.POSITIVE_INFINITY)
    held.setTotal(count)
    announce(list, { start, end: start + rows.length })
  }

  function arrived(list: List, range: PageRange, { result, rowCount }: ListReply) {
    const { held } = list
    if (list.isStale) dropOtherPages(list, range)
    held.setTotal(lengthOf(range, result.length, Number(rowCount ?? held.total ?? result.length)))
    held.place(result, range.start)
    keepPages(list, range)
    announce(list, range)
  }

  function announce(list: List, range: PageRange) {
    const event = list.awaits ?? 'vyxRowsetRowsFetched'
    const { name } = list
    list.awaits = undefined
    failureOf(name).value = undefined
    changed(list)
    for (const { resolve } of takeWaiting(name)) resolve()
    events.broadcast(event, { name, startIndex: range.start, endIndex: range.end })
  }

  function failed({ name }: List, { start }: PageRange, failure: Error) {
    failureOf(name).value = failure.message
    for (const { reject } of takeWaiting(name)) reject(failure)
    events.broadcast('vyxRowsetFailed', { name, message: failure.message, startIndex: start })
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

  function change(list: List, data: unknown, isNew: boolean) {
    const changes = upsert(list, [data].flat().filter(Boolean) as Row[], isNew)
    const { name } = list
    const pos = list.args.settings.insertPos
    for (const action of ['create', 'update', 'confirm'] as const) {
      for (const { ident, row } of changes.filter((each) => each.action === action)) {
        if (action === 'confirm') events.broadcast('vyxRowsetRowConfirmed', { name, action: 'update', pos, ident, data: row })
        else events.broadcast('vyxRowsetUpdated', { name, action, pos, ident, data: row })
      }
    }
  }

  /** New rows enter where nothing speaks against it, or surely. */
  function upsert(list: List, rows: Row[], isNew: boolean | 'surely'): RowChange[] {
    const mayEnter = isNew && list.held.total !== null && (isNew === 'surely' || isWholeList(list.args.filters))
    const { changes: applied, left } = list.held.upsert(rows, mayEnter)
    list.updates++
    const hasMoved = applied.some(({ action }) => action === 'create')
    if (hasMoved) list.moves++
    if (left > 0) markStale(list)
    else if (hasMoved) changed(list)
    for (const { row } of applied) bump(rowVersions.get(row))
    return applied
  }

  function remove(list: List, data: unknown) {
    const keys = keysIn(data, list.held.keyOf)
    const hadAll = list.held.isComplete()
    const count = list.held.remove(keys)
    if (count > 0) list.moves++
    if (count < keys.length && !hadAll) markStale(list)
    else if (count > 0) changed(list)
    if (count > 0) events.broadcast('vyxRowsetUpdated', { name: list.name, action: 'delete' })
  }

  /** Whoever shows the list is drawn again and asks for its rows, which then come from the server. */
  function markStale(list: List) {
    list.isStale = true
    list.moves++
    changed(list)
    if (list.args.params.whole) renewSoon(list)
  }

  /** A running pass notices by itself that it has to begin anew. */
  function renewSoon(list: List) {
    if (list.delayed || list.running) return
    const timer = setTimeout(() => {
      list.delayed = undefined
      if (lists.get(list.name) === list) fetchWhole(list)
    }, scrollPause)
    list.delayed = { start: 0, end: 0, timer }
  }

  function changes(name: string): number {
    return counterOf(name).value
  }

  function changed({ name }: List) {
    bump(counterOf(name))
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

  function withCopies(names: string): List[] {
    const wanted = new Set(names.split(','))
    return [...lists.values()].filter(({ name }) => wanted.has(name) || wanted.has(name.slice(0, Math.max(0, name.lastIndexOf('__')))))
  }

  function forget(name: string) {
    const list = lists.get(name)
    if (!list) return
    stop(list)
    lists.delete(name)
    changed(list)
    for (const { reject } of takeWaiting(name)) reject(new Error('This list has been closed.'))
  }

  function stop(list: List) {
    clearTimeout(list.delayed?.timer)
    if (list.running) abandon(services, list.running)
    list.running = undefined
  }

  function takeWaiting(name: string) {
    const callers = waiting.get(name) ?? []
    waiting.delete(name)
    return callers
  }
}

function bump(counter?: ShallowRef<number>) {
  if (counter) counter.value++
}

/** A page of later positions that comes back short is the end of the list, whatever was counted before. */
function lengthOf({ start, end }: PageRange, arrived: number, counted: number): number {
  return start > 0 && arrived < end - start ? Math.min(counted, start + arrived) : counted
}

/** Neither filtered nor sorted: a new record surely belongs to it, and surely to its start. */
function isWholeList(filters: Record<string, unknown>): boolean {
  return Object.entries(filters).every(([name, value]) => scopeFilters.includes(name) || isNoCondition(value))
}

function isNoCondition(value: unknown): boolean {
  if (value === null || value === undefined || value === '') return true
  return typeof value === 'object' && Object.values(value).every(isNoCondition)
}
