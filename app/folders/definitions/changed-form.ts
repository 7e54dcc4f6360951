import type { BusinessDoctypes } from 'app/data/business-doctypes'
import { isSheet, sheetFields } from 'app/forms/field-list'
import type { FormFolder } from 'app/forms/record-form'
import type { FieldDef } from 'core/lib/vyx-doctypes'

export type Values = Record<string, any>

/** The folder with a form that is shown in another way than the library gives it. `complete` adds to the values that are asked with. */
export function withChangedForm(
  { ref, doctypes }: FormFolder,
  change: (field: FieldDef) => FieldDef | FieldDef[],
  complete: (values: Values) => Values = (values) => values,
): FormFolder {
  const changed = (fields: FieldDef[]): FieldDef[] =>
    fields.flatMap<FieldDef>((field) => change(isSheet(field) ? { ...field, data: changed(sheetFields(field)) } : field))

  const ask: BusinessDoctypes['ask'] = <Answer>(doctypeId: string, query: string, inputs: Values = {}) => {
    const answer = doctypes.ask<Answer>(doctypeId, query, { ...inputs, values: complete(inputs.values ?? {}) })
    return Array.isArray(answer) ? (changed(answer) as Answer) : answer
  }
  return { ref, doctypes: { ...doctypes, ask } }
}
