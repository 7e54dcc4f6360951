/** Who may open an uploaded file: whoever uploaded it, and whoever gets it with a record that he reads. */
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import { fileColumns, type StoredFile } from 'server/files'
import type { System } from 'server/system'
import { fileFields, filesIn, isMedia } from './file-fields'
import { folderIfOpen } from './folder'
import { fieldId } from './folder-plan'
import { visibleRows } from './list'
import { shownFields } from './shown-fields'

type UploadedFile = StoredFile & { uploadedBy: number; usedIn: Use[] }

/** The records of one folder that name a file. */
interface Use {
  businessId: number
  folder: string
  records: string[]
}

/** Nothing for a file that does not exist and for one that is not for the caller, so that nobody can tell them apart. */
export async function openableFile(system: System, session: Session, id: number): Promise<StoredFile | undefined> {
  const [found] = await system.db.rows<UploadedFile>(
    `select ${fileColumns}, uploaded_by as "uploadedBy", coalesce(
       (select jsonb_agg(to_jsonb(used)) from (
          select owner_business_id as "businessId", doctype_id as folder, jsonb_agg(record_id) as records
          from applications.media_uses where media_id = $1 group by 1, 2
        ) as used), '[]') as "usedIn"
     from applications.files where media_id = $1`,
    [id],
  )
  if (!found) return undefined
  const { uploadedBy, usedIn, ...file } = found
  if (uploadedBy === session.userId) return file
  for (const use of usedIn) if (await isShownIn(system, session, use, id)) return file
  return undefined
}

async function isShownIn(system: System, session: Session, { businessId, folder: folderId, records }: Use, id: number): Promise<boolean> {
  const folder = await folderIfOpen(system, session, folderId, businessId)
  if (!folder) return false
  const fields = fileFields(system.doctypes, folder.args, folder)
  const { inList } = shownFields(system.doctypes, folder.args, folder)
  const listed = inList === 'all' ? fields : fields.filter(({ field }) => inList.has(fieldId(field)))
  const rows = await visibleRows(system, session, folder, folder.table.named ? records : records.map(Number))
  return rows.some(({ row, mayView }) => isMedia(folder) || filesIn(mayView ? fields : listed, valuesOf(row)).includes(id))
}
