/** The keys of the Allocation view. They change many days at once, and only those they name. */

import type { GridCell, GridRow, KeyboardCommand } from 'app/grid/customizations'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { setDays } from 'core/utils/vyx-payroll-engine/allocation-period'
import type { AllocationPeriodRecord, Shift } from 'core/utils/vyx-payroll-engine/records'
import { nameOf } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { oneDayInMS, timeOf } from 'core/utils/vyx-utility/date-values'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { regular, setPeriod } from './allocation-days'
import { hasOwnTimes } from './cells'
import { isMeant } from './constraints'
import { type AllocationStatus, getAllocationStatus, isFree } from './day-status'
import type { Roster } from './roster'
import { isNew, periodOf, placeOf, recordOf } from './rows'
import { dayOf, selectionCommands, targetDays } from './selection'

type DayCommand = (roster: Roster, row: GridRow, at: number) => void

/** For every cell of the sheet. */
export function rowCommands(roster: Roster): KeyboardCommand[] {
  const active = () => roster.currentView === 'allocation' && roster.constraints.mayChange()
  const command = (keys: string, text: string, work: (row: GridRow) => void): KeyboardCommand => ({
    keys,
    text,
    group: 'Rows',
    active,
    run: (cell) => cell && work(cell.row),
  })
  return [
    command('Alt+P', 'Pin/Unpin', (row) => pinOrUnpinGuard(roster, row, 'contract')),
    command('Alt+Shift+P', 'Pin/Unpin On Location', (row) => pinOrUnpinGuard(roster, row, 'location')),
    command('Alt+B', 'Block/Unblock', (row) => blockOrUnblockGuard(roster, row, 'contract')),
    command('Alt+Shift+B', 'Block/Unblock On Location', (row) => blockOrUnblockGuard(roster, row, 'location')),
  ]
}

/** For the cells of the days. */
export function getKeyboardCommandsAllocation(roster: Roster): KeyboardCommand[] {
  const ofDay = (work: DayCommand) => (cell?: GridCell) => {
    const at = cell && dayOf(cell.column)
    if (at !== undefined && roster.grid.checkTxn('edit', cell!.row)) work(roster, cell!.row, at)
  }
  const command = (keys: string, text: string, run: KeyboardCommand['run']): KeyboardCommand => ({ keys, text, group: 'Cells', run })
  return [
    ...selectionCommands(roster),
    command('Ctrl+A', 'Check All', ofDay(checkFullMonth)),
    command('Ctrl+U', 'Uncheck All', ofDay(uncheckFullMonth)),
    command('Ctrl+C', 'Copy Cell', ofDay(copyCell)),
    command('Ctrl+V', 'Paste Cell', (cell) => pasteCell(roster, cell)),
    command('Ctrl+Delete', 'Delete Cell', (cell) => freeDays(roster, cell)),
    command('Delete', 'Delete Cell', (cell) => freeDays(roster, cell)),
    command('Ctrl+ArrowLeft', 'Reset Start Date', ofDay(resetStartRange)),
    command('Ctrl+ArrowRight', 'Reset End Date', ofDay(resetEndRange)),
  ]
}

/** The free days of the month get the shift that is likely on the focused one. */
export function checkFullMonth(roster: Roster, row: GridRow, at: number) {
  const { days } = roster.month
  const shift = vyxPayrollEngine.getProjectedAllocationShift(days[at]!, recordOf(row))
  if (!shift?.shiftCode) return
  const times = shift.defaultShift ? { inTime: null, outTime: null } : { inTime: shift.inTime, outTime: shift.outTime }
  const added: Shift = { shiftCode: shift.shiftCode, shiftType: shift.shiftType || regular, ...times }
  const { statuses } = roster.monthOf(row)
  const free = days.filter((_, place) => statuses[place]!.status === 'unallocated')
  if (free.length > 0) setPeriod(roster, row, withDays(periodOf(row), free, added))
}

function withDays(period: AllocationPeriodRecord[], days: readonly Date[], shift: Shift | null): AllocationPeriodRecord[] {
  return days.reduce((runs, day) => setDays(runs, day, day, shift), period)
}

function uncheckFullMonth(roster: Roster, row: GridRow) {
  const { days } = roster.month
  if (roster.hasDaysInMonth(row)) setPeriod(roster, row, setDays(periodOf(row), days[0]!, days.at(-1)!, null))
}

function freeDays(roster: Roster, cell?: GridCell) {
  const { row, days } = targetOf(roster, cell) ?? {}
  if (!row || !days) return
  const { statuses } = roster.monthOf(row)
  const planned = roster.month.days.filter((_, at) => days.includes(at) && statuses[at]!.status !== 'unallocated')
  if (planned.length > 0) setPeriod(roster, row, withDays(periodOf(row), planned, null))
}

/** The selected days, else the focused one, of a row that may be changed. */
function targetOf(roster: Roster, cell?: GridCell): { row: GridRow; days: number[] } | undefined {
  const target = targetDays(roster, cell)
  const row = roster.grid.rows.find(({ key }) => key === target?.key)
  return target && row && roster.grid.checkTxn('edit', row) ? { row, days: target.days } : undefined
}

const dated = (row: GridRow) => periodOf(row).filter((run) => run.min)

/** The guard begins on the focused day. */
function resetStartRange(roster: Roster, row: GridRow, at: number) {
  const day = roster.month.days[at]!
  const first = dated(row).toSorted((one, other) => timeOf(one.min!) - timeOf(other.min!))[0]
  if (!first || timeOf(first.min!) === day.getTime()) return
  const start = timeOf(first.min!)
  const isEarlier = start > day.getTime()
  const period = isEarlier
    ? setDays(periodOf(row), day, new Date(start - oneDayInMS), first)
    : setDays(periodOf(row), new Date(start), new Date(day.getTime() - oneDayInMS), null)
  setPeriod(roster, row, period)
  const { days } = roster.month
  if (start < days[0]!.getTime())
    notify(roster, `${guardName(row)} has no days before ${dateText(roster, day)} any more, in earlier months, too.`)
  if (start > days.at(-1)!.getTime() + oneDayInMS) notify(roster, `${guardName(row)} got days in later months, too.`)
}

/** The guard ends on the focused day. */
function resetEndRange(roster: Roster, row: GridRow, at: number) {
  const day = roster.month.days[at]!
  const endOf = ({ max }: AllocationPeriodRecord) => (max ? timeOf(max) : Number.POSITIVE_INFINITY)
  const last = dated(row).toSorted((one, other) => endOf(other) - endOf(one))[0]
  if (!last || endOf(last) === day.getTime()) return
  const end = endOf(last)
  const next = new Date(day.getTime() + oneDayInMS)
  const period =
    end > day.getTime() ? setDays(periodOf(row), next, null, null) : setDays(periodOf(row), new Date(end + oneDayInMS), day, last)
  setPeriod(roster, row, period)
  const { days } = roster.month
  if (end > days.at(-1)!.getTime())
    notify(roster, `${guardName(row)} has no days after ${dateText(roster, day)} any more, in later months, too.`)
  if (end < days[0]!.getTime() - oneDayInMS) notify(roster, `${guardName(row)} got days in earlier months, too.`)
}

function copyCell(roster: Roster, row: GridRow, at: number) {
  roster.copyCell = { key: row.key, cellData: getAllocationStatus(roster.month.days[at]!, recordOf(row), roster.calendar) }
}

/** A day goes to other days of its own row. A free one frees them. */
function pasteCell(roster: Roster, cell?: GridCell) {
  const target = targetOf(roster, cell)
  if (!target || roster.copyCell?.key !== target.row.key) return
  const { row } = target
  const status = roster.copyCell.cellData as AllocationStatus
  const { shiftCode, shiftType } = status
  const times = hasOwnTimes(status) ? { inTime: status.inTime, outTime: status.outTime } : { inTime: null, outTime: null }
  const shift = isFree(status) ? null : { shiftCode, shiftType, ...times }
  const days = target.days.map((at) => roster.month.days[at]!)
  setPeriod(roster, row, withDays(periodOf(row), days, shift))
}

function pinOrUnpinGuard(roster: Roster, row: GridRow, scope: 'contract' | 'location') {
  if (roster.constraints.toggle(row, 'pinGuards', scope)) roster.grid.refreshGridCells(rowsOfGuard(roster, row))
}

/** A blocked guard has no days here from the month shown on. What he has worked before can still be paid and invoiced. */
function blockOrUnblockGuard(roster: Roster, row: GridRow, scope: 'contract' | 'location') {
  const { grid, month } = roster
  const entry = roster.constraints.toggle(row, 'disallowGuards', scope)
  if (!entry) return
  const own = rowsOfGuard(roster, row)
  grid.refreshGridCells(own)
  if (!entry.status) return
  const first = month.days[0]!
  const concerned = own.filter((each) => isMeant(entry, each) && !each.state.deleted && grid.checkTxn('edit', each))
  const hasEarlierDays = (each: GridRow) => dated(each).some(({ min }) => timeOf(min!) < first.getTime())
  const ended = concerned.filter((each) => !isNew(each) && hasEarlierDays(each))
  const gone = concerned.filter((each) => !ended.includes(each))
  for (const each of ended) setPeriod(roster, each, setDays(periodOf(each), first, null, null))
  if (gone.length > 0) grid.deleteRow(gone)
  grid.recalcHideRow()
  if (!grid.getFocusedCell()) grid.setFocusedCell()
  notify(roster, `${guardName(row)} is blocked. His days from ${vyxUtility.getMonthName(month.month)} ${month.year} on are gone.`)
}

function rowsOfGuard(roster: Roster, row: GridRow): GridRow[] {
  const { contract, guard } = placeOf(row)
  return roster.grid.rows.filter((each) => {
    const place = placeOf(each)
    return place.contract === contract && place.guard === guard
  })
}

export const guardName = (row: GridRow) => {
  const guard = firstPicked(valuesOf(recordOf(row)).employeeId)
  return valuesOf(guard).employeeName || (guard && nameOf(guard)) || 'The guard'
}

const notify = ({ grid }: Roster, text: string) => grid.folder.services.dialogs.showNotice(text)

function dateText({ month }: Roster, day: Date): string {
  return `${month.days.findIndex((each) => each.getTime() === day.getTime()) + 1} ${vyxUtility.getMonthName(month.month)}`
}
