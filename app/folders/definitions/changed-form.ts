import type { BusinessDoctypes } from 'app/data/business-doctypes'
import { isSection, sectionFields } from 'app/forms/field-list'
import type { FormFolder } from 'app/forms/record-form'
import type { FieldDef } from 'core/lib/vyx-doctypes'

export type Values = Record<string, any>

/** The folder with a form that is shown in another way than the library gives it. `complete` adds to the values that are asked with. */
export function withChangedForm(
  { ref, doctypes }: FormFolder,
  change: (field: FieldDef, values: Values) => FieldDef | FieldDef[],
  complete: (values: Values) => Values = (values) => values,
): FormFolder {
  const changed = (fields: FieldDef[], values: Values): FieldDef[] =>
    fields.flatMap<FieldDef>((field) =>
      change(isSection(field) ? { ...field, data: changed(sectionFields(field), values) } : field, values),
    )

  const ask: BusinessDoctypes['ask'] = <Answer>(doctypeId: string, query: string, inputs: Values = {}) => {
    const values = complete(inputs.values ?? {})
    const answer = doctypes.ask<Answer>(doctypeId, query, { ...inputs, values })
    return Array.isArray(answer) ? (changed(answer, values) as Answer) : answer
  }
  return { ref, doctypes: { ...doctypes, ask } }
}
