/** Tells an administrator, before a text is saved, what is wrong with it. */
import { expandFieldTemplate } from './field-template'
import { checkMarkup } from './markup'
import { programOf } from './program'
import { TemplateError } from './template-error'

export type TemplateKind = 'print' | 'report' | 'field' | 'row'

export interface TemplateFault {
  line: number
  message: string
}

const checks: Record<TemplateKind, (text: string) => void> = {
  print: (text) => programOf(text, 'brace'),
  report: (text) => programOf(text, 'standard'),
  field: checkFieldTemplate,
  row: checkMarkup,
}

/** The first thing wrong with a stored text, or null. */
export function checkTemplate(kind: TemplateKind, text: string | null | undefined): TemplateFault | null {
  return faultOf(() => checks[kind](text ?? ''))
}

function faultOf(check: () => void): TemplateFault | null {
  try {
    check()
    return null
  } catch (failure) {
    if (failure instanceof TemplateError) return { line: failure.line || 1, message: failure.reason }
    throw failure
  }
}

const sampleField = { id: 'value', type: 'text', label: 'Label', path: 'value', format: '', textField: 'name', valueField: 'id' }
const sampleDefinition = { ...sampleField, textFields: { name: true }, recordDef: [sampleField], allowMultiple: false }

/** The text is tried on a plain field. What it makes there must be markup. */
function checkFieldTemplate(text: string): void {
  programOf(text, 'standard')
  let markup: string
  try {
    markup = expandFieldTemplate(text, sampleDefinition)
  } catch {
    return // it needs a field of another type
  }
  const fault = faultOf(() => checkMarkup(markup))
  if (!fault) return
  // The tags are gone from the filled text, and with them lines. With the tags blanked out the lines are those of the text.
  const blanked = text.replace(/<%[^=][\s\S]*?%>/g, (tag) => tag.replace(/[^\n]/g, '')).replace(/<%=[\s\S]*?%>|\$\{[\s\S]*?\}/g, 'x')
  throw new TemplateError(fault.message, faultOf(() => checkMarkup(blanked))?.line ?? fault.line)
}
