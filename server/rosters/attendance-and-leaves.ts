/** What happened in a month to the guards of some allocations, for the roster. */
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Db } from 'server/db'
import { payMonth } from 'server/payroll'
import { endOfMonth, startOfDay, startOfMonth } from 'server/records/dates'
import type { Folder } from 'server/records/folder'
import { visibleRows } from 'server/records/list'
import { createRecords } from 'server/records/records'
import { rightOn, ruleCondition } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import type { TxnRun } from 'server/txns/txn-run'
import { placeKey } from './attendance-days'

type Values = Record<string, unknown>

interface Entry {
  id: unknown
  attRows: object[]
  leaveRows: object[]
}

/**
 * One entry for each id that was asked. Those that the caller may not see, or that a colleague has just deleted, have empty
 * lists. No right on attendance or leaves is needed.
 */
export async function attendanceAndLeaves(txn: TxnRun): Promise<StoredRecord[]> {
  const { ids, input, folder, db } = txn
  const month = payMonth(input.month, input.year)
  const asked = Array.isArray(input.alcIds) ? input.alcIds : ids
  const allocations = new Map((await readAllocations(txn, asked)).map((row) => [row.id, valuesOf(row)]))
  const employees = [...new Set([...allocations.values()].flatMap(({ employeeId }) => employeeOf(employeeId) ?? []))]
  const span = [
    startOfMonth(month.month, month.year, folder.values.timezone)!,
    endOfMonth(month.month, month.year, folder.values.timezone)!,
  ]
  const attendance = await readAttendance(db, folder, span, employees)
  const leaves = await readLeaves(db, folder, span, employees)
  const entries = asked.map((id): Entry => {
    const values = allocations.get(Number(id))
    const days = values && attendance.get(placeKey(values))
    const employee = employeeOf(values?.employeeId)
    return { id, attRows: days ? [...days.values()] : [], leaveRows: (employee && leaves.get(employee)) || [] }
  })
  return entries as unknown as StoredRecord[]
}

function employeeOf(picked: unknown): string | undefined {
  const id = idOf(picked)
  return id === undefined ? undefined : String(id)
}

async function readAllocations({ system, db, session, folder, plan }: TxnRun, asked: unknown[]): Promise<RecordRow[]> {
  const { doctypes } = system
  const right = ruleCondition(doctypes, folder.args, folder.id, plan.txnId)
  if (right === false) {
    const reason = `You may not see attendance. An administrator can give you the right "${plan.label}" in "${folder.label}".`
    throw new Refusal(403, reason)
  }
  const ids = [...new Set(asked.map(Number))].filter(Number.isSafeInteger)
  if (!ids.length) return []
  const rows = (await visibleRows({ ...system, db }, session, folder, ids)).map(({ row }) => row)
  if (right === true) return rows
  const records = createRecords(doctypes, folder.args, { db })
  await records.follow(folder, rows)
  const mayRun = rightOn(doctypes, folder.args, folder.id, plan.txnId)
  return rows.filter((row) => mayRun(records.whole(folder, row)))
}

/** The newest record of each day, by place and guard. */
async function readAttendance(db: Db, { ownerBusinessId, values }: Folder, span: string[], employees: string[]) {
  const found = await db.rows<{ id: number; txnDate: Date; fields: Values }>(
    `select id, txn_date as "txnDate", attributes -> 'customFields' as fields from applications.docs
     where owner_business_id = $1 and type = 'attendance' and deleted_at is null and txn_date between $2 and $3
       and attributes #>> '{customFields,employeeId,0}' = any($4::text[])
       and attributes #>> '{customFields,attendanceExceptionType}' is distinct from 'monthlyAttendance'
     order by id`,
    [ownerBusinessId, ...span, employees],
  )
  const places = new Map<string, Map<string, object>>()
  for (const { id, txnDate, fields } of found) {
    const key = placeKey(fields)
    const day = startOfDay(new Date(txnDate), values.timezone)!
    const days = places.get(key) ?? new Map<string, object>()
    places.set(key, days)
    days.set(day, { id, type: 'attendance', txnDate: day, attributes: { customFields: attendanceValues(fields) } })
  }
  return places
}

function attendanceValues({ employeeId, contractId, designation, locationCode, shiftCode = null, ...fields }: Values) {
  const option = (id: string) => (fields[id] ? { id: fields[id] } : null)
  return {
    attendanceExceptionType: 'dailyAttendance',
    attendanceType: option('attendanceType'),
    shiftType: option('shiftType'),
    shiftCode,
    inTime: option('inTime'),
    outTime: option('outTime'),
    employeeId,
    contractId,
    designation,
    locationCode,
  }
}

/** Approved ones, by guard. The form asks for times, so a leave may begin in the morning of its first day. */
async function readLeaves(db: Db, { ownerBusinessId, values }: Folder, span: string[], employees: string[]) {
  const found = await db.rows<{ id: number; fields: Values & { leavePeriod: { min: string } } }>(
    `select id, attributes -> 'customFields' as fields from applications.docs
     where owner_business_id = $1 and type = 'leaves' and deleted_at is null
       and attributes #>> '{customFields,employeeId,0}' = any($4::text[])
       and attributes #>> '{customFields,leaveStatus}' = 'approved'
       and (attributes #>> '{customFields,leavePeriod,min}') collate "C" <= $3
       and coalesce((attributes #>> '{customFields,leavePeriod,max}') collate "C" >= $2, true)
     order by id`,
    [ownerBusinessId, ...span, employees],
  )
  const leaves = new Map<string, object[]>()
  for (const { id, fields } of found) {
    const { employeeId, leaveType = 'LWP', leaveStatus } = fields
    const leavePeriod = { ...fields.leavePeriod, min: startOfDay(fields.leavePeriod.min, values.timezone) }
    const row = { id, type: 'leaves', attributes: { customFields: { employeeId, leaveType, leaveStatus, leavePeriod } } }
    const employee = employeeOf(employeeId)!
    leaves.set(employee, [...(leaves.get(employee) ?? []), row])
  }
  return leaves
}
