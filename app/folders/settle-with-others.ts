import type { Folder } from 'app/data/folder-service'
import { withPickedIds } from 'app/data/picked-ids'
import type { Row } from 'app/data/vyx-rowset'
import { typeOf, valueFields } from 'app/forms/field-list'
import { fieldTexts } from 'app/forms/field-texts'
import { followedPicks } from 'app/forms/followed-picks'
import { clone, isEqual } from 'core/utils/vyx-utility/objects'
import { deletePathFromObject, setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { linesOf, valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { toRaw } from 'vue'
import type { SavedForm } from './save-record'

/** The person goes back to his form, and knows why it is not saved. */
class Undecided extends Error {
  readonly cancelled = true
}

/**
 * For a save that would replace what a colleague has entered since the form was opened: the person reads what that is and decides.
 * Gives what is to be sent then; nothing when there is nothing to decide.
 */
export async function settleWithOthers(folder: Folder, { fields, record }: SavedForm, userInput: Row): Promise<Row | undefined> {
  const { services } = folder
  const now = await folder.getRow(record.id as number)
  const single = valueFields(fields).filter((field) => typeOf(field) !== 'recordset')
  const stored = withPickedIds(single, now)
  const { before } = userInput as { before: Row }
  const changed = single.filter((field) => {
    const value = valueOfField(stored, field) ?? null
    const isOwn = [before, ...linesOf(before.unanswered)].some((known) => isEqual(valueOfField(known, field), value))
    return valueOfField(before, field) !== undefined && !isOwn
  })
  if (changed.length === 0) return undefined
  const textOf = (field: (typeof fields)[number]) => fieldTexts(services, field, { folder, record: now })(valueOfField(now, field))
  const lines = changed.map((field) => `${field.label}: ${textOf(field) || 'nothing'}`)
  const message = ['Somebody else has entered meanwhile:', ...lines, 'Whose shall be kept ?'].join('\n')
  const keepsOwn = await services.dialogs.showChoice({ message, yes: 'Mine', no: 'Theirs' })
  if (keepsOwn === undefined) throw new Undecided(message)
  const settled = clone(userInput)
  for (const path of changed.map(fieldPath)) {
    deletePathFromObject(settled, `before.${path}`)
    if (!keepsOwn) deletePathFromObject(settled, path)
  }
  const followed = changed.flatMap(({ id }) => followedPicks[folder.ref.doctypeId]?.followers[id!] ?? [])
  const following = single.filter((field) => followed.includes(field.id!) && valueOfField(before, field) === undefined)
  const own = withPickedIds(following, toRaw(record))
  for (const field of following) {
    if (keepsOwn) setObjectValueByKey(settled, fieldPath(field), valueOfField(own, field) ?? null)
    else deletePathFromObject(settled, fieldPath(field))
  }
  return settled
}
