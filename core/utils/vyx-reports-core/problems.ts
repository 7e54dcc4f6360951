/** What is wrong with the texts of a report, for whoever writes them. */
import { getPathTokens } from 'core/utils/vyx-utility/record-paths'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { parse, processNodes } from 'expressions/parse'

/** The compiler speaks of its own parts. */
export function reasonOf({ message }: Error): string {
  if (/^unknown field type/.test(message)) return 'This field cannot stand in a report.'
  const [, steps] = /^(?:Invalid token:|Unable to parse tokens:)\s*(\[.*\])$/.exec(message) ?? []
  if (!steps) return message
  const names = (JSON.parse(steps) as unknown[]).filter((step) => typeof step === 'string')
  return names.length ? `There is no field "${names.join('.')}".` : 'Please name a field of this record.'
}

export const filterProblem = (fields: FieldDef[], text: string, failure: Error) =>
  `Invalid filters\n${pickerHint(fields, text) ?? reasonOf(failure)}`

/** Some of these texts can be compiled, and then find nothing or everything: `customerId.id == 5`, `customerId.panNo != null`. */
export function refuseBarePicks(fields: FieldDef[], text: string) {
  const hint = pickerHint(fields, text)
  if (hint) throw new Error(hint)
}

/** People write a filter as they see it in the columns, where a picked record needs no position. */
function pickerHint(fields: FieldDef[], text: string): string | undefined {
  let hint: string | undefined
  try {
    processNodes(parse(text), (node) => {
      const [picker, next, ...rest] = node.type === 'Identifier' ? getPathTokens(node.value) : []
      const field = fields.find(({ id }) => id === picker)
      const isWhole = !next || /^\d+$/.test(next) || (picker === 'createdBy' && next === 'id')
      if (!hint && !isWhole && field?.type === 'docpicker')
        hint = `Please write ${[`${picker}[0]`, next, ...rest].join('.')} in place of ${[picker, next, ...rest].join('.')}.`
    })
  } catch {
    return undefined
  }
  return hint
}
