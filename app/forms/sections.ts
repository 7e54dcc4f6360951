/** Fields that stand on a page of their own, behind one line of the form. */

import type { Navigator } from 'app/shell/navigator'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { summaryText } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { sectionFields, valueFields } from './field-list'
import type { RecordForm } from './record-form'

const longestSummary = 160

export function sectionSummary(form: RecordForm, section: FieldDef): string {
  const text = summaryText(form.record, sectionFields(section), fieldPath(section))
  return text.length > longestSummary ? `${text.slice(0, longestSummary)}..` : text
}

export function holdsValues(form: RecordForm, section: FieldDef): boolean {
  if (vyxUtility.isObjectDirty(form.record, fieldPath(section))) return true
  return valueFields(sectionFields(section)).some((field) => (valueOfField(form.record, field) ?? null) !== null)
}

export const openSection = (navigator: Navigator, form: RecordForm, section: FieldDef, isLocked: boolean) =>
  navigator.push('partials/property-sheet-repeater.html', { form, section, isLocked })

/**
 * Of a group of which only one section counts, the values of the others go. Sections may share a place: what stands there belongs
 * to the section that was open before.
 */
export function dropOtherSections(form: RecordForm, sections: FieldDef[], chosen: FieldDef, before = chosen): void {
  const pathsOf = (section: FieldDef) => valueFields(sectionFields(section)).map(fieldPath)
  const kept = new Set(before === chosen ? pathsOf(chosen) : [])
  for (const path of sections.filter((section) => section !== chosen).flatMap(pathsOf)) {
    if (!kept.has(path) && (vyxUtility.getObjectValueByKey(form.record, path) ?? null) !== null)
      form.write(path, form.isNew ? undefined : null)
  }
}
