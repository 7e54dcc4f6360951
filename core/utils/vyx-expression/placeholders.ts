/** Texts with placeholders in braces. */
import { idsIn, toText } from 'expressions/compile/js/values'
import { brixelText, quotedText } from 'expressions/parse'

/** Gives the value of a placeholder's text. */
type Evaluate = (text: string) => unknown

const placeholder = /\{([^}\n]*)\}/g

export function fillTemplate(template: string, evaluate: Evaluate): string {
  return template.replace(placeholder, (braces, text: string) => (text.trim() ? asWords(evaluate(text)) : braces))
}

const filterParts = new RegExp(`${placeholder.source}|"|\\\\[\\s\\S]|[^"\\\\{]+|\\{`, 'g')
const dateArgument = /\b(date|interval)\s*\(\s*$/

/** Fills a filter so that a value stays a value: a quote in a name can't end the text in which it stands. */
export function fillFilterText(template: string, evaluate: Evaluate): string {
  let filled = ''
  /** The quoted text that is being read: as written, as meant, and whether it has a placeholder. */
  let quoted: { written: string; text: string; hasValue: boolean } | undefined
  for (const [part, inBraces] of template.matchAll(filterParts)) {
    // Empty braces are the empty record, no placeholder.
    const text = inBraces?.trim()
    if (!quoted) {
      if (part === '"') quoted = { written: part, text: '', hasValue: false }
      else filled += text ? asLiteral(evaluate(text), filled) : part
      continue
    }
    quoted.written += part
    if (part === '"') {
      filled += quoted.hasValue ? textLiteral(quoted.text, filled) : quoted.written
      quoted = undefined
    } else {
      quoted.text += text ? asWords(idsIn(evaluate(text))) : part.replace(/^\\(["\\])$/, '$1')
      quoted.hasValue ||= Boolean(text)
    }
  }
  // Left open, it could be closed by a value.
  if (quoted) throw new Error(`A quote is missing in the filter: ${template}`)
  return filled
}

function asWords(value: unknown): string {
  return Array.isArray(value) ? JSON.stringify(value) : toText(value)
}

/** Records count as their ids, and one that was picked alone as itself wherever no list is asked for. */
function asLiteral(given: unknown, before: string): string {
  const ids = idsIn(given)
  const value = Array.isArray(ids) && ids.length < 2 && /[=!]=\s*$/.test(before) ? (ids[0] ?? null) : ids
  if (Array.isArray(value))
    return `[${value.map((item) => (typeof item === 'string' ? quotedText(item) : JSON.stringify(item))).join(', ')}]`
  const isText = typeof value === 'string' || value instanceof Date || (typeof value === 'object' && value !== null)
  return isText ? textLiteral(toText(value), before) : toText(value)
}

/** `date(...)` and `interval(...)` take a text of their own kind in one piece. */
function textLiteral(text: string, before: string): string {
  return dateArgument.test(before) ? quotedText(text) : brixelText(text)
}
