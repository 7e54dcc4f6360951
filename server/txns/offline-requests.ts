/** Records that were made without a connection may be sent twice. The second time they are found, not made again. */
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import type { Folder } from 'server/records/folder'

/** A request for one new record that may arrive twice. */
interface RepeatableRequest {
  folder: Folder
  reqId?: string
}

interface Claim {
  doctypeId: string
  reqId: string
  /** The record that it made: before, or by now. */
  recordId?: string
  /** The record was made by this transaction. */
  isNew?: boolean
}

const lockNotAvailable = '55P03'
const longestWait = '10s'

/**
 * Takes the requests for this transaction, and finds out which records they made before. While the first arrival of one is
 * still running, the second waits here.
 */
export async function claimRequests(db: Db, { userId }: Session, requests: RepeatableRequest[]): Promise<Claims> {
  const keys = new Map(requests.map((request) => [keyOf(request), placeOf(request)]))
  // Always in the same order, so that two batches cannot wait for each other.
  const sorted = [...keys].sort(([one], [other]) => (one < other ? -1 : 1)).map(([, place]) => place)
  const places = [userId, sorted.map(({ doctypeId }) => doctypeId), sorted.map(({ reqId }) => reqId)]
  await db.rows("select set_config('lock_timeout', $1, true)", [longestWait])
  await db.rows(
    `insert into applications.offline_requests (user_id, doctype_id, req_id)
     select $1::bigint, place.* from unnest($2::text[], $3::text[]) as place on conflict do nothing`,
    places,
  )
  await db.rows("select set_config('lock_timeout', '0', true)")
  const claims = await db.rows<Claim & { recordId: string | null }>(
    `select doctype_id as "doctypeId", req_id as "reqId", record_id as "recordId" from applications.offline_requests
     where user_id = $1 and (doctype_id, req_id) in (select * from unnest($2::text[], $3::text[]))`,
    places,
  )
  return new Map(claims.map((claim) => [`${claim.doctypeId}/${claim.reqId}`, { ...claim, recordId: claim.recordId ?? undefined }]))
}

export type Claims = Map<string, Claim>

/** Notes which records were made. What made none is free for another try. */
export async function settleRequests(db: Db, { userId }: Session, claims: Claims) {
  const made = [...claims.values()].filter(({ isNew }) => isNew)
  const failed = [...claims.values()].filter(({ recordId }) => recordId === undefined)
  const placesOf = (list: Claim[]) => [userId, list.map(({ doctypeId }) => doctypeId), list.map(({ reqId }) => reqId)]
  if (made.length) {
    await db.rows(
      `update applications.offline_requests as request set record_id = made.record_id
       from unnest($2::text[], $3::text[], $4::text[]) as made (doctype_id, req_id, record_id)
       where user_id = $1 and request.doctype_id = made.doctype_id and request.req_id = made.req_id`,
      [...placesOf(made), made.map(({ recordId }) => recordId)],
    )
  }
  if (failed.length) {
    await db.rows(
      `delete from applications.offline_requests
       where user_id = $1 and (doctype_id, req_id) in (select * from unnest($2::text[], $3::text[]))`,
      placesOf(failed),
    )
  }
}

const placeOf = ({ folder: { id, ownerBusinessId }, reqId }: RepeatableRequest) => ({
  doctypeId: `${id}__${ownerBusinessId}`,
  reqId: reqId!,
})

export function keyOf(request: RepeatableRequest): string {
  const { doctypeId, reqId } = placeOf(request)
  return `${doctypeId}/${reqId}`
}

export const isStillRunning = (failure: unknown): boolean => (failure as { code?: string })?.code === lockNotAvailable
