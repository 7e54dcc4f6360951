/**
 * Turns a parse tree into a function: every node becomes a closure that gives its value. No program code is made, so a text
 * reaches its record and the runtime table and nothing else.
 */
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { forbiddenKeys, isStructured, readMember, writeMember } from 'core/utils/vyx-utility/members'
import {
  type ArgumentsNode,
  type AssignmentNode,
  type ExprNode,
  type FunctionNode,
  listItems,
  literalNumber,
  literalText,
  type Operator,
  type OperatorNode,
} from 'expressions/parse'
import {
  addIntervalToDate,
  areTimestampsEqual,
  areTimestampsNotEqual,
  getIntervalTimestamp,
  type Interval,
  makeDateTime,
  subtractIntervalFromDate,
} from './lib/date-times'
import { readSteps, type Step } from './name-path'
import type { RuntimeTable, TranspiledFn } from './transpiled-fn'
import { add, isEqual, toComparable, toNumber, toText } from './values'

/** One rule must not hold up a server that works for many businesses. */
const mostElements = 5_000_000

/** What one evaluation works with. */
interface Evaluation {
  record: Record<string, unknown>
  lib: RuntimeTable
  /** Current values of the names that loops bind. */
  bound: unknown[]
  visited: number
}

type Value = (evaluation: Evaluation) => unknown

/** The names that the enclosing loops bind, with their places in `bound`, and the first place that is free. */
interface Scope {
  places: ReadonlyMap<string, number>
  free: number
}

const noLoop: Scope = { places: new Map(), free: 0 }

export function compile(statements: ExprNode[]): TranspiledFn {
  const value = compileStatements(statements, noLoop)
  const transpiledFn: TranspiledFn = (record, lib) => value(evaluationOf(record, lib))
  const last = statements.at(-1)!
  if (last.type === 'Function' && last.value === 'map') transpiledFn.elementAt = compileElementAt(statements.slice(0, -1), last)
  return transpiledFn
}

function compileElementAt(before: ExprNode[], map: FunctionNode): TranspiledFn['elementAt'] {
  const preparations = before.map((statement) => compileNode(statement, noLoop))
  const { list, visit } = compileVisit(map, noLoop)
  return (record, lib, position) => {
    const evaluation = evaluationOf(record, lib)
    for (const prepare of preparations) prepare(evaluation)
    const elements = elementsOf(evaluation, list)
    return position < elements.length ? visit(evaluation, elements[position], position) : undefined
  }
}

function evaluationOf(record: Record<string, unknown>, lib: RuntimeTable): Evaluation {
  return { record, lib, bound: [], visited: 0 }
}

function compileStatements(statements: ExprNode[], scope: Scope): Value {
  const values = statements.map((statement) => compileNode(statement, scope))
  const last = values.pop()!
  if (!values.length) return last
  return (evaluation) => {
    for (const value of values) value(evaluation)
    return last(evaluation)
  }
}

function compileNode(node: ExprNode, scope: Scope): Value {
  switch (node.type) {
    case 'Operand':
      return compileLiteral(node.value!)
    case 'Identifier':
      return compilePath(readSteps(node.value), scope)
    case 'Operator':
      return compileOperator(node, scope)
    case 'AssignmentOperator':
      return compileAssignment(node, scope)
    case 'Function':
      return (Object.hasOwn(forms, node.value) ? forms[node.value]! : compileCall)(node, scope)
    default:
      throw new Error(`a node of type "${node.type}" has no value`)
  }
}

// Literals

const words: Record<string, Value> = {
  true: () => true,
  false: () => false,
  null: () => null,
  Infinity: () => Number.POSITIVE_INFINITY,
  NaN: () => Number.NaN,
  '{}': () => ({}),
  today: () => new Date(),
  yesterday: () => new Date(Date.now() - oneDayInMS),
  tomorrow: () => new Date(Date.now() + oneDayInMS),
}

function compileLiteral(literal: string): Value {
  if (Object.hasOwn(words, literal)) return words[literal]!
  if (literal.startsWith('[')) {
    const items = listItems(literal)
    return () => [...items]
  }
  const value = literal.startsWith('"') ? literalText(literal) : literalNumber(literal)
  return () => value
}

// Name paths

function compilePath([first, ...steps]: Step[], scope: Scope): Value {
  const place = scope.places.get(first as string)
  if (place !== undefined && !steps.length) return ({ bound }) => bound[place] ?? null
  const read = compileSteps(place === undefined ? [first!, ...steps] : steps)
  if (place === undefined) return (evaluation) => read(evaluation.record, evaluation) ?? null
  return (evaluation) => {
    const element = evaluation.bound[place]
    if (element === null || element === undefined) throw new Error(`"${first}" has no value to read from`)
    return read(element, evaluation) ?? null
  }
}

/** Reads on from a value, one step at least, and ends early at a value that counts as false. */
function compileSteps(steps: Step[]): (from: unknown, evaluation: Evaluation) => unknown {
  if (steps.every(isPlainStep)) {
    const [first, ...rest] = steps as PlainStep[]
    if (!rest.length) return (from) => readPlainStep(from, first!)
    return (from) => {
      let value = readPlainStep(from, first!)
      for (let step = 0; value && step < rest.length; step++) value = readPlainStep(value, rest[step]!)
      return value
    }
  }
  const keys = steps.map(compileKey)
  return (from, evaluation) => {
    let value = readMember(from, keys[0]!(evaluation))
    for (let step = 1; value && step < keys.length; step++) value = readMember(value, keys[step]!(evaluation))
    return value
  }
}

type PlainStep = string | number

function isPlainStep(step: Step): step is PlainStep {
  return !Array.isArray(step) && !forbiddenKeys.has(step)
}

/** The same as `readMember` where the key is known beforehand: data inherits nothing but functions. */
function readPlainStep(value: unknown, key: PlainStep): unknown {
  if (typeof value !== 'object' || value === null || (typeof key === 'string' && Array.isArray(value))) return undefined
  const member = (value as Record<PlainStep, unknown>)[key]
  return typeof member === 'function' && !Object.hasOwn(value, key) ? undefined : member
}

/** A name in brackets is always a field of the record, never one that a loop binds. */
function compileKey(step: Step): (evaluation: Evaluation) => PlainStep {
  if (!Array.isArray(step)) return () => step
  const value = compilePath(step, noLoop)
  return (evaluation) => toText(value(evaluation))
}

function compileAssignment(node: AssignmentNode, scope: Scope): Value {
  const value = compileNode(node.right, scope)
  const [first, ...steps] = readSteps(node.left.value) as [string, ...Step[]]
  const place = scope.places.get(first)
  if (place !== undefined && !steps.length) return (evaluation) => (evaluation.bound[place] = value(evaluation))
  const keys = (place === undefined ? [first, ...steps] : steps).map(compileKey)
  const lastKey = keys.pop()!
  return (evaluation) => {
    // The environment decides about rights.
    if (place === undefined && first === 'env') throw new Error('the environment cannot be changed')
    let target = place === undefined ? evaluation.record : evaluation.bound[place]
    for (const key of keys) target = readMember(target, key(evaluation))
    const key = lastKey(evaluation)
    if (!isStructured(target) || forbiddenKeys.has(key)) throw new Error(`"${node.left.value}" cannot be assigned`)
    const assigned = value(evaluation)
    writeMember(target, key, assigned)
    return assigned
  }
}

// Operators

const binary: Partial<Record<Operator, (left: unknown, right: unknown) => unknown>> = {
  '+': add,
  '-': (left, right) => toNumber(left) - toNumber(right),
  '*': (left, right) => toNumber(left) * toNumber(right),
  '/': (left, right) => toNumber(left) / toNumber(right),
  '%': (left, right) => toNumber(left) % toNumber(right),
  '==': isEqual,
  '!=': (left, right) => !isEqual(left, right),
  '>': (left, right) => toComparable(left) > toComparable(right),
  '>=': (left, right) => toComparable(left) >= toComparable(right),
  '<': (left, right) => toComparable(left) < toComparable(right),
  '<=': (left, right) => toComparable(left) <= toComparable(right),
}

function compileOperator(node: OperatorNode, scope: Scope): Value {
  const left = compileNode(node.left, scope)
  const right = compileNode(node.right, scope)
  if (isInterval(node.right)) {
    const shift = node.value === '+' ? addIntervalToDate : subtractIntervalFromDate
    return (evaluation) => shift(makeDateTime(left(evaluation), evaluation.record), right(evaluation) as Interval)
  }
  if (isDateTerm(node.left) && (node.value === '==' || node.value === '!=')) {
    const compare = node.value === '==' ? areTimestampsEqual : areTimestampsNotEqual
    return (evaluation) => compare(left(evaluation) as Date, right(evaluation) as Date)
  }
  switch (node.value) {
    case 'and':
      return (evaluation) => left(evaluation) && right(evaluation)
    case 'or':
      return (evaluation) => left(evaluation) || right(evaluation)
    case 'contains':
      return (evaluation) => contains(evaluation, left(evaluation), right(evaluation))
    case 'containedIn':
      return (evaluation) => {
        const element = left(evaluation)
        return contains(evaluation, right(evaluation), element)
      }
  }
  const operate = binary[node.value]
  if (!operate) throw new Error(`"${node.value}" works only in conditions of the database`)
  return (evaluation) => operate(left(evaluation), right(evaluation))
}

function isInterval(node: ExprNode): boolean {
  return node.type === 'Function' && node.value === 'interval'
}

function isDateTerm(node: ExprNode): boolean {
  if (node.type === 'Function') return node.value === 'date'
  return node.type === 'Operand' && (node.value === 'today' || node.value === 'yesterday' || node.value === 'tomorrow')
}

function contains(evaluation: Evaluation, container: unknown, element: unknown): boolean {
  if (typeof container === 'string') return container.includes(toText(element))
  if (!Array.isArray(container)) throw new Error('only a list or a text can contain something')
  countVisits(evaluation, container.length)
  return container.includes(element) && !Number.isNaN(element)
}

// Functions

type FormCompiler = (node: FunctionNode, scope: Scope) => Value

/** Functions that are terms of the language. All others are looked up in the runtime table. */
const forms: Record<string, FormCompiler> = {
  if(node, scope) {
    const [condition, whenTrue, whenFalse] = compileArguments(node, scope) as [Value, Value, Value]
    return (evaluation) => (condition(evaluation) ? whenTrue(evaluation) : whenFalse(evaluation))
  },
  not(node, scope) {
    const [value] = compileArguments(node, scope) as [Value]
    return (evaluation) => !value(evaluation)
  },
  date(node, scope) {
    const [value] = compileArguments(node, scope) as [Value]
    return (evaluation) => makeDateTime(value(evaluation), evaluation.record)
  },
  interval(node, scope) {
    const [text] = compileArguments(node, scope) as [Value]
    return (evaluation) => getIntervalTimestamp(text(evaluation) as string, evaluation.record)
  },
  map: loop((elements, visit) => elements.map(visit)),
  filter: loop((elements, visit) => elements.filter(visit)),
  some: loop((elements, visit) => elements.some(visit)),
  every: loop((elements, visit) => elements.every(visit)),
  reduce(node, scope) {
    const { list, places, body } = compileLoop(node, scope)
    const initial = compileNode(node.right.value[3] as ExprNode, scope)
    const [accumulated, element, position] = places as [number, number, number]
    return (evaluation) => {
      const elements = elementsOf(evaluation, list)
      const { bound } = evaluation
      let result = initial(evaluation)
      for (let index = 0; index < elements.length; index++) {
        countVisits(evaluation, 1)
        bound[accumulated] = result
        bound[element] = elements[index]
        bound[position] = index
        result = body(evaluation)
      }
      return result
    }
  },
}

/** A loop over the elements of a list. `visit` runs the loop's body for one of them. */
function loop(run: (elements: unknown[], visit: (element: unknown, index: number) => unknown) => unknown): FormCompiler {
  return (node, scope) => {
    const { list, visit } = compileVisit(node, scope)
    return (evaluation) => run(elementsOf(evaluation, list), (element, index) => visit(evaluation, element, index))
  }
}

function compileVisit(node: FunctionNode, scope: Scope) {
  const { list, places, body } = compileLoop(node, scope)
  const [elementPlace, indexPlace] = places as [number, number]
  const visit = (evaluation: Evaluation, element: unknown, index: number) => {
    countVisits(evaluation, 1)
    evaluation.bound[elementPlace] = element
    evaluation.bound[indexPlace] = index
    return body(evaluation)
  }
  return { list, visit }
}

/** `places` has one for every name that the loop may bind, also where its text leaves out the index. */
function compileLoop(node: FunctionNode, scope: Scope): { list: Value; places: number[]; body: Value } {
  const [list, names, statements] = node.right.value as [ExprNode, ExprNode[], ExprNode[]]
  const places = names.map((_, index) => scope.free + index)
  const bound = new Map(scope.places)
  names.forEach((name, index) => {
    if (name.type === 'Identifier') bound.set(plainName(name.value), places[index]!)
  })
  const inner = { places: bound, free: scope.free + names.length }
  return { list: compileNode(list, scope), places, body: compileStatements(statements, inner) }
}

function plainName(name: string): string {
  if (!/^\w+$/.test(name)) throw new Error(`a loop cannot bind "${name}"`)
  return name
}

function elementsOf(evaluation: Evaluation, list: Value): unknown[] {
  const elements = list(evaluation) || []
  if (!Array.isArray(elements)) throw new Error('a loop needs a list')
  return elements
}

function countVisits(evaluation: Evaluation, elements: number): void {
  evaluation.visited += elements
  if (evaluation.visited > mostElements) throw new Error(`an expression may visit ${mostElements} list elements at most`)
}

/** Runtime functions receive the record after the arguments that are written. */
function compileCall(node: FunctionNode, scope: Scope): Value {
  const args = compileArguments(node, scope)
  const path = node.value.split('.')
  return (evaluation) => {
    const values = args.map((arg) => arg(evaluation))
    values.push(evaluation.record)
    const result = callMember(evaluation, path, values)
    if (Array.isArray(result)) countVisits(evaluation, result.length)
    return result
  }
}

function compileArguments({ right }: { right: ArgumentsNode }, scope: Scope): Value[] {
  return right.value.map((arg) => compileNode(arg as ExprNode, scope))
}

/** Only what the runtime table or one of its namespaces itself holds can be called, never a member of a function. */
function callMember({ lib }: Evaluation, path: string[], args: unknown[]): unknown {
  const name = path.at(-1)!
  const holder = path.length === 2 ? ownMember(lib, path[0]!) : lib
  const member = path.length <= 2 ? ownMember(holder, name) : undefined
  if (typeof member !== 'function') throw new Error(`there is no function "${path.join('.')}"`)
  return member.apply(holder, args)
}

function ownMember(holder: unknown, name: string): unknown {
  return isStructured(holder) && Object.hasOwn(holder, name) ? (holder as Record<string, unknown>)[name] : undefined
}
