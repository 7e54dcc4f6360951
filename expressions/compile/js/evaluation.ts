import type { Budget } from 'core/utils/vyx-utility/budget'
import type { RuntimeTable } from './transpiled-fn'

/** What one evaluation works with. */
export interface Evaluation extends Budget {
  record: Record<string, unknown>
  lib: RuntimeTable
  /** Current values of the names that loops bind. */
  bound: unknown[]
}

/** What a part of a text becomes. */
export type Value = (evaluation: Evaluation) => unknown

/** The names that the enclosing loops bind, with their places in `bound`, and the first place that is free. */
export interface Scope {
  places: ReadonlyMap<string, number>
  free: number
}

export const noLoop: Scope = { places: new Map(), free: 0 }
