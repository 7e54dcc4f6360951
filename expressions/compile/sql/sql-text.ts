/** How values and names enter SQL text. */

/** A text literal. */
export function quote(text: string): string {
  return `'${text.replaceAll("'", "''")}'`
}

/** A quoted name. */
export function dquote(name: string): string {
  return `"${name.replaceAll('"', '""')}"`
}

/** A JSON document as a text literal. */
export function quoteJson(value: unknown): string {
  return quote(JSON.stringify(value))
}

/** A backslash would take the next character of a pattern literally. "%" and "_" keep their meaning. */
export function patternText(text: string): string {
  return text.replaceAll('\\', '\\\\')
}

/** How many brackets are open at the deepest place. Those in texts and names don't count. */
export function bracketDepth(sql: string): number {
  let [open, deepest] = [0, 0]
  for (const [sign] of sql.matchAll(/'[^']*'|"[^"]*"|[()]/g)) {
    if (sign === '(') deepest = Math.max(deepest, ++open)
    if (sign === ')') open--
  }
  return deepest
}
