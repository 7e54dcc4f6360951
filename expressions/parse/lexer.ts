/** Cuts a brixel text into tokens. */

export interface Token {
  /** `int`, `number`, `intervalStr`, `dateStr`, `strTerm`, `identifierName`, a symbol itself, or one of the two below. */
  kind: string
  text: string
  start: number
  /** White space stands before it. */
  spaced: boolean
}

/** Kind of the token behind the last one. */
export const endOfText = 'end'
/** Kind of a character that belongs to no token. Nothing is read behind it. */
export const unreadable = 'unreadable'

const units = 'millisecond|second|minute|hour|day|week|month|quarter|year|decade'

/** The first rule that matches wins, so a quoted date or interval never is an ordinary text. */
const rules: [kind: string | null, pattern: RegExp][] = [
  ['identifierName', /[A-Za-z_]\w*/y],
  ['number', /\d*\.\d+/y],
  ['int', /\d+/y],
  ['intervalStr', new RegExp(`"\\s*\\d+\\s*(?:(?:${units})s?|century|centuries)\\s*"`, 'y')],
  ['dateStr', /"\d{4}-\d\d-\d\d(?:\s\d\d:\d\d:\d\d)?"/y],
  // A quote behind an odd number of backslashes belongs to the text. Where none closes it, it runs to the last quote there is.
  ['strTerm', /"[^"\\]*(?:\\[\s\S][^"\\]*)*"|"[\s\S]*"/y],
  [null, /[=!<>]=|[.;()=,[\]+\-*/%:{}<>]/y],
]
const space = /\s*/y

export function readTokens(text: string): Token[] {
  const tokens: Token[] = []
  let start = matchEnd(space, text, 0)
  let spaced = false
  while (start < text.length) {
    const token = readToken(text, start, spaced)
    tokens.push(token)
    if (token.kind === unreadable) return tokens
    const end = start + token.text.length
    start = matchEnd(space, text, end)
    spaced = start > end
  }
  tokens.push({ kind: endOfText, text: '', start, spaced: false })
  return tokens
}

function readToken(text: string, start: number, spaced: boolean): Token {
  for (const [kind, pattern] of rules) {
    const end = matchEnd(pattern, text, start)
    if (end === 0) continue
    const found = text.slice(start, end)
    return { kind: kind ?? found, text: found, start, spaced }
  }
  return { kind: unreadable, text: String.fromCodePoint(text.codePointAt(start)!), start, spaced }
}

/** Where a match that begins at `start` ends; 0 without one. */
function matchEnd(pattern: RegExp, text: string, start: number): number {
  pattern.lastIndex = start
  return pattern.test(text) ? pattern.lastIndex : 0
}
