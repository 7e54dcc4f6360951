/** The last line of a roster. A changed row moves the sums by the difference; nothing walks over all rows. */
import type { GridRow } from 'app/grid/customizations'
import { type HrsAndDays, noHours } from './day-status'
import type { Roster } from './roster'

export interface MonthSums {
  /** Hours of the day at this place in the month. */
  hoursOn(at: number): number
  readonly total: HrsAndDays
  readonly rowCount: number
  /** Every total asks for it; the first one counts for all. Without rows everything is counted anew. */
  count(changed?: readonly GridRow[]): MonthSums
}

interface Share {
  isShown: boolean
  hours: readonly number[]
  total: HrsAndDays
}

export function createMonthSums(roster: Roster): MonthSums {
  const shares = new Map<GridRow, Share>()
  let days: number[] = []
  let total = noHours()
  let rowCount = 0
  let counted: readonly GridRow[] | 'all' | undefined

  const sums: MonthSums = {
    hoursOn: (at) => exact(days[at] ?? 0),
    get total() {
      const { regular, overtime } = total
      const plain = ({ hrs, days }: HrsAndDays['regular']) => ({ hrs: exact(hrs), days: exact(days) })
      return { regular: plain(regular), overtime: plain(overtime) }
    },
    get rowCount() {
      return rowCount
    },
    count(changed) {
      if (counted === (changed ?? 'all')) return sums
      counted = changed ?? 'all'
      queueMicrotask(() => (counted = undefined))
      if (!changed) reset()
      for (const row of changed ?? roster.grid.rows) follow(row)
      return sums
    },
  }
  return sums

  function reset() {
    shares.clear()
    days = roster.month.days.map(() => 0)
    total = noHours()
    rowCount = 0
  }

  function follow(row: GridRow) {
    const before = shares.get(row)
    if (before) add(before, -1)
    const { hours, total } = roster.currentView === 'allocation' ? roster.monthOf(row) : roster.attendance.monthOf(row)
    const share = { isShown: !row.state.deleted && !row.state.hide, hours, total }
    shares.set(row, share)
    add(share, 1)
  }

  /** Days and rows that nobody sees do not count, the month's total counts them until they are saved. */
  function add(share: Share, sign: 1 | -1) {
    for (const type of ['regular', 'overtime'] as const) {
      total[type].hrs += sign * share.total[type].hrs
      total[type].days += sign * share.total[type].days
    }
    if (!share.isShown) return
    rowCount += sign
    for (const [at, hours] of share.hours.entries()) if (hours) days[at]! += sign * hours
  }
}

/** Adding and taking away leaves traces behind the last digit. */
const exact = (value: number) => Number(value.toFixed(9))
