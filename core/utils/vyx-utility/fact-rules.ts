/** A nested object as facts for a small rule engine: texts, one fact a leaf, or rows of one-key objects. */
import { isStructured, memberNames, readMember, writeMember } from './members'

export interface FactRequest {
  /** "path" unless given; "tuple", "tupleJsl", or a text that contains "list" or "path". */
  format?: string
  obj?: unknown
  /** Column names of the tuple formats. */
  columns?: string[]
}

export type FactTuple = [Record<string, Record<string, unknown>>]

/** The names above a leaf, its own name, and its value. */
type Fact = [...names: string[], value: unknown]

const tupleFormats: Record<string, (request: FactRequest) => string | FactTuple[]> = {
  tuple: tupleText,
  tuples: tupleText,
  tupleJsl: tupleRows,
  tuplesJsl: tupleRows,
}

export function makeRules(request: FactRequest): string | FactTuple[] | undefined {
  const format = request.format ?? 'path'
  if (Object.hasOwn(tupleFormats, format)) return tupleFormats[format](request)
  if (format.includes('list')) return listText(request)
  return format.includes('path') ? pathText(request.obj, []) : undefined
}

/** Turns the mark "@" at the start of every text into "$". Works on a copy unless `copy` is exactly false. */
export function patchJSLRule<Rule>(rule: Rule, copy?: boolean): Rule {
  if (rule === null || rule === undefined) return rule
  const patched = copy === false ? rule : JSON.parse(JSON.stringify(rule))
  patchMarks(patched)
  return patched
}

function patchMarks(value: unknown): void {
  if (!isStructured(value)) return
  for (const name of memberNames(value)) {
    const member = readMember(value, name)
    if (typeof member === 'string' && member.startsWith('@')) writeMember(value, name, `$${member.slice(1)}`)
    else patchMarks(member)
  }
}

function pathText(value: unknown, functors: string[]): string {
  if (Array.isArray(value)) return value.map((element) => pathText(element, functors)).join('')
  if (isStructured(value))
    return memberNames(value)
      .map((name) => memberFact(name, readMember(value, name), functors))
      .join('')
  if (functors.length === 0 && (value === null || typeof value === 'string')) return `${value}.\n`
  if (value !== null && typeof value !== 'string') {
    throw new Error(`cannot call makePaths with anything other than Object or String: ${value}`)
  }
  return `${functors.join(' ( ')} ( ${quoteAtom(value)} ) ${closing(functors)}.\n`
}

function memberFact(name: string, member: unknown, functors: string[]): string {
  if (isStructured(member)) return pathText(member, [...functors, name])
  if (functors.length === 0) return `${name} ( ${quoteAtom(member)} ) .\n`
  return `${functors.join(' ( ')} ( ${name} ( ${quoteAtom(member)} ) ) ${closing(functors)}.\n`
}

function closing(functors: string[]): string {
  return ' ) '.repeat(functors.length - 1)
}

function tupleText({ obj, columns = [] }: FactRequest): string {
  return facts(obj, columns.length - 1)
    .map((fact) => factText(fact, columns, ' ]).\n'))
    .join(' ')
}

function listText({ obj }: FactRequest): string {
  const all = facts(obj, Number.POSITIVE_INFINITY)
  return all
    .map((fact) =>
      factText(
        fact,
        fact.slice(1).map((_, at) => `value${at}`),
        ' ]  ).\n',
      ),
    )
    .join(' ')
}

function tupleRows({ obj, columns = [] }: FactRequest): FactTuple[] {
  return facts(obj, columns.length - 1).map(([head, ...values]) => [{ [String(head)]: pairColumns(columns, values) }])
}

/** One fact a leaf. An object that lies `depth` names deep is a leaf itself. */
function facts(value: unknown, depth: number, names: string[] = []): Fact[] {
  if (!isStructured(value)) return []
  return memberNames(value).flatMap((name): Fact[] => {
    const member = readMember(value, name)
    return isStructured(member) && names.length < depth ? facts(member, depth, [...names, name]) : [[...names, name, member]]
  })
}

function factText([head, ...values]: Fact, columns: string[], end: string): string {
  const pairs = Object.entries(pairColumns(columns, values)).map(([column, value]) => {
    return `${column}( ${quoteAtom(isStructured(value) ? '[object]' : value)} )`
  })
  return `${head}([ ${pairs.join(', ')}${end}`
}

function pairColumns(columns: string[], values: unknown[]): Record<string, unknown> {
  return Object.fromEntries(columns.slice(0, values.length).map((column, at) => [column, values[at]]))
}

/** Bare where the text is an atom or a whole number, else between double quotes. Quotes inside are not escaped. */
function quoteAtom(value: unknown): string {
  if (value === null || value === undefined || value === '') return 'null'
  const text = String(value)
  return /^(?![A-Z])\w+$/.test(text) ? text : `"${text}"`
}
