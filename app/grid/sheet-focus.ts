import { shallowRef } from 'vue'
import type { FolderGrid, GridCell, GridColumn, GridRow } from './types'

interface FocusOptions {
  rows(): readonly GridRow[]
  columns(): readonly GridColumn[]
  /** In the order of the screen. */
  shownRows(): readonly GridRow[]
  /** Moves the focus on the screen. */
  show(cell: GridCell): void
}

type FocusOperations = Pick<FolderGrid, 'getFocusedCell' | 'setFocusedCell' | 'moveFocus'>

/** The cell in which the focus of a sheet stands. Rows and columns may be replaced meanwhile, so it is known by their keys. */
export function createSheetFocus({ rows, columns, shownRows, show }: FocusOptions): FocusOperations & { focused(cell?: GridCell): void } {
  const place = shallowRef<{ row: string; column: string }>()
  return { focused, getFocusedCell, setFocusedCell, moveFocus }

  function focused(cell?: GridCell) {
    place.value = cell && { row: cell.row.key, column: cell.column.id }
  }

  function getFocusedCell(): GridCell | undefined {
    const row = place.value && rows().find(({ key }) => key === place.value!.row)
    const column = place.value && columns().find(({ id }) => id === place.value!.column)
    return row && column && !row.state.deleted && !row.state.hide ? { row, column } : undefined
  }

  function setFocusedCell(given?: GridCell) {
    const [row] = shownRows()
    const column = columns().find(({ id }) => id === place.value?.column) ?? columns()[0]!
    const cell = given ?? (row && { row, column })
    if (!cell) return
    focused(cell)
    show(cell)
  }

  function moveFocus(direction: 'left' | 'right') {
    const cell = getFocusedCell()
    const next = cell && columns()[columns().indexOf(cell.column) + (direction === 'left' ? -1 : 1)]
    if (next) setFocusedCell({ row: cell.row, column: next })
  }
}
