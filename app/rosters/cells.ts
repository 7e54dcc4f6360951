/** What stands in the cells of a roster. Texts of records enter as text. */
import type { GridRow } from 'app/grid/customizations'
import type { AttendanceDay } from 'core/utils/vyx-payroll-engine/records'
import { idOf } from 'core/utils/vyx-utility/record-values'
import { type AllocationStatus, formatHrsAndDays, type HrsAndDays, isFree } from './day-status'
import type { Roster } from './roster'

type Part = HTMLElement | string

function element(className: string, ...parts: Part[]): HTMLElement {
  const made = document.createElement('span')
  made.className = className
  made.append(...parts)
  return made
}

/** Fills the cell: the selection, the change and the guard's mark belong to the whole of it. */
function dayCell(roster: Roster, row: GridRow, at: number, lines: Part[]): HTMLElement {
  const { selectedCells } = roster
  const isSelected = selectedCells?.key === row.key && selectedCells.days.includes(at)
  const { attendance, currentView } = roster
  const attended = attendance.dayOf(row, at)
  const isChanged =
    currentView === 'allocation'
      ? roster.monthOf(row).changed[at]
      : attendance.isChanged(attended?.attRecId) || attendance.isChanged(attended?.leaveRecId)
  const classes = [
    'roster-day',
    roster.constraints.markOf(row),
    roster.freeDays[at] && 'free',
    isSelected && 'selected',
    isChanged && 'changed',
  ]
  return element(classes.filter(Boolean).join(' '), ...lines.map(lineOf))
}

/** The browser draws a thousand cells quicker when only long texts are cut. */
function lineOf(content: Part): HTMLElement {
  const line = element('line', content)
  line.classList.toggle('cut', line.textContent.length > 4)
  return line
}

const restBadge = (letter: string) => element('rest-badge', letter)

/** The shift, with the hours of a day that has times of its own. */
export function allocationCell(roster: Roster, row: GridRow, at: number): HTMLElement {
  const status = roster.monthOf(row).statuses[at]!
  return dayCell(roster, row, at, allocationLines(status))
}

function allocationLines(status: AllocationStatus): Part[] {
  if (isFree(status)) return []
  if (status.status !== 'allocated') return [restBadge(status.status === 'rest' ? 'R' : 'H')]
  const code = status.shiftCode || '–'
  return hasOwnTimes(status) && status.allocationHrs ? [code, `(${status.allocationHrs})`] : [code]
}

export const hasOwnTimes = ({ inTime, outTime, shiftInTime, shiftOutTime }: AllocationStatus) =>
  idOf(inTime) !== idOf(shiftInTime) || idOf(outTime) !== idOf(shiftOutTime)

export function totalCell(roster: Roster, row: GridRow, total: HrsAndDays | undefined): HTMLElement {
  const lines = formatHrsAndDays(total).split('\n').filter(Boolean)
  return element(['roster-total', roster.constraints.markOf(row)].filter(Boolean).join(' '), ...lines.map((line) => element('line', line)))
}

const clock = (time: unknown) => {
  const minutes = Number(idOf(time))
  return `${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}`
}

/** What the guard did: present on which shift, free, absent or on leave. */
export function attendanceCell(roster: Roster, row: GridRow, at: number): HTMLElement {
  const day = roster.attendance.dayOf(row, at)
  return dayCell(roster, row, at, day ? attendanceLines(day) : [])
}

function attendanceLines(day: AttendanceDay): Part[] {
  const { attType, shiftCode, workingHrs, overtimeHrs, allocationHrs } = day
  if (!attType) return []
  if (attType === 'R' || attType === 'H') return [restBadge(attType)]
  if (attType !== 'P') return [element('absent', attType, ...(day.leaveRecId != null ? [element('extent', '(F)')] : []))]
  const isOther = Boolean(shiftCode) && shiftCode !== day.alcShiftCode
  const present = element('present', 'P', element(isOther ? 'shift other' : 'shift', `(${shiftCode || '–'})`))
  const hasOwnHours = workingHrs + overtimeHrs !== allocationHrs || overtimeHrs > 0
  return hasOwnHours ? [present, `${workingHrs}+${overtimeHrs}`] : [present]
}

export function waitingCell(): HTMLElement {
  const spinner = document.createElement('ion-spinner')
  spinner.setAttribute('aria-label', 'Loading...')
  return element('roster-total', spinner)
}

/** The whole code and the times, for whoever hovers. */
export function shiftHint({
  shiftCode,
  inTime,
  outTime,
}: {
  shiftCode?: string | null
  inTime?: unknown
  outTime?: unknown
}): string | undefined {
  if (!shiftCode) return undefined
  return idOf(inTime) && idOf(outTime) ? `${shiftCode}, ${clock(inTime)} to ${clock(outTime)}` : shiftCode
}
