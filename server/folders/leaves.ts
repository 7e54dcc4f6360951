/** Leaves belong to somebody, and the roster gives nobody a second one. A leave that nobody sees would count once the first is deleted. */
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { endOfDay, startOfDay } from 'server/records/dates'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import type { RecordRow } from 'server/records/tables'
import { isEmpty, labelOf } from 'server/records/values'
import { Refusal } from 'server/refusal'
import type { RecordRun } from 'server/txns/txn-run'
import type { FolderWork } from './folder-work'

interface Period {
  min?: string | null
  max?: string | null
}

export const leaves: FolderWork = {
  async keep(txn, changes) {
    for (const { before, after } of changes) {
      if (after.deleted) continue
      if (txn.session) refuseIncomplete(txn.folder, after, before)
      await refuseUnseenLeave(txn, after, valuesOf(after).leavePeriod as Period | null)
    }
    return changes.map(({ after }) => after)
  },
}

export const attendance: FolderWork = {
  async keep(txn, changes) {
    for (const { after } of changes) await refuseUnseenLeave(txn, after, { min: after.txnDate, max: after.txnDate })
    return changes.map(({ after }) => after)
  },
}

/** What was stored so before may stay, until it is approved. */
function refuseIncomplete(folder: Folder, after: RecordRow, before?: RecordRow) {
  const fault = missingIn(folder, after)
  if (fault && !(before && isApproved(before) === isApproved(after) && missingIn(folder, before) === fault))
    throw new Refusal(422, `${fault} is missing.`)
}

/** Without a beginning it would count on no day. */
function missingIn({ fields }: Folder, row: RecordRow): string | undefined {
  const { employeeId, leavePeriod } = valuesOf(row)
  const isMissing: Record<string, boolean> = {
    employeeId: isEmpty(employeeId),
    leavePeriod: isApproved(row) && !(leavePeriod as Period | null)?.min,
  }
  const field = fields.find((each) => isMissing[fieldId(each)])
  return field && labelOf(field)
}

const isApproved = (row: RecordRow) => valuesOf(row).leaveStatus === 'approved'

/** The roster tells that its sheet showed no leave on these days. Photos, uploads and whole months do not, and are never refused. */
async function refuseUnseenLeave({ db, folder, input }: RecordRun, row: RecordRow, period?: Period | null) {
  const { min, max } = period ?? {}
  const employee = idOf(valuesOf(row).employeeId)
  if (input.showedNoLeave !== true || !employee || !min) return
  const { ownerBusinessId, values } = folder
  // Two who enter it at the same moment wait for each other here.
  await db.rows(`select id from applications.docs where owner_business_id = $1 and type = 'employees' and id = $2 for update`, [
    ownerBusinessId,
    employee,
  ])
  const approved = { customFields: { employeeId: [employee], leaveStatus: 'approved' } }
  const found = await db.rows(
    `select id from applications.docs
     where owner_business_id = $1 and type = 'leaves' and deleted_at is null and id <> $2 and attributes @> $3::jsonb
       and (attributes #>> '{customFields,leavePeriod,min}') collate "C" <= $4
       and coalesce((attributes #>> '{customFields,leavePeriod,max}') collate "C" >= $5, true)
     limit 1`,
    [ownerBusinessId, row.id, JSON.stringify(approved), endOfDay(max ?? min, values.timezone), startOfDay(min, values.timezone)],
  )
  if (found.length) throw new Refusal(409, 'A leave was entered for this day meanwhile. Take your entry back with the Delete key.')
}
