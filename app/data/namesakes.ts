/** In a large firm twenty guards have the same name, and only their numbers tell them apart. So a search for a name takes numbers, too. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'

type Values = Record<string, unknown>

export const hasNamesakes = (folderId: string) => folderId === 'employees'

/** A number is found when it is complete. */
export const isRecordNumber = (typed: unknown) => typeof typed !== 'object' && /^\d{1,15}$/.test(String(typed))

/** Under which filter a search box writes, and reads again, what was typed. A list of ids was chosen elsewhere and stays. */
export function searchPath(folderId: string, field: FieldDef, values: Values, typed: unknown = values.id): string {
  const isFree = (values.id ?? null) === null || isRecordNumber(values.id)
  return hasNamesakes(folderId) && isFree && isRecordNumber(typed) ? 'id' : fieldPath(field)
}

/** Takes the place of the former search. Nothing typed is no condition. */
export function writeSearch(folderId: string, field: FieldDef, values: Values, typed: string | number | null | undefined) {
  const path = searchPath(folderId, field, values, typed ?? '')
  vyxUtility.deleteObjectByPath(values, searchPath(folderId, field, values))
  if ((typed ?? '') !== '') vyxUtility.setObjectValueByKey(values, path, typed)
}
