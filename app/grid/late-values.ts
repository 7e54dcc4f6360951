import { fieldPath } from 'core/utils/vyx-utility/records'
import type { SheetRow } from './sheet-row'
import type { GridColumn, GridRow } from './types'

interface LateValuesOptions {
  accept(row: GridRow, column: GridColumn, value: unknown): void
  notFound(row: GridRow, column: GridColumn, text: string): void
}

/** For texts whose values are still looked for when their cells are left. */
export function createLateValues({ accept, notFound }: LateValuesOptions) {
  const searches = new Set<Promise<void>>()

  return {
    acceptLater(row: GridRow, column: GridColumn, text: string, value: Promise<unknown>) {
      const { waiting } = row as SheetRow
      const path = fieldPath(column.field!)
      waiting.set(path, text)
      const arrival = value.then((found) => {
        searches.delete(arrival)
        waiting.delete(path)
        if (found) accept(row, column, found)
        else notFound(row, column, text)
      })
      searches.add(arrival)
    },
    whenFound: (): Promise<unknown> => Promise.all(searches),
  }
}
