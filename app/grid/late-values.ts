import { fieldPath } from 'core/utils/vyx-utility/records'
import type { SheetRow } from './sheet-row'
import type { GridColumn, GridRow } from './types'

interface LateValuesOptions {
  /** Answers what goes on after it. */
  accept(row: GridRow, column: GridColumn, value: unknown): unknown
  notFound(row: GridRow, column: GridColumn, text: string): void
}

/** For texts whose values are still looked for when their cells are left. */
export function createLateValues({ accept, notFound }: LateValuesOptions) {
  const searches = new Set<Promise<unknown>>()

  return {
    /** What goes on after its cell was left, such as a question. Whoever saves or leaves waits for it. */
    follow(work: Promise<unknown>) {
      const end = work.finally(() => searches.delete(end))
      searches.add(end)
    },
    acceptLater(row: GridRow, column: GridColumn, text: string, value: Promise<unknown>) {
      const { waiting } = row as SheetRow
      const path = fieldPath(column.field!)
      waiting.set(path, text)
      const arrival = value.then((found) => {
        searches.delete(arrival)
        waiting.delete(path)
        // It would come back.
        if (row.state.deleted) return undefined
        return found ? accept(row, column, found) : notFound(row, column, text)
      })
      searches.add(arrival)
    },
    /** Answers false for each value that was refused. */
    whenFound: (): Promise<unknown[]> => Promise.all(searches),
  }
}
