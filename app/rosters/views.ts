/** Which month and which view a roster shows. */
import type { Roster, RosterView } from './roster'
import { isNew, placeOf } from './rows'

/** Saves first. When nobody answers, the view stays; a change that was refused stays with its row. */
export async function switchCurrentView(roster: Roster, target?: RosterView) {
  const { grid } = roster
  const { loader } = grid.folder.services
  const cell = grid.getFocusedCell()
  try {
    await loader.during(saveFilledRows(roster))
  } catch {
    // The queue has told why.
    return
  }
  roster.copyCell = undefined
  roster.selectedCells = undefined
  const next = target ?? (roster.currentView === 'allocation' ? 'attendance' : 'allocation')
  if (next !== roster.currentView) {
    roster.currentView = next
    grid.refreshGridCols()
    roster.attendance.renew()
  }
  grid.refreshGridCells(grid.rows)
  if (cell) grid.setFocusedCell(cell)
}

/** Nobody asked for a save, so a new row that is still empty goes. What was typed may be looked for until now. */
async function saveFilledRows({ grid }: Roster) {
  await grid.whenFound()
  const empty = grid.rows.filter((row) => isNew(row) && Object.values(placeOf(row)).every((part) => part === undefined))
  if (empty.length > 0) grid.deleteRow(empty)
  await grid.saveRows()
}

/** The rows stay; those without a day in the month are hidden. */
export function showMonth(roster: Roster, month: number, year: number) {
  const { attendance, grid } = roster
  const cell = grid.getFocusedCell()
  roster.setMonth(month, year)
  roster.uncovered.clear()
  roster.showsAll = false
  attendance.forgetMonth()
  grid.recalcHideRow()
  grid.refreshGridCols()
  // The guard may have no day in this month, and the month no such day.
  const column = grid.cellColumns.find(({ id }) => id === cell?.column.id)
  if (cell) grid.setFocusedCell(cell.row.state.hide || !column ? undefined : { row: cell.row, column })
  attendance.renew()
}

export function toggleHiddenRows(roster: Roster) {
  roster.showsAll = !roster.showsAll
  roster.grid.recalcHideRow()
}
