/** The first of two steps in showing a field: its template is filled from the field's definition, the result is markup. */
import { programOf, renderProgram } from './program'

const signs = /[&<>"'`{}\\]/g

/**
 * What a definition holds enters as character references by number. They can neither open a tag nor begin or end a binding,
 * and inside a binding they stand for characters of a text.
 */
function asReferences(text: string): string {
  return text.replace(signs, (sign) => `&#${sign.charCodeAt(0)};`)
}

/** A key that the definition lacks inserts nothing. */
export function expandFieldTemplate(template: string | null | undefined, field: object): string {
  if (!template) return ''
  const program = programOf(template, 'standard')
  const definition = Object.fromEntries(program.names.map((name) => [name, (field as Record<string, unknown>)[name]]))
  return renderProgram(program, definition, { encode: asReferences })
}
