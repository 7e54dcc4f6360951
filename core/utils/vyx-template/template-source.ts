/** Cuts a template into its tags and joins them to one program, in which each text piece and each value is a call. */
import { type Node, Parser, type Program, tokenizer } from 'acorn'
import { ReadingError, TemplateError } from './template-error'

/** `brace`: values in {{ }}, for print layouts. `standard`: values in <%= %> and ${ }. */
export type Mode = 'brace' | 'standard'

export interface Piece {
  kind: 'text' | 'value' | 'code'
  text: string
  /** Offset of `text` in the template. */
  at: number
}

/**
 * Positions in `pieceOf` and `lineOf` count in the generated program, not in the template.
 * `lineOf` turns them back into template lines, starting at 1.
 */
interface TemplateSource {
  program: Program
  /** The piece that a statement of the program stands for. */
  pieceOf(statement: Node): Piece | undefined
  pieces: Piece[]
  lineOf(position: number): number
}

/**
 * In both modes the last group of `tags` holds code and the groups before it hold values; `cut`
 * relies on that order. `<%=` must be tried before `<%`, which would otherwise take value tags as
 * code.
 */
const marks = {
  brace: { tags: /\{\{([\s\S]*?)\}\}|<%([\s\S]*?)%>/g, opening: /\{\{|<%/ },
  standard: { tags: /<%=([\s\S]*?)%>|\$\{([\s\S]*?)\}|<%([\s\S]*?)%>/g, opening: /<%=?|\$\{/ },
}

const parserOptions = { ecmaVersion: 2022, sourceType: 'script', allowReturnOutsideFunction: true } as const

export function readSource(template: string, mode: Mode): TemplateSource {
  const pieces = cut(template, mode)
  const parts: { piece: Piece; start: number; end: number }[] = []
  let text = ''
  for (const piece of pieces) {
    // `start` and `end` are offsets in the program; neighbouring parts touch, so `end` already
    // belongs to the next part.
    const start = text.length
    text += programText[piece.kind](piece.text)
    parts.push({ piece, start, end: text.length })
  }
  // An error at the very end of the program lies behind every `end` and counts to the last part.
  // Only an empty template has no part.
  const partAt = (position: number) => parts.find(({ end }) => position < end) ?? parts[parts.length - 1]
  const lineOf = (position: number) => {
    const part = partAt(position)
    if (!part) return 1
    // The call of a text piece is generated, so positions in it mean the start of that text. For a
    // value, the 6 characters of `value(` are taken off first: position 8 of a part that starts at
    // 0 is offset 2 of its text.
    const inside = part.piece.kind === 'text' ? 0 : position - part.start - openingLength[part.piece.kind]
    return lineAt(template, part.piece.at + Math.max(0, Math.min(inside, part.piece.text.length)))
  }
  // Code is left out, so a tag whose own code begins with `piece();` is not mistaken for a text
  // piece.
  const byStart = new Map(parts.filter(({ piece }) => piece.kind !== 'code').map((part) => [part.start, part]))
  return {
    program: parse(text, template, pieces, lineOf),
    pieceOf: (statement) => {
      const part = byStart.get(statement.start)
      // The statement must fill its part up to the final line break. A value such as `a); b(c`
      // ends its first statement earlier and so gets no piece.
      return part && part.end - 1 === statement.end ? part.piece : undefined
    },
    pieces,
    lineOf,
  }
}

/** Each part ends with a line break, so that code needs no semicolon before the end of its tag. */
const programText: Record<Piece['kind'], (text: string) => string> = {
  text: () => 'piece();\n',
  // The line break before the bracket keeps a `//` comment in a value from swallowing it.
  value: (text) => `value(${text}\n);\n`,
  code: (text) => `${text}\n`,
}

const openingLength: Record<Piece['kind'], number> = { text: 0, value: 'value('.length, code: 0 }

function cut(template: string, mode: Mode): Piece[] {
  const { tags, opening } = marks[mode]
  const pieces: Piece[] = []
  let end = 0
  const addText = (until: number) => {
    const text = template.slice(end, until)
    // `tags` matches closed tags only, so an opening mark that is left between two matches has no
    // end.
    const unclosed = opening.exec(text)
    if (unclosed) throw new TemplateError(`The tag ${unclosed[0]} is never closed.`, lineAt(template, end + unclosed.index))
    if (text) pieces.push({ kind: 'text', text, at: end })
  }
  for (const match of template.matchAll(tags)) {
    // Must run before `end` moves on, because it cuts the text from the end of the previous tag.
    addText(match.index)
    end = match.index + match[0].length
    const code = match[match.length - 1]
    const text = match.slice(1).find((group) => group !== undefined) ?? ''
    const at = match.index + match[0].indexOf(text, match[0].startsWith('<%=') ? 3 : 2)
    // Here `<%= x %>` matches as a code tag whose text begins with `=`.
    if (mode === 'brace' && code?.startsWith('=')) {
      throw new TemplateError('<%= %> is not available in a print layout. Values stand in {{ }} there.', lineAt(template, at))
    }
    // `value()` without an argument would parse, so an empty value has to be refused here. Empty
    // code is allowed.
    if (code === undefined && text.trim() === '') throw new TemplateError(`There is no value in ${match[0].trim()}.`, lineAt(template, at))
    pieces.push({ kind: code === undefined ? 'value' : 'code', text, at })
  }
  addText(template.length)
  return pieces
}

export function lineAt(template: string, offset: number): number {
  return template.slice(0, offset).split('\n').length
}

function parse(text: string, template: string, pieces: Piece[], lineOf: (position: number) => number): Program {
  try {
    return Parser.parse(text, parserOptions)
  } catch (failure) {
    // Throws by itself if a bracket is at fault, since the parser may give up far behind the
    // bracket that was left open. Otherwise the parser's own position is explained.
    checkBrackets(pieces, template)
    throw new TemplateError(explain(failure, text), lineOf((failure as { pos?: number }).pos ?? 0))
  }
}

/** A sentence for the place at which the parser gave up. */
export function explain(failure: unknown, text: string): string {
  if (failure instanceof RangeError) return 'This is nested too deeply.'
  const { pos = 0, message = '' } = failure as { pos?: number; message?: string }
  if (/^(Unterminated string|Unterminated template)/.test(message)) return 'A text is not closed with its quotation mark.'
  if (/already been declared/.test(message)) return `${message.replace(/^Identifier '(\w+)'.*/, '“$1” is declared twice')}.`
  // The whole word at the position, or a single sign.
  const found = /^\s*(\w+|\S)/.exec(text.slice(pos, pos + 100))?.[1]
  // Text between the two tags becomes `piece();`, which separates the `else` from its `if`.
  if (found === 'else') return '“else” must stand in the same tag as the bracket before it: <% } else { %>'
  // The parser stopped at generated program text: `{{ a + }}` becomes `value( a + \n);` and fails
  // at the `)`.
  const isEndOfTag = text[pos - 1] === '\n' && /^(\);|piece\(\);|value\()/.test(text.slice(pos))
  if (!found || isEndOfTag) return 'Something is missing before the end of this tag.'
  return `“${found}” is not expected here.`
}

const closingOf: Record<string, string> = { '(': ')', '[': ']', '{': '}', '${': '}' }
interface Opened {
  sign: string
  line: number
}

/** Names the bracket that is missing. The brackets of code may close in a later tag, those of a value may not. */
function checkBrackets(pieces: Piece[], template: string): void {
  // Shared by all code tags, so a loop opened in one can close in another; each value starts with
  // a list of its own.
  const openInCode: Opened[] = []
  for (const { kind, text, at } of pieces) {
    if (kind === 'text') continue
    const open = kind === 'code' ? openInCode : []
    followBrackets(text, open, (offset) => lineAt(template, at + offset))
    if (kind === 'value') assertClosed(open)
  }
  assertClosed(openInCode)
}

/**
 * Goes by tokens, so brackets inside of quoted texts and comments don't count. `open` belongs to
 * the caller and keeps what is still open for the next call.
 */
export function followBrackets(text: string, open: Opened[], lineOf: (offset: number) => number): void {
  const tokens = tokenizer(text, parserOptions)
  for (;;) {
    const token = nextToken(tokens, lineOf)
    if (!token) return
    const { label } = token.type
    if (label in closingOf) open.push({ sign: label, line: lineOf(token.start) })
    if (label === ')' || label === ']' || label === '}') {
      const last = open.pop()
      if (!last) throw new TemplateError(`The bracket ${label} closes nothing.`, lineOf(token.start))
      if (closingOf[last.sign] !== label) throw new TemplateError(`The bracket ${last.sign} is not closed.`, last.line)
    }
  }
}

function nextToken(tokens: ReturnType<typeof tokenizer>, lineOf: (offset: number) => number) {
  try {
    const token = tokens.getToken()
    return token.type.label === 'eof' ? null : token
  } catch (failure) {
    if (/^Unterminated string/.test((failure as Error).message)) {
      throw new TemplateError('A text is not closed with its quotation mark.', lineOf((failure as { pos: number }).pos))
    }
    // Any other failure ends the walk like the end of the text does; `parse` then explains it
    // unless a bracket is found to be open.
    return null
  }
}

export function assertClosed(open: Opened[]): void {
  const last = open.at(-1)
  if (last) throw new TemplateError(`The bracket ${last.sign} is not closed.`, last.line)
}

/**
 * Returns the error for the caller to throw; a failure of another kind passes through unchanged.
 */
export function toTemplateError(failure: unknown, lineOf: (position: number) => number): unknown {
  return failure instanceof ReadingError ? new TemplateError(failure.reason, lineOf(failure.position)) : failure
}
