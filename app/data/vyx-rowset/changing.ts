import type { Events } from 'app/data/events'
import type { RowChange } from './held-rows'
import type { List } from './list'
import type { ListFollowers } from './list-followers'
import type { ListLoading } from './loading'
import { keysIn } from './row-keys'
import type { Row } from './types'

/** These say whose rows are listed, not which of them. */
const scopeFilters = ['doctypeId', 'targetBusinessId', 'queryName']

/** Brings lists in line with what has been saved. What a list cannot place by itself, it asks the server for. */
export function createListChanging(events: Events, followers: ListFollowers, { renewSoon }: Pick<ListLoading, 'renewSoon'>) {
  return { change, upsert, remove }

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
    else if (hasMoved) followers.changed(list.name)
    for (const { row } of applied) followers.rowChanged(row)
    return applied
  }

  function remove(list: List, data: unknown) {
    const keys = keysIn(data, list.held.keyOf)
    const hadAll = list.held.isComplete()
    const count = list.held.remove(keys)
    if (count > 0) list.moves++
    if (count < keys.length && !hadAll) markStale(list)
    else if (count > 0) followers.changed(list.name)
    if (count > 0) events.broadcast('vyxRowsetUpdated', { name: list.name, action: 'delete' })
  }

  /** Whoever shows the list is drawn again and asks for its rows, which then come from the server. */
  function markStale(list: List) {
    list.isStale = true
    list.moves++
    followers.changed(list.name)
    if (list.args.params.whole) renewSoon(list)
  }
}

/** Neither filtered nor sorted: a new record surely belongs to it, and surely to its start. */
function isWholeList(filters: Record<string, unknown>): boolean {
  return Object.entries(filters).every(([name, value]) => scopeFilters.includes(name) || isNoCondition(value))
}

function isNoCondition(value: unknown): boolean {
  if (value === null || value === undefined || value === '') return true
  return typeof value === 'object' && Object.values(value).every(isNoCondition)
}
