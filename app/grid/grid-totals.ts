/** The last line of a sheet: one value a column, worked out over all rows. */
import type { Folder } from 'app/data/folder-service'
import { displayText } from 'core/utils/vyx-template/display-text'
import { shallowRef } from 'vue'
import type { GridColumn, GridRow } from './types'

interface TotalsOptions {
  gridId: string
  folder: Folder
  rows(): readonly GridRow[]
  columns(): readonly GridColumn[]
}

export function createTotals({ gridId, folder, rows, columns }: TotalsOptions) {
  const values = shallowRef<ReadonlyMap<string, unknown>>(new Map())
  const { timezone } = folder.services.vyxShell.getEnv()
  /** Rows that were changed in this turn; "all" when others came or went. */
  let changed: GridRow[] | 'all' | undefined

  return {
    /** Whether any column has a total. */
    isNeeded: () => columns().some(hasTotal),
    /** Counts once a turn. */
    recalculate(given: readonly GridRow[] | 'all' = 'all') {
      if (!changed) queueMicrotask(count)
      changed = given === 'all' || changed === 'all' ? 'all' : [...(changed ?? []), ...given]
    },
    /** Goes up whenever a total may have changed. */
    get version() {
      return values.value
    },
    textOf({ id, field }: GridColumn): string {
      const value = values.value.get(id)
      return field ? displayText(field, value, timezone) : String(value ?? '')
    },
  }

  function count() {
    const given = changed === 'all' ? undefined : changed
    changed = undefined
    const counted = columns().filter(hasTotal)
    if (counted.length === 0 && values.value.size === 0) return
    const evaluate = evaluator()
    values.value = new Map(counted.map((column) => [column.id, safely(column, () => totalOf(column, evaluate, given))]))
  }

  function totalOf({ aggExprFn, field }: GridColumn, evaluate: (expr: string) => unknown, given?: GridRow[]): unknown {
    return aggExprFn ? aggExprFn(given) : evaluate(field!.aggExpr as string)
  }

  /** A text reaches the rows by the id of the sheet, each with its state. */
  function evaluator() {
    let run: ((params: { expr: string }) => unknown) | undefined
    return (expr: string) => {
      run ??= folder.doctypes.run({
        doctypeId: folder.ref.doctypeId,
        row: { [gridId]: rows().map(({ record, state }) => ({ ...record, _grid: state })) },
      })
      return run({ expr })
    }
  }
}

export type GridTotals = ReturnType<typeof createTotals>

const hasTotal = ({ aggExprFn, field }: GridColumn) => aggExprFn !== undefined || Boolean(field?.aggExpr)

/** One total that fails leaves its own cell empty. */
function safely(column: GridColumn, work: () => unknown): unknown {
  try {
    return work()
  } catch (failure) {
    console.error('expr failed', column.id, failure)
    return undefined
  }
}
