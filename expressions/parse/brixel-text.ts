import { readTokens } from './lexer'

/**
 * Any text as a brixel literal. One that looks like a date or an interval, which the grammar would take for it,
 * is written in two parts: `"2024" + "-01-31"`.
 */
export function brixelText(value: string): string {
  const literal = quotedText(value)
  if (readTokens(literal)[0]!.kind === 'strTerm') return literal
  const digits = /^\s*\d+/.exec(value)![0].length
  return `${quotedText(value.slice(0, digits))} + ${quotedText(value.slice(digits))}`
}

/** The text that a quoted literal of a parse tree stands for. */
export function literalText(literal: string): string {
  return literal.slice(1, -1).replace(/\\(["\\])/g, '$1')
}

/** The number that a literal stands for. Each minus sign before it turns it round. */
export function literalNumber(literal: string): number {
  const signs = literal.lastIndexOf('-') + 1
  const size = Number(literal.slice(signs))
  return signs % 2 ? -size : size
}

/** The numbers and texts of a list literal. */
export function listItems(literal: string): (number | string)[] {
  const items = literal.slice(1, -1).match(/"(?:[^"\\]|\\[\s\S])*"|[^,]+/g) ?? []
  return items.map((item) => (item.startsWith('"') ? literalText(item) : literalNumber(item)))
}

/** The text between quotes, also where it then counts as a date or an interval. */
export function quotedText(value: string): string {
  return `"${value.replace(/["\\]/g, '\\$&')}"`
}
