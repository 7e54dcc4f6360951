/** How an administrator sees the form of a field. */
import { isSection, sectionFields } from 'app/forms/field-list'
import type { FormFolder } from 'app/forms/record-form'
import { checkbox, section, toggle } from 'core/brxl/components/resources/field-builders'
import { storedKeys } from 'core/brxl/components/resources/field-storing'
import type { DataSourceDef, FieldDef } from 'core/lib/vyx-doctypes'
import { type Values, withChangedForm } from './changed-form'

/** `folderId` has the field. A list keeps its columns whole, a folder only some options of its fields. */
export function fieldForm(resources: FormFolder, folderId: string, isColumn = false): FormFolder {
  const sources = resources.doctypes.getBsettings<DataSourceDef>('resources', 'datasource')
  /** What can be shown or overridden of a picked record follows the data source at once, not only once the field is stored. */
  const withSource = (values: Values): Values => {
    const chosen = values.datasource?.value ?? values.datasource
    return Object.hasOwn(sources, chosen ?? '') ? { ...values, source: sources[chosen] } : values
  }
  const change = (field: FieldDef, { type }: Values) =>
    shown(isColumn || isKept(field, type?.value ?? type) ? field : { ...field, readonly: true }, folderId)
  return withChangedForm(resources, change, withSource)
}

const kindsOfPicker = ['select', 'categories', 'docpicker']

/** The form asks for a few options that are not stored: nobody shall type into them. */
function isKept(field: FieldDef, type?: string): boolean {
  const [key = ''] = (field.path ?? '').split(/[.[]/)
  return isSection(field) || (type === 'picker' ? kindsOfPicker : [type]).some((kind) => storedKeys(kind).includes(key))
}

const changes: Record<string, (field: FieldDef, folderId: string) => FieldDef | FieldDef[]> = {
  type: (field) => ({ ...field, source: { ...field.source, data: differentKinds(field.source!.data as { value: string }[]) } }),
  datasource(field) {
    // No business has this preset.
    if (field.defaults === 'addressbook') return { ...field, defaults: null, notnull: false }
    return field.defaults ? field : [field, toggle('allowMultiple', 'Allow multiple selection', { path: 'allowMultiple' })]
  },
  recordsetEditor: (field) => [
    field,
    checkbox('template', 'Type in the table', { path: 'template', data: { trueValue: 'grid', falseValue: 'list' } }),
  ],
  // With suggestions and the guide, as all other rules.
  readonlyExpr: (field, doctypeId) => ({ ...field, domain: 'filter', doctypeId }),
  expr: (field, doctypeId) => section('exprEditor', 'Expression', [{ ...field, domain: 'value', doctypeId }]),
}

function shown(field: FieldDef, folderId: string): FieldDef | FieldDef[] {
  const [only, ...others] = sectionFields(field)
  // One line that opens another one would only be in the way.
  if (isSection(field) && only && isSection(only) && others.length === 0) return { ...field, data: only.data }
  return changes[field.id ?? '']?.(field, folderId) ?? field
}

const differentKinds = (kinds: { value: string }[]) =>
  kinds.filter(({ value }, at) => kinds.findIndex((each) => each.value === value) === at)

/** The definition that the core makes of the form, with what only this form offers. */
export const withOwnOptions = (definition: FieldDef, { template }: Values): FieldDef =>
  definition.type === 'recordset' && template ? { ...definition, template } : definition

/** What the form cannot know to be wrong. */
export function missingInField({ type, pickertype, datasource }: Values): string | undefined {
  const isPicker = type === 'docpicker' || (type === 'picker' && pickertype === 'docpicker')
  return isPicker && !datasource ? 'Please choose a data source.' : undefined
}
