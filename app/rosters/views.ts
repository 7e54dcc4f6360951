/** Which month and which view a roster shows. */
import type { GridRow } from 'app/grid/customizations'
import type { Roster, RosterView } from './roster'
import { isNew, periodOf, placeOf } from './rows'

/** Saves first. When nobody answers, the view stays; a change that was refused stays with its row. */
export async function switchCurrentView(roster: Roster, target?: RosterView) {
  const { grid } = roster
  const { loader } = grid.folder.services
  try {
    await loader.during(grid.saveRows())
  } catch {
    // The queue has told why.
    return
  }
  const cell = grid.getFocusedCell()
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

const placePaths = ['contractId', 'locationCode', 'designation'].map((id) => `attributes.customFields.${id}`)

/**
 * A new row in which nothing was entered goes, whatever the filters have put into it. One with days waits for its guard, and one with a
 * name that nobody has for the right one.
 */
export function settleNewRows({ grid }: Roster) {
  const withoutGuard = grid.rows.filter((row) => isNew(row) && placeOf(row).guard === undefined)
  const hasPlace = (row: GridRow) =>
    placePaths.some((path) => row.isEdited(path)) && Object.values(placeOf(row)).some((part) => part !== undefined)
  const empty = withoutGuard.filter((row) => !row.state.refused && !periodOf(row).length && !hasPlace(row))
  if (empty.length > 0) grid.deleteRow(empty)
  const guard = grid.columns.find(({ id }) => id === 'employeeId')
  if (!guard?.field) return
  for (const row of withoutGuard) if (periodOf(row).length > 0) grid.hold(row, guard.field, `"${guard.label}" is missing.`)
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
