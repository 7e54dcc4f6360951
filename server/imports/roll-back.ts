/** Takes an upload back: what it made is deleted, unless somebody has worked with it since. */
import type { FolderId, RecordOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { folderPlan } from 'server/records/folder-plan'
import type { StoredRecord } from 'server/records/stored-record'
import { isOfFolder } from 'server/records/tables'
import { pickedFolder } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { foldersOf } from 'server/settings/tree'
import { firmOf } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'

export async function rollBackUploads(txn: TxnRun<'uploadData'>): Promise<StoredRecord[]> {
  const changed: StoredRecord[] = []
  // What came later may name what came before.
  for (const upload of [...txn.records].sort((a, b) => Number(b.id) - Number(a.id))) {
    changed.push(...(await rollBack(txn, upload)))
    await txn.store.flush()
  }
  return changed
}

async function rollBack(txn: TxnRun, upload: RecordOf<'uploadData'>): Promise<StoredRecord[]> {
  // One that still runs stops here.
  const [stopped] = await txn.db.rows<{ folderId: FolderId }>(
    'update applications.uploads set ended = true where id = $1 returning doctype_id as "folderId"',
    [upload.id],
  )
  const made = stopped ? await madeBy(txn, stopped.folderId, upload.id) : []
  const free = await withoutNamed(
    txn,
    stopped?.folderId,
    made.filter(({ isChanged }) => !isChanged).map(({ id }) => id),
  )
  // What was kept because of other records may go when these are gone.
  if (valuesOf(upload).isRollBack && !free.length) throw new Refusal(422, 'This upload was rolled back already.')
  const reason = 'were changed since, or other records name them'
  if (made.length && !free.length) {
    const way = 'If those others came with a later upload, roll that back first.'
    throw new Refusal(422, `Nothing of "${upload.name}" can be deleted: its records ${reason}. ${way}`)
  }
  const firm = firmOf(txn)
  if (free.length) await firm.remove(stopped.folderId, free.map((id) => ({ id })) as RecordOf<FolderId>[])
  const now = new Date()
  const kept = made.length - free.length
  const values = {
    isRollBack: true,
    rollBackDate: now,
    rollBackTime: formatBusinessDate(now, 'HH:mm', txn.session.timezone),
    rollEmployeeId: [txn.session.userId],
    rollBackStatus: `${free.length} deleted, ${kept} kept.${kept ? ` These ${reason}.` : ''}`,
  }
  return firm.edit('uploadData', [upload], values)
}

const tableOf = ({ system, folder }: TxnRun, folderId: string) => folderPlan(system.doctypes, folder.args, folderId)!.table.name

/** Those that are still there, and whether they were edited since. What was there before the upload, and only changed by it, stays. */
function madeBy(txn: TxnRun, folderId: string, uploadId: number): Promise<{ id: number; isChanged: boolean }[]> {
  return txn.db.rows(
    `select record.id, record.last_modified <> stored_at as "isChanged"
     from applications.upload_lines join ${tableOf(txn, folderId)} as record on record.id = record_id
     where upload_id = $1 and record.id > upload_id and record.deleted_at is null order by record.id`,
    [uploadId],
  )
}

interface Naming {
  named: number
  by: number | string
  folderId: string
}

/** Leaves out what records name that stay, and then what those name. */
async function withoutNamed(txn: TxnRun, folderId = '', ids: number[]): Promise<number[]> {
  const free = new Set(ids)
  const namings = ids.length ? await namingsOf(txn, folderId, ids) : []
  const stays = (naming: Naming) => naming.folderId !== folderId || !free.has(naming.by as number)
  for (let count = -1; count !== free.size; ) {
    count = free.size
    for (const naming of namings) if (stays(naming)) free.delete(naming.named)
  }
  return [...free]
}

/** Which records of the business name these. What somebody entered names him too. */
async function namingsOf(txn: TxnRun, target: string, ids: number[]): Promise<Naming[]> {
  const { system, folder, db } = txn
  const found: Naming[] = []
  for (const folderId of Object.keys(foldersOf(folder.args.bsettings ?? {}, folder.ownerBusinessId) ?? {})) {
    const plan = folderPlan(system.doctypes, folder.args, folderId)
    const paths = [...(plan?.fields.flatMap((field) => pathsTo(target, field)) ?? []), ...(target === 'employees' ? ['$.createdBy'] : [])]
    if (!plan || !paths.length) continue
    const rows = await db.rows<Naming>(
      `select distinct (named #>> '{}')::bigint as named, id as by, $2::text as "folderId"
       from ${plan.table.name}, unnest($3::text[]) as path,
         jsonb_path_query(jsonb_build_object('createdBy', created_by, 'fields', attributes -> 'customFields'), path::jsonpath) as named
       where owner_business_id = $1 and deleted_at is null and ${isOfFolder(plan.table, '$2')}
         and named #>> '{}' = any($4::text[])`,
      [folder.ownerBusinessId, folderId, paths, ids.map(String)],
    )
    found.push(...rows)
  }
  return found
}

function pathsTo(target: string, { id, recordDef, ...field }: Parameters<typeof pickedFolder>[0]): string[] {
  const here = `${JSON.stringify(id)}[*]`
  if (pickedFolder(field) === target) return [`$.fields.${here}`]
  return (recordDef ?? [])
    .filter((column) => pickedFolder(column) === target)
    .map((column) => `$.fields.${here}.${JSON.stringify(column.id)}[*]`)
}
