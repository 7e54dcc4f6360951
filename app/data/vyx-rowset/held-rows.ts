import { copyContent, overwrite } from './row-content'
import { rowKeyReader } from './row-keys'
import type { Row } from './types'

/** What a local change did to one row. */
export interface RowChange {
  action: 'create' | 'update' | 'confirm'
  ident: string
  row: Row
}

export type HeldRows = ReturnType<typeof createHeldRows>

/**
 * The rows that a list holds, by position and by key. Places of rows that are not loaded hold null. Each row knows its
 * position (`rowIndex`), its key (`_ident`) and the length of the whole list (`rowCount`).
 */
export function createHeldRows({ uniqueKey, insertPos }: { uniqueKey: string; insertPos: 'start' | 'end' }) {
  const rows: (Row | null)[] = []
  const byKey = new Map<string, Row>()
  const keyOf = rowKeyReader(uniqueKey)
  let total: number | null = null

  return {
    rows,
    keyOf,
    find: (key: string) => byKey.get(key),
    get total() {
      return total
    },
    /** Whether every row of the list is here. */
    isComplete: () => total !== null && byKey.size >= total,
    holds,
    setTotal,
    place,
    upsert,
    rename,
    remove,
    forget,
  }

  function holds(first: number, last: number): boolean {
    for (let at = first; at <= last; at++) if (!rows[at]) return false
    return true
  }

  function setTotal(count: number | null) {
    if (count !== null) for (let at = count; at < rows.length; at++) drop(rows[at])
    if (count !== null && rows.length > count) rows.length = count
    if (count === total) return
    total = count
    for (const row of byKey.values()) row.rowCount = total
  }

  /** Puts a page of the server at its positions. A key stands at one place: a row that has moved leaves its old one. */
  function place(page: (Row | null)[], offset: number) {
    while (rows.length < offset + page.length) rows.push(null)
    const leaving = new Set(rows.slice(offset, offset + page.length))
    rows.fill(null, offset, offset + page.length)
    page.forEach((fresh, index) => {
      if (!fresh) return
      const key = keyOf(fresh)
      const held = byKey.get(key)
      if (held && rows[held.rowIndex as number] === held) rows[held.rowIndex as number] = null
      if (held) overwrite(held, fresh)
      leaving.delete(held ?? null)
      settle(held ?? fresh, key, offset + index)
    })
    leaving.forEach(drop)
  }

  /** Changes the rows that are held. Others enter the list at its start or end, or are counted as `left` when they may not. */
  function upsert(changed: Row[], mayEnter: boolean): { changes: RowChange[]; left: number } {
    const changes: RowChange[] = []
    const entering: Row[] = []
    let left = 0
    for (const given of changed) {
      const clientKey = given.clientKey as string
      const key = keyOf(given)
      const held = byKey.get(key)
      if (clientKey && clientKey !== key && byKey.has(clientKey)) {
        changes.push({ action: 'confirm', ident: clientKey, row: rename(clientKey, key)! })
      } else if (held) {
        const position = held.rowIndex as number | undefined
        overwrite(held, given)
        settle(held, key, position)
        changes.push({ action: 'update', ident: key, row: held })
      } else if (mayEnter) {
        const row = copyContent(given)
        delete row.rowIndex
        settle(row, key)
        entering.push(row)
        changes.push({ action: 'create', ident: key, row })
      } else left++
    }
    if (entering.length > 0) enter(entering)
    for (const { row } of changes) row.dirty = true
    return { changes, left }
  }

  /** Rows that come one after another to the start stand there in reverse, the last one first. */
  function enter(entering: Row[]) {
    const before = total ?? rows.length
    while (insertPos === 'end' && rows.length < before) rows.push(null)
    const from = insertPos === 'end' ? rows.length : 0
    if (insertPos === 'end') rows.push(...entering)
    else rows.unshift(...entering.reverse())
    number(from)
    setTotal(before + entering.length)
  }

  /** Gives a row another key; its content and place stay. */
  function rename(from: string, to: string): Row | undefined {
    const row = byKey.get(from)
    if (!row || from === to) return row
    const double = byKey.get(to)
    if (double) remove([to])
    byKey.delete(from)
    byKey.set(to, row)
    row._ident = to
    return row
  }

  /** Later rows move up. Answers how many rows went. */
  function remove(keys: string[]): number {
    const leaving = new Set(keys.map((key) => byKey.get(key)).filter((row) => row !== undefined))
    if (leaving.size === 0) return 0
    let to = rows.length
    for (const row of leaving) to = Math.min(to, row.rowIndex as number)
    const from = to
    for (let at = from; at < rows.length; at++) {
      const row = rows[at]!
      if (!leaving.has(row)) rows[to++] = row
    }
    rows.length = to
    leaving.forEach(drop)
    number(from)
    setTotal(Math.max(0, (total ?? to + leaving.size) - leaving.size))
    return leaving.size
  }

  /** Empties the places from `first` up to, not including, `end`. */
  function forget(first: number, end: number) {
    for (let at = first; at < Math.min(end, rows.length); at++) {
      drop(rows[at])
      rows[at] = null
    }
  }

  function number(from: number) {
    for (let at = from; at < rows.length; at++) {
      const row = rows[at]
      if (row) row.rowIndex = at
    }
  }

  function settle(row: Row, key: string, position?: number) {
    row._ident = key
    row.rowCount = total
    if (key) byKey.set(key, row)
    if (position === undefined) return
    row.rowIndex = position
    rows[position] = row
  }

  function drop(row: Row | null | undefined) {
    if (row && byKey.get(row._ident as string) === row) byKey.delete(row._ident as string)
  }
}
