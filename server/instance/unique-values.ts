/** Values that no two records of a folder may share, kept as keys beside the records. */
import { keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { outsideCalls } from 'expressions/run/outside-calls'
import type { Db } from 'server/db'
import { type FolderPlan, fieldId } from 'server/records/folder-plan'
import type { RecordRow } from 'server/records/tables'
import { labelOf, refuseTooLong } from 'server/records/values'
import { Refusal } from 'server/refusal'

interface Key {
  field_id: string
  value: string
  record_id: number
}

const kept = keptPerSettings<string[]>()

/** The fields that the folder's constraints want to be unique. */
export function uniqueFields(args: DoctypeArgs, { id, row }: FolderPlan): string[] {
  return kept(args, id, () => uniqueFieldsIn(row?.constraints))
}

export function uniqueFieldsIn(constraints: string | null | undefined): string[] {
  if (!constraints?.trim()) return []
  return [...new Set(outsideCalls(constraints).flatMap(({ name, args }) => (name === 'cons.unique' ? [String(args[0])] : [])))]
}

/** How values are compared; an empty one with none. */
export function keyText(value: unknown): string {
  if (Array.isArray(value)) return value.map(keyText).join(', ')
  if (isPlainObject(value)) return keyText(value.id)
  return value === null || value === undefined ? '' : String(value).trim()
}

/**
 * Writes the keys of records that are being stored. Answers those that other records hold, as "record/field". Two who store the
 * same value at the same moment wait for each other here.
 */
export async function storeUniqueValues(
  db: Db,
  folder: FolderPlan,
  businessId: number,
  fields: string[],
  rows: RecordRow[],
  isNew: boolean,
): Promise<Set<string>> {
  if (!isNew) await db.rows('delete from applications.unique_values where record_id = any($1::bigint[])', [rows.map(({ id }) => id)])
  const keys = rows.filter(({ deleted }) => !deleted).flatMap((row) => keysOf(folder, row, fields))
  const stored = keys.length ? await insertKeys(db, businessId, folder.id, keys) : []
  const taken = new Set(keys.map(keyName))
  for (const key of stored) taken.delete(keyName(key))
  return taken
}

const keyName = ({ record_id, field_id }: Key) => `${record_id}/${field_id}`

function keysOf(folder: FolderPlan, row: RecordRow, fields: string[]): Key[] {
  return fields.flatMap((id) => {
    const field = fieldIn(folder, id)
    const value = keyText(storedIn(row, field))
    refuseTooLong(field, value)
    return value ? [{ field_id: id, value, record_id: row.id as number }] : []
  })
}

const fieldIn = ({ fields }: FolderPlan, id: string): FieldDef => fields.find((field) => fieldId(field) === id) ?? { id }

/** Fields of the kind itself lie in columns. */
function storedIn(row: RecordRow, field: FieldDef): unknown {
  const path = fieldPath(field)
  return vyxUtility.getObjectValueByKey(row, path) ?? vyxUtility.getObjectValueByKey(row.attributes, path)
}

function insertKeys(db: Db, businessId: number, folderId: string, keys: Key[]): Promise<Key[]> {
  return db.rows<Key>(
    `insert into applications.unique_values (owner_business_id, doctype_id, field_id, value, record_id)
     select $1, $2, field_id, value, record_id from jsonb_to_recordset($3::jsonb) as key (field_id text, value text, record_id bigint)
     order by field_id, value
     on conflict do nothing returning field_id, record_id`,
    [businessId, folderId, JSON.stringify(keys)],
  )
}

export function takenRefusal(folder: FolderPlan, row: RecordRow, id: string): Refusal {
  const field = fieldIn(folder, id)
  return new Refusal(422, `${labelOf(field)} ${keyText(storedIn(row, field))} is already used.`)
}

/** Those of the values that records other than this one hold. Fields without keys are looked up in the records. */
export async function takenValues(
  db: Db,
  { folder, args, recordId }: { folder: FolderPlan; args: DoctypeArgs; recordId: number | string },
  id: string,
  values: string[],
): Promise<Set<string>> {
  const hasKeys = uniqueFields(args, folder).includes(id)
  const path = fieldPath(fieldIn(folder, id)).replace(/^attributes\./, '')
  const found = hasKeys
    ? await db.rows<{ value: string }>(
        `select value from applications.unique_values
         where owner_business_id = $1 and doctype_id = $2 and field_id = $3 and value = any($4::text[]) and record_id <> $5`,
        [args.businessId, folder.id, id, values, recordId],
      )
    : await db.rows<{ value: string }>(
        `select attributes #>> $3::text[] as value from ${folder.table.name}
         where owner_business_id = $1 and type = $2 and deleted_at is null and attributes #>> $3::text[] = any($4::text[]) and id <> $5`,
        [args.businessId, folder.id, path.split('.'), values, recordId],
      )
  return new Set(found.map(({ value }) => value))
}

/** Makes the keys of a folder anew from its records. Refuses values that several of them have. */
export async function fillUniqueValues(db: Db, businessId: number, folder: FolderPlan, fields: string[]) {
  await db.rows('delete from applications.unique_values where owner_business_id = $1 and doctype_id = $2', [businessId, folder.id])
  for (const id of fields) {
    const field = fieldIn(folder, id)
    const rows = await db.rows<RecordRow>(
      `select id, name, attributes from ${folder.table.name} where owner_business_id = $1 and type = $2 and deleted_at is null`,
      [businessId, folder.id],
    )
    const keys = rows.flatMap((row) => keysOf(folder, row, [id]))
    const counted = new Map<string, number>()
    for (const { value } of keys) counted.set(value, (counted.get(value) ?? 0) + 1)
    const doubles = [...counted].flatMap(([value, count]) => (count > 1 ? [value] : []))
    if (doubles.length) {
      const named = doubles.slice(0, 5).join(', ') + (doubles.length > 5 ? ' ...' : '')
      throw new Refusal(422, `${labelOf(field)} is not unique. Several records have ${named}.`)
    }
    if (keys.length) await insertKeys(db, businessId, folder.id, keys)
  }
}
