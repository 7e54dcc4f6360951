import { Readable } from 'node:stream'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { businessOf, type Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { fileType, lookInto } from './file-type'

interface Upload {
  name: string
  /** As the client tells it. */
  type: string
  content: Readable
}

/** In bytes. Uploads end in records, so only somebody who fills the disk has more of them left over. */
const mostUnnamed = 500 * 1024 * 1024

/** Keeps an uploaded file and answers the number by which records name it. It goes after a week unless one does. */
export async function keepUpload({ db, files }: System, session: Session, { name, type, content }: Upload): Promise<number> {
  const businessId = businessOf(session)
  const found = await lookInto(content)
  if (!found) throw new Refusal(422, 'Choose a file.')
  const { id, size } = await files.keep(Readable.from(found.whole), { businessId, name, type: fileType(found.start, type) })
  if ((await unnamedOf(db, session)) + size > mostUnnamed) {
    await files.drop(id)
    throw new Refusal(422, 'You have uploaded 500 MB that no record has yet. Please save these records first, then upload more.')
  }
  const [{ mediaId }] = await db.rows<{ mediaId: number }>(
    `update applications.files set media_id = nextval('applications.ids'), uploaded_by = $2 where id = $1 returning media_id as "mediaId"`,
    [id, session.userId],
  )
  return mediaId
}

/** The size of what he has uploaded and no record has named so far. A record that lets a file go gives it a later end. */
async function unnamedOf(db: Db, { userId }: Session): Promise<number> {
  const [{ size }] = await db.rows<{ size: number }>(
    `select coalesce(sum(size), 0) as size from applications.files where uploaded_by = $1 and check_at = created_at + interval '7 days'`,
    [userId],
  )
  return size
}

/** Notes where the photo was taken. What cannot be read counts as absent. */
export async function noteLocation({ db }: System, mediaId: number, params: unknown) {
  const location = locationIn(params)
  if (location) await db.rows('update applications.files set location = $2 where media_id = $1', [mediaId, JSON.stringify(location)])
}

function locationIn(params: unknown): Record<string, number> | undefined {
  try {
    const { location } = JSON.parse(String(params))
    if (!isPlainObject(location)) return undefined
    const values = ['latitude', 'longitude', 'time', 'accuracy'].map((name) => [name, location[name]])
    return Object.fromEntries(values.filter(([, value]) => Number.isFinite(value)))
  } catch {
    return undefined
  }
}
