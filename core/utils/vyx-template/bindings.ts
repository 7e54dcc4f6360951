/** One value of a markup text: an expression, and the filters it passes, as in `row.date | date:"dd MMM" | vyxUcase`. */
import { type Expression, type Identifier, type MemberExpression, type Node, parseExpressionAt, tokenizer } from 'acorn'
import { compileExpression, type Evaluate, fixedKey, type Reading } from './expressions'
import type { Filter } from './filters'
import { Frame } from './run'
import type { Scope } from './scope'
import { ReadingError, TemplateError } from './template-error'
import { assertClosed, explain, followBrackets } from './template-source'

const parserOptions = { ecmaVersion: 2022, preserveParens: true } as const

/** Filters stand among the free names of a text, marked by this sign. */
export const filterMark = '|'

interface Binding {
  evaluate: Evaluate
  /** Places of `row` that the binding reads. */
  paths: string[]
  filters: string[]
}

export function compileBinding(source: string, reading: Reading): Binding {
  const text = decodeBinding(source)
  const [valueText, ...filterTexts] = split(text, '|')
  const paths: string[] = []
  const compile = (part: string): Evaluate => {
    const node = parseValue(part)
    collectRowPaths(node, reading.scope, paths)
    return compileExpression(node, reading)
  }
  const value = compile(valueText)
  const filters = filterTexts.map((filterText) => {
    const [name, ...args] = split(filterText, ':')
    if (!/^\s*\w+\s*$/.test(name)) throw new TemplateError(`“${name.trim()}” is no filter.`)
    return { name: name.trim(), args: args.map(compile) }
  })
  // The date filter goes by the business clock itself.
  const applied = filters.filter(({ name }, at) => !(name === 'vyxDateToLocalTimezone' && filters[at + 1]?.name === 'date'))
  const evaluate = applied.reduce((input, { name, args }) => filtered(input, reading.free.indexOf(filterMark + name), args), value)
  return { evaluate, paths, filters: filters.map(({ name }) => name) }
}

/** The one call that a tap makes: a function of the page, with `$event` among its names. */
export function compileAction(source: string, reading: Reading): (frame: Frame) => (event: unknown) => void {
  const node = parseValue(decodeBinding(source))
  const callee = node.type === 'CallExpression' ? node.callee : null
  if (node.type !== 'CallExpression' || callee?.type !== 'Identifier' || reading.scope.find(callee.name)) {
    throw new TemplateError('A tap calls one function of the page, such as rowClickHandler(row, props).')
  }
  const scope = reading.scope.block()
  const event = scope.declare('$event').index
  const name = reading.free.indexOf(callee.name)
  const args = node.arguments.map((argument) => compileExpression(argument, { ...reading, scope }))
  return ({ run, slots }) => {
    // The variables of a repeated element go on with the next item.
    const kept = slots.slice()
    return (value) => {
      const called = run.names[name]
      if (typeof called !== 'function') throw new TemplateError(`This page has no function “${callee.name}”.`)
      kept[event] = value
      const inner = new Frame(run, kept, null)
      called(...args.map((argument) => argument(inner)))
    }
  }
}

function filtered(input: Evaluate, filter: number, args: Evaluate[]): Evaluate {
  return (frame) => (frame.run.names[filter] as Filter)(input(frame), ...args.map((argument) => argument(frame)))
}

function parseValue(text: string): Expression {
  if (text.trim() === '') throw new TemplateError('A value is missing here.')
  try {
    const node = parseExpressionAt(text, 0, parserOptions)
    if (text.slice(node.end).trim() !== '') throw new ReadingError('', node.end)
    return node
  } catch (failure) {
    const open: Parameters<typeof followBrackets>[1] = []
    followBrackets(text, open, () => 0)
    assertClosed(open)
    throw new TemplateError(explain(failure instanceof ReadingError ? { pos: failure.position } : failure, text))
  }
}

/**
 * A binding stands in HTML, where signs may be written as references. A reference by number is a character of a text, never
 * part of the expression: that is how the values of a field's definition arrive here.
 */
function decodeBinding(source: string): string {
  return source
    .replace(
      /&#(?:x([\da-f]+)|(\d+));/gi,
      (_found, hex, decimal) => `\\u{${(hex ? Number.parseInt(hex, 16) : Number(decimal)).toString(16)}}`,
    )
    .replace(/&(lt|gt|quot|apos|nbsp|amp);/g, (_found, name: string) => named[name])
}

const named: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ', amp: '&' }

/** Splits at a sign that stands outside brackets, texts and `? :`. */
function split(text: string, sign: '|' | ':'): string[] {
  const parts: string[] = []
  let start = 0
  let depth = 0
  let questions = 0
  try {
    for (const { type, start: at, end } of tokenizer(text, parserOptions)) {
      if (/^[([{]$/.test(type.label)) depth++
      else if (/^[)\]}]$/.test(type.label)) depth--
      else if (type.label === '?') questions++
      else if (type.label === ':' && questions > 0) questions--
      else if (depth === 0 && text.slice(at, end) === sign) {
        parts.push(text.slice(start, at))
        start = end
      }
    }
  } catch (failure) {
    throw new TemplateError(explain(failure, text))
  }
  return [...parts, text.slice(start)]
}

/** Notes every place of `row` that an expression reads. `row` handed over whole notes nothing. */
function collectRowPaths(node: Node, scope: Scope, paths: string[]): void {
  const place = rowPlace(node, scope)
  if (place?.path) paths.push(place.path)
  for (const part of place ? lookedUpSteps(node) : partsOf(node)) collectRowPaths(part, scope, paths)
}

function partsOf(node: Node): Node[] {
  const isNode = (part: unknown): part is Node => typeof part === 'object' && part !== null && 'type' in part
  const parts = Object.values(node).flat().filter(isNode)
  // `row.name.trim()` reads the name, not a member "trim" of it.
  return node.type === 'CallExpression' ? parts.flatMap((part) => (isMember(part) ? [part.object, ...lookedUpSteps(part)] : [part])) : parts
}

function lookedUpSteps(node: Node): Node[] {
  if (!isMember(node)) return []
  return [...lookedUpSteps(node.object), ...(node.computed && fixedKey(node) === null ? [node.property] : [])]
}

function isMember(node: Node): node is MemberExpression {
  return node.type === 'MemberExpression'
}

interface RowPlace {
  path: string
  /** A step that is only known while rendering, and `length`, need all that stands at the path. */
  whole: boolean
}

function rowPlace(node: Node, scope: Scope): RowPlace | null {
  if (node.type === 'Identifier') return (node as Identifier).name === 'row' && !scope.find('row') ? { path: '', whole: false } : null
  const before = isMember(node) ? rowPlace(node.object, scope) : null
  if (!before || before.whole) return before
  const key = fixedKey(node as MemberExpression)
  if (key === null || key === 'length') return { ...before, whole: true }
  const step = typeof key === 'number' ? `[${key}]` : before.path ? `.${key}` : key
  return { path: before.path + step, whole: false }
}
