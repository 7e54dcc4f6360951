/** What only a firm's own administrators change, such as groups: no rule of a folder gives that away. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { isAdmin, type Session } from 'server/accounts/sessions'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import type { RecordRow, RowChange } from 'server/records/tables'
import { storedResult } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { openRow } from 'server/txns/input'

/** Of the firm itself, not of a partner with whom it shares the folder. */
export const isAdministrator = (session: Session, { ownerBusinessId }: Folder) => isAdmin(session) && session.businessId === ownerBusinessId

export const onlyAdministrators = () => new Refusal(403, 'Only administrators can change this.')

/** Whether a stored record gets another value in one of these fields. */
export const hasChanged = ({ before, after }: RowChange, ids: string[]) =>
  before !== undefined && ids.some((id) => !vyxUtility.isEqual(valueIn(before, id), valueIn(after, id)))

/** Contacts have their groups beside their fields. */
const valueIn = (row: RecordRow, id: string) => (id === 'name' ? row.name : (valuesOf(row)[id] ?? row.attributes[id])) ?? null

/** With the groups that everybody begins with. */
export function withFirstGroups(folder: Folder, row: RecordRow): RecordRow {
  const field = folder.fields.find((each) => fieldId(each) === 'groups')
  const changed = openRow(row)
  changed.attributes.customFields.groups = field && storedResult(field, field.defaults, folder.values)
  return changed
}
