import type { Services } from 'app/services'
import { clone, isEqual } from 'core/utils/vyx-utility/objects'
import { createListChanging } from './changing'
import { createHeldRows } from './held-rows'
import type { List } from './list'
import { createListFollowers } from './list-followers'
import { createListLoading } from './loading'
import { pagesAround } from './pages'
import type { KeptLists, RowsetArgs, RowsetControlParams, RowsetParams, RowsetStore } from './types'

const defaultPageSize = 500

export function createRowset(services: Services): RowsetStore {
  const { events } = services
  const lists = new Map<string, List>()
  let kept: KeptLists | undefined

  const followers = createListFollowers(events)
  const { changes } = followers
  const loading = createListLoading({ services, followers, keeperOf, isOpen: (list) => lists.get(list.name) === list })
  const { change, upsert, remove } = createListChanging(events, followers, loading)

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
        followers.callBack(params.name, { resolve: () => resolve(params), reject })
        create(params, filters, control)
      }),
    arr(name) {
      changes(name)
      return lists.get(name)?.held.rows
    },
    changes,
    follow: followers.follow,
    getRows,
    getRowCount(name) {
      changes(name)
      const list = lists.get(name)
      return list && (list.held.total ?? 0)
    },
    getFailure: followers.failure,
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
      loading.showKept(list, rows)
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
    if (before) loading.stop(before)
    const isSame = before !== undefined && !keeperOf(args) && isEqual(before.args, args)
    if (isSame && control.whole && before.held.rows.length > 0) {
      loading.fetchWhole(before)
      return params
    }
    const list = newList(name, args, isSame ? before : undefined)
    lists.set(name, list)
    followers.changed(name)
    if (!isSame) events.broadcast('vyxRowsetInitialFetchStart', { name })
    if (control.whole) loading.fetchWhole(list)
    else loading.fetch(list, pagesAround(0, control.pageSize, control.pageSize))
    return params
  }

  function getRows(name: string, first: number, last = first + defaultPageSize): true | null | undefined {
    const list = lists.get(name)
    if (!list) return undefined
    const { held } = list
    if (list.awaits === 'vyxRowsetInitialized') list.awaits = undefined
    const end = Math.min(last, (held.total ?? 0) - 1)
    const isHeld = held.total !== null && held.holds(first, end)
    if (!isHeld || list.isStale) loading.fetchSoon(list, pagesAround(first, end, list.args.params.pageSize))
    return isHeld ? true : null
  }

  /** Sheets ask the server for all their rows. */
  function keeperOf({ settings, params }: RowsetArgs): KeptLists | undefined {
    return settings.cache && !params.whole ? kept : undefined
  }

  function withCopies(names: string): List[] {
    const wanted = new Set(names.split(','))
    return [...lists.values()].filter(({ name }) => wanted.has(name) || wanted.has(name.slice(0, Math.max(0, name.lastIndexOf('__')))))
  }

  function forget(name: string) {
    const list = lists.get(name)
    if (!list) return
    loading.stop(list)
    lists.delete(name)
    followers.closed(name)
  }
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
