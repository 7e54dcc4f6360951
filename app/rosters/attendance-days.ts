/** One day of attendance: its form, and what is stored for it. The pay engine works out the hours. */

import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import type { GridRow } from 'app/grid/customizations'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import type { AttendanceDay, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { choice, optionOf } from './allocation-days'
import type { CellForm } from './cell-form'
import { type CustomerShift, getContractShifts, shiftAt } from './day-status'
import type { Roster } from './roster'
import { afterKey, recordOf } from './rows'

/** What one edit gives a day. What is missing stays as it is. */
export interface AttendanceInput {
  attType?: string | null
  shiftType?: string | null
  shiftCode?: string | null
  workingHrs?: number | null
  overtimeHrs?: number | null
  inTime?: string | null
  outTime?: string | null
  /** Also when nothing differs. */
  forceUpdate?: boolean
  /** Somebody has looked at this very day. The server refuses it when a colleague has given a leave there meanwhile. */
  isSeen?: boolean
}

/** A day that cannot be entered so. The message is for the person. */
class RefusedDay extends Error {}

/** The options of the firm's own attendance folder. */
export function attendanceSource({ grid }: Roster, id: string): FieldDef['source'] {
  const fields = folderService(grid.folder.services, folderRef('attendance')).ask<FieldDef[]>('fields') ?? []
  return fields.find((field) => field.id === id)?.source
}

const wrapped = (id: string | null | undefined) => (id ? { id } : null)

export function attendanceForm(roster: Roster, row: GridRow, at: number): CellForm {
  const day = roster.attendance.dayOf(row, at)!
  return {
    controls: [
      choice('attType', 'Att Type', attendanceSource(roster, 'attendanceType'), true),
      choice('shiftType', 'Shift Type', attendanceSource(roster, 'shiftType'), true),
      choice('shiftCode', 'Shift Code', { data: getContractShifts(recordOf(row), roster.contractOf(row)).map(optionOf) }, true),
      { id: 'workingHrs', label: 'Working Hrs', type: 'number' },
      { id: 'overtimeHrs', label: 'Overtime Hrs', type: 'number' },
      choice('inTime', 'In Time', attendanceSource(roster, 'inTime')),
      choice('outTime', 'Out Time', attendanceSource(roster, 'outTime')),
    ],
    timesOf: (code) => shiftAt(recordOf(row), code),
    values: {
      attType: wrapped(day.attType),
      shiftType: wrapped(day.shiftType),
      shiftCode: day.shiftCode ? optionOf(day.shiftCode) : null,
      workingHrs: day.workingHrs,
      overtimeHrs: day.overtimeHrs,
      inTime: wrapped(day.inTime),
      outTime: wrapped(day.outTime),
    },
  }
}

/** A leave is changed in its own folder. */
export function canEditAttendance(roster: Roster, row: GridRow, at: number): boolean {
  const day = roster.attendance.dayOf(row, at)
  return day !== undefined && day.alcRecId != null && day.leaveRecId == null
}

export function editAttendance(roster: Roster, row: GridRow, at: number, edit: Record<string, unknown>): Promise<boolean> {
  const ids = Object.fromEntries(['attType', 'shiftType', 'shiftCode', 'inTime', 'outTime'].map((key) => [key, idOf(edit[key])]))
  const hours = { workingHrs: numberOf(edit.workingHrs), overtimeHrs: numberOf(edit.overtimeHrs) }
  return changeDays(roster, row, () => {
    const isApplied = updateAttDay(roster, row, roster.attendance.dayOf(row, at), { ...ids, ...hours, isSeen: true })
    if (isApplied) keepWorkedRestDays(roster, row)
    return isApplied
  })
}

const numberOf = (value: unknown) => ((value ?? '') === '' ? null : Number(value))

/** Runs a change of a row's days, and computes its sheet once afterwards. Answers false when it was refused. */
export async function changeDays(roster: Roster, row: GridRow, work: () => boolean): Promise<boolean> {
  const { grid } = roster
  try {
    if (!work()) return true
    row.state.refused = undefined
    if (grid.trackChanges) grid.markRow(row)
    roster.attendance.recalcAttSheet([row])
    return true
  } catch (refusal) {
    if (!(refusal instanceof RefusedDay)) throw refusal
    roster.attendance.recalcAttSheet([row])
    const cell = grid.getFocusedCell()
    await afterKey()
    await grid.folder.services.dialogs.showAlert(refusal)
    grid.setFocusedCell(cell)
    return false
  }
}

/** A rest day that counts as worked only by the policy would change with the days around it. */
function keepWorkedRestDays(roster: Roster, row: GridRow) {
  for (const day of Object.values(roster.attendance.getAttSheet(row)?.days ?? {})) {
    const isWorkedByPolicy = day.attRecId == null && day.attType === 'P' && day.projectedAttType !== 'P'
    const { attType, shiftType, shiftCode, workingHrs, overtimeHrs } = day
    if (isWorkedByPolicy) updateAttDay(roster, row, day, { attType, shiftType, shiftCode, workingHrs, overtimeHrs, forceUpdate: true })
  }
}

/** Answers whether there was anything to change. */
export function updateAttDay(roster: Roster, row: GridRow, day: AttendanceDay | undefined, input: AttendanceInput): boolean {
  const { attType, shiftCode } = input
  if (!day || !attType || !shiftCode) return false
  const hours = { workingHrs: input.workingHrs ?? day.workingHrs, overtimeHrs: input.overtimeHrs ?? day.overtimeHrs }
  if (!input.forceUpdate && !vyxPayrollEngine.isAttendanceChanged(day, { ...input, ...hours })) return false
  const shiftType = input.shiftType || day.shiftType
  const times = attType === 'P' ? timesOf(row, day, input, shiftCode) : { inTime: null, outTime: null }
  Object.assign(day, { attType, shiftCode, shiftType, ...times })
  generateAttendanceUpdateTxn(roster, row, day, input.isSeen)
  return true
}

type Times = Pick<AttendanceDay, 'inTime' | 'outTime'>

/** Hours win over times. */
function timesOf(row: GridRow, day: AttendanceDay, input: AttendanceInput, shiftCode: string): Times {
  const differs = (key: 'workingHrs' | 'overtimeHrs' | 'inTime' | 'outTime') => input[key] != null && input[key] !== day[key]
  if (differs('workingHrs') || differs('overtimeHrs')) return timesForHours(row, input, shiftCode)
  if (differs('inTime') || differs('outTime')) return { inTime: input.inTime || null, outTime: input.outTime || null }
  return { inTime: day.inTime, outTime: day.outTime }
}

function timesForHours(row: GridRow, input: AttendanceInput, shiftCode: string): Times {
  const [working, overtime] = [input.workingHrs ?? 0, input.overtimeHrs ?? 0]
  const isPossible = working >= 0 && overtime >= 0 && working + overtime > 0 && working + overtime <= 24
  if (!isPossible) throw new RefusedDay('A present day has more than 0 and at most 24 hours.')
  const shift = shiftWithTimes(row, shiftCode)
  return input.shiftType === 'regular'
    ? vyxPayrollEngine.getInAndOutTimeForShift(shift as never, working, overtime)
    : vyxPayrollEngine.getInAndOutTimeForShift(shift as never, working + overtime, 0)
}

export function shiftWithTimes(row: GridRow, shiftCode: string): CustomerShift {
  const shift = shiftAt(recordOf(row), shiftCode)
  if (shift?.inTime && shift.outTime) return shift
  throw new RefusedDay(`Shift ${shiftCode} has no times at ${valuesOf(recordOf(row)).locationCode}.`)
}

/** An empty value lets the engine take that of the allocation, so what equals it is not stored. */
function generateAttendanceUpdateTxn(roster: Roster, row: GridRow, day: AttendanceDay, isSeen = false) {
  const { attendance, grid } = roster
  const { ref, services, businessId } = grid.folder
  const { vyxTxnQueueService: queue } = services
  const { attType, shiftCode } = day
  const isAllocated = shiftCode === day.alcShiftCode
  const usual = isAllocated ? [day.alcInTime, day.alcOutTime] : [day.shiftInTime, day.shiftOutTime]
  const hasUsualTimes = (day.inTime ?? null) === (usual[0] ?? null) && (day.outTime ?? null) === (usual[1] ?? null)
  const values = {
    attendanceType: attType,
    shiftType: day.shiftType === day.alcShiftType ? null : (day.shiftType ?? null),
    shiftCode,
    inTime: hasUsualTimes ? null : day.inTime,
    outTime: hasUsualTimes ? null : day.outTime,
  }
  const folder = { doctypeId: 'attendance', ...(ref.businessId && { targetBusinessId: businessId }) }
  const before = day.attRecId == null ? undefined : attendance.attRowOf(row, day.dtString)
  const { employeeId, contractId, designation, locationCode } = valuesOf(recordOf(row))
  const place = { employeeId, contractId, designation, locationCode, attendanceExceptionType: 'dailyAttendance' }
  // What the day was for whoever enters it: a colleague may have entered something else since.
  const { attendanceType, inTime, outTime } = valuesOf(before)
  const known = Object.entries({ attendanceType, inTime, outTime }).map(([key, value]) => [key, idOf<unknown>(value) ?? null])
  const told = { attributes: { customFields: Object.fromEntries(known) } }
  const seen = isSeen && { showedNoLeave: true }
  if (day.attRecId == null) {
    day.attRecId = queue.newRowId()
    const ids = Object.fromEntries(
      Object.entries({ employeeId, contractId, designation }).map(([key, picked]) => [key, [idOf<unknown>(picked)]]),
    )
    const userInput = {
      txnDate: day.dtString,
      type: 'attendance',
      attributes: { customFields: { ...place, ...ids, ...values } },
      before: told,
      ...seen,
    }
    queue.addToTxnQueue({ txnId: 'create', ...folder, id: day.attRecId, userInput }, grid.view.name)
  } else {
    const isChanged = attendance.isChanged(day.attRecId)
    const userInput = { type: 'attendance', attributes: { customFields: values }, ...(!isChanged && { before: told }), ...seen }
    queue.addToTxnQueue({ txnId: 'edit', ...folder, id: day.attRecId, userInput }, grid.view.name)
  }
  const customFields = { ...place, ...valuesOf(before), ...values }
  attendance.keepAttRow(row, day.dtString, {
    id: day.attRecId,
    txnDate: day.dtString,
    type: 'attendance',
    attributes: { customFields },
  } as StoredRow)
}
