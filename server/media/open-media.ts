import type { BusinessSettings } from 'core/lib/vyx-doctypes'
import { savedName } from 'core/utils/vyx-utility/file-names'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import { fileColumns, type StoredFile } from 'server/files'
import { openableFile } from 'server/records/file-access'
import { entryOf, profileKey } from 'server/settings/tree'
import type { System } from 'server/system'

/** An uploaded file that the caller may open. The logo is for everybody who works with the firm. */
export async function openMedia(system: System, session: Session, id: number): Promise<StoredFile | undefined> {
  const file = await openableFile(system, session, id)
  if (file) return file
  const [other] = await system.db.rows<StoredFile>(`select ${fileColumns} from applications.files where media_id = $1`, [id])
  return other && (await logoOf(system, session, other.businessId)) === id ? other : undefined
}

/** In the folder Media a file has the name of its record. */
export async function nameToSave({ db }: System, id: number, { name }: StoredFile): Promise<string> {
  const [record] = await db.rows<{ name: string | null }>('select name from applications.media where id = $1', [id])
  return savedName(record?.name || name, name)
}

/** The logo of the own firm, or of one that shares folders with it. */
export async function logoOf({ db, settings }: System, session: Session, businessId: number): Promise<number | undefined> {
  const isOpen = businessId === session.businessId || (await settings.sharedTree(db, businessId, session)) !== undefined
  return isOpen ? logoIn(profileOf(await settings.treeOf(db, businessId), businessId)) : undefined
}

const profileOf = (tree: BusinessSettings, businessId: number) => entryOf(tree, profileKey(businessId))

/** The profile holds the picked file as a list, like every record. */
export function logoIn(profile: Record<string, unknown> = {}): number | undefined {
  const id = Number(idOf(profile.logo) ?? Number.NaN)
  return Number.isSafeInteger(id) ? id : undefined
}
