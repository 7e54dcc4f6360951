/** Where records name uploaded files: in fields for files, in lines of lists, and as records that were picked from Media. */
import { keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { Db } from 'server/db'
import { type FolderPlan, fieldId, folderPlan, isCustom } from './folder-plan'
import type { RecordRow } from './tables'
import { isEmpty, pickedFolder } from './values'

type Values = Record<string, unknown>

interface FileField {
  field: FieldDef
  /** Of a list: its columns that name files. */
  columns?: FieldDef[]
}

const kept = keptPerSettings<FileField[]>()

export function fileFields(doctypes: VyxDoctypes, args: DoctypeArgs, folder: FolderPlan): FileField[] {
  return kept(args, folder.id, () => {
    const isFile = (field: FieldDef) => {
      const picked = folderPlan(doctypes, args, pickedFolder(field))
      return field.type === 'media' || (picked !== null && isMedia(picked))
    }
    return folder.fields.filter(isCustom).flatMap((field): FileField[] => {
      const columns = (field.recordDef ?? []).filter(isFile)
      if (field.type === 'recordset') return columns.length ? [{ field, columns }] : []
      return isFile(field) ? [{ field }] : []
    })
  })
}

/** The ids of the files that stand in these fields. */
export function filesIn(fields: FileField[], values: Values = {}): number[] {
  return fields.flatMap(({ field, columns }) => {
    const value = values[fieldId(field)]
    return columns ? linesIn(value).flatMap((line) => columns.flatMap((column) => idsIn(line[fieldId(column)]))) : idsIn(value)
  })
}

const linesIn = (value: unknown): Values[] => (Array.isArray(value) ? value.filter(isPlainObject) : [])

const idsIn = (value: unknown): number[] => [value].flat().filter((id): id is number => Number.isSafeInteger(id))

/** A record of Media is a file itself. */
export function filesOf(folder: FolderPlan, fields: FileField[], { id, deleted, attributes }: RecordRow): number[] {
  if (deleted) return []
  return [...filesIn(fields, attributes.customFields), ...(isMedia(folder) ? [id as number] : [])]
}

export const isMedia = ({ table }: FolderPlan): boolean => table.name === 'applications.media'

/** How a file is shown by its name. */
export interface NamedFile {
  id: number
  name: string
  type: string
}

export async function namedFiles(db: Db, ids: number[]): Promise<NamedFile[]> {
  if (!ids.length) return []
  return db.rows<NamedFile>('select media_id as id, name, type from applications.files where media_id = any($1::bigint[])', [ids])
}

/** The files of a record, at the places where it holds their ids. Picked records tell their names themselves. */
export function filePreview(fields: FileField[], values: Values, files: ReadonlyMap<number, NamedFile>): Values | undefined {
  const isUploaded = ({ type }: FieldDef) => type === 'media'
  const filesAt = (value: unknown) => idsIn(value).flatMap((id) => files.get(id) ?? [])
  const previews = fields.flatMap(({ field, columns = [] }): [string, unknown][] => {
    const value = values[fieldId(field)]
    const uploaded = columns.filter(isUploaded)
    if (isEmpty(value) || !(isUploaded(field) || uploaded.length)) return []
    if (isUploaded(field)) return [[fieldId(field), filesAt(value)]]
    return [[fieldId(field), linesIn(value).map((line) => Object.fromEntries(uploaded.map(({ id = '' }) => [id, filesAt(line[id])])))]]
  })
  return previews.length ? { attributes: { customFields: Object.fromEntries(previews) } } : undefined
}

/** Notes which files these records name from now on, so that the others can go, and that it is known who may open them. */
export async function storeFileUses(db: Db, businessId: number, folder: FolderPlan, fields: FileField[], rows: RecordRow[]) {
  const uses = rows.flatMap((row) => [...new Set(filesOf(folder, fields, row))].map((media) => ({ record: String(row.id), media })))
  await db.rows(
    `with stated as (select record, media from jsonb_to_recordset($3::jsonb) as use (record text, media bigint)),
     gone as (
       delete from applications.media_uses
       where owner_business_id = $1 and doctype_id = $2 and record_id = any($4::text[]) and (record_id, media_id) not in (select record, media from stated)
       returning media_id
     ),
     added as (
       insert into applications.media_uses (owner_business_id, doctype_id, record_id, media_id) select $1, $2, record, media from stated
       on conflict do nothing returning media_id
     )
     update applications.files
     set check_at = case when media_id not in (select media_id from added) then now() + interval '7 days' end
     where media_id in (select media_id from gone union all select media_id from added)`,
    [businessId, folder.id, JSON.stringify(uses), rows.map(({ id }) => String(id))],
  )
}
