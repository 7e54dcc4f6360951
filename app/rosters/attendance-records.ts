import type { RecordId, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

/** The attendance of each place by its day, and the leaves of each guard. What was changed here stays until it has been saved. */
export function createAttendanceRecords() {
  const attRows = new Map<string, Map<string, StoredRow>>()
  const leaveRows = new Map<string, Map<RecordId, StoredRow>>()
  const changed = new Set<RecordId>()
  /** What the server has of changed days, by the id. */
  const stored = new Map<RecordId, StoredRow>()

  return {
    attRowOf: (place: string, day: string) => attRows.get(place)?.get(day),
    attRowsAt: (place: string) => [...(attRows.get(place)?.values() ?? [])],
    leavesOf: (guard: string) => [...(leaveRows.get(guard)?.values() ?? [])],
    isChanged: (id: RecordId | null | undefined) => id != null && changed.has(id),
    /** Of each changed record of a day: the place by the id. */
    changedPlaces() {
      const places = new Map<string, string>()
      for (const [place, held] of attRows) for (const { id } of held.values()) if (changed.has(id!)) places.set(String(id), place)
      return places
    },

    keepAttRow(place: string, day: string, record: StoredRow) {
      const before = daysAt(place).get(day)
      if (before && !changed.has(before.id!)) stored.set(before.id!, before)
      changed.add(record.id!)
      daysAt(place).set(day, record)
    },
    /** The day is again as the server has it. */
    dropAttRow(place: string, day: string) {
      const id = daysAt(place).get(day)!.id!
      const before = stored.get(id)
      forget(id)
      if (before) daysAt(place).set(day, before)
      else daysAt(place).delete(day)
    },
    keepLeave(guard: RecordId | undefined, leave: StoredRow) {
      changed.add(leave.id!)
      leavesBy(guard).set(leave.id!, leave)
    },
    dropLeave(guard: RecordId | undefined, id: RecordId) {
      forget(id)
      leavesBy(guard).delete(id)
    },

    /** All that the server has for these days. */
    receiveAttRows(place: string, days: readonly Date[], received: StoredRow[]) {
      const held = daysAt(place)
      const isOpen = (day: string) => !changed.has(held.get(day)?.id ?? '')
      for (const day of days) if (isOpen(day.toISOString())) held.delete(day.toISOString())
      for (const record of received.filter(isDaily)) {
        if (isOpen(dayKey(record))) held.set(dayKey(record), record)
        else if (stored.has(record.id!)) stored.set(record.id!, record)
      }
    },
    receiveLeaves(guard: RecordId | undefined, received: StoredRow[]) {
      const leaves = leavesBy(guard)
      for (const leave of leaves.keys()) if (!changed.has(leave)) leaves.delete(leave)
      for (const leave of received) leaves.set(leave.id!, leave)
    },

    /** A saved record takes the place of the one that was made here, unless that was changed again meanwhile. */
    storeAttRow(place: string, from: RecordId, record: StoredRow, isChangedAgain: boolean) {
      const held = daysAt(place)
      const entry = [...held].find(([, { id }]) => id === from)
      if (!entry) return
      const [day, local] = entry
      forget(from)
      if (isChangedAgain) {
        changed.add(record.id!)
        stored.set(record.id!, record)
      }
      held.set(day, isChangedAgain ? { ...local, id: record.id } : record)
    },
    storeLeave(guard: string, temporary: RecordId, record: StoredRow) {
      const leaves = leavesBy(guard)
      leaves.delete(temporary)
      leaves.set(record.id!, record)
      changed.delete(temporary)
    },

    discard() {
      for (const held of [attRows, leaveRows, changed, stored]) held.clear()
    },
  }

  function forget(id: RecordId) {
    changed.delete(id)
    stored.delete(id)
  }

  function daysAt(place: string): Map<string, StoredRow> {
    const held = attRows.get(place) ?? new Map()
    attRows.set(place, held)
    return held
  }

  function leavesBy(guard: RecordId | undefined): Map<RecordId, StoredRow> {
    const held = leaveRows.get(String(guard)) ?? new Map()
    leaveRows.set(String(guard), held)
    return held
  }
}

const dayKey = ({ txnDate, txn_date }: StoredRow) => new Date((txnDate ?? txn_date) as string).toISOString()

/** Records without a kind are older ones of a day. */
const isDaily = (record: StoredRow) => (idOf(valuesOf(record).attendanceExceptionType) || 'dailyAttendance') !== 'monthlyAttendance'
