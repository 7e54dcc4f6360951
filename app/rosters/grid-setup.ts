/** Turns the sheet of an allocation folder into a month of duty: one column a day, two views, and the sums. */

import { inFolder } from 'app/data/folder-ref'
import { readTimeout } from 'app/data/http'
import type { QueuedTxn } from 'app/data/txn-queue'
import { useBusinessDay } from 'app/folders/business-day'
import type { GridColumn, GridCustomization, GridRow } from 'app/grid/customizations'
import { perApp } from 'app/per-app'
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import type { Shift } from 'core/utils/vyx-payroll-engine/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { timeOf } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { isEqual } from 'core/utils/vyx-utility/objects'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { h, watch } from 'vue'
import { getKeyboardCommandsAllocation, guardName, rowCommands } from './allocation-commands'
import { dayForm, editDay } from './allocation-days'
import { mayEnter } from './attendance'
import { getKeyboardCommandsAttendance, wayToLeave } from './attendance-commands'
import { attendanceForm, canEditAttendance, editAttendance } from './attendance-days'
import type { FormColumn } from './cell-form'
import CellFormEditor from './cell-form.vue'
import { allocationCell, attendanceCell, shiftHint, totalCell, waitingCell } from './cells'
import { formatHrsAndDays, lastDayOf, localDate } from './day-status'
import EmptyMonth from './empty-month.vue'
import MonthHeader from './month-header.vue'
import { editTotals, totalsForm } from './month-totals'
import { addContractChoice, addContractPickers, chooseGuard, chooseSiteOrDesignation } from './new-row'
import { createRoster, periodPath, type Roster } from './roster'
import RosterTools from './roster-tools.vue'
import { isNew, placeOf } from './rows'
import { clearSelectedCells, isSelected } from './selection'
import { settleNewRows, switchCurrentView, toggleHiddenRows } from './views'

/** By the list. Whoever goes on to another view of it stays in his month. */
const openRosters = perApp(() => new Map<string, Roster>())

/** One for each open grid. */
export function allocationRoster(): GridCustomization {
  let roster: Roster
  return {
    configureGridCustomizations(grid, columns) {
      if (!roster) {
        const open = openRosters(grid.folder.services)
        roster = createRoster(grid, open.get(grid.id))
        open.set(grid.id, roster)
        grid.onLeave(() => open.get(grid.id) === roster && open.delete(grid.id))
        setUp(roster)
      }
      configureColumns(roster, columns)
    },
    prepare() {
      const known = lastBasis(roster.grid.folder.services).get(roster.grid.id)
      if (known) takeBasis(roster, known)
      // Whether it failed is told with the rest.
      const asked = loadBasis(roster).catch(() => {})
      return known ? Promise.resolve() : asked
    },
    async loadAdditionalData() {
      // The roster works on without holidays.
      const missing = await loadBasis(roster).catch((failure: Error) => failure)
      if (roster.currentView === 'attendance') await roster.attendance.load()
      if (missing) throw missing
    },
    viewKey: () => `${roster.currentView}_${roster.month.month}_${roster.month.year}`,
    isHidden: (row) =>
      !roster.showsAll && !isUnfinished(row) && !row.state.refused && !roster.uncovered.has(row) && !roster.hasDaysInMonth(row),
    notSent: ['month', 'year', 'view'].map((key) => `${periodPath}.${key}`),
    sent: (row, userInput) => withPeriodBefore(row, userInput),
    navigated: () => roster.selectedCells && clearSelectedCells(roster),
    saving: () => settleNewRows(roster),
    discarded() {
      roster.constraints.discard()
      roster.attendance.discard()
    },
    tools: () => h(MonthHeader, { roster }),
    footer: () => h(RosterTools, { roster }),
    empty: () => h(EmptyMonth, { roster }),
    frozenOnPhone: 'employeeId',
    firstOnPhone: '1',
    rowHeight: 34,
    cellPadding: 6,
  }
}

/** Sites and designations of attendance come from the contract, too. */
export const attendancePickers = (): GridCustomization => ({
  configureGridCustomizations: (grid, columns) =>
    addContractPickers(grid, columns, (row, field, value) => grid.updateRow(row, field, value)),
})

/** Such a row has no days yet, and somebody will go on with it. */
const isUnfinished = (row: GridRow) => isNew(row) || Object.values(placeOf(row)).includes(undefined)

function setUp(roster: Roster) {
  const { grid } = roster
  const { events } = grid.folder.services
  const isAllocation = () => roster.currentView === 'allocation'
  for (const command of grid.commonKeyboardCommands) {
    const { active } = command
    if (['Alt+I', 'Alt+R', 'Alt+C', 'Alt+V'].includes(command.keys)) command.active = () => isAllocation() && active?.() !== false
  }
  grid.commonKeyboardCommands.push(
    { keys: 'Alt+T', text: 'Toggle View', group: 'Grid', run: () => void switchCurrentView(roster) },
    { keys: 'Alt+G', text: 'Hide/Unhide Rows', group: 'Grid', active: isAllocation, run: () => toggleHiddenRows(roster) },
    ...rowCommands(roster),
  )
  grid.onLeave(events.on('changesAnswered', ({ txnQueue, rows }) => txnQueue.forEach((txn, at) => keepNewRow(roster, txn, rows[at]))))
  // What was moved to another month has left this one.
  grid.onLeave(events.on('vyxTxnQueueProcessed', grid.recalcHideRow))
  // A selection ends where the focus leaves it, or the next key would change days at which nobody looks.
  grid.onLeave(watch(grid.getFocusedCell, (cell) => roster.selectedCells && !isSelected(roster, cell) && clearSelectedCells(roster)))
  grid.onLeave(watch(useBusinessDay(grid.folder.services), grid.refreshGridCols))
  grid.onLeave(() => {
    // The page goes on with another layout.
    if (grid.view.values.template !== 'vgrid') grid.view.heading = undefined
  })
}

/** A new row stays in sight, also when its guard has left and so has no days. Not every planner could know it before. */
function keepNewRow(roster: Roster, { txnId, id, list }: QueuedTxn, record: object | null | undefined) {
  const { grid, month } = roster
  const row = txnId === 'create' && list === grid.view.name && record ? grid.getRowById(id as number) : undefined
  if (!row) return
  roster.uncovered.add(row)
  if (lastDayOf(record as RecordOf<'allocation'>) >= month.days[0]!.getTime()) return
  const text = `${guardName(row)} has left and gets no days in ${vyxUtility.getMonthName(month.month)} ${month.year}.`
  grid.folder.services.dialogs.showNotice(text)
}

/**
 * The server changes only the days that differ, so that others can plan the same guard. Of a plan that was sent without an answer
 * only the server knows whether it is stored.
 */
function withPeriodBefore(row: GridRow, userInput: Record<string, unknown>): Record<string, unknown> {
  const sent = row.unanswered(periodPath)
  const [before, unanswered] = isNew(row) ? [sent[0], sent.slice(1)] : [row.before(periodPath) ?? [], sent]
  if (!before || vyxUtility.getObjectValueByKey(userInput, periodPath) === undefined) return userInput
  const states = { allocationPeriodBefore: before, ...(unanswered.length > 0 && { allocationPeriodsUnanswered: unanswered }) }
  return { ...userInput, ...vyxUtility.clone(states) }
}

/** Asked for once, and again after a failure. */
function loadBasis(roster: Roster): Promise<void> {
  roster.basisLoaded ??= askForBasis(roster).catch((failure) => {
    roster.basisLoaded = undefined
    throw failure
  })
  return roster.basisLoaded
}

interface Basis {
  holidays: { name: string | null; txnDate: string }[]
  /** What an allocation under a contract says, one for each of its lines. */
  places: (FieldsOf<'allocation'> & { shiftCode: string })[]
}

/** By the list, so that the next visit draws its rows at once. */
const lastBasis = perApp(() => new Map<string, Basis>())

async function askForBasis(roster: Roster) {
  const { ref, services } = roster.grid.folder
  const basis = await services.http.post<Basis>('/scheduling/basis', inFolder(ref), { timeout: readTimeout, shared: true })
  lastBasis(services).set(roster.grid.id, basis)
  if (!isEqual(basis, roster.basis)) takeBasis(roster, basis)
}

function takeBasis(roster: Roster, basis: Basis) {
  const { holidays, places } = basis
  roster.basis = basis
  roster.setCalendar({ ...roster.calendar, holidays: Object.fromEntries(holidays.map((row) => [row.txnDate, row])) })
  roster.contracts = contractsWith(places)
  roster.attendance.forgetMonth()
  roster.grid.refreshGridCols()
}

function contractsWith(places: Basis['places']): Roster['contracts'] {
  const byContract = grouped(places, ({ contractId }) => idOf(contractId))
  const contracts = [...byContract.values()].map((lines) => {
    const contractItems = lines.map(({ locationCode, designation, shiftCode }) => ({ locationCode, designation, shiftCode }))
    const { customerId, contractId } = lines[0]!
    const contract = firstPicked(contractId) as RecordOf<'contracts'> | undefined
    return {
      ...contract,
      attributes: { customFields: { ...valuesOf(contract), customerId, contractItems } },
    } as unknown as RecordOf<'contracts'>
  })
  return new Map(contracts.map((contract) => [contract.id, contract]))
}

// Columns ------------------------------------------------------------------------------------------------------------

const widths: Record<string, number> = { contractId: 152, locationCode: 88, designation: 92, employeeId: 120 }

function configureColumns(roster: Roster, columns: GridColumn[]) {
  const { grid } = roster
  for (const column of columns) column.width = widths[column.id] ?? column.width
  const contract = columns.find(({ id }) => id === 'contractId')
  if (contract) contract.aggExprFn = (changed) => `Total Rows : ${roster.sums.count(changed).rowCount}`
  if (contract && roster.contracts.size > 0) addContractChoice(roster, contract)
  addContractPickers(grid, columns, (row, field, value) => chooseSiteOrDesignation(roster, row, field, value), roster.contractOf)
  const guard = columns.find(({ id }) => id === 'employeeId')
  if (guard) {
    guard.isLocalFilter = true
    // Only his number tells him from his namesakes.
    guard.hint = (row) => (placeOf(row).guard === undefined ? undefined : `${guardName(row)} [${placeOf(row).guard}]`)
    guard.accepted = (row, value) => chooseGuard(roster, row, guard.field!, value)
  }
  if (roster.currentView === 'attendance') for (const column of columns) column.canEdit = () => false
  for (const id of ['allocation', 'attendance'] as const)
    grid.addFooterButton({
      id,
      label: id === 'allocation' ? 'Allocation' : 'Attendance',
      get isActive() {
        return roster.currentView === id
      },
      onClick: () => void switchCurrentView(roster, id),
    })
  const period = columns.find(({ id }) => id === 'allocationPeriod')
  if (period) Object.assign(period, { children: allocationPeriodColumns(roster), frozen: undefined })
  columns.push(totalColumn(roster))
}

const letters = ['S', 'M', 'T', 'W', 'T', 'F', 'S']

function allocationPeriodColumns(roster: Roster): GridColumn[] {
  const { month } = roster
  const isAllocation = roster.currentView === 'allocation'
  const keyboardCommands = isAllocation ? getKeyboardCommandsAllocation(roster) : getKeyboardCommandsAttendance(roster)
  const ofView = isAllocation ? allocationDay : attendanceDay
  const today = Date.parse(useBusinessDay(roster.grid.folder.services).value)
  return month.days.map((day, at): FormColumn => {
    return {
      // The focus stays on the day when the month changes.
      id: String(at + 1),
      label: `${letters[localDate(day).getDay()]}, ${at + 1}`,
      width: 43,
      headClass: ['roster-head', roster.freeDays[at] && 'free', day.getTime() === today && 'today'].filter(Boolean).join(' '),
      headHint: holidayOn(roster, at),
      keyboardCommands,
      aggExprFn: (changed) => roster.sums.count(changed).hoursOn(at),
      editor: CellFormEditor,
      ...ofView(roster, at),
    }
  })
}

const holidayOn = ({ calendar, month }: Roster, at: number) =>
  (calendar.holidays[month.days[at]!.toISOString()] as { name?: string } | undefined)?.name

const hasLeft = (roster: Roster, row: GridRow, at: number) => roster.monthOf(row).statuses[at]!.status === 'left'

type DayOfView<Entered = Record<string, unknown>> = Pick<FormColumn<Entered>, 'draw' | 'hint' | 'canEdit' | 'formOf' | 'accepted'>

const allocationDay = (roster: Roster, at: number): DayOfView<Shift> => ({
  draw: (row) => allocationCell(roster, row, at),
  hint: (row) =>
    hasLeft(roster, row, at) ? 'Has left the firm.' : (holidayOn(roster, at) ?? shiftHint(roster.monthOf(row).statuses[at]!)),
  canEdit: (row) => !row.state.deleted && !hasLeft(roster, row, at) && roster.grid.checkTxn('edit', row),
  formOf: (row) => dayForm(roster, row, at),
  accepted: (row, entered) => editDay(roster, row, at, entered),
})

const attendanceDay = (roster: Roster, at: number): DayOfView => ({
  draw: (row) => attendanceCell(roster, row, at),
  hint: (row) => {
    const way = wayToLeave(roster, row, at)
    return way ? `On leave. ${way}` : (holidayOn(roster, at) ?? shiftHint(roster.attendance.dayOf(row, at) ?? {}))
  },
  canEdit: (row) => canEditAttendance(roster, row, at) && mayEnter(roster, 'attendance'),
  formOf: (row) => attendanceForm(roster, row, at),
  accepted: (row, entered) => editAttendance(roster, row, at, entered),
})

/** Outside of its contract nobody has attendance, whatever is planned. */
function withoutContract(roster: Roster, row: GridRow): string | undefined {
  const { min, max } = valuesOf(roster.contractOf(row)).contractPeriod ?? {}
  const { days } = roster.month
  if (max && timeOf(max) < days[0]!.getTime()) return 'Contract ended'
  return min && timeOf(min) > days.at(-1)!.getTime() ? 'Contract not begun' : undefined
}

function totalColumn(roster: Roster): FormColumn {
  const { attendance, currentView } = roster
  const isAllocation = currentView === 'allocation'
  return {
    id: 'total',
    label: 'Total Hrs (Days)',
    width: 124,
    frozen: 'right',
    draw: (row) => {
      if (isAllocation) return totalCell(roster, row, roster.monthOf(row).total)
      return attendance.isWaiting(row)
        ? waitingCell()
        : (withoutContract(roster, row) ?? totalCell(roster, row, attendance.monthOf(row).total))
    },
    editor: CellFormEditor,
    canEdit: (row) => !isAllocation && attendance.getAttSheet(row) !== undefined && mayEnter(roster, 'attendance'),
    formOf: (row) => totalsForm(roster, row),
    accepted: (row, entered) => editTotals(roster, row, entered),
    aggExprFn: (changed) => formatHrsAndDays(roster.sums.count(changed).total),
  }
}
