/** How far an upload has come, for the page that asks for it again and again. Any server can answer. */
import { businessOf, type Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { openFolder } from 'server/records/folder'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { type Firm, rule } from 'server/txns/firm'
import { refuseWithoutRight } from './right'

interface UploadRow {
  id: number
  doctypeId: string
  total: number
  ended: boolean
  error: string | null
}

/** What the page asks for by a number made from that of its business, and what it may forget. */
const parts: Record<string, 'total' | 'lines'> = { exlT: 'total', exl: 'lines' }

function partOf(session: Session, requestId: string) {
  const [, business, part] = /^(\d+)(exlT?)$/.exec(requestId) ?? []
  return Number(business) === businessOf(session) ? parts[part] : undefined
}

/** The number of lines, or one element for each line so far and an end marker. Nothing when there is no upload. */
export async function uploadResult(system: System, session: Session, requestId: string): Promise<unknown[]> {
  const part = partOf(session, requestId)
  const upload = part && (await lastUpload(system.db, session, part))
  if (!upload) return []
  refuseWithoutRight(system, await openFolder(system, session, upload.doctypeId), 'uploadData')
  if (part === 'total') return [{ total: upload.total }]
  const { ended, error } = upload.ended ? upload : await lookForEnd(system, session, upload)
  const lines = await system.db.rows<{ id: number | null; msg: string }>(
    'select record_id as id, message as msg from applications.upload_lines where upload_id = $1 order by line',
    [upload.id],
  )
  return [...lines.map(({ id, msg }) => (id ? { id, msg } : { msg })), ...(ended ? [{ EOF: true, ...(error && { error }) }] : [])]
}

/** While nobody works on it, its server has died. */
async function lookForEnd(system: System, session: Session, upload: UploadRow): Promise<Pick<UploadRow, 'ended' | 'error'>> {
  try {
    await system.runs.inTurn(businessOf(session), 'upload', (turn) => turn.transaction((db) => settleInterrupted(system, session, db)))
    return (await lastUpload(system.db, session, 'lines')) ?? upload
  } catch (failure) {
    if (failure instanceof Refusal) return upload
    throw failure
  }
}

/** Ends uploads whose servers died. Only for whoever has the turn. */
export async function settleInterrupted(system: System, session: Session, db: Db) {
  const rows = await db.rows<{ id: number; line: number | null }>(
    `select id, (select max(line) from applications.upload_lines where upload_id = id) as line
     from applications.uploads where owner_business_id = $1 and not ended`,
    [businessOf(session)],
  )
  for (const { id, line } of rows) {
    await endUpload(system, session, db, id, line ? `The upload was interrupted after row ${line}.` : 'The upload was interrupted.')
  }
}

/** The record is locked before the upload, as whoever takes it back does. */
export async function endUpload(system: System, session: Session, db: Db, id: number, error?: string) {
  const [{ made, refused }] = await db.rows<{ made: number; refused: number }>(
    `select count(record_id)::int as made, (count(*) filter (where record_id is null and message not like '%: imported already'))::int as refused
     from applications.upload_lines where upload_id = $1`,
    [id],
  )
  const uploadStatus = [`${made} imported, ${refused} refused.`, error].filter(Boolean).join(' ')
  const work = async (firm: Firm) => firm.edit('uploadData', await firm.find('uploadData', rule`id == ${id}`), { uploadStatus })
  await system.inFirm(businessOf(session), work, { createdBy: session.userId, db })
  await db.rows('update applications.uploads set ended = true, error = $2 where id = $1', [id, error ?? null])
}

/** A running upload is never forgotten, nor that of a colleague, who may not have read its result yet. */
export async function forgetUpload(system: System, session: Session, requestId: string) {
  const part = session.businessId === undefined ? undefined : partOf(session, requestId)
  const upload = part && (await lastUpload(system.db, session, part))
  if (!upload) return
  refuseWithoutRight(system, await openFolder(system, session, upload.doctypeId), 'uploadData')
  await system.db.rows(
    `update applications.uploads set forgotten = forgotten || $2::text
     where owner_business_id = $1 and ended and not forgotten @> array[$2::text] and ${isOwn('$3')}`,
    [session.businessId, part, session.userId],
  )
}

const isOwn = (userId: `$${number}`) =>
  `exists (select from applications.docs as log where log.id = uploads.id and log.created_by = ${userId})`

/** Each sees his own result while he waits for it. Whoever waits for none sees the last of the business, which may still run. */
async function lastUpload(db: Db, session: Session, part: string): Promise<UploadRow | undefined> {
  const [upload] = await db.rows<UploadRow & { forgotten: string[] }>(
    `select id, doctype_id as "doctypeId", total, ended, error, forgotten from applications.uploads
     where owner_business_id = $1 order by not forgotten @> array[$2::text] and ${isOwn('$3')} desc, id desc limit 1`,
    [businessOf(session), part, session.userId],
  )
  return upload?.forgotten.includes(part) ? undefined : upload
}
