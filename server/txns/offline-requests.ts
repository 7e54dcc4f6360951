/** Records that were made without a connection may be sent twice. The second time they are found, not made again. */
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import type { Folder } from 'server/records/folder'

const keyOf = ({ userId }: Session, { id, ownerBusinessId }: Folder, reqId: string) => [userId, `${id}__${ownerBusinessId}`, reqId]

const lockNotAvailable = '55P03'
const longestWait = '10s'

/**
 * Takes the request for this transaction, or answers the id of the record that it made before. While the first arrival is
 * still running, the second waits here.
 */
export async function claimRequest(db: Db, session: Session, folder: Folder, reqId: string): Promise<{ recordId?: string }> {
  const key = keyOf(session, folder, reqId)
  await db.rows("select set_config('lock_timeout', $1, true)", [longestWait])
  const claimed = await db.rows(
    'insert into applications.offline_requests (user_id, doctype_id, req_id) values ($1, $2, $3) on conflict do nothing returning req_id',
    key,
  )
  await db.rows("select set_config('lock_timeout', '0', true)")
  if (claimed.length) return {}
  const [earlier] = await db.rows<{ recordId: string }>(
    'select record_id as "recordId" from applications.offline_requests where user_id = $1 and doctype_id = $2 and req_id = $3',
    key,
  )
  return earlier
}

export async function settleRequest(db: Db, session: Session, folder: Folder, reqId: string, recordId: number | string) {
  await db.rows('update applications.offline_requests set record_id = $4 where user_id = $1 and doctype_id = $2 and req_id = $3', [
    ...keyOf(session, folder, reqId),
    String(recordId),
  ])
}

export const isStillRunning = (failure: unknown): boolean => (failure as { code?: string })?.code === lockNotAvailable
