/** A record in the form of its folder, after one edit: `openForm('orders', values)`. */
import { compiledFolder, createDoctypes, type DoctypeArgs, type EvaluationInputs, type FieldDef } from 'core/lib/vyx-doctypes'
import { newBusinessArgs } from './new-business'

const library = createDoctypes()

let usualArgs: DoctypeArgs | undefined

type Values = Record<string, unknown>

/** Keeps the fields, as an open form does; `compute` is one pass over them. */
export function formOf(doctypeId: string, args: DoctypeArgs = (usualArgs ??= newBusinessArgs())) {
  const fields = library.queryDoctype(args)<FieldDef[]>(doctypeId, [{ fields: 1 }], [[{ selTxn: 'edit' }]]) ?? []
  const transpiledFns = compiledFolder(library, args)(doctypeId, 'edit').customField
  return {
    fields,
    compute(values: Values, inputs: EvaluationInputs = {}): void {
      library.evaluateFields(args)(doctypeId, fields, { row: { id: 7, attributes: { customFields: values } }, transpiledFns, ...inputs })
    },
  }
}

/** The values are computed in place. `field` also finds a column: `field('invoiceItems.gst')`. */
export function openForm(doctypeId: string, values: Values, inputs?: EvaluationInputs, args?: DoctypeArgs) {
  const { fields, compute } = formOf(doctypeId, args)
  compute(values, inputs)
  const find = (among: FieldDef[] | null | undefined, id?: string) => among?.find((each) => each.id === id) as FieldDef
  const field = (path: string) => {
    const [id, column] = path.split('.')
    return column === undefined ? find(fields, id) : find(find(fields, id).recordDef, column)
  }
  return { values, field }
}

/** A picked record, as a picker holds it. */
export const picked = (customFields: Values, keys: Values = {}) => [{ id: 1, ...keys, attributes: { customFields } }]
