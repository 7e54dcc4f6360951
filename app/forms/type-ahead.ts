/** What a search while typing asks for and shows. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { shownFieldIds } from 'core/utils/vyx-template/display-text'
import { completeFields } from './field-list'

/** People are also known by their belt number. */
const otherNames: Record<string, string[]> = { employees: ['beltNoPicker[0].beltNo'] }

/** The text enters as a literal, so that no quote in it ends it. */
export function searchCondition(doctypeId: string, fieldId: string, text: string): string {
  return [fieldId, ...(otherNames[doctypeId] ?? [])].map((place) => `${place} icontains ${JSON.stringify(text)}`).join(' or ')
}

/** The field that is searched comes first. */
export function shownInOrder(field: FieldDef, fields: FieldDef[]): FieldDef[] {
  const rank = (id: string) => (id === field.primaryFilterId ? 0 : 1)
  const ids = shownFieldIds(field).sort((one, other) => rank(one) - rank(other) || (one < other ? -1 : 1))
  return completeFields(ids.map((id) => fields.find((each) => each.id === id)).filter((each) => each !== undefined))
}
