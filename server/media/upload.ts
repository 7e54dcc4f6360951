import { Readable } from 'node:stream'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { businessOf, type Session } from 'server/accounts/sessions'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { fileType, lookInto } from './file-type'

interface Upload {
  name: string
  /** As the client tells it. */
  type: string
  content: Readable
}

/** Keeps an uploaded file and answers the number by which records name it. It goes after a week unless one does. */
export async function keepUpload({ db, files }: System, session: Session, { name, type, content }: Upload): Promise<number> {
  const businessId = businessOf(session)
  const found = await lookInto(content)
  if (!found) throw new Refusal(422, 'Choose a file.')
  const { id } = await files.keep(Readable.from(found.whole), { businessId, name, type: fileType(found.start, type) })
  const [{ mediaId }] = await db.rows<{ mediaId: number }>(
    `update applications.files set media_id = nextval('applications.ids'), uploaded_by = $2 where id = $1 returning media_id as "mediaId"`,
    [id, session.userId],
  )
  return mediaId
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
