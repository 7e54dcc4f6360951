import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, open, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { hashOf, newSessionId } from 'server/accounts/session-ids'
import type { Config } from 'server/config'
import type { Db } from 'server/db'
import { diskIsFull, refuseWithoutRoom } from 'server/db/data-folder'
import { folderOfProcess } from './process-folder'

export interface StoredFile {
  id: string
  businessId: number
  name: string
  type: string
  size: number
}

export interface OpenFile {
  file: StoredFile
  content: Readable
}

/** Files that people uploaded or the server made. All servers share them. Not for use inside of a database transaction. */
export interface Files {
  keep(content: Readable | Uint8Array, about: { businessId: number; name: string; type: string }): Promise<StoredFile>
  read(id: string): Promise<OpenFile | undefined>
  drop(id: string): Promise<void>
  /** A path such as "/files/<key>/Register.xlsx". It opens without signing in until it ends, always as a download. */
  link(file: StoredFile, ends: { minutes: number } | { days: number }): Promise<string>
  /** The file behind the key of a link that has not ended. */
  linked(key: string): Promise<StoredFile | undefined>
  /** Where the picture made of a file is kept; it goes with the file. */
  thumbnailPath(id: string): string
  /** Removes what nothing names any more. `isNamed` answers those of the uploaded files that something beside records names. */
  tidy(isNamed: (mediaIds: number[]) => Promise<Set<number>>): Promise<void>
}

/** Pictures that browsers draw and documents can hold, and nothing in them can run. */
export const shownTypes = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']

/** What a `StoredFile` is read from. */
export const fileColumns = 'id, business_id as "businessId", name, type, size'

const longestName = 200
const rowsAtOnce = 500

export function createFiles({ dataDir }: Config, db: Db): Files {
  let folder: string | undefined

  return {
    async keep(content, { businessId, name, type }) {
      const id = randomUUID()
      const path = pathOf(id)
      // Its row comes first: by it what a dying server leaves behind is found and removed.
      await db.rows('insert into applications.files (id, business_id, name, type, size) values ($1, $2, $3, $4, 0)', [
        id,
        businessId,
        plainName(name),
        type,
      ])
      try {
        await mkdir(dirname(path), { recursive: true, mode: 0o700 })
        const size = await write(path, content)
        const [file] = await db.rows<StoredFile>(`update applications.files set size = $2 where id = $1 returning ${fileColumns}`, [
          id,
          size,
        ])
        return file
      } catch (failure) {
        await rm(path, { force: true })
        await db.rows('delete from applications.files where id = $1', [id]).catch(() => {})
        throw (failure as NodeJS.ErrnoException).code === 'ENOSPC' ? diskIsFull() : failure
      }
    },
    async read(id) {
      const [file] = await db.rows<StoredFile>(`select ${fileColumns} from applications.files where id = $1`, [id])
      return file && withContent(file)
    },
    async drop(id) {
      await db.rows('delete from applications.files where id = $1', [id])
      await removeContent(id)
    },
    async link({ id, name }, ends) {
      const key = newSessionId()
      // What the server made goes with its last link.
      await db.rows(
        `with link as (
           insert into applications.file_links (key_hash, file_id, ends_at) values ($1, $2, now() + make_interval(mins => $3)) returning ends_at
         )
         update applications.files
         set check_at = greatest((select ends_at from link), (select max(ends_at) from applications.file_links where file_id = $2))
         where id = $2 and media_id is null`,
        [hashOf(key), id, 'days' in ends ? ends.days * 24 * 60 : ends.minutes],
      )
      return `/files/${key}/${encodeURIComponent(name)}`
    },
    async linked(key) {
      const [file] = await db.rows<StoredFile>(
        `select ${fileColumns} from applications.files
         where id = (select file_id from applications.file_links where key_hash = $1 and ends_at > now())`,
        [hashOf(key)],
      )
      return file
    },
    thumbnailPath: (id) => `${pathOf(id)}.thumbnail`,
    async tidy(isNamed) {
      await db.rows('delete from applications.file_links where ends_at < now()')
      for (let found = rowsAtOnce; found === rowsAtOnce; ) {
        const all = await db.rows<{ id: string; mediaId: number | null; isUsed: boolean }>(dueFiles, [rowsAtOnce])
        const due = all.filter(({ isUsed }) => !isUsed)
        const named = await isNamed(due.flatMap(({ mediaId }) => mediaId ?? []))
        const [stay, go] = [true, false].map((stays) =>
          due.filter(({ mediaId }) => (mediaId !== null && named.has(mediaId)) === stays).map(({ id }) => id),
        )
        await db.rows(`update applications.files set check_at = now() + interval '7 days' where id = any($1::text[])`, [stay])
        // Somebody may have taken one of them into a record meanwhile.
        const gone = await db.rows<{ id: string }>(
          'delete from applications.files where id = any($1::text[]) and check_at < now() returning id',
          [go],
        )
        for (const { id } of gone) await removeContent(id)
        found = all.length
      }
    },
  }

  function pathOf(id: string): string {
    folder ??= dataDir === 'memory' ? folderOfProcess() : join(dataDir, 'files')
    return join(folder, id.slice(0, 2), id)
  }

  /** Nothing for a file whose content is gone, for instance when the folder was not saved together with the database. */
  async function withContent(file: StoredFile): Promise<OpenFile | undefined> {
    try {
      const handle = await open(pathOf(file.id))
      return { file, content: handle.createReadStream() }
    } catch (failure) {
      console.error(`The content of file ${file.id} cannot be read:`, (failure as Error).message)
      return undefined
    }
  }

  async function removeContent(id: string) {
    for (const path of [pathOf(id), `${pathOf(id)}.thumbnail`]) await rm(path, { force: true })
  }
}

/** Those whose time has come. Records that name a file keep it, and it is looked at again when the last one lets it go. */
const dueFiles = `
  with due as (select id, media_id from applications.files where check_at < now() order by check_at limit $1),
  used as (
    update applications.files set check_at = null
    where id in (select id from due) and media_id in (select media_id from applications.media_uses) returning id
  )
  select id, media_id as "mediaId", id in (select id from used) as "isUsed" from due`

/** What was reported as kept is on disk. */
async function write(path: string, content: Readable | Uint8Array): Promise<number> {
  const target = createWriteStream(path, { mode: 0o600, flags: 'wx', flush: true })
  await pipeline(whileThereIsRoom(dirname(path), content instanceof Readable ? content : [content]), target)
  return target.bytesWritten
}

/** Files leave the room that records need, which may lie on the same disk. */
async function* whileThereIsRoom(folder: string, content: Readable | Uint8Array[]) {
  for await (const chunk of content) {
    refuseWithoutRoom(folder, 'files')
    yield chunk
  }
}

const plainName = (name: string) => [...name.replace(/\p{Cc}/gu, '')].slice(0, longestName).join('') || 'file'
