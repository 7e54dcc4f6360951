/** The functions that work in conditions. All others are refused. */
import type { FieldDef } from 'core/utils/vyx-utility/records'
import type { ExprNode, FunctionNode } from 'expressions/parse'
import { businessNow, dayConstant, textConstant } from './constants'
import type { Folders } from './folders'
import type { Scope } from './identifiers'
import { applyFnJoin, applyFnSomeOrEvery, applyToReportRow, type ListTest } from './joins'
import { getDbExpr, type OperandType, type SqlOperand } from './operands'
import { dquote } from './sql-text'

/** What functions need of the compilation that they are part of. */
export interface Compilation {
  timezone?: string
  folders: Folders
  /** The condition is for the rows of a report, which have other columns than the folder's table. */
  isForReport: boolean
  compile(node: ExprNode, scope: Scope): SqlOperand
}

type FunctionWriter = (node: FunctionNode, scope: Scope, compilation: Compilation) => SqlOperand

export const fnTable: Record<string, FunctionWriter> = {
  if: writeIf,
  getMonth: ofOne('string', (date) => date.type === 'date' && isField(date), writeMonth),
  getYear: ofOne(
    'string',
    (date) => date.type === 'date',
    (date) => `date_part('year', ${getDbExpr(date)} )::text`,
  ),
  ceil: ofOne(
    'number',
    (value) => value.type === 'number',
    (value) => `ceil(${getDbExpr(value)})`,
  ),
  floor: ofOne(
    'number',
    (value) => value.type === 'number' && isField(value),
    (value) => `floor(${getDbExpr(value)})`,
  ),
  // A cast would end the query at the first record with a word in that place.
  number: ofOne(
    'number',
    (text) => text.type === 'string',
    (text) => `vyx_number(${getDbExpr(text)})`,
  ),
  getCurrentMonth: (_node, _scope, { timezone }) => textConstant(String(businessNow(timezone).getMonth() + 1).padStart(2, '0')),
  getCurrentYear: (_node, _scope, { timezone }) => textConstant(String(businessNow(timezone).getFullYear())),
  date: writeDate,
  interval: writeInterval,
  some: testList,
  every: testList,
}

function argumentsOf(node: FunctionNode): ExprNode[] {
  return node.right.value as ExprNode[]
}

function isField(operand: SqlOperand): boolean {
  return operand.dbExpr === undefined && !operand.isConstant
}

/** A function of one value. Of a value in a referenced record it belongs to that record, too. */
function ofOne(type: OperandType, accepts: (operand: SqlOperand) => boolean, write: (operand: SqlOperand) => string): FunctionWriter {
  return (node, scope, { compile }) => {
    const [argument] = argumentsOf(node)
    const operand = argument && compile(argument, scope)
    if (!operand || !accepts(operand)) throw new Error(`Invalid use of ${node.value} function`)
    return { type, dbExpr: write(operand), path: operand.path, stack: operand.stack }
  }
}

function writeMonth(date: SqlOperand): string {
  const month = `date_part('month', ${getDbExpr(date)} )`
  return `( CASE WHEN ${month} < 10 THEN ('0' || ${month}::text ) ELSE ${month}::text END)`
}

function writeIf(node: FunctionNode, scope: Scope, { compile }: Compilation): SqlOperand {
  const parts = argumentsOf(node).map((part) => compile(part, scope))
  const [condition, whenTrue, whenFalse] = parts
  const onOneRecord = parts.every((part) => (part.path ?? '') === (condition.path ?? ''))
  if (condition.type !== 'boolean' || !onOneRecord) throw new Error('Invalid use of IF function')
  return {
    type: 'variable',
    dbExpr: `(CASE WHEN ( ${getDbExpr(condition)} ) THEN ( ${getDbExpr(whenTrue)} ) ELSE ( ${getDbExpr(whenFalse)} ) END)`,
    path: condition.path,
    stack: condition.stack,
  }
}

/** The begin of a written day for the business. A time behind the day is left out. */
function writeDate(node: FunctionNode, _scope: Scope, { timezone }: Compilation): SqlOperand {
  const { type, value } = argumentsOf(node)[0]
  if (type === 'Identifier') throw new Error(`Invalid Date Term${value}`)
  const [year, month, date] = String(value).slice(1, 11).split('-').map(Number)
  const day = new Date(year, month - 1, date)
  day.setFullYear(year) // years below 100 would count from 1900
  if (day.getMonth() !== month - 1 || day.getDate() !== date) throw new Error(`Invalid Date:${value}`)
  return dayConstant(day, timezone)
}

function writeInterval(node: FunctionNode): SqlOperand {
  const { type, value } = argumentsOf(node)[0]
  if (type === 'Identifier') throw new Error(`Invalid date interval:${value}`)
  const text = String(value)
  if (text.includes('quarter')) throw new Error('Invalid token: quarter')
  return { type: 'dtInterval', dbExpr: text.replaceAll('"', "'") }
}

/** Each loop inside another multiplies the work by the length of its list. */
const deepestLoops = 2

/** Texts and numbers have no columns. */
const noList: FieldDef = { recordDef: [] }

function testList(node: FunctionNode, scope: Scope, { compile, folders, isForReport }: Compilation): SqlOperand {
  const loops = (scope.loops ?? 0) + 1
  if (loops > deepestLoops) throw new Error('Only one "some" or "every" can stand inside another.')
  const [listNode, names, statements] = node.right.value as [ExprNode, ExprNode[], ExprNode[]]
  const list = compile(listNode, scope)
  if (list.path && !isField(list)) throw new Error(`Invalid use of ${node.value} function`)
  const alias = String(names[0].value)
  // Behind a picker the list belongs to a record of another folder. A body that also read the loops around it would search
  // that whole folder anew for each of their elements.
  const [doctypeId, outer] = list.path ? [list.doctypeId ?? scope.doctypeId, undefined] : [scope.doctypeId, scope]
  const isTableRow = !isForReport || scope.isTableRow || Boolean(list.path)
  const reach = isTableRow && !list.path ? scope.reach : 'searched'
  const body = compile(statements[0], { doctypeId, reach, alias, list: list.list ?? noList, outer, loops, isTableRow: true })
  const found = applyFnSomeOrEvery(node.value as ListTest, applyFnJoin(body), list, alias)
  // Asked for each element of the loop around this one, and so before the work of its elements.
  const test = loops > 1 && scope.alias && !list.path ? `(vyx_in_time(${dquote(scope.alias)}) and ${found})` : found
  return {
    type: 'boolean',
    dbExpr: isTableRow ? test : applyToReportRow(test, folders.table(doctypeId)),
    path: list.path ?? '',
    stack: list.stack,
  }
}
