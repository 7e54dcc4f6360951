/** Turns expressions of the template language into functions. What the language does not have is refused here. */
import type { Expression, Function as FunctionNode, Identifier, MemberExpression, Node } from 'acorn'
import { forbiddenKeys } from 'core/utils/vyx-utility/members'
import { callFunction } from './calls'
import { namespaces, plainFunctions } from './functions'
import { changingMethods, listMethods, numberMethods, textMethods } from './methods'
import { readPattern } from './patterns'
import { type AnyFunction, Frame, LimitError, type Run } from './run'
import type { FreeNames, Scope, Variable } from './scope'
import { ReadingError, TemplateError } from './template-error'
import {
  add,
  assertAllowedKey,
  Builtin,
  comparable,
  equals,
  isFunction,
  isMissing,
  isRecord,
  looselyEquals,
  ownFunctions,
  readMember,
  type Structured,
  writeMember,
} from './values'

export type Evaluate = (frame: Frame) => unknown
/** Writes a value, and gives it back. */
type Write = (frame: Frame, value: unknown) => unknown

/** How missing values are met. */
export interface Manners {
  /** A missing name or step gives nothing instead of stopping the rendering. */
  lenient: boolean
  /** The bindings of a page: they only read, and position 0 of a single record is that record. */
  binding: boolean
}

export interface Reading {
  scope: Scope
  free: FreeNames
  manners: Manners
  /** Compiles the body of a function; bindings have none. */
  compileBody?: (body: FunctionNode['body'], reading: Reading) => (frame: Frame) => void
}

/** A free name without a value, as against one that holds `undefined`. */
export const unknownName = Symbol('unknown name')

type Compile<Type extends Expression['type']> = (node: Extract<Expression, { type: Type }>, reading: Reading) => Evaluate

const compilers: { [Type in Expression['type']]?: Compile<Type> } = {
  Literal: (node) => {
    if (node.regex) throw new ReadingError('A pattern can only stand in _.replace and _.split.', node.start)
    if (node.bigint) throw new ReadingError(`“${node.raw}” is no number here.`, node.start)
    const value = node.value
    return () => value
  },
  Identifier: (node, reading) => readName(node, reading),
  ParenthesizedExpression: (node, reading) => compileExpression(node.expression, reading),
  ArrayExpression: (node, reading) => {
    const elements = node.elements.map((element) => (element ? compileExpression(element, reading) : () => undefined))
    return (frame) => {
      frame.run.charge(elements.length)
      return elements.map((element) => element(frame))
    }
  },
  ObjectExpression: (node, reading) => {
    const members = node.properties.map((property) => {
      if (property.type !== 'Property' || property.kind !== 'init' || property.method) refuse(property)
      return { key: compileKey(property.key, property.computed, reading), value: compileExpression(property.value, reading) }
    })
    return (frame) => {
      const record: Structured = {}
      frame.run.charge(members.length)
      for (const { key, value } of members) {
        const name = key(frame)
        assertAllowedKey(name)
        record[String(comparable(frame.run, name))] = value(frame)
      }
      return record
    }
  },
  FunctionExpression: (node, reading) => compileFunction(node, reading),
  ArrowFunctionExpression: (node, reading) => compileFunction(node, reading),
  MemberExpression: (node, reading) => {
    const builtin = builtinOf(node, reading)
    if (builtin) return () => builtin
    const target = compileExpression(node.object, reading)
    const key = compileKey(node.property, node.computed, reading)
    const read = reading.manners.binding ? readBoundMember : readMember
    if (reading.manners.lenient) return (frame) => read(frame.run, target(frame), key(frame))
    const step = stepName(node)
    const path = plainPath(node.object, reading.scope)?.text
    const { expected } = reading.free
    return (frame) => {
      const owner = target(frame)
      return isMissing(owner) && path && expected.has(path) ? undefined : read(frame.run, present(owner, step), key(frame))
    }
  },
  CallExpression: (node, reading) => compileCall(node, reading),
  ConditionalExpression: (node, reading) => {
    const [test, consequent, alternate] = [node.test, node.consequent, node.alternate].map((part) => compileExpression(part, reading))
    return (frame) => (test(frame) ? consequent(frame) : alternate(frame))
  },
  LogicalExpression: (node, reading) => {
    const [left, right] = [compileExpression(node.left, reading), compileExpression(node.right, reading)]
    if (node.operator === '&&') return (frame) => left(frame) && right(frame)
    if (node.operator === '||') return (frame) => left(frame) || right(frame)
    return refuse(node, node.operator)
  },
  BinaryExpression: (node, reading) => {
    const operate = Object.hasOwn(operators, node.operator) ? operators[node.operator] : undefined
    if (!operate || node.left.type === 'PrivateIdentifier') return refuse(node, node.operator)
    const [left, right] = [compileExpression(node.left, reading), compileExpression(node.right, reading)]
    return (frame) => operate(frame.run, left(frame), right(frame))
  },
  UnaryExpression: (node, reading) => {
    if (node.operator === 'typeof') return compileTypeof(node.argument, reading)
    const operand = compileExpression(node.argument, reading)
    if (node.operator === '!') return (frame) => !operand(frame)
    if (node.operator === '-') return (frame) => -comparable(frame.run, operand(frame))
    if (node.operator === '+') return (frame) => +comparable(frame.run, operand(frame))
    return refuse(node, node.operator)
  },
  AssignmentExpression: (node, reading) => {
    refuseInBinding(node, reading)
    const target = node.left as Expression
    const value = compileExpression(node.right, reading)
    const write = compileWrite(target, reading)
    if (node.operator === '=') return (frame) => write(frame, value(frame))
    const operate = operators[node.operator.slice(0, -1)]
    if (!operate) return refuse(node, node.operator)
    const read = compileExpression(target, reading)
    return (frame) => write(frame, operate(frame.run, read(frame), value(frame)))
  },
  UpdateExpression: (node, reading) => {
    refuseInBinding(node, reading)
    const read = compileExpression(node.argument, reading)
    const write = compileWrite(node.argument, reading)
    const difference = node.operator === '++' ? 1 : -1
    return (frame) => {
      const before = Number(comparable(frame.run, read(frame)))
      write(frame, before + difference)
      return node.prefix ? before + difference : before
    }
  },
}

type Operate = (run: Run, left: unknown, right: unknown) => unknown

const operators: Record<string, Operate> = {
  '+': add,
  '-': (run, left, right) => comparable(run, left) - comparable(run, right),
  '*': (run, left, right) => comparable(run, left) * comparable(run, right),
  '/': (run, left, right) => comparable(run, left) / comparable(run, right),
  '%': (run, left, right) => comparable(run, left) % comparable(run, right),
  '<': (run, left, right) => comparable(run, left) < comparable(run, right),
  '>': (run, left, right) => comparable(run, left) > comparable(run, right),
  '<=': (run, left, right) => comparable(run, left) <= comparable(run, right),
  '>=': (run, left, right) => comparable(run, left) >= comparable(run, right),
  '==': looselyEquals,
  '!=': (run, left, right) => !looselyEquals(run, left, right),
  '===': equals,
  '!==': (run, left, right) => !equals(run, left, right),
}

export function compileExpression(node: Node, reading: Reading): Evaluate {
  const compile = Object.hasOwn(compilers, node.type) ? (compilers[node.type as Expression['type']] as Compile<any>) : undefined
  return compile ? compile(node as any, reading) : refuse(node)
}

const unavailable: Record<string, string> = {
  NewExpression: '“new”',
  ThisExpression: '“this”',
  SpreadElement: 'The sign …',
  TemplateLiteral: 'A text in `backticks`',
  SequenceExpression: 'A list of values without brackets',
  ChainExpression: 'The sign ?.',
  ClassExpression: '“class”',
  AwaitExpression: '“await”',
  ImportExpression: '“import”',
  ObjectPattern: 'Taking a record apart',
  ArrayPattern: 'Taking a list apart',
}

/** Says what the language does not have, in the words of the text. */
export function refuse(node: Node, sign?: string): never {
  throw new ReadingError(`${sign ? `“${sign}”` : (unavailable[node.type] ?? 'This')} is not available in these texts.`, node.start)
}

function refuseInBinding(node: Node, { manners }: Reading): void {
  if (manners.binding) throw new ReadingError('A value on a page cannot be changed by its text.', node.start)
}

function readName(node: Identifier, reading: Reading): Evaluate {
  const variable = reading.scope.find(node.name)
  if (variable) return readVariable(variable, reading.scope)
  if (node.name === 'undefined') return () => undefined
  if (Object.hasOwn(plainFunctions, node.name)) {
    const builtin = plainFunctions[node.name]
    return () => builtin
  }
  if (Object.hasOwn(namespaces, node.name)) {
    throw new ReadingError(`“${node.name}” must be followed by a dot and the name of a function.`, node.start)
  }
  return readFreeName(node, reading)
}

function readFreeName(node: Identifier, { free, manners }: Reading): Evaluate {
  assertNameAllowed(node)
  const index = free.indexOf(node.name)
  if (manners.lenient) {
    return (frame) => {
      const value = frame.run.names[index]
      return value === unknownName ? undefined : value
    }
  }
  return (frame) => {
    const value = frame.run.names[index]
    if (value !== unknownName) return value
    if (free.expected.has(node.name)) return undefined
    throw new TemplateError(`“${node.name}” is not known here.`)
  }
}

function assertNameAllowed({ name, start }: Identifier): void {
  if (name === 'arguments' || forbiddenKeys.has(name)) {
    throw new ReadingError(`“${name}” cannot be used in a text.`, start)
  }
}

function readVariable({ index, depth }: Variable, scope: Scope): Evaluate {
  const distance = scope.layout.depth - depth
  if (distance === 0) return (frame) => frame.slots[index]
  if (distance === 1) return (frame) => frame.outer!.slots[index]
  return (frame) => outerFrame(frame, distance).slots[index]
}

function outerFrame(frame: Frame, distance: number): Frame {
  let found = frame
  for (let step = 0; step < distance; step++) found = found.outer!
  return found
}

/** The place that an assignment fills. */
export function compileWrite(node: Node, reading: Reading): Write {
  if (node.type === 'MemberExpression') return compileMemberWrite(node as MemberExpression, reading)
  if (node.type !== 'Identifier') return refuse(node)
  const { name } = node as Identifier
  const variable = reading.scope.find(name)
  if (!variable) {
    assertNameAllowed(node as Identifier)
    if (Object.hasOwn(namespaces, name) || Object.hasOwn(plainFunctions, name) || name === 'undefined') {
      throw new ReadingError(`“${name}” cannot be changed.`, node.start)
    }
    const index = reading.free.indexOf(name)
    return (frame, value) => (frame.run.names[index] = value)
  }
  if (variable.constant) throw new ReadingError(`“${name}” is a constant and cannot be changed.`, node.start)
  return writeVariable(variable, reading.scope)
}

export function writeVariable({ index, depth }: Variable, scope: Scope): Write {
  const distance = scope.layout.depth - depth
  return (frame, value) => (outerFrame(frame, distance).slots[index] = value)
}

function compileMemberWrite(node: MemberExpression, reading: Reading): Write {
  const target = compileExpression(node.object, reading)
  const key = compileKey(node.property, node.computed, reading)
  const step = stepName(node)
  return (frame, value) => {
    writeMember(frame.run, present(target(frame), step), key(frame), value)
    return value
  }
}

function compileKey(node: Node, computed: boolean, reading: Reading): Evaluate {
  if (computed) return compileExpression(node, reading)
  if (node.type === 'Literal') return compileExpression(node, reading)
  if (node.type !== 'Identifier') return refuse(node)
  const { name } = node as Identifier
  assertKeyReadable(name, node)
  return () => name
}

function assertKeyReadable(name: string, node: Node): void {
  try {
    assertAllowedKey(name)
  } catch (failure) {
    throw new ReadingError((failure as TemplateError).reason, node.start)
  }
}

/** The name of a member that is known when the text is read. */
export function fixedKey({ property, computed }: MemberExpression): string | number | null {
  if (!computed) return property.type === 'Identifier' ? property.name : null
  const { value } = property as { value?: unknown }
  return property.type === 'Literal' && (typeof value === 'string' || typeof value === 'number') ? value : null
}

function stepName(node: MemberExpression): string {
  return String(fixedKey(node) ?? 'a member')
}

function present(target: unknown, step: string): unknown {
  if (isMissing(target)) throw new TemplateError(`“${step}” is read from a record that is missing.`)
  return target
}

function readBoundMember(run: Run, target: unknown, key: unknown): unknown {
  const member = readMember(run, target, key)
  return member === undefined && (key === 0 || key === '0') && isRecord(target) ? target : member
}

/** `_.map`, `Math.round` and their like. */
function builtinOf(node: MemberExpression, { scope }: Reading): Builtin | null {
  if (node.object.type !== 'Identifier' || !Object.hasOwn(namespaces, node.object.name) || scope.find(node.object.name)) return null
  const name = fixedKey(node)
  const members = namespaces[node.object.name]
  if (name === null || !Object.hasOwn(members, name)) {
    throw new ReadingError(`${node.object.name}.${name ?? '…'} is not available in these texts.`, node.start)
  }
  return members[name]
}

function compileCall(node: Extract<Expression, { type: 'CallExpression' }>, reading: Reading): Evaluate {
  const { callee } = node
  const builtin = callee.type === 'MemberExpression' ? builtinOf(callee, reading) : null
  const takesPattern = builtin !== null && (builtin === namespaces['_'].replace || builtin === namespaces['_'].split)
  const args = node.arguments.map(
    (argument, at) => (takesPattern && at === 1 && compilePattern(argument)) || compileExpression(argument, reading),
  )
  const values = (frame: Frame) => args.map((argument) => argument(frame))
  if (callee.type === 'MemberExpression' && !builtin) return compileMethodCall(callee, values, reading)
  if (!builtin && callee.type !== 'Identifier' && reading.manners.binding) refuse(callee)
  const called = compileExpression(callee, reading)
  const call: Evaluate = (frame) => callFunction(frame.run, called(frame), values(frame))
  return reading.manners.lenient ? sparing(call) : call
}

/** On a page a call that its data cannot satisfy gives nothing. Functions of the page itself report their own faults. */
function sparing(call: Evaluate): Evaluate {
  return (frame) => {
    try {
      return call(frame)
    } catch (failure) {
      if (failure instanceof LimitError || !(failure instanceof TemplateError || failure instanceof SyntaxError)) throw failure
      return undefined
    }
  }
}

function compilePattern(node: Node): Evaluate | null {
  const { regex } = node as { regex?: { pattern: string; flags: string } }
  if (node.type !== 'Literal' || !regex) return null
  try {
    const pattern = readPattern(regex.pattern, regex.flags)
    return () => pattern
  } catch (failure) {
    throw new ReadingError((failure as TemplateError).reason, node.start)
  }
}

function compileMethodCall(callee: MemberExpression, values: (frame: Frame) => unknown[], reading: Reading): Evaluate {
  if (callee.object.type === 'Super') return refuse(callee)
  const name = fixedKey(callee)
  if (reading.manners.binding && name !== null && Object.hasOwn(changingMethods, name)) refuseInBinding(callee, reading)
  const target = compileExpression(callee.object, reading)
  const key = compileKey(callee.property, callee.computed, reading)
  const { lenient } = reading.manners
  const step = stepName(callee)
  const call: Evaluate = (frame) => {
    const owner = target(frame)
    if (isMissing(owner) && lenient) return undefined
    return callMethod(frame.run, present(owner, step), String(key(frame)), values(frame))
  }
  return lenient ? sparing(call) : call
}

function callMethod(run: Run, owner: unknown, name: string, args: unknown[]): unknown {
  run.charge(6)
  if (typeof owner === 'string' && Object.hasOwn(textMethods, name)) {
    run.chargeText(owner.length)
    return textMethods[name](run, owner, args)
  }
  if (typeof owner === 'number' && Object.hasOwn(numberMethods, name)) return numberMethods[name](run, owner, args)
  if (Array.isArray(owner) && Object.hasOwn(listMethods, name)) return listMethods[name](run, owner, args)
  if (Array.isArray(owner) && Object.hasOwn(changingMethods, name)) {
    run.beforeChange()
    return changingMethods[name](run, owner, args)
  }
  const member = readMember(run, owner, name)
  if (!isFunction(member)) throw new TemplateError(`There is no function “${name}” here.`)
  return callFunction(run, member, args, owner)
}

function compileTypeof(node: Node, reading: Reading): Evaluate {
  const value = compileExpression(
    node,
    node.type === 'Identifier' ? { ...reading, manners: { ...reading.manners, lenient: true } } : reading,
  )
  return (frame) => {
    const shown = value(frame)
    return shown instanceof Builtin ? 'function' : typeof shown
  }
}

function compileFunction(node: FunctionNode, reading: Reading): Evaluate {
  if (!reading.compileBody) throw new ReadingError('A function cannot be written in the text of a page.', node.start)
  if (node.async || node.generator) refuse(node)
  const scope = reading.scope.functionBody()
  const self = node.id && scope.declare(node.id.name)
  const parameters = node.params.map((parameter) => {
    if (parameter.type !== 'Identifier') return refuse(parameter)
    return scope.declare(parameter.name).index
  })
  const body = reading.compileBody(node.body, { ...reading, scope })
  return (frame) => {
    const { run } = frame
    run.charge(6)
    const fn: AnyFunction = (...args) => {
      run.enterCall()
      const inner = new Frame(run, new Array(scope.layout.size), frame)
      if (self) inner.slots[self.index] = fn
      for (let at = 0; at < parameters.length; at++) inner.slots[parameters[at]] = args[at]
      try {
        body(inner)
        return inner.returned
      } finally {
        run.leaveCall()
      }
    }
    ownFunctions.add(fn)
    return fn
  }
}

interface PlainPath {
  /** Missing where a step is known only while rendering, as in `lines[i].rate`. */
  text: string | null
  /** The path of the record that the last step reads from. */
  owner: PlainPath | null
}

/** A name with steps only. Names that the text declares itself have no path in the data. */
export function plainPath(node: Node, scope: Scope): PlainPath | null {
  if (node.type === 'Identifier') {
    const { name } = node as Identifier
    return { text: scope.find(name) ? null : name, owner: null }
  }
  if (node.type !== 'MemberExpression') return null
  const member = node as MemberExpression
  const owner = plainPath(member.object, scope)
  const key = fixedKey(member)
  if (!owner || (key === null && member.property.type !== 'Identifier')) return null
  const isReadable = key !== null && owner.text !== null && /^\w+$/.test(String(key))
  return { text: isReadable ? `${owner.text}${typeof key === 'number' ? `[${key}]` : `.${key}`}` : null, owner }
}
