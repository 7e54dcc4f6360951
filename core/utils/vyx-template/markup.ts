/** Markup that stays bound to live data: list rows, grid cells, option labels and the headers of tabular reports. */

import { remember } from 'core/utils/vyx-utility/remember'
import { compileAction, compileBinding, filterMark } from './bindings'
import { valueText } from './display-text'
import { escapeHtml } from './escape'
import { type Manners, type Reading, unknownName } from './expressions'
import { displayFilters, type Filter, filtersOfTheApp, ShownHtml } from './filters'
import { type Attribute, type Element, emptyElements, type MarkupNode, readMarkup } from './markup-source'
import { Frame, Run } from './run'
import { FreeNames, Scope } from './scope'
import { ReadingError, TemplateError } from './template-error'
import { isFunction, isMissing, isRecord, type Structured, textOf } from './values'

export interface MarkupOptions {
  /** Business time zone of printed dates. */
  timezone?: string
  /** Filters beside the built-in ones. */
  filters?: Record<string, Filter>
}

export interface RenderedMarkup {
  /** Passes the cleaner before it enters a page. Elements carry data-tap="0" and the like: positions in `actions`. */
  html: string
  actions: ((event: unknown) => void)[]
}

/** Prints a part as HTML, or as a reader sees it. */
interface Part {
  html(frame: Frame): void
  text(frame: Frame): void
}

interface MarkupProgram {
  parts: Part[]
  names: string[]
  slots: number
  notes: Notes
}

/** What a text uses, as its checks and the server want to know it. */
interface Notes {
  paths: string[]
  filters: { filter: string; line: number }[]
}

export function renderMarkup(markup: string, scope: object, options: MarkupOptions = {}): RenderedMarkup {
  const { parts, frame } = start(markup, scope, options)
  for (const part of parts) part.html(frame)
  return { html: frame.run.out.join(''), actions: frame.run.actions }
}

/** The same without tags, on one line. */
export function renderMarkupText(markup: string, scope: object, options: MarkupOptions = {}): string {
  const { parts, frame } = start(markup, scope, options)
  for (const part of parts) part.text(frame)
  return frame.run.out.join('').replace(/\s+/g, ' ').trim()
}

/** The paths of `row` that the text reads. A list that it repeats or looks up counts whole. */
export function markupPaths(markup: string): string[] {
  const paths = [...new Set(programOf(markup).notes.paths)]
  const covers = (path: string, other: string) => path !== other && path.startsWith(other) && /^[.[]/.test(path.slice(other.length))
  return paths.filter((path) => !paths.some((other) => covers(path, other)))
}

/** Throws what is wrong with the text, also a filter that does not exist. */
export function checkMarkup(markup: string): void {
  const known = new Set([...Object.keys(displayFilters()), ...filtersOfTheApp])
  for (const { filter, line } of programOf(markup).notes.filters) if (!known.has(filter)) refuseFilter(filter, line)
}

function start(markup: string, scope: object, { timezone, filters }: MarkupOptions): { parts: Part[]; frame: Frame } {
  const { parts, names, slots } = programOf(markup)
  const builtIn = displayFilters(timezone)
  const lookUp = (name: string) => {
    if (!name.startsWith(filterMark)) return ownMember(scope, name)
    const filter = name.slice(1)
    return filters?.[filter] ?? (Object.hasOwn(builtIn, filter) ? builtIn[filter] : refuseFilter(filter))
  }
  const run = new Run({ access: { to: 'screen' }, timezone, names: names.map(lookUp) })
  return { parts, frame: new Frame(run, new Array(slots), null) }
}

function ownMember(scope: object, name: string): unknown {
  // Read first: a page then notices a member that its scope gets later.
  const value = (scope as Structured)[name]
  return Object.hasOwn(scope, name) ? value : unknownName
}

function refuseFilter(filter: string, line?: number): never {
  throw new TemplateError(`There is no filter “${filter}”.`, line)
}

const manners: Manners = { lenient: true, binding: true }

const programOf = remember(500, (markup: string): MarkupProgram => {
  const scope = Scope.root()
  const free = new FreeNames()
  const notes: Notes = { paths: [], filters: [] }
  const parts = joined(readMarkup(markup).flatMap((node) => compileNode(node, { scope, free, manners }, notes)))
  return { parts, names: free.names, slots: scope.layout.size, notes }
})

class FixedPart implements Part {
  constructor(
    readonly markup: string,
    readonly shown: string,
  ) {}

  html({ run }: Frame): void {
    run.print(this.markup)
  }

  text({ run }: Frame): void {
    run.print(this.shown)
  }
}

/** Neighbouring fixed parts print as one. */
function joined(parts: Part[]): Part[] {
  const result: Part[] = []
  for (const part of parts) {
    const last = result[result.length - 1]
    if (part instanceof FixedPart && last instanceof FixedPart) {
      result[result.length - 1] = new FixedPart(last.markup + part.markup, last.shown + part.shown)
    } else result.push(part)
  }
  return result
}

function compileNode(node: MarkupNode, reading: Reading, notes: Notes): Part[] {
  if (!('words' in node)) return compileElement(node, reading, notes)
  return node.words.map((word) => {
    if ('fixed' in word) return new FixedPart(word.fixed.replace(/</g, '&lt;'), decodeReferences(word.fixed))
    const evaluate = bind(word.binding, word.line, reading, notes)
    return {
      html: (frame) => printShown(frame, evaluate(frame)),
      text: (frame) => printPlain(frame, evaluate(frame)),
    }
  })
}

function printShown({ run }: Frame, value: unknown): void {
  if (isMissing(value)) return
  printValue(run, value instanceof ShownHtml ? value.html : escapeHtml(readable(run, value)), value)
}

function printPlain({ run }: Frame, value: unknown): void {
  if (isMissing(value)) return
  printValue(run, value instanceof ShownHtml ? decodeReferences(value.html.replaceAll('<br>', ' ')) : readable(run, value), value)
}

/** Records, dates and switches as people read them. */
const readable = (run: Run, value: unknown) => (isFunction(value) ? '' : valueText(value, run.timezone))

/** A switch that is off says as much as one that was never set. */
function printValue(run: Run, text: string, value: unknown): void {
  run.print(text)
  if (text.trim() !== '' && value !== false) run.shown++
}

const directives = ['vyx-if', 'vyx-each', 'vyx-tap', 'vyx-hold', 'vyx-doubletap']

function compileElement(element: Element, outer: Reading, notes: Notes): Part[] {
  const directive = (name: string) => element.attributes.find((attribute) => attribute.name === name)
  const repeat = directive('vyx-each')
  const walk = repeat && compileRepeat(repeat, outer, notes)
  const reading = walk?.reading ?? outer
  const condition = directive('vyx-if')
  const test = condition && bind(condition.text, condition.line, reading, notes)
  const parts = withoutEmptyLine(element, joined(printedParts(element, reading, notes)))
  if (!walk && !test) return parts
  const print = (form: keyof Part) => (frame: Frame) => {
    const once = () => {
      if (!test || test(frame)) for (const part of parts) part[form](frame)
    }
    if (walk) walk.repeat(frame, once)
    else once()
  }
  return [{ html: print('html'), text: print('text') }]
}

/** Most records fill few of their fields. A line of a row whose values have nothing to show takes its label along. */
function withoutEmptyLine({ attributes }: Element, parts: Part[]): Part[] {
  const isLine = attributes.some(({ name, text }) => name === 'class' && /(^|\s)(preview|cell)-template-row(\s|$)/.test(text))
  if (!isLine || parts.every((part) => part instanceof FixedPart)) return parts
  const print = (form: keyof Part) => (frame: Frame) => {
    const { run } = frame
    const [start, before] = [run.out.length, run.shown]
    for (const part of parts) part[form](frame)
    if (run.shown === before) run.out.length = start
  }
  return [{ html: print('html'), text: print('text') }]
}

/** Elements that stand within a line. The others part what they hold from what surrounds them. */
const inline = new Set('a abbr b bdi bdo cite code em font i kbd label mark q s samp small span strong sub sup time u var wbr'.split(' '))

function printedParts(element: Element, reading: Reading, notes: Notes): Part[] {
  const gap = inline.has(element.name) ? '' : ' '
  const begin = [
    new FixedPart(`<${element.name}`, gap),
    ...element.attributes.flatMap((attribute) => compileAttribute(attribute, reading, notes)),
    new FixedPart('>', ''),
  ]
  if (emptyElements.has(element.name)) return begin
  const content = element.children.flatMap((child) => compileNode(child, reading, notes))
  const shown = element.name === 'style' ? content.map((part) => ({ html: part.html.bind(part), text: () => {} })) : content
  return [...begin, ...shown, new FixedPart(`</${element.name}>`, gap)]
}

function compileAttribute({ name, words, text, line }: Attribute, reading: Reading, notes: Notes): Part[] {
  if (name === 'vyx-if' || name === 'vyx-each') return []
  if (directives.includes(name)) return [compileTap(name.slice('vyx-'.length), text, line, reading)]
  if (name.startsWith('vyx-')) throw new TemplateError(`“${name}” is not available. There are ${directives.join(', ')}.`, line)
  if (!words) return [new FixedPart(` ${name}`, '')]
  const values = words.map((word): Part => {
    if ('fixed' in word) return new FixedPart(word.fixed.replace(/"/g, '&quot;').replace(/</g, '&lt;'), '')
    const evaluate = bind(word.binding, word.line, reading, notes)
    const print = name.toLowerCase() === 'style' ? printStyle : printAttribute
    return { html: (frame) => print(frame, evaluate(frame)), text: () => {} }
  })
  return [new FixedPart(` ${name}="`, ''), ...values, new FixedPart('"', '')]
}

function printAttribute({ run }: Frame, value: unknown): void {
  if (isMissing(value)) return
  run.print(value instanceof ShownHtml ? value.html.replaceAll('<br>', ' ') : escapeHtml(textOf(run, value)))
  run.shown++
}

/** A value can set a colour or a size, but not add another rule or fetch something. */
function printStyle({ run }: Frame, value: unknown): void {
  const text = isMissing(value) || value instanceof ShownHtml ? '' : textOf(run, value)
  if (/^[\p{L}\p{Nd} #%.,-]*$/u.test(text)) run.print(text)
}

function compileTap(gesture: string, source: string, line: number, reading: Reading): Part {
  const prepare = withLine(line, () => compileAction(source, reading))
  return {
    html: (frame) => {
      frame.run.print(` data-${gesture}="${frame.run.actions.length}"`)
      frame.run.actions.push(prepare(frame))
    },
    text: () => {},
  }
}

interface Repeat {
  reading: Reading
  repeat(frame: Frame, once: () => void): void
}

/** `item in list`, or `item, i in list`; on a record `value, key`. */
function compileRepeat({ text, line }: Attribute, outer: Reading, notes: Notes): Repeat {
  const form = /^\s*([\w$]+)\s*(?:,\s*([\w$]+)\s*)?\sin\s([\s\S]+)$/.exec(text)
  if (!form) throw new TemplateError('“vyx-each” is written as “item in list” or “item, i in list”.', line)
  const list = bind(form[3], line, outer, notes)
  const reading = { ...outer, scope: outer.scope.block() }
  const item = reading.scope.declare(form[1]).index
  const place = form[2] ? reading.scope.declare(form[2]).index : undefined
  return {
    reading,
    repeat: (frame, once) => {
      const target = list(frame)
      const entries = Array.isArray(target) ? target.entries() : isRecord(target) ? Object.entries(target) : []
      for (const [key, value] of entries) {
        frame.run.step()
        frame.slots[item] = value
        if (place !== undefined) frame.slots[place] = key
        once()
      }
    },
  }
}

function bind(source: string, line: number, reading: Reading, notes: Notes) {
  const binding = withLine(line, () => compileBinding(source, reading))
  notes.paths.push(...binding.paths)
  for (const filter of binding.filters) notes.filters.push({ filter, line })
  return binding.evaluate
}

function withLine<Made>(line: number, make: () => Made): Made {
  try {
    return make()
  } catch (failure) {
    if (failure instanceof ReadingError || (failure instanceof TemplateError && !failure.line))
      throw new TemplateError(failure.reason, line)
    throw failure
  }
}

const references: Record<string, string> = {
  amp: '&',
  apos: "'",
  bull: '•',
  copy: '©',
  deg: '°',
  gt: '>',
  hellip: '…',
  laquo: '«',
  lt: '<',
  mdash: '—',
  middot: '·',
  nbsp: '\u00a0',
  ndash: '–',
  quot: '"',
  raquo: '»',
  reg: '®',
  times: '×',
}

function decodeReferences(text: string): string {
  return text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi, (found, hex, decimal, name) => {
    if (name) return Object.hasOwn(references, name) ? references[name] : found
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : found
  })
}
