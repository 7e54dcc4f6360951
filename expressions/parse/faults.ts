/** What is wrong with a text, in the words of who wrote it. */
import { endOfText, readTokens, type Token, unreadable } from './lexer'

const place = /Parse Error: line (\d+), column (\d+)/

/** A sentence for a failure of the parser; nothing for any other. `text` is what was read. */
export function parseFault(message: string, text: string): string | undefined {
  if (message.includes('Parse Error: parser returned more than one result')) {
    return 'It can be read in two ways. Put brackets around what belongs together.'
  }
  const tokens = readTokens(text)
  if (message.includes('Parse Error: this is not a complete expression')) return missingEnd(tokens)
  const [, line, column] = place.exec(message) ?? []
  if (line === undefined) return undefined
  const offset = text.split('\n', Number(line) - 1).reduce((sum, each) => sum + each.length + 1, Number(column) - 1)
  const at = tokens.findIndex(({ start, text: word }) => start + Math.max(word.length, 1) > offset)
  const token = tokens[at]
  const word = token && token.kind !== endOfText && token.start === offset ? token.text : ' '
  const shown = word.startsWith('"') ? word : `"${word}"`
  const advice = token && adviceFor(token, tokens[at - 1])
  return [`Line ${line}, sign ${column}: ${shown} cannot stand here.`, advice].filter(Boolean).join(' ')
}

/** `city == "Pune" and "Delhi"` */
function missingEnd(tokens: Token[]): string {
  const connective = tokens.at(-3)?.text
  const isHalf = connective === 'and' || connective === 'or'
  return isHalf ? `On each side of "${connective}" stands a whole comparison.` : 'Its end is missing.'
}

/** Signs that other languages have. */
const translations: Record<string, string> = {
  '&': 'Write "and".',
  '|': 'Write "or".',
  '!': 'Write "not(...)".',
  "'": 'Texts stand between double quotation marks.',
}

function adviceFor(token: Token, before?: Token): string | undefined {
  if (token.kind === unreadable) return translations[token.text]
  return token.text.startsWith('"') && /^[<>]/.test(before?.text ?? '') ? 'Numbers stand without quotation marks.' : undefined
}
