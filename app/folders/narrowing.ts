/** What a list is narrowed to, as people read it: "Groups: guards". */
import type { FilterValues } from 'app/data/filter-values'
import type { Folder } from 'app/data/folder-service'
import { fieldTexts } from 'app/forms/field-texts'
import { fetchPicked, isFetched, pickedFolder } from 'app/forms/picked-folder'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { pickedList } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath, typeOf } from 'core/utils/vyx-utility/records'

export interface Narrowing {
  /** Where the value stands. */
  path: string
  label?: string
  text: string
}

/** What a list asks for, beside what is shown elsewhere: `conditions` as the server gets them, `values` as they were entered. */
export function narrowings(folder: Folder, values: FilterValues, conditions: object, known: object, ruleName?: string): Narrowing[] {
  const isNew = (path: string) => {
    const condition = vyxUtility.getObjectValueByKey(conditions, path) ?? undefined
    return condition !== undefined && !vyxUtility.isEqual(condition, vyxUtility.getObjectValueByKey(known, path))
  }
  const parts = folder.filters().flatMap((field) => {
    // Saved views may name a field of the folder without its place.
    const path = [fieldPath(field), field.id!].find(isNew)
    const text = path && fieldTexts(folder.services, field, { folder, record: {} })(vyxUtility.getObjectValueByKey(values, path))
    return text ? [{ path, label: field.label, text }] : []
  })
  return isNew('brixel') ? [{ path: 'brixel', text: ruleName ?? 'Own rule' }, ...parts] : parts
}

/** After a reload the values hold picked records by their ids alone. */
export async function namePicked(folder: Folder, values: FilterValues): Promise<void> {
  const pickers = folder.filters().filter((field) => typeOf(field) === 'docpicker')
  await Promise.all(pickers.map((field) => nameIn(folder, field, values).catch(() => {})))
}

async function nameIn(folder: Folder, field: FieldDef, values: FilterValues) {
  const picked = pickedList(valueOfField(values, field))
  const source = picked.every(isFetched) ? undefined : pickedFolder(folder.services, field, { folder, record: {} })
  if (!source) return
  const records = await fetchPicked(folder.services, source, field, picked)
  const isStillThere = vyxUtility.isEqual(picked, pickedList(valueOfField(values, field)))
  if (isStillThere) vyxUtility.setObjectValueByKey(values, fieldPath(field), records)
}
