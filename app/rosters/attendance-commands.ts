/** The keys of the Attendance view: days are copied along a row, and whole days become leave. */

import type { GridCell, GridRow, KeyboardCommand } from 'app/grid/customizations'
import type { AttendanceDay, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { mayEnter } from './attendance'
import { canEditAttendance, changeDays, updateAttDay } from './attendance-days'
import { neighbourFolder } from './constraints'
import type { Roster } from './roster'
import { placeOf } from './rows'
import { clearSelectedCells, dayOf, selectionCommands, targetDays } from './selection'

const leaves = [
  ['Ctrl+Shift+A', 'Absent-Full Day', 'A'],
  ['Ctrl+Shift+P', 'PL-Full Day', 'PL'],
  ['Ctrl+Shift+C', 'CL-Full Day', 'CL'],
  ['Ctrl+Shift+S', 'SL-Full Day', 'SL'],
] as const

export function getKeyboardCommandsAttendance(roster: Roster): KeyboardCommand[] {
  const command = (keys: string, text: string, run: KeyboardCommand['run'], active?: () => boolean): KeyboardCommand => ({
    keys,
    text,
    group: 'Cells',
    run,
    active,
  })
  return [
    ...selectionCommands(roster),
    command('Ctrl+C', 'Copy Cell', (cell) => copyCell(roster, cell)),
    command(
      'Ctrl+V',
      'Paste Cell',
      (cell) => pasteCell(roster, cell),
      () => mayEnter(roster, 'attendance'),
    ),
    ...leaves.map(([keys, text, code]) =>
      command(
        keys,
        text,
        (cell) => (mayApproveLeaves(roster) ? giveLeave(roster, code, cell) : markDays(roster, code, cell)),
        () => mayApproveLeaves(roster) || mayEnter(roster, 'attendance'),
      ),
    ),
    command('Delete', 'Take Back What Is Not Saved', (cell) => takeBack(roster, cell)),
  ]
}

const rowOf = ({ grid }: Roster, key: string | undefined) => grid.rows.find((row) => row.key === key)

function copyCell(roster: Roster, cell?: GridCell) {
  const at = cell && dayOf(cell.column)
  const day = at === undefined ? undefined : roster.attendance.dayOf(cell!.row, at)
  if (day) roster.copyCell = { key: cell!.row.key, cellData: { ...day } }
}

/** Days that equal the copied one stay as they are. */
function pasteCell(roster: Roster, cell?: GridCell) {
  const target = targetDays(roster, cell)
  const row = rowOf(roster, target?.key)
  if (!target || !row || roster.copyCell?.key !== target.key) return
  const copied = roster.copyCell.cellData as AttendanceDay
  const paste = (at: number) => updateAttDay(roster, row, roster.attendance.dayOf(row, at), copied)
  void changeDays(roster, row, () => target.days.map(paste).includes(true))
}

const unapproved = { attributes: { customFields: { leaveStatus: { id: 'created' } } } }

function mayApproveLeaves(roster: Roster): boolean {
  const permitted = neighbourFolder(roster.grid, 'leaves').permittedTxns(unapproved)
  return mayEnter(roster, 'leaves') && permitted.some(({ id }) => id === 'approve')
}

/** For who may not approve a leave: the absence stands in the attendance of each day. */
function markDays(roster: Roster, attType: string, cell?: GridCell) {
  const target = targetDays(roster, cell)
  const row = rowOf(roster, target?.key)
  if (!target || !row) return
  const days = target.days.filter((at) => canEditAttendance(roster, row, at)).map((at) => roster.attendance.dayOf(row, at)!)
  clearSelectedCells(roster)
  void changeDays(roster, row, () =>
    days.map((day) => updateAttDay(roster, row, day, { attType, shiftCode: day.shiftCode, isSeen: true })).includes(true),
  )
}

function takeBack(roster: Roster, cell?: GridCell) {
  const target = targetDays(roster, cell)
  const row = rowOf(roster, target?.key)
  for (const at of row ? target!.days : []) roster.attendance.takeBack(row!, at)
}

/** For a day of leave: how it can be changed. */
export function wayToLeave({ attendance }: Roster, row: GridRow, at: number): string | undefined {
  const leave = attendance.dayOf(row, at)?.leaveRecId
  if (leave == null) return undefined
  return attendance.isChanged(leave) ? 'It is not saved yet, and Delete takes it back.' : 'It is changed in "Leaves".'
}

/** An approved leave over the selected days. It counts in all rows of the guard. */
function giveLeave(roster: Roster, code: string, cell?: GridCell) {
  const { attendance, grid, month } = roster
  const target = targetDays(roster, cell)
  const row = rowOf(roster, target?.key)
  const guard = row && placeOf(row).guard
  if (!target || !row || guard === undefined) return
  const { businessId, ref, services } = grid.folder
  // A second leave would lie behind the first, and count when that is deleted.
  const way = target.days.map((at) => wayToLeave(roster, row, at)).find(Boolean)
  if (way) return services.dialogs.showNotice(`On leave already. ${way}`)
  const id = services.vyxTxnQueueService.newRowId()
  const [first, last] = [Math.min(...target.days), Math.max(...target.days)].map((at) => month.days[at]!) as [Date, Date]
  const wholeDay = (23 * 60 + 59) * 60_000
  const leavePeriod = { min: first.toISOString(), max: new Date(last.getTime() + wholeDay).toISOString() }
  const customFields = { employeeId: [guard], leavePeriod, leaveType: code, leaveStatus: 'approved' }
  const leave = { txnDate: null, type: 'leaves', attributes: { customFields } }
  const userInput = { ...leave, showedNoLeave: true }
  const folder = { doctypeId: 'leaves', ...(ref.businessId && { targetBusinessId: businessId }) }
  services.vyxTxnQueueService.addToTxnQueue({ txnId: 'create', ...folder, id, userInput }, grid.view.name)
  attendance.keepLeave(guard, { id, ...leave } as StoredRow)
  clearSelectedCells(roster)
  const own = attendance.rowsOfGuard(guard)
  for (const each of own) each.state.refused = undefined
  attendance.recalcAttSheet(own)
}
