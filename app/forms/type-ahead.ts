/** What a search while typing asks for and shows. */
import { hasNamesakes, isRecordNumber } from 'app/data/namesakes'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { shownFieldIds } from 'core/utils/vyx-template/display-text'
import { completeFields } from './field-list'

/** People are also known by their belt number, contracts by their customer. */
const otherNames: Record<string, string[]> = { employees: ['beltNoPicker[0].beltNo'], contracts: ['customerId[0].name'] }

/** The text enters as a literal, so that no quote in it ends it. */
export function searchCondition(doctypeId: string, fieldId: string, text: string): string {
  const names = [...(fieldId === 'id' ? [] : [fieldId]), ...(otherNames[doctypeId] ?? [])]
  const conditions = names.map((place) => `${place} icontains ${JSON.stringify(text)}`)
  const isNumber = isRecordNumber(text)
  if (fieldId === 'id' || (isNumber && hasNamesakes(doctypeId))) conditions.unshift(`id == ${isNumber ? text : 0}`)
  return conditions.join(' or ')
}

/** The field that is searched comes first. */
export function shownInOrder(field: FieldDef, fields: FieldDef[]): FieldDef[] {
  const rank = (id: string) => (id === field.primaryFilterId ? 0 : 1)
  const ids = shownFieldIds(field).sort((one, other) => rank(one) - rank(other) || (one < other ? -1 : 1))
  return completeFields(ids.map((id) => fields.find((each) => each.id === id)).filter((each) => each !== undefined))
}
