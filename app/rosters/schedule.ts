/** Has the server fill the open places of the month. */

import { inFolder } from 'app/data/folder-ref'
import type { Row } from 'app/data/vyx-rowset'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { neighbourFolder } from './constraints'
import type { Roster } from './roster'
import { placeOf } from './rows'

interface Schedule {
  status?: string
  rows?: Row[]
  message?: string
}

/** The contracts on the sheet, and the one to which it is narrowed. */
function contractsOf({ grid }: Roster): unknown[] {
  const chosen = valuesOf(grid.view.values).contractId
  return [...new Set([...grid.rows.map((row) => placeOf(row).contract), idOf(chosen)])].filter((id) => id != null)
}

export const hasContract = ({ grid }: Roster) =>
  idOf(valuesOf(grid.view.values).contractId) != null || grid.rows.some((row) => placeOf(row).contract != null)

export async function scheduleGuards(roster: Roster) {
  const { grid, month } = roster
  const { dialogs, http, progress, vyxRowset } = grid.folder.services
  const cell = grid.getFocusedCell()
  const id = contractsOf(roster)
  if (id.length === 0) return
  const reqId = `sreq_${Date.now()}${Math.floor(Math.random() * 1e6)}`
  try {
    await grid.saveRows()
  } catch {
    return
  }
  progress.show({ reqId, source: 'remote', value: 1 })
  try {
    const { ref } = neighbourFolder(grid, 'contracts')
    const request = { ...inFolder(ref), id, reqId, month: month.month, year: month.year }
    const { rows = [], message } = await http.post<Schedule>('/scheduling/schedule', request)
    if (rows.length > 0) await vyxRowset.updateRowset(grid.view.name, 'upsert', rows)
    // A colleague may have filled the places that are still open here.
    else roster.attendance.renew()
    const changed = rows.flatMap((row) => grid.getRowById(row.id as number) ?? [])
    for (const row of changed) row.state.highlight = true
    grid.recalcHideRow()
    grid.refreshGridCells(changed)
    grid.recalcAgg()
    grid.resetHighlight()
    if (roster.currentView === 'attendance') void grid.loadAdditionalData()
    progress.hide()
    if (message) await dialogs.showAlert({ message })
  } catch (failure) {
    progress.hide()
    await dialogs.showAlert(failure as Error)
  }
  if (cell) grid.setFocusedCell(cell)
}
