/** One day of a guard, edited in a small form over its cell. */

import type { GridRow } from 'app/grid/customizations'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { setDays } from 'core/utils/vyx-payroll-engine/allocation-period'
import type { AllocationPeriodRecord, Select, Shift } from 'core/utils/vyx-payroll-engine/records'
import { isObjectValueEquals } from 'core/utils/vyx-payroll-engine/stored-values'
import { timeOf } from 'core/utils/vyx-utility/date-values'
import { clone } from 'core/utils/vyx-utility/objects'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { CellForm } from './cell-form'
import { getContractShifts, shiftAt } from './day-status'
import type { Roster } from './roster'
import { afterKey, isNew, periodOf, recordOf } from './rows'

export const regular = { id: 'regular', label: 'Regular' }

export const optionOf = (id: string) => ({ id, label: id })

export function choice(id: string, label: string, source: FieldDef['source'], isNeeded = false): FieldDef {
  return { id, label, type: 'select', source, textField: 'label', valueField: 'id', notnull: isNeeded }
}

export const setPeriod = (roster: Roster, row: GridRow, period: AllocationPeriodRecord[]) =>
  roster.grid.updateRow(row, roster.periodField, period)

export function dayForm(roster: Roster, row: GridRow, at: number): CellForm {
  const sourceOf = (id: string) => roster.periodField.recordDef?.find((part) => part.id === id)?.source
  const shifts = getContractShifts(recordOf(row), roster.contractOf(row)).map(optionOf)
  const { shiftCode, shiftType, inTime, outTime } = startOf(roster, row, at)
  return {
    controls: [
      choice('shiftCode', 'Shift Code', { data: shifts }),
      choice('shiftType', 'Shift Type', sourceOf('shiftType'), true),
      choice('inTime', 'In Time', sourceOf('inTime')),
      choice('outTime', 'Out Time', sourceOf('outTime')),
    ],
    timesOf: (code) => shiftAt(recordOf(row), code),
    values: clone({ shiftCode: shiftCode ? optionOf(shiftCode) : null, shiftType: shiftType ?? regular, inTime, outTime }),
  }
}

/** What the form begins with: the day as it is, on a free day the shift that is likely. */
function startOf(roster: Roster, row: GridRow, at: number): Shift {
  const status = roster.monthOf(row).statuses[at]!
  if (status.status !== 'unallocated') return status
  return vyxPayrollEngine.getProjectedAllocationShift(roster.month.days[at]!, recordOf(row)) ?? {}
}

/** Answers false when the times do not fit. */
export async function editDay(roster: Roster, row: GridRow, at: number, edit: Shift): Promise<boolean> {
  const day = roster.month.days[at]!
  const before = roster.monthOf(row).statuses[at]!
  const shiftCode = idOf(edit.shiftCode)
  if (!shiftCode) {
    if (before.status !== 'unallocated') setPeriod(roster, row, setDays(periodOf(row), day, day, null))
    return true
  }
  const shift: Shift = { shiftCode, shiftType: edit.shiftType ?? regular, ...timesOf(roster, row, at, edit, shiftCode) }
  const stored: Shift = { ...before, ...(hasTimesOfShift(before) && { inTime: null, outTime: null }) }
  if (before.status !== 'unallocated' && !vyxPayrollEngine.isAllocationChanged(stored, shift)) return true
  if (vyxPayrollEngine.isAllocationInShiftTime(shiftAt(recordOf(row), shiftCode), shift)) {
    setPeriod(roster, row, setDays(periodOf(row), day, lastDayFor(row, day), shift))
    return true
  }
  const cell = roster.grid.getFocusedCell()
  await afterKey()
  await roster.grid.folder.services.dialogs.showAlert({ message: 'inTime/outTime must be in range of shift time' })
  roster.grid.setFocusedCell(cell)
  return false
}

/** Who sets up a row says by its first day in which shift the guard works. Nothing for a run without an end. */
function lastDayFor(row: GridRow, day: Date): Date | null {
  const [first] = isNew(row) ? periodOf(row) : []
  if (!first?.min || timeOf(first.min) !== day.getTime()) return day
  return first.max ? new Date(timeOf(first.max)) : null
}

const hasTimesOfShift = ({ inTime, outTime, shiftInTime, shiftOutTime }: Shift & { shiftInTime?: Select; shiftOutTime?: Select }) =>
  isObjectValueEquals(inTime, shiftInTime) && isObjectValueEquals(outTime, shiftOutTime)

/** Nothing stands for the times of the shift. Another shift brings its own, unless times were chosen with it. */
function timesOf(roster: Roster, row: GridRow, at: number, edit: Shift, shiftCode: string): Pick<Shift, 'inTime' | 'outTime'> {
  const hasTimes = (times: Shift | undefined) =>
    times !== undefined && isObjectValueEquals(edit.inTime, times.inTime) && isObjectValueEquals(edit.outTime, times.outTime)
  const start = startOf(roster, row, at)
  const isOther = start.shiftCode !== shiftCode
  const isPlain = (isOther && hasTimes(start)) || hasTimes(shiftAt(recordOf(row), shiftCode) as Shift | undefined)
  return isPlain ? { inTime: null, outTime: null } : { inTime: edit.inTime || null, outTime: edit.outTime || null }
}
