/**
 * The attendance and the leaves of the month shown, and the sheets that the pay engine makes of them. Rows of one guard at one
 * site in one designation share their attendance; a leave counts in all rows of the guard.
 */

import { folderRef, inFolder } from 'app/data/folder-ref'
import { readTimeout } from 'app/data/http'
import type { QueuedTxn } from 'app/data/txn-queue'
import type { GridRow } from 'app/grid/customizations'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { customerOf } from 'core/utils/vyx-payroll-engine/customer-shifts'
import type { AttendanceDay, AttendanceSheet, RecordId, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { createAttendanceRecords } from './attendance-records'
import { neighbourFolder } from './constraints'
import { type HrsAndDays, noHours } from './day-status'
import type { Roster, RosterMonth } from './roster'
import { isNew, placeOf, recordOf } from './rows'

export interface AttendanceBook {
  /** Asks for what is missing in the month shown. Rejects when the answer does not come. */
  load(): Promise<void>
  /** Asks for what colleagues have planned and entered meanwhile. What is shown stays until it has come. */
  renew(): void
  isWaiting(row: GridRow): boolean
  getAttSheet(row: GridRow): AttendanceSheet | undefined
  dayOf(row: GridRow, at: number): AttendanceDay | undefined
  monthOf(row: GridRow): { hours: readonly number[]; total: HrsAndDays }
  /** Makes the sheets of these rows anew, and of those that share their records. */
  recalcAttSheet(rows: readonly GridRow[]): void
  rowsOfGuard(guard: RecordId | undefined): readonly GridRow[]
  attRowOf(row: GridRow, day: string): StoredRow | undefined
  /** An unsaved record of a day, or a leave. */
  keepAttRow(row: GridRow, day: string, record: StoredRow): void
  keepLeave(guard: RecordId, leave: StoredRow): void
  /** Drops what is not saved of a day: the leave over it, which ends on all its days, else its attendance. */
  takeBack(row: GridRow, at: number): void
  isChanged(id: RecordId | null | undefined): boolean
  forgetMonth(): void
  discard(): void
}

interface Answer {
  id: number
  attRows: StoredRow[]
  leaveRows: StoredRow[]
}

/** Beyond this the page takes a breath. */
const rowsAtOnce = 1000

const placeKey = (row: GridRow) => JSON.stringify(Object.values(placeOf(row)))

export function createAttendance(roster: Roster): AttendanceBook {
  const { grid } = roster
  const { services, ref } = grid.folder
  const { events, http, vyxRowset, vyxTxnQueueService: queue } = services
  const records = createAttendanceRecords()
  /** Places whose records of the month shown are here, and those that are asked for. */
  const received = new Set<string>()
  const requested = new Set<string>()
  const sheets = new Map<GridRow, AttendanceSheet>()
  const shares = new WeakMap<AttendanceSheet, { hours: number[]; total: HrsAndDays }>()
  /** The list was fetched anew, so what colleagues have entered is asked for as well. */
  let isOutdated = false
  /** The list is on its way, and what colleagues have entered is asked for beside it. */
  let isRenewed = false
  let known: { rows: readonly GridRow[]; byPlace: Map<string, GridRow[]>; byGuard: Map<string, GridRow[]> } | undefined

  grid.onLeave(events.on('changesAnswered', ({ txnQueue, rows }) => follow(txnQueue, rows as (StoredRow | null)[])))
  grid.onLeave(events.on('vyxRowsetUpdated', ({ name, action, data }) => isShown(name) && action === 'update' && followPlan(data?.id)))
  grid.onLeave(events.on('vyxRowsetRefreshed', ({ name }) => followRefresh(name)))

  const book: AttendanceBook = {
    load,
    renew() {
      isOutdated = true
      isRenewed = true
      roster.basisLoaded = undefined
      void vyxRowset.updateRowset(grid.view.name, 'reload')
      void grid.loadAdditionalData()
    },
    isWaiting: (row) => requested.has(placeKey(row)) && !received.has(placeKey(row)) && isAsked(row),
    getAttSheet: (row) => sheets.get(row),
    dayOf: (row, at) => sheets.get(row)?.days[roster.month.days[at]!.toISOString()],
    monthOf(row) {
      const sheet = sheets.get(row)
      if (!sheet) return { hours: [], total: noHours() }
      const share = shares.get(sheet) ?? shareOf(sheet)
      shares.set(sheet, share)
      return share
    },
    recalcAttSheet(rows) {
      const sharing = rowsAt(new Set(rows.map(placeKey)))
      makeSheets(sharing)
      grid.refreshGridCells(sharing)
      grid.recalcAgg(sharing)
    },
    rowsOfGuard: (guard) => index().byGuard.get(String(guard)) ?? [],
    attRowOf: (row, day) => records.attRowOf(placeKey(row), day),
    keepAttRow: (row, day, record) => records.keepAttRow(placeKey(row), day, record),
    keepLeave: records.keepLeave,
    takeBack,
    isChanged: records.isChanged,
    forgetMonth() {
      for (const places of [received, requested, sheets]) places.clear()
    },
    discard() {
      records.discard()
      book.forgetMonth()
    },
  }
  return book

  function takeBack(row: GridRow, at: number) {
    const day = roster.month.days[at]!.toISOString()
    const { guard } = placeOf(row)
    const leave = book.dayOf(row, at)?.leaveRecId
    const isLeave = records.isChanged(leave)
    const id = isLeave ? leave : book.attRowOf(row, day)?.id
    if (id == null || !records.isChanged(id)) return
    const folder = { doctypeId: isLeave ? 'leaves' : 'attendance', ...(ref.businessId && { targetBusinessId: ref.businessId }) }
    queue.putInTxnQueue({ txnId: 'edit', ...folder, id, userInput: {} }, grid.view.name)
    // It is on its way, or its answer was lost.
    if (queue.getTxnQueue().some((txn) => txn.id === id && txn.list === grid.view.name))
      return services.dialogs.showNotice('This may be saved already. Press "Save" first.')
    if (isLeave) records.dropLeave(guard, id)
    else records.dropAttRow(placeKey(row), day)
    const touched = isLeave ? book.rowsOfGuard(guard) : [row]
    for (const each of touched) each.state.refused = undefined
    book.recalcAttSheet(touched)
  }

  /** Rows by what they share. Nobody moves a row to another place while attendance is shown. */
  function index() {
    if (known?.rows === grid.rows) return known
    known = { rows: grid.rows, byPlace: new Map(), byGuard: new Map() }
    for (const row of grid.rows) {
      const keys = [[known.byPlace, placeKey(row)] as const, [known.byGuard, String(placeOf(row).guard)] as const]
      for (const [map, key] of keys) map.set(key, [...(map.get(key) ?? []), row])
    }
    return known
  }

  function rowsAt(places: Iterable<string>): GridRow[] {
    return [...places].flatMap((place) => index().byPlace.get(place) ?? [])
  }

  function isShown(list: string): boolean {
    return list === grid.view.name && roster.currentView === 'attendance'
  }

  function followRefresh(list: string) {
    if (list !== grid.view.name) return
    isOutdated ||= !isRenewed
    isRenewed = false
    if (isShown(list)) void grid.loadAdditionalData()
  }

  /** The days on which a guard is allocated may have changed. */
  function followPlan(id: unknown) {
    const row = grid.getRowById(id as RecordId)
    if (row) queueMicrotask(() => book.recalcAttSheet([row]))
  }

  function isAsked(row: GridRow): boolean {
    return !isNew(row) && roster.hasDaysInMonth(row)
  }

  async function load() {
    const { month } = roster
    known = undefined
    const rows = grid.rows.filter(isAsked)
    // Since the last time the plan may have changed, also of guards who have no days any more.
    await makeSheetsInSlices(grid.rows.filter((row) => received.has(placeKey(row))))
    const missing = new Map(rows.map((row) => [placeKey(row), row]))
    for (const place of isOutdated ? [] : [...received, ...requested]) missing.delete(place)
    isOutdated = false
    if (missing.size === 0) return
    for (const place of missing.keys()) requested.add(place)
    grid.refreshGridCells(rows)
    const alcIds = [...missing.values()].map(({ id }) => id)
    const userInput = { id: alcIds[0], alcIds, month: month.month, year: month.year }
    const request = { ...inFolder(ref), txnId: 'attendanceAndLeaves', id: alcIds[0], userInput }
    try {
      const answers = await http.post<Answer[]>('/txn/apply', request, { timeout: readTimeout })
      if (month === roster.month) await receive(Array.isArray(answers) ? answers : [], month)
    } catch (failure) {
      if (month !== roster.month) return
      for (const place of missing.keys()) requested.delete(place)
      isOutdated = true
      grid.refreshGridCells(rows)
      throw failure
    }
  }

  async function receive(answers: Answer[], { days }: RosterMonth) {
    const arrived: string[] = []
    for (const { id, attRows = [], leaveRows = [] } of answers) {
      const row = grid.getRowById(id)
      if (!row) continue
      const place = placeKey(row)
      records.receiveAttRows(place, days, attRows)
      records.receiveLeaves(placeOf(row).guard, leaveRows)
      arrived.push(place)
    }
    for (const place of arrived) {
      received.add(place)
      requested.delete(place)
    }
    await makeSheetsInSlices(rowsAt(new Set(arrived)))
  }

  async function makeSheetsInSlices(rows: GridRow[]) {
    const { month } = roster
    for (let from = 0; from < rows.length; from += rowsAtOnce) {
      if (from > 0) await new Promise((resolve) => setTimeout(resolve))
      if (month !== roster.month) return
      makeSheets(rows.slice(from, from + rowsAtOnce))
    }
    if (rows.length === 0) return
    grid.refreshGridCells(rows)
    grid.recalcAgg()
  }

  /** One call for all rows of a contract, with the records of these rows alone. */
  function makeSheets(rows: readonly GridRow[]) {
    const byContract = new Map<unknown, GridRow[]>()
    for (const row of rows) {
      sheets.delete(row)
      const { contract } = placeOf(row)
      if (contract === undefined || !isAsked(row) || !received.has(placeKey(row))) continue
      byContract.set(contract, [...(byContract.get(contract) ?? []), row])
    }
    for (const own of byContract.values()) makeSheetsOfContract(own)
  }

  function makeSheetsOfContract(rows: GridRow[]) {
    const [first] = rows as [GridRow]
    const places = new Set(rows.map(placeKey))
    const guards = new Set(rows.map((row) => String(placeOf(row).guard)))
    const made = vyxPayrollEngine.getAttendanceSheet({
      month: roster.month.month,
      year: roster.month.year,
      timezone: roster.timezone,
      businessRow: roster.calendar.businessRow,
      holidays: roster.calendar.holidays,
      contractRow: firstPicked(valuesOf(recordOf(first)).contractId),
      customerRow: customerOf(valuesOf(recordOf(first))),
      alcRows: rows.map(recordOf),
      attRows: [...places].flatMap(records.attRowsAt),
      leaveRows: [...guards].flatMap(records.leavesOf),
    })
    const byId = new Map(rows.map((row) => [String(row.id), row]))
    for (const sheet of made) {
      const day = Object.values(sheet.days).find(({ alcRecId }) => alcRecId != null)
      const row = byId.get(String(day?.alcRecId))
      if (row) sheets.set(row, sheet)
    }
  }

  /** After a save: takes over what was stored, and why the rest was refused. */
  function follow(txns: QueuedTxn[], answers: (StoredRow | null)[]) {
    const own = txns.flatMap((txn, at) => {
      const isOwn = txn.list === grid.view.name && ['attendance', 'leaves'].includes(folderRef(txn.doctypeId).doctypeId)
      return isOwn ? [{ txn, record: answers[at] }] : []
    })
    if (own.length === 0) return
    const waiting = new Map(queue.getTxnQueue().map((txn) => [String(txn.id), txn]))
    const places = records.changedPlaces()
    const touched = new Set<string>()
    const guards = new Set<string>()
    for (const { txn, record } of own) {
      const isLeave = txn.doctypeId === 'leaves'
      const place = places.get(String(txn.id))
      const guard = String(idOf(valuesOf(txn.userInput).employeeId))
      if (place) touched.add(place)
      if (isLeave) guards.add(guard)
      if (!record) refuse(place, isLeave ? guard : undefined, waiting.get(String(txn.id))?.error)
      else if (isLeave) records.storeLeave(guard, txn.id, record)
      else if (place) records.storeAttRow(place, txn.id, record, waiting.has(String(record.id)))
    }
    const rows = [...new Set([...rowsAt(touched), ...[...guards].flatMap((guard) => book.rowsOfGuard(guard))])]
    makeSheets(rows)
    grid.refreshGridCells(rows)
    grid.recalcAgg()
    if (own.every(({ record }) => record)) return
    // A colleague may have entered something there.
    isOutdated = true
    if (roster.currentView === 'attendance') void grid.loadAdditionalData()
  }

  function refuse(place: string | undefined, guard: string | undefined, reason: string | undefined) {
    const rows = guard === undefined ? rowsAt(place ? [place] : []) : book.rowsOfGuard(guard)
    for (const row of rows) row.state.refused = reason
  }

  function shareOf(sheet: AttendanceSheet) {
    const { workingHrs, workingDays, overtimeHrs, overtimeDays, days } = sheet
    return {
      hours: Object.values(days).map((day) => (day.attType === 'P' ? day.workingHrs + day.overtimeHrs : 0)),
      total: { regular: { hrs: workingHrs, days: workingDays }, overtime: { hrs: overtimeHrs, days: overtimeDays } },
    }
  }
}

export const mayEnter = (roster: Roster, doctypeId: 'attendance' | 'leaves') =>
  neighbourFolder(roster.grid, doctypeId)
    .permittedTxns()
    .some(({ id }) => id === 'create')
