/** Who is about to delete a record reads how many others name it: they would keep a number without a name. */
import type { Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import type { Folder } from 'server/records/folder'
import { folderPlan } from 'server/records/folder-plan'
import { attributePlace, columnPlace, type Place } from 'server/records/places'
import { createRecordStore } from 'server/records/record-store'
import type { System } from 'server/system'
import { readRecords, refuseUnpermitted } from './permission'
import { requestReader } from './txn-request'

/** The number of other records that name these. Only who may delete them learns it. */
export async function countNaming(system: System, session: Session, body: unknown): Promise<number> {
  const { folder, ids, plan } = await requestReader(system, session)({ ...recordIn(body), txnId: 'delete' })
  const store = createRecordStore(system, folder.args, { db: system.db })
  refuseUnpermitted(system, session, folder, plan, await readRecords(system, session, store, folder, ids))
  const values: unknown[] = [folder.ownerBusinessId]
  const places = placesThatName(system, folder, (value) => `$${values.push(value)}`)
  if (places.length === 0 || ids.length === 0) return 0
  const counts = places.map(
    ({ table, type, conditions }) =>
      `(select count(*) from ${table} where owner_business_id = $1 and type = ${type} and deleted_at is null
         and (${conditions.map(({ has }) => has(ids.map((id) => [id]))).join(' or ')}))`,
  )
  const [{ count }] = await system.db.rows<{ count: number }>(`select (${counts.join(' + ')})::integer as count`, values)
  return count
}

/** Each folder with a picker for this one. */
function placesThatName({ doctypes }: System, { args, row }: Folder, param: Place['param']) {
  const references = row?.referencedBy ?? []
  return [...new Set(references.map(({ doctypeId = '' }) => doctypeId))].flatMap((id) => {
    const table = folderPlan(doctypes, args, id)?.table
    if (!table || table.ofContacts) return []
    const own = references.filter(({ doctypeId }) => doctypeId === id)
    const conditions = own.map(({ path, rsPath }) =>
      rsPath ? columnPlace(param, stepsOf(rsPath), path.split('.').at(-1)!) : attributePlace(param, stepsOf(path)),
    )
    return [{ table: table.name, type: param(id), conditions }]
  })
}

/** Below the column that holds them. */
const stepsOf = (path: string) => path.split('.').slice(1)
