/** Where records name uploaded files: in fields for files, in lines of lists, and as records that were picked from Media. */
import { keptPerSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { linesOf } from 'core/utils/vyx-utility/record-values'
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
    return columns ? linesOf(value).flatMap((line) => columns.flatMap((column) => idsIn(line[fieldId(column)]))) : idsIn(value)
  })
}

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

/** Those that the business has. Its records may hold any number. */
export async function namedFiles(db: Db, businessId: number, ids: number[]): Promise<NamedFile[]> {
  if (!ids.length) return []
  return db.rows<NamedFile>(
    `select media_id as id, name, type from applications.files as file where media_id = any($2::bigint[]) and ${isHeld}`,
    [businessId, ids],
  )
}

/** A file that somebody brings from another business. */
export interface ForeignFile {
  id: number
  /** None for a number that no file has yet. */
  uploadedBy: number | null
  /** Some record names it. */
  isUsed: boolean
}

/** Those of the numbers that are no files of the business. */
export async function foreignFiles(db: Db, businessId: number, ids: number[]): Promise<ForeignFile[]> {
  if (!ids.length) return []
  return db.rows<ForeignFile>(
    `select named.id, file.uploaded_by as "uploadedBy", ${isUsed} as "isUsed"
     from unnest($2::bigint[]) as named (id) left join applications.files as file on file.media_id = named.id
     where (${isHeld}) is not true`,
    [businessId, ids],
  )
}

const isUsed = 'exists (select from applications.media_uses as known where known.media_id = file.media_id)'

/** Uploaded in the business $1, or named by a record of it. */
const isHeld = `(file.business_id = $1
  or exists (select from applications.media_uses as known where known.media_id = file.media_id and known.owner_business_id = $1))`

/** The files of a record, at the places where it holds their ids. Picked records tell their names themselves. */
export function filePreview(fields: FileField[], values: Values, files: ReadonlyMap<number, NamedFile>): Values | undefined {
  const isUploaded = ({ type }: FieldDef) => type === 'media'
  const filesAt = (value: unknown) => idsIn(value).flatMap((id) => files.get(id) ?? [])
  const previews = fields.flatMap(({ field, columns = [] }): [string, unknown][] => {
    const value = values[fieldId(field)]
    const uploaded = columns.filter(isUploaded)
    if (isEmpty(value) || !(isUploaded(field) || uploaded.length)) return []
    if (isUploaded(field)) return [[fieldId(field), filesAt(value)]]
    return [[fieldId(field), linesOf(value).map((line) => Object.fromEntries(uploaded.map(({ id = '' }) => [id, filesAt(line[id])])))]]
  })
  return previews.length ? { attributes: { customFields: Object.fromEntries(previews) } } : undefined
}

/**
 * Notes which files these records name from now on, so that the others can go, and that it is known who may open them. A file of
 * another business is noted only when it comes out of a folder that is shared with this one, or from a partner for such a folder.
 */
export async function storeFileUses(db: Db, businessId: number, folder: FolderPlan, fields: FileField[], rows: RecordRow[]) {
  const uses = rows.flatMap((row) => [...new Set(filesOf(folder, fields, row))].map((media) => ({ record: String(row.id), media })))
  await db.rows(
    `with stated as (
       select record, media from jsonb_to_recordset($3::jsonb) as use (record text, media bigint)
       join applications.files as file on file.media_id = media
       where ${isHeld}
         or exists (
           select from applications.media_uses as known join applications.sharing on owner_id = known.owner_business_id
           where known.media_id = file.media_id and partner_id = $1)
         or not ${isUsed} and exists (select from applications.sharing where owner_id = $1 and partner_id = file.business_id)
     ),
     gone as (
       delete from applications.media_uses
       where owner_business_id = $1 and doctype_id = $2 and record_id = any($4::text[]) and (record_id, media_id) not in (select record, media from stated)
       returning media_id
     ),
     former as (
       insert into applications.former_media_uses (owner_business_id, doctype_id, media_id)
       select distinct $1, $2, id from gone join applications.media on id = media_id and deleted_at is null on conflict do nothing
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
