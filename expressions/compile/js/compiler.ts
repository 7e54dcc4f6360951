/**
 * Turns a parse tree into a function: every node becomes a closure that gives its value. No program code is made, so a text
 * reaches its record and the runtime table and nothing else.
 */
import { evaluateCounted, spend, spendElements, spendText, stepsOfElement } from 'core/utils/vyx-utility/budget'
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
  type OperatorNode,
  toExprString,
} from 'expressions/parse'
import { type Evaluation, noLoop, type Scope, type Value } from './evaluation'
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
import { compileKey, compilePath } from './names'
import type { RuntimeTable, TranspiledFn } from './transpiled-fn'
import { operations } from './values'

/** A call may take as long as many parts of a text. */
const stepsOfCall = 50
const charactersOfPart = 4

export function compile(statements: ExprNode[]): TranspiledFn {
  const value = compileStatements(statements, noLoop)
  const steps = stepsOf(statements)
  const transpiledFn: TranspiledFn = (record, lib) => evaluateCounted({ steps, written: undefined, record, lib, bound: [] }, value)
  const last = statements.at(-1)!
  if (last.type === 'Function' && last.value === 'map') transpiledFn.elementAt = compileElementAt(statements.slice(0, -1), last)
  return transpiledFn
}

function compileElementAt(before: ExprNode[], map: FunctionNode): TranspiledFn['elementAt'] {
  const preparations = before.map((statement) => compileNode(statement, noLoop))
  const { elementsOf, visit } = compileVisit(map, noLoop)
  return (record, lib, position) =>
    evaluateCounted({ steps: 0, written: undefined, record, lib, bound: [] }, (evaluation: Evaluation) => {
      for (const prepare of preparations) prepare(evaluation)
      const elements = elementsOf(evaluation)
      return position < elements.length ? visit(evaluation, elements[position], position) : undefined
    })
}

/** As many as the text has parts, or some more. */
function stepsOf(statements: ExprNode[]): number {
  return Math.ceil(toExprString(statements).length / charactersOfPart)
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
    return () => {
      spendElements(items.length)
      return [...items]
    }
  }
  const value = literal.startsWith('"') ? literalText(literal) : literalNumber(literal)
  return () => value
}

// Assignments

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
  const operation = operations[node.value]
  if (!operation) throw new Error(`"${node.value}" works only in conditions of the database`)
  return operation(left, right)
}

function isInterval(node: ExprNode): boolean {
  return node.type === 'Function' && node.value === 'interval'
}

function isDateTerm(node: ExprNode): boolean {
  if (node.type === 'Function') return node.value === 'date'
  return node.type === 'Operand' && (node.value === 'today' || node.value === 'yesterday' || node.value === 'tomorrow')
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
    const { elementsOf, places, body } = compileLoop(node, scope)
    const initial = compileNode(node.right.value[3] as ExprNode, scope)
    const [accumulated, element, position] = places as [number, number, number]
    return (evaluation) => {
      const elements = elementsOf(evaluation)
      const { length } = elements
      const { bound } = evaluation
      let result = initial(evaluation)
      for (let index = 0; index < length; index++) {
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
    const { elementsOf, visit } = compileVisit(node, scope)
    return (evaluation) => run(elementsOf(evaluation), (element, index) => visit(evaluation, element, index))
  }
}

function compileVisit(node: FunctionNode, scope: Scope) {
  const { places, body, ...loop } = compileLoop(node, scope)
  const [elementPlace, indexPlace] = places as [number, number]
  const visit = (evaluation: Evaluation, element: unknown, index: number) => {
    evaluation.bound[elementPlace] = element
    evaluation.bound[indexPlace] = index
    return body(evaluation)
  }
  return { ...loop, visit }
}

interface Loop {
  /** Takes the steps of all visits beforehand. */
  elementsOf(evaluation: Evaluation): unknown[]
  /** One for every name that the loop may bind, also where its text leaves out the index. */
  places: number[]
  body: Value
}

function compileLoop(node: FunctionNode, scope: Scope): Loop {
  const [listNode, names, statements] = node.right.value as [ExprNode, ExprNode[], ExprNode[]]
  const places = names.map((_, index) => scope.free + index)
  const bound = new Map(scope.places)
  names.forEach((name, index) => {
    if (name.type === 'Identifier') bound.set(plainName(name.value), places[index]!)
  })
  const inner = { places: bound, free: scope.free + names.length }
  const list = compileNode(listNode, scope)
  const stepsOfVisit = stepsOfElement + stepsOf(statements)
  const elementsOf = (evaluation: Evaluation) => {
    const elements = list(evaluation) || []
    if (!Array.isArray(elements)) throw new Error('a loop needs a list')
    spend(elements.length * stepsOfVisit)
    return elements
  }
  return { elementsOf, places, body: compileStatements(statements, inner) }
}

function plainName(name: string): string {
  if (!/^\w+$/.test(name)) throw new Error(`a loop cannot bind "${name}"`)
  return name
}

/** Runtime functions receive the record after the arguments that are written. */
function compileCall(node: FunctionNode, scope: Scope): Value {
  const args = compileArguments(node, scope)
  const path = node.value.split('.')
  return (evaluation) => {
    spend(stepsOfCall)
    const values = args.map((arg) => arg(evaluation))
    values.forEach(spendLength)
    values.push(evaluation.record)
    const result = callMember(evaluation, path, values)
    spendLength(result)
    return result
  }
}

/** What a function is given or gives, it reads or makes whole. Deeper ones count for themselves what they read. */
function spendLength(value: unknown) {
  if (typeof value === 'string') spendText(value.length)
  else if (Array.isArray(value)) spendElements(value.length)
}

function compileArguments({ right }: { right: ArgumentsNode }, scope: Scope): Value[] {
  return right.value.map((arg) => compileNode(arg as ExprNode, scope))
}

/** Only what the runtime table or one of its namespaces itself holds can be called, never a member of a function. */
function callMember({ lib }: Evaluation, path: string[], args: unknown[]): unknown {
  const holder = holderOf(lib, path)
  const member = ownMember(holder, path.at(-1)!)
  if (typeof member !== 'function') throw new Error(`there is no function "${path.join('.')}"`)
  return member.apply(holder, args)
}

/** Whether a text can call it by this name. */
export function hasFunction(lib: RuntimeTable, name: string): boolean {
  const path = name.split('.')
  return Object.hasOwn(forms, name) || typeof ownMember(holderOf(lib, path), path.at(-1)!) === 'function'
}

function holderOf(lib: RuntimeTable, path: string[]): unknown {
  if (path.length > 2) return undefined
  return path.length === 2 ? ownMember(lib, path[0]!) : lib
}

function ownMember(holder: unknown, name: string): unknown {
  return isStructured(holder) && Object.hasOwn(holder, name) ? (holder as Record<string, unknown>)[name] : undefined
}
