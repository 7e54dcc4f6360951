import type { DoctypeArgs } from 'core/lib/vyx-doctypes'
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { Session } from 'server/accounts/sessions'
import type { AfterCommit } from 'server/db/after-commit'
import { createSequences, type Sequences } from 'server/instance/sequences'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { fileFields, filesOf, isMedia, storeFileUses } from './file-fields'
import type { FolderPlan } from './folder-plan'
import { type Connection, createRecords, isOf, keyOf, type Records } from './records'
import { type RecordRow, type RowChange, recordColumns } from './tables'

/** The records of one business as a transaction finds and leaves them. */
export interface RecordStore {
  records: Records
  sequences: Sequences
  /** Present records, locked until the transaction ends. Missing ones are left out. */
  lock(folder: FolderPlan, ids: (number | string)[]): Promise<RecordRow[]>
  /** Numbers for new records and people. */
  drawIds(count: number): Promise<number[]>
  /** Draws numbers beforehand. */
  reserveIds(count: number): Promise<void>
  /** Keeps a new or changed row, or one that was marked as deleted, for the next `flush`. */
  put(folder: FolderPlan, row: RecordRow): void
  /** Writes what was kept, a table at a time. A function that asks the database itself calls it before. */
  flush(): Promise<void>
  /** After a savepoint was taken back: everything is read anew. */
  forget(): void
}

interface Pending extends RowChange {
  folder: FolderPlan
}

/** Who makes the changes. The server itself is nobody. */
interface Author {
  /** It stays open when the changes end his others. */
  session?: Session
  afterCommit?: AfterCommit
}

const mostAhead = 100

/** Of a record. Whoever opens the list of its folder waits for all of them. */
const mostMillionLetters = 4

export function createRecordStore(
  system: System,
  args: DoctypeArgs,
  connection: Connection,
  { session, afterCommit }: Author = {},
): RecordStore {
  const { doctypes, workOf } = system
  const records = createRecords(doctypes, args, connection)
  const locked = new Map<string, RecordRow>()
  let pending = new Map<string, Pending>()
  const ids: number[] = []
  let drawn = 0

  return {
    records,
    sequences: createSequences(args, connection),
    async lock(folder, wanted) {
      const unknown = wanted.filter((id) => !locked.has(keyOf(folder, id)))
      if (unknown.length) {
        for (const row of await lockRows(folder, unknown)) {
          locked.set(keyOf(folder, row.id), row)
          records.put(folder, row)
        }
      }
      // Another request of the same batch may have locked a record of another folder.
      return wanted.flatMap((id) => locked.get(keyOf(folder, id)) ?? []).filter((row) => !row.deleted && isOf(folder, row))
    },
    async drawIds(count) {
      // Where one record follows the other, more and more numbers come at once.
      if (ids.length < count) await reserveIds(Math.max(count - ids.length, Math.min(drawn, mostAhead)))
      drawn += count
      return ids.splice(0, count)
    },
    reserveIds,
    put(folder, row) {
      const key = keyOf(folder, row.id)
      const known = pending.get(key)
      pending.set(key, { folder, before: known ? known.before : locked.get(key), after: row })
      locked.set(key, row)
      records.put(folder, row)
    },
    async flush() {
      const written = [...pending.values()]
      pending = new Map()
      for (const [table, rows] of grouped(written, ({ folder, before }) => `${folder.table.name}/${before ? 'known' : 'new'}`)) {
        if (table.endsWith('new')) await insertRows(rows)
        else await updateRows(rows)
      }
      const byFolder = [...grouped(written, ({ folder }) => folder.id).values()]
      for (const changes of byFolder) await noteFiles(changes)
      const run = { system, db: connection.db, businessId: Number(args.businessId), session, afterCommit }
      let changedMore = false
      for (const changes of byFolder) changedMore = (await workOf(changes[0].folder).written?.(run, changes)) || changedMore
      if (changedMore) forget()
    },
    forget,
  }

  function forget() {
    records.forget()
    locked.clear()
    pending.clear()
  }

  async function reserveIds(count: number) {
    const sql = "select nextval('applications.ids') as id from generate_series(1, $1::int)"
    for (const { id } of await connection.db.rows<{ id: number }>(sql, [count])) ids.push(id)
  }

  async function lockRows({ id, table }: FolderPlan, wanted: (number | string)[]): Promise<RecordRow[]> {
    return connection.db.rows<RecordRow>(
      `select ${recordColumns} from ${table.name}
       where owner_business_id = $1 and id = any($2::${table.named ? 'text' : 'bigint'}[]) and deleted_at is null ${table.ofContacts ? '' : 'and type = $3'}
       order by id for update`,
      [args.businessId, wanted, ...(table.ofContacts ? [] : [id])],
    )
  }

  /** As the database reads them. A record that is too long already may become shorter. */
  function textOf(rows: Pending[]): string {
    const text = JSON.stringify(rows.map(({ after }) => after))
    if (session && text.length > mostMillionLetters * 1e6) {
      const isTooLong = ({ before, after }: Pending) => lettersOf(after) > Math.max(mostMillionLetters * 1e6, lettersOf(before))
      const long = rows.find(isTooLong)
      if (long) throw new Refusal(422, `${long.folder.label}: a record may have up to ${mostMillionLetters} million letters.`)
    }
    return text
  }

  async function noteFiles(changes: Pending[]) {
    const { folder } = changes[0]
    const fields = fileFields(doctypes, args, folder)
    if (!fields.length && !isMedia(folder)) return
    const rows = changes.filter(({ before, after }) => before || filesOf(folder, fields, after).length).map(({ after }) => after)
    if (rows.length) await storeFileUses(connection.db, Number(args.businessId), folder, fields, rows)
  }

  /** A name that was deleted is free again: its row is written over. */
  async function insertRows(rows: Pending[]) {
    const { table, label } = rows[0].folder
    const inserted = await connection.db.rows(
      `insert into ${table.name} as known (id, owner_business_id, type, created_by, name, txn_date, creation_date, last_modified, attributes)
       select id, $1, type, "createdBy", name, "txnDate", "creationDate", "lastModified", attributes from ${valuesOf(table.named)}
       ${
         table.named
           ? `on conflict (owner_business_id, id) do update set type = excluded.type, created_by = excluded.created_by, name = excluded.name,
                txn_date = excluded.txn_date, attributes = excluded.attributes, creation_date = excluded.creation_date,
                last_modified = excluded.last_modified, deleted_at = null
              where known.deleted_at is not null`
           : ''
       } returning id`,
      [args.businessId, textOf(rows)],
    )
    if (inserted.length < rows.length) throw new Refusal(422, `${label}: "${rows[0].after.id}" is already used.`)
  }

  async function updateRows(rows: Pending[]) {
    const { table } = rows[0].folder
    await connection.db.rows(
      `update ${table.name} as known
       set type = changed.type, name = changed.name, txn_date = changed."txnDate", attributes = changed.attributes,
         last_modified = changed."lastModified",
         deleted_at = case when changed.deleted then now() end
       from ${valuesOf(table.named)} where known.owner_business_id = $1 and known.id = changed.id`,
      [args.businessId, textOf(rows)],
    )
  }
}

const lettersOf = (row?: RecordRow) => JSON.stringify(row ?? null).length

const valuesOf = (named = false) =>
  `jsonb_to_recordset($2::jsonb) as changed (id ${named ? 'text' : 'bigint'}, type text, "createdBy" bigint, name text,
     "txnDate" timestamptz, "creationDate" timestamptz, "lastModified" timestamptz, deleted boolean, attributes jsonb)`
