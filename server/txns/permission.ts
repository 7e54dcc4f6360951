/** Whether somebody may run a transaction on the records that he names. */
import type { TxnPlan } from 'core/brxl/components/txns/txn-plan'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import { isMedia } from 'server/records/file-fields'
import type { Folder } from 'server/records/folder'
import { visibleRows } from 'server/records/list'
import type { RecordStore } from 'server/records/record-store'
import { isBeforeStep, isPastStep, permittedTxns } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'

/** The records of a request, whole and locked. */
export async function readRecords(
  system: System,
  session: Session,
  store: RecordStore,
  folder: Folder,
  ids: (number | string)[],
): Promise<StoredRecord[]> {
  const rows = await withoutPapersOfOthers(system, session, folder, await store.lock(folder, ids))
  if (rows.length < ids.length) {
    const found = new Set(rows.map(({ id }) => String(id)))
    const missing = ids.find((id) => !found.has(String(id)))
    // Who has selected several takes it out and goes on.
    throw missingRecord(ids.length > 1 ? `${folder.label} ${missing}: ` : '')
  }
  await store.records.follow(folder, rows)
  return rows.map((row) => store.records.whole(folder, row))
}

/** Who does not find a file in Media takes no step on it either. */
async function withoutPapersOfOthers(system: System, session: Session, folder: Folder, rows: RecordRow[]): Promise<RecordRow[]> {
  if (!isMedia(folder) || !rows.length) return rows
  const ids = rows.map(({ id }) => id)
  const found = new Set((await visibleRows(system, session, folder, ids)).map(({ row }) => row.id))
  return rows.filter(({ id }) => found.has(id))
}

/** With these a person answers for himself. He is known by his number, and anybody may enter any number as his own. */
const personalTxns = ['teamAccept', 'teamDecline', 'teamQuit']

const isHimself = ({ userId, verifiedMobile }: Session, record: StoredRecord) =>
  verifiedMobile !== undefined || Number(record.userId) === userId

const missingRecord = (place = '') => new Refusal(422, `${place}This record does not exist.`)

/** A right to print or delete opens no record that its caller may neither view nor list. */
export function refuseUnpermitted(
  { doctypes }: System,
  session: Session,
  { args, id: folderId, label: folder, table }: Folder,
  { txnId, label }: TxnPlan,
  records: StoredRecord[],
) {
  if (!records.length && !permittedTxns(doctypes, args, folderId).has(txnId))
    throw new Refusal(403, `You may not run "${label}" in "${folder}".`)
  // A contact tests for itself who it is: a person answers his invitation, and edits his own entry.
  const knowsItsPeople = table.ofContacts
  const past: string[] = []
  for (const record of records) {
    const permitted = permittedTxns(doctypes, args, folderId, record)
    const isVisible = permitted.has('view') || permitted.has('list') || knowsItsPeople
    const isPermitted = permitted.has(txnId) && isVisible && (!personalTxns.includes(txnId) || isHimself(session, record))
    // A customer who approved a quotation twice would get two contracts.
    const isPast = args.shared
      ? isPermitted && !isBeforeStep(doctypes, args, folderId, txnId, record)
      : !isPermitted && isVisible && isPastStep(doctypes, args, folderId, txnId, record)
    if (isPermitted && !isPast) continue
    if (args.shared && !isVisible) throw missingRecord()
    const place = records.length > 1 ? `${folder} ${record.id}` : 'this record'
    if (!isPast) throw new Refusal(403, `You may not run "${label}" on ${place}.`)
    past.push(place)
  }
  if (past.length === 0) return
  const places = past.length === 1 ? `${past[0]} as it is` : `${past[0]} and ${past.length - 1} more as they are`
  throw new Refusal(403, `"${label}" is not possible on ${places} now. A colleague may have been faster.`)
}

/** A new record that repeats a stored one changes that one. A right to create is none to change what colleagues have entered. */
export function refuseRepeating({ doctypes }: System, session: Session, { args, id }: Folder, record: StoredRecord) {
  if (idOf(record.createdBy) === session.userId || permittedTxns(doctypes, args, id, record).has('edit')) return
  throw new Refusal(403, 'A colleague has entered this already, and you may not change it.')
}
