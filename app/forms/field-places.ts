import type { FieldDef } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { computed } from 'vue'
import { billPlaces } from './bill-places'
import { isShown, typeOf } from './field-list'
import type { RecordForm } from './record-form'

/** What every record has and hardly anybody enters takes one small line. */
const standing = ['id', 'txnDate', 'createdBy']
/** For which one opens a record. It stays in sight, as the last line of a bill. */
const results: Record<string, string> = { payslips: 'netSalary', invoices: 'netPayable' }
const manyFields = 12

/** Folders, fields and the like have an id that people write. */
const isNameOfDefinition = (field: FieldDef) => fieldPath(field) === 'id' && typeOf(field) !== 'label'

/** Where the fields of a form stand on its page. */
export function useFieldPlaces(form: RecordForm, isSaved: boolean) {
  const isRecord = form.folder !== undefined && form.context !== 'filter' && isSaved
  const isStanding = (field: FieldDef) => isRecord && standing.includes(fieldPath(field)) && !isNameOfDefinition(field)
  const isResult = (field: FieldDef) => isRecord && field.id === results[form.folder!.ref.doctypeId]

  const links = computed(() => form.fields.filter((field) => typeOf(field) === 'link'))
  const entered = computed(() => form.fields.filter((field) => typeOf(field) !== 'link'))
  const rows = computed(() => entered.value.filter((field) => !isStanding(field) && !isResult(field)))
  const places = computed(() => billPlaces(rows.value.filter(isShown), form.isLocked))

  return {
    links,
    facts: computed(() => entered.value.filter(isStanding)),
    rows,
    result: computed(() => entered.value.find(isResult)),
    placeOf(field: FieldDef) {
      const { order, column, isOfBill } = places.value.get(field) ?? {}
      return { class: { placed: column, billed: isOfBill }, style: { '--order': order, '--column': column } }
    },
    /** A card with many fields gets room for two columns. Hidden fields count: it shall not grow while it is filled in. */
    isLong: computed(() => form.fields.filter((field) => typeOf(field) !== 'hidden').length > manyFields),
  }
}
