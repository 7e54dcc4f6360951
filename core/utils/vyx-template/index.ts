/**
 * Stored templates: print layouts, report pages, and the markup of list rows, grid cells and headers. Administrators write
 * them; `docs/templates.md` explains the language.
 */
import { vyxUtility } from 'core/utils/vyx-utility'
import { type LogSubject, logAbout } from 'core/utils/vyx-utility/log-writer'
import { escapeHtml } from './escape'
import { programOf, renderProgram } from './program'
import type { Mode } from './template-source'
import type { Structured } from './values'

export { formatBusinessDate } from './business-date'
export { checkTemplate, type TemplateKind } from './check-template'
export { documentCleaning } from './document-cleaning'
export { escapeHtml } from './escape'
export { expandFieldTemplate } from './field-template'
export { displayFilters, type Filter, ShownHtml } from './filters'
export { type MarkupOptions, markupPaths, renderMarkup, renderMarkupText } from './markup'
export { TemplateError } from './template-error'

interface RenderOptions {
  /** The result is HTML: each value enters as text. */
  html?: boolean
  /** Business time zone of printed dates; else that of `env` in the data. */
  timezone?: string
}

export const vyxTemplate = {
  /** Print layouts: values in {{ }}. A plain path to a missing value prints nothing and leaves null in the data. */
  processTemplate(template: string | null | undefined, data: object, options: RenderOptions = {}): string {
    return render('brace', 'processTemplate', template, data as Structured, options)
  },

  /** Everything else: values in <%= %> and ${ }. */
  processLodashTemplate(template: string | null | undefined, data: object, options: RenderOptions = {}): string {
    return render('standard', 'processLodashTemplate', template, data as Structured, options)
  },

  formatDate: vyxUtility.formatDate,
}

function render(mode: Mode, operation: string, template: string | null | undefined, data: Structured, options: RenderOptions): string {
  if (!template) return ''
  try {
    const timezone = options.timezone ?? vyxUtility.getObjectValueByKey<string>(data, 'env.timezone') ?? undefined
    return renderProgram(programOf(template, mode), data, { timezone, encode: options.html ? escapeHtml : undefined })
  } catch (failure) {
    logAbout(data.row as LogSubject | undefined, `${operation} error : `, template, (failure as Error).stack)
    throw failure
  }
}
