import type { PageRequest } from './fetching'
import type { HeldRows } from './held-rows'
import type { PageRange } from './pages'
import type { Rowset } from './types'

/** One list of the store: what it holds and what it waits for. */
export interface List extends Rowset {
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
