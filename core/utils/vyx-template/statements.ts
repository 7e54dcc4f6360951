/** Turns statements of the template language into functions. */
import type { BlockStatement, Identifier, Node, Statement, VariableDeclaration } from 'acorn'
import { compileExpression, compileWrite, type Evaluate, type Reading, refuse, writeVariable } from './expressions'
import { Frame } from './run'
import type { Scope } from './scope'
import { ReadingError, TemplateError } from './template-error'
import { isMissing, isRecord } from './values'

/** How a statement ended. */
export const Ended = { normally: 0, byBreak: 1, byContinue: 2, byReturn: 3 } as const
type End = (typeof Ended)[keyof typeof Ended]
export type Execute = (frame: Frame) => End

/** Statements that stand for a piece of the template: its text, or a value to print. */
type CompilePiece = (statement: Node, reading: Reading) => Execute | null

type Compile<Type extends Statement['type']> = (node: Extract<Statement, { type: Type }>, reading: Reading) => Execute

const unavailable: Record<string, string> = {
  FunctionDeclaration: 'Write a function as a value: var name = function () { … }',
  SwitchStatement: '“switch” is not available in these texts. Use “if” and “else”.',
  DoWhileStatement: '“do” is not available in these texts. Use “while”.',
  TryStatement: '“try” is not available in these texts.',
  ThrowStatement: '“throw” is not available in these texts.',
  ClassDeclaration: '“class” is not available in these texts.',
  WithStatement: '“with” is not available in these texts.',
  LabeledStatement: 'A name before a loop is not available in these texts.',
}

export function compileProgram(statements: Node[], reading: Reading, compilePiece: CompilePiece): Execute {
  const { compileBody, compileFunctionBody } = statementCompiler(compilePiece)
  return compileBody(statements, { ...reading, compileBody: compileFunctionBody })
}

function statementCompiler(compilePiece: CompilePiece) {
  const compilers: { [Type in Statement['type']]?: Compile<Type> } = {
    EmptyStatement: () => () => Ended.normally,
    ExpressionStatement: (node, reading) => {
      const evaluate = compileExpression(node.expression, reading)
      return (frame) => {
        evaluate(frame)
        return Ended.normally
      }
    },
    BlockStatement: (node, reading) => compileBlock(node.body, { ...reading, scope: reading.scope.block() }),
    VariableDeclaration: (node, reading) => declareVariables(node, reading),
    IfStatement: (node, reading) => {
      const test = compileExpression(node.test, reading)
      const consequent = compileStatement(node.consequent, reading)
      const alternate = node.alternate ? compileStatement(node.alternate, reading) : () => Ended.normally
      return (frame) => (test(frame) ? consequent(frame) : alternate(frame))
    },
    WhileStatement: (node, reading) => {
      const test = compileExpression(node.test, reading)
      return loop(test, compileRound(node.body, reading))
    },
    ForStatement: (node, outer) => {
      const reading = { ...outer, scope: outer.scope.block() }
      const begin = node.init ? compileBeginning(node.init, reading) : () => {}
      const test = node.test ? compileExpression(node.test, reading) : () => true
      const update = node.update ? compileExpression(node.update, reading) : undefined
      const run = loop(test, compileRound(node.body, reading, blockNames(node.init)), update)
      return (frame) => {
        begin(frame)
        return run(frame)
      }
    },
    ForOfStatement: (node, reading) => compileWalk(node, reading, elementsOf),
    ForInStatement: (node, reading) => compileWalk(node, reading, keysOf),
    BreakStatement: (node) => (node.label ? refuse(node) : () => Ended.byBreak),
    ContinueStatement: (node) => (node.label ? refuse(node) : () => Ended.byContinue),
    ReturnStatement: (node, reading) => {
      const value = node.argument ? compileExpression(node.argument, reading) : () => undefined
      return (frame) => {
        frame.returned = value(frame)
        return Ended.byReturn
      }
    },
  }

  function compileStatement(node: Node, reading: Reading): Execute {
    const execute = compilePiece(node, reading) ?? compileKnown(node, reading)
    const { start } = node
    return (frame) => {
      frame.run.step()
      frame.run.position = start
      return execute(frame)
    }
  }

  function compileKnown(node: Node, reading: Reading): Execute {
    const compile = Object.hasOwn(compilers, node.type) ? (compilers[node.type as Statement['type']] as Compile<any>) : undefined
    if (!compile) throw new ReadingError(unavailable[node.type] ?? 'This is not available in these texts.', node.start)
    return compile(node as any, reading)
  }

  function compileBlock(statements: Node[], reading: Reading): Execute {
    for (const statement of statements) if (isDeclaration(statement) && statement.kind !== 'var') declareNames(statement, reading.scope)
    const body = statements.map((statement) => compileStatement(statement, reading))
    return (frame) => {
      for (const execute of body) {
        const end = execute(frame)
        if (end !== Ended.normally) return end
      }
      return Ended.normally
    }
  }

  /** One round of a loop. Functions that it makes keep the variables of their round, so each round has its own. */
  function compileRound(body: Node, outer: Reading, names: string[] = []): Execute {
    if (!makesFunction(body)) return compileStatement(body, outer)
    const scope = outer.scope.functionBody()
    const copies = names.map((name) => {
      const variable = outer.scope.find(name)!
      return { outside: variable.index, inside: scope.declare(name, variable.constant).index }
    })
    const execute = compileStatement(body, { ...outer, scope })
    return (frame) => {
      const round = new Frame(frame.run, new Array(scope.layout.size), frame)
      for (const { outside, inside } of copies) round.slots[inside] = frame.slots[outside]
      const end = execute(round)
      for (const { outside, inside } of copies) frame.slots[outside] = round.slots[inside]
      frame.returned = round.returned
      return end
    }
  }

  /** `var` belongs to the whole function, wherever it stands. */
  function compileBody(statements: Node[], reading: Reading): Execute {
    for (const declaration of findVars(statements)) declareNames(declaration, reading.scope)
    return compileBlock(statements, reading)
  }

  function compileBeginning(node: Node, reading: Reading): (frame: Frame) => void {
    if (!isDeclaration(node)) return compileExpression(node, reading)
    if (node.kind !== 'var') declareNames(node, reading.scope)
    return declareVariables(node, reading)
  }

  function compileWalk(node: Extract<Statement, { type: 'ForOfStatement' | 'ForInStatement' }>, outer: Reading, placesOf: Walk): Execute {
    const reading = { ...outer, scope: outer.scope.block() }
    const { left } = node
    if (isDeclaration(left) && left.kind !== 'var') declareNames(left, reading.scope)
    const write = isDeclaration(left) ? variableWriter(left.declarations[0].id, reading) : compileWrite(left, reading)
    const target = compileExpression(node.right, outer)
    const body = compileRound(node.body, reading, blockNames(left))
    return (frame) => {
      const next = placesOf(frame, target(frame))
      const step: Evaluate = () => {
        const place = next()
        if (place) write(frame, place.value)
        return place !== null
      }
      return loop(step, body)(frame)
    }
  }

  function compileFunctionBody(body: Node, reading: Reading): (frame: Frame) => void {
    if (body.type === 'BlockStatement') return compileBody((body as BlockStatement).body, reading)
    const value = compileExpression(body, reading)
    return (frame) => {
      frame.returned = value(frame)
    }
  }

  return { compileBody, compileFunctionBody }
}

function loop(test: Evaluate, body: Execute, update?: Evaluate): Execute {
  return (frame) => {
    while (test(frame)) {
      frame.run.step()
      const end = body(frame)
      if (end === Ended.byBreak) break
      if (end === Ended.byReturn) return end
      update?.(frame)
    }
    return Ended.normally
  }
}

type Walk = (frame: Frame, target: unknown) => () => { value: unknown } | null

/** A list may grow while it is walked. */
function elementsOf(_frame: Frame, target: unknown): () => { value: unknown } | null {
  let at = 0
  const list = isMissing(target) ? [] : typeof target === 'string' || Array.isArray(target) ? target : notWalkable()
  return () => (at < list.length ? { value: list[at++] } : null)
}

function keysOf(frame: Frame, target: unknown): () => { value: unknown } | null {
  const keys = isRecord(target) || Array.isArray(target) ? Object.keys(target) : []
  frame.run.charge(keys.length)
  return elementsOf(frame, keys)
}

function notWalkable(): never {
  throw new TemplateError('“for … of” needs a list.')
}

function declareVariables(node: VariableDeclaration, reading: Reading): Execute {
  const writers = node.declarations.flatMap(({ id, init }) => {
    // A `var` without a value keeps what it has, also in a loop.
    if (!init && node.kind === 'var') return []
    const value = init ? compileExpression(init, reading) : () => undefined
    const write = variableWriter(id, reading)
    return [(frame: Frame) => write(frame, value(frame))]
  })
  return (frame) => {
    for (const write of writers) write(frame)
    return Ended.normally
  }
}

function variableWriter(id: Node, { scope }: Reading) {
  const variable = id.type === 'Identifier' ? scope.find((id as Identifier).name) : null
  return variable ? writeVariable(variable, scope) : refuse(id)
}

function declareNames({ declarations, kind }: VariableDeclaration, scope: Scope): void {
  for (const { id } of declarations) {
    if (id.type !== 'Identifier') refuse(id)
    else scope.declare(id.name, kind === 'const')
  }
}

function isDeclaration(node: Node): node is VariableDeclaration {
  return node.type === 'VariableDeclaration'
}

/** What a loop declares for itself by `let` or `const`. */
function blockNames(node: Node | null | undefined): string[] {
  return node && isDeclaration(node) && node.kind !== 'var' ? node.declarations.map(({ id }) => (id as Identifier).name) : []
}

function makesFunction(node: unknown): boolean {
  if (typeof node !== 'object' || node === null) return false
  return /Function/.test(String((node as Node).type)) || Object.values(node).some(makesFunction)
}

/** Every `var` of a function, without those of functions inside it. */
function findVars(nodes: unknown[]): VariableDeclaration[] {
  return nodes.flatMap((node) => {
    if (typeof node !== 'object' || node === null || !('type' in node) || /Function|Expression$/.test(String(node.type))) return []
    const inner = findVars(Object.values(node).flat())
    return isDeclaration(node as Node) && (node as VariableDeclaration).kind === 'var' ? [node as VariableDeclaration, ...inner] : inner
  })
}
