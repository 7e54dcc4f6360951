/** Fields that stand on a page of their own, behind one line of the form. */

import type { Navigator } from 'app/shell/navigator'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { summaryText } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { sheetFields, valueFields } from './field-list'
import type { RecordForm } from './record-form'

const longestSummary = 160

export function sheetSummary(form: RecordForm, sheet: FieldDef): string {
  const text = summaryText(form.record, sheetFields(sheet), fieldPath(sheet))
  return text.length > longestSummary ? `${text.slice(0, longestSummary)}..` : text
}

export function holdsValues(form: RecordForm, sheet: FieldDef): boolean {
  if (vyxUtility.isObjectDirty(form.record, fieldPath(sheet))) return true
  return valueFields(sheetFields(sheet)).some((field) => (valueOfField(form.record, field) ?? null) !== null)
}

export const openSheet = (navigator: Navigator, form: RecordForm, sheet: FieldDef, isLocked: boolean) =>
  navigator.push('partials/property-sheet-repeater.html', { form, sheet, isLocked })

/**
 * Of a group of which only one sheet counts, the values of the others go. Sheets may share a place: what stands there belongs
 * to the sheet that was open before.
 */
export function dropOtherSheets(form: RecordForm, sheets: FieldDef[], chosen: FieldDef, before = chosen): void {
  const pathsOf = (sheet: FieldDef) => valueFields(sheetFields(sheet)).map(fieldPath)
  const kept = new Set(before === chosen ? pathsOf(chosen) : [])
  for (const path of sheets.filter((sheet) => sheet !== chosen).flatMap(pathsOf)) {
    if (!kept.has(path) && (vyxUtility.getObjectValueByKey(form.record, path) ?? null) !== null)
      form.write(path, form.isNew ? undefined : null)
  }
}
