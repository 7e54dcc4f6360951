/** The totals of a guard's month, entered at once and spread over his days. */

import type { GridRow } from 'app/grid/customizations'
import type { AttendanceDay, AttendanceSheet } from 'core/utils/vyx-payroll-engine/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isEqual } from 'core/utils/vyx-utility/objects'
import { idOf } from 'core/utils/vyx-utility/record-values'
import { choice, optionOf } from './allocation-days'
import { type AttendanceInput, attendanceSource, changeDays, shiftWithTimes, updateAttDay } from './attendance-days'
import type { CellForm } from './cell-form'
import { getContractShifts } from './day-status'
import type { Roster } from './roster'
import { afterKey, recordOf } from './rows'

interface MonthTotals {
  totalPresents: number
  totalOvertimeHrs: number
  /** Half of the hours of a shift when nothing is said. */
  maxOvertimePerDay?: number | null
  shiftType: string
  shiftCode: string
}

type DayChange = AttendanceInput & { day: AttendanceDay }

const daysOf = (sheet: AttendanceSheet) => Object.values(sheet.days)

export function totalsForm(roster: Roster, row: GridRow): CellForm {
  const sheet = roster.attendance.getAttSheet(row)!
  const first = daysOf(sheet).find(({ shiftCode }) => shiftCode)
  const perDay = daysOf(sheet)[0]!.overtimeHrs || sheet.workingHrs / sheet.workingDays / 2
  return {
    controls: [
      { id: 'totalPresents', label: 'P ', type: 'number' },
      { id: 'totalOvertimeHrs', label: 'OT ', type: 'number' },
      { id: 'maxOvertimePerDay', label: 'OT/Day', type: 'number' },
      choice('shiftType', 'Shift Type', attendanceSource(roster, 'shiftType')),
      choice('shiftCode', 'Shift', { data: getContractShifts(recordOf(row), roster.contractOf(row)).map(optionOf) }),
    ],
    values: {
      totalPresents: sheet.workingDays,
      totalOvertimeHrs: sheet.overtimeHrs,
      maxOvertimePerDay: Number.isFinite(perDay) ? perDay : null,
      shiftType: first?.shiftType ? { id: first.shiftType } : null,
      shiftCode: first ? optionOf(first.shiftCode!) : null,
    },
  }
}

const plain = (values: Record<string, unknown>) =>
  Object.fromEntries(
    ['totalPresents', 'totalOvertimeHrs', 'maxOvertimePerDay', 'shiftType', 'shiftCode'].map((key) => [key, idOf(values[key]) ?? null]),
  )

/** Answers false when it was refused. */
export async function editTotals(roster: Roster, row: GridRow, given: Record<string, unknown>): Promise<boolean> {
  const { dialogs } = roster.grid.folder.services
  const sheet = roster.attendance.getAttSheet(row)
  if (!sheet) return true
  const known = plain(totalsForm(roster, row).values)
  const entered = plain(given)
  // Nobody means a month of absence by an empty box.
  const values: Record<string, unknown> = { ...entered, totalPresents: entered.totalPresents ?? known.totalPresents }
  // A look at the totals rewrites nothing.
  if (isEqual(values, known)) return true
  await afterKey()
  const problem = problemOf(values)
  if (problem) {
    await dialogs.showAlert({ message: problem })
    return false
  }
  const { changes, left } = spreadTotals(sheet, values as unknown as MonthTotals)
  const isStored = changes.some(({ day }) => day.attRecId != null && !String(day.attRecId).startsWith('new'))
  const { month, year } = roster.month
  const message = `Press OK if you want to override previous attendance of employee for ${vyxUtility.getMonthName(month)},${year}`
  if (isStored && !(await dialogs.showConfirm({ message }))) return true
  const isWorked = changes.some(({ attType }) => attType === 'P')
  const isTaken = await changeDays(roster, row, () => {
    if (isWorked) shiftWithTimes(row, String(values.shiftCode))
    return changes.map(({ day, ...input }) => updateAttDay(roster, row, day, input)).includes(true)
  })
  if (left > 0) dialogs.showNotice(`${left} overtime hours did not fit.`)
  return isTaken
}

function problemOf({ shiftType, shiftCode, maxOvertimePerDay, totalPresents }: Record<string, unknown>): string | undefined {
  const missing = [!shiftType && 'a shift type', !shiftCode && 'a shift'].filter(Boolean)
  if (missing.length > 0) return `Please choose ${missing.join(' and ')}.`
  if (Number(maxOvertimePerDay) >= 20) return 'maxOvertimePerDay cannot be 20 Hrs or more'
  return Number(totalPresents) < 0 || Number(maxOvertimePerDay) < 0 ? 'Days and hours cannot be negative.' : undefined
}

/** Rest days and holidays are kept as far as the presents leave room, then the first days are present and the last ones absent. */
export function spreadTotals(sheet: AttendanceSheet, totals: MonthTotals): { changes: DayChange[]; left: number } {
  const { totalPresents, shiftType, shiftCode } = totals
  const allocated = daysOf(sheet).filter(({ alcRecId }) => alcRecId != null)
  const isFree = ({ projectedAttType }: AttendanceDay) => projectedAttType === 'R' || projectedAttType === 'H'
  const quota = Math.min(Math.max(0, allocated.length - totalPresents), allocated.filter(isFree).length)
  const hasFourRestDays = ['daysOfMonthExceptFourRestDaysAndHolidays', 'daysOfMonthExceptFourRestDays'].includes(
    sheet.payrollDaysPolicy ?? '',
  )
  let [presents, free, rests] = [0, 0, 0]
  let left = totals.totalOvertimeHrs || 0
  const changes: DayChange[] = []
  for (const day of allocated) {
    const give = (attType: string, workingHrs = 0, overtimeHrs = 0, isNeeded = false) => {
      const isOther =
        attType !== day.attType || workingHrs !== day.workingHrs || overtimeHrs !== day.overtimeHrs || shiftCode !== day.shiftCode
      if (isNeeded || isOther) changes.push({ day, attType, shiftType, shiftCode, workingHrs, overtimeHrs, forceUpdate: true })
    }
    const isOpposed = (attType: string) => day.attType === attType && day.projectedAttType !== attType
    if (isFree(day) && free < quota) {
      free++
      if (hasFourRestDays && rests === 4) {
        give('A', 0, 0, true)
        continue
      }
      if (day.projectedAttType === 'R') rests++
      give(day.projectedAttType!)
    } else if (day.leaveRecId != null) {
      // A leave uses up no present.
    } else if (presents < totalPresents) {
      presents++
      const isRegular = shiftType === 'regular'
      const most = Math.min(totals.maxOvertimePerDay ?? day.allocationHrs / 2, 24 - day.allocationHrs)
      const overtime = isRegular ? Math.max(0, Math.min(left, most)) : day.allocationHrs
      if (isRegular) left -= overtime
      give('P', isRegular ? day.allocationHrs : 0, overtime, isOpposed('P'))
    } else give('A', 0, 0, isOpposed('A'))
  }
  return { changes, left: shiftType === 'regular' ? Number(left.toFixed(2)) : 0 }
}
