/** A template as a program that is read once and rendered often. */

import type { CallExpression, ExpressionStatement, Node } from 'acorn'
import { vyxUtility } from 'core/utils/vyx-utility'
import { remember } from 'core/utils/vyx-utility/remember'
import { compileExpression, plainPath, type Reading, unknownName } from './expressions'
import { type Access, CopyNeeded, Frame, Run } from './run'
import { FreeNames, Scope } from './scope'
import { compileProgram, Ended, type Execute } from './statements'
import { TemplateError } from './template-error'
import { lineAt, type Mode, type Piece, readSource, toTemplateError } from './template-source'
import { copyData, isMissing, isRecord, type Structured, textOf } from './values'

interface Program {
  execute: Execute
  slots: number
  names: string[]
  /** Paths that print layouts insert as they are. A missing one becomes null in the data. */
  plainPaths: string[]
  lineOf(position: number): number
  /** Known once the text has tried to change its data. */
  needsCopy: boolean
}

interface PrintOptions {
  timezone?: string
  encode?: (text: string) => string
}

const modes: Record<Mode, (template: string) => Program> = {
  brace: remember(300, (template) => readTemplate(template, 'brace')),
  standard: remember(300, (template) => readTemplate(template, 'standard')),
}

export function programOf(template: string, mode: Mode): Program {
  return modes[mode](template)
}

export function renderProgram(program: Program, data: Structured, options: PrintOptions): string {
  try {
    return program.needsCopy ? renderCopy(program, data, options) : execute(program, data, { to: 'callers' }, options)
  } catch (failure) {
    if (!(failure instanceof CopyNeeded)) throw failure
    program.needsCopy = true
    return renderCopy(program, data, options)
  } finally {
    for (const path of program.plainPaths) writeNull(data, path)
  }
}

function renderCopy(program: Program, data: Structured, options: PrintOptions): string {
  const { copy, functions } = copyData(data, program.names)
  return execute(program, copy, { to: 'copy', functions }, options)
}

function execute(program: Program, data: Structured, access: Access, options: PrintOptions): string {
  const names = program.names.map((name) => (Object.hasOwn(data, name) ? data[name] : unknownName))
  const run = new Run({ ...options, access, names })
  try {
    program.execute(new Frame(run, new Array(program.slots), null))
  } catch (failure) {
    if (failure instanceof TemplateError && !failure.line) throw new TemplateError(failure.reason, program.lineOf(run.position))
    throw failure
  }
  return run.out.join('')
}

/**
 * Callers find null where a print layout inserted a missing value. The user's environment and whatever its owner has frozen
 * stay as they are.
 */
function writeNull(data: Structured, path: string): void {
  if (!isMissing(vyxUtility.getObjectValueByKey(data, path))) return
  const root = vyxUtility.getPathTokens(path)[0]
  const belongsToUser = root === 'env' || (isRecord(data.env) && Object.values(data.env).includes(data[root] ?? data))
  if (!belongsToUser && !Object.isFrozen(data[root] ?? data)) vyxUtility.setObjectValueByKey(data, path, null)
}

function readTemplate(template: string, mode: Mode): Program {
  const source = readSource(template, mode)
  const scope = Scope.root()
  const free = new FreeNames()
  const plainPaths = new Set<string>()
  const compiled = new Set<Piece>()
  const compilePiece = (statement: Node, reading: Reading): Execute | null => {
    const piece = source.pieceOf(statement)
    if (!piece) return null
    compiled.add(piece)
    if (piece.kind === 'text') return printText(piece.text)
    const { arguments: values } = (statement as ExpressionStatement).expression as CallExpression
    if (values.length !== 1) throw new TemplateError('Only one value can stand in a tag.', source.lineOf(statement.start))
    const path = mode === 'brace' ? plainPath(values[0], reading.scope) : null
    if (path?.text) plainPaths.add(path.text)
    if (path && !path.owner && path.text) free.expected.add(path.text)
    for (let owner = path?.owner; owner; owner = owner.owner) if (owner.text) free.expected.add(owner.text)
    return printValue(values[0], path ? { ...reading, manners: { lenient: true, binding: false } } : reading)
  }
  try {
    const reading = { scope, free, manners: { lenient: false, binding: false } }
    const execute = compileProgram(source.program.body, reading, compilePiece)
    const left = source.pieces.find((piece) => piece.kind !== 'code' && !compiled.has(piece))
    if (left) throw new TemplateError('The code before this place is not finished.', lineAt(template, left.at))
    const { lineOf } = source
    return { execute, slots: scope.layout.size, names: free.names, plainPaths: [...plainPaths], lineOf, needsCopy: false }
  } catch (failure) {
    throw toTemplateError(failure, source.lineOf)
  }
}

function printText(text: string): Execute {
  return (frame) => {
    frame.run.print(text)
    return Ended.normally
  }
}

function printValue(node: Node, reading: Reading): Execute {
  const evaluate = compileExpression(node, reading)
  return (frame) => {
    const value = evaluate(frame)
    if (isMissing(value)) return Ended.normally
    const { run } = frame
    const text = textOf(run, value)
    run.print(run.encode ? run.encode(text) : text)
    return Ended.normally
  }
}
