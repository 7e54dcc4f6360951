/** Days of one row that are selected with Shift and the arrow keys. */
import type { GridCell, GridColumn, KeyboardCommand } from 'app/grid/customizations'
import type { Roster } from './roster'

/** The place of a day column's day in the month; nothing for another column. */
export function dayOf({ id }: GridColumn): number | undefined {
  return /^\d+$/.test(id) ? Number(id) - 1 : undefined
}

export function isSelected({ selectedCells }: Roster, cell?: GridCell): boolean {
  const at = cell && dayOf(cell.column)
  return at !== undefined && selectedCells?.key === cell!.row.key && selectedCells.days.includes(at)
}

/** The selected days, else that of the focused cell. */
export function targetDays(roster: Roster, cell?: GridCell): { key: string; days: number[] } | undefined {
  if (isSelected(roster, cell)) return roster.selectedCells
  const at = cell && dayOf(cell.column)
  return at === undefined ? undefined : { key: cell!.row.key, days: [at] }
}

export function clearSelectedCells(roster: Roster) {
  const row = roster.grid.rows.find(({ key }) => key === roster.selectedCells?.key)
  roster.selectedCells = undefined
  if (row) roster.grid.refreshGridCells([row])
}

/** Moves the focus by one day. Away from the first selected day it takes the day along, towards it the last one is let go. */
function selectCell(roster: Roster, direction: 'left' | 'right') {
  const { grid } = roster
  const before = grid.getFocusedCell()
  const from = before && dayOf(before.column)
  if (!before || from === undefined) return
  const { key } = before.row
  if (roster.selectedCells?.key !== key) clearSelectedCells(roster)
  const days = roster.selectedCells?.days ?? [from]
  const [anchor] = days as [number]
  grid.moveFocus(direction)
  const to = grid.getFocusedCell() && dayOf(grid.getFocusedCell()!.column)
  if (to === undefined) return clearSelectedCells(roster)
  const isAway = to > anchor === (direction === 'right')
  roster.selectedCells = { key, days: to === anchor ? [anchor] : isAway ? [...days, to] : days.slice(0, -1) }
  grid.refreshGridCells([before.row])
}

export const selectionCommands = (roster: Roster): KeyboardCommand[] => [
  { keys: 'Shift+ArrowLeft', text: 'Select Cells From Left', group: 'Cells', run: () => selectCell(roster, 'left') },
  { keys: 'Shift+ArrowRight', text: 'Select Cells From Right', group: 'Cells', run: () => selectCell(roster, 'right') },
]
