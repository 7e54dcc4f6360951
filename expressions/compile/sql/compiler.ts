import { vyxUtility } from 'core/utils/vyx-utility'
import type { DoctypeArgs } from 'core/utils/vyx-utility/records'
import {
  compareInRule,
  type ExprNode,
  isComputing,
  isOrder,
  leaveOutEmpty,
  type OperatorNode,
  parse,
  processNodes,
  withUserNamed,
} from 'expressions/parse'
import { parseOperand } from './constants'
import { createFolders, type FolderLibrary } from './folders'
import { type Compilation, fnTable } from './functions'
import { type AliasDef, createIdentifiers, type FieldRead, type Scope } from './identifiers'
import { applyFnJoin } from './joins'
import { getDbExpr, type OperandType, type SqlOperand } from './operands'
import { applyGeneric } from './operators'
import { bracketDepth } from './sql-text'

/** One statement as SQL. */
export interface SqlExpr {
  /** "boolean" for a condition. Missing for a word that has no SQL form. */
  type?: OperandType
  dbExpr: string
  /** Of a statement that is a bare field: its folder. */
  doctypeId?: string
  /** All that the SQL reads of records. What a caller may ask is decided by these, and never by the text. */
  reads: FieldRead[]
}

/** The joined records and list elements of a report's rows, by the path that leads to them. */
export type Aliases = Record<string, AliasDef>

export interface ScopeParams {
  /** The folder whose fields the text names. */
  doctypeId: string
  alias?: string
  aliasDef?: AliasDef
  /** Given for a report, whose rows are not those of the folder's table. */
  aliases?: Aliases
  /** One "=" compares, as in all rules. */
  isRule?: boolean
  /** A rule that looks for records: what is empty is neither less nor more than anything. */
  isSearch?: boolean
}

/**
 * Makes the compiler of conditions: brixel as PostgreSQL text over the records of a folder.
 *
 *     createSqlCompiler(vyxDoctypes)('amount > 100', { doctypeId: 'orders' }, { businessId: 7 })
 *     // [{ type: 'boolean', dbExpr: "( attributes->'customFields'->>'amount' )::numeric > 100" }]
 *
 * The condition stands in a query with the folder's table and a jsonb value `env`, on the clock of the business. It holds
 * the day on which it was compiled as a constant.
 */
export function createSqlCompiler(library: FolderLibrary) {
  return (text: string, { aliases, isRule, isSearch, ...scope }: ScopeParams, args: DoctypeArgs): SqlExpr[] => {
    const reads: FieldRead[] = []
    const row: Scope = { ...scope, reach: 'row' }
    const compile = createWalk(library, args, { row, reads, aliases })
    const statements = parse(text)
    if (isRule || isSearch) compareInRule(statements, () => false)
    // The columns of a report answer like its filter.
    if (isSearch || aliases) leaveOutEmpty(statements)
    return statements.map((statement) => {
      const sqlExpr = toSqlExpr(compile(statement, row))
      const canFail = computesIn(statement)
      return { ...sqlExpr, reads: reads.splice(0).map((read) => ({ ...read, canFail })) }
    })
  }
}

function computesIn(statement: ExprNode): boolean {
  let found = false
  processNodes([statement], (node) => {
    if (node.type === 'Operator' && isComputing(node.value)) found = true
  })
  return found
}

/** The embedded database loses its way at some 150 brackets inside each other. */
const deepestBrackets = 60

type Written = Omit<SqlExpr, 'reads'>

function toSqlExpr(result: SqlOperand): Written {
  const sqlExpr = writeStatement(result)
  if (bracketDepth(sqlExpr.dbExpr) > deepestBrackets) throw new Error('It has too many brackets inside each other.')
  return sqlExpr
}

function writeStatement(result: SqlOperand): Written {
  if (result.path && result.type !== 'boolean') throw new Error('Error: Invalid usage of reference folder expression')
  const { type, dbExpr, doctypeId } = applyFnJoin(result)
  return dbExpr === undefined ? { type, dbExpr: getDbExpr(result), doctypeId } : { type, dbExpr }
}

interface Walk {
  /** Where the names of the text are looked up. */
  row: Scope
  reads: FieldRead[]
  aliases?: Aliases
}

function createWalk(library: FolderLibrary, args: DoctypeArgs, { row, reads, aliases }: Walk): Compilation['compile'] {
  const timezone = args.env?.timezone
  const folders = createFolders(library, args)
  const { parseIdentifier, getPrimaryField } = createIdentifiers(folders, aliases !== undefined, reads)
  const compilation: Compilation = { timezone, folders, isForReport: aliases !== undefined, compile }
  return compile

  function compile(node: ExprNode, scope: Scope): SqlOperand {
    switch (node.type) {
      case 'Function':
        if (!Object.hasOwn(fnTable, node.value)) throw new Error('Unsupported function')
        return fnTable[node.value](node, scope, compilation)
      case 'Operator':
        return applyOperator(node, scope)
      case 'Identifier':
        return resolve(node.value, scope)
      case 'Operand':
        return parseOperand(node.value ?? '', timezone)
      case 'AssignmentOperator':
        compile(node.left, scope)
        compile(node.right, scope)
    }
    throw new Error('Error in parsing')
  }

  function applyOperator({ value, left, right }: OperatorNode, scope: Scope): SqlOperand {
    const isComputed = isComputing(value)
    // The cells of a report compute as well, and may stay empty.
    const inCondition = !isComputed || scope.inCondition
    const within = { ...scope, inCondition, fillsEmpty: isOrder(value) || (isComputed && inCondition) }
    return applyGeneric(compile(left, within), compile(right, within), value)
  }

  function resolve(name: string, scope: Scope): SqlOperand {
    const { steps, within } = getNormalizedTokens(vyxUtility.getPathTokens(name), scope)
    const operand = parseIdentifier(steps, within)
    if (!operand) throw new Error(`Unable to parse tokens:${JSON.stringify(steps)}`)
    return scope.fillsEmpty ? { ...operand, isFilled: true } : operand
  }

  /** Finds the scope that a name belongs to: a loop around it, a joined record of the report, or the folder itself. */
  function getNormalizedTokens(steps: string[], scope: Scope): { steps: string[]; within: Scope } {
    for (let loop: Scope | undefined = scope; loop; loop = loop.outer) {
      if (loop.alias === steps[0]) return { steps: steps.slice(1), within: loop }
    }
    return parseAlias(steps) ?? { steps: withUserNamed(steps), within: recordOf(scope) }
  }

  function parseAlias(steps: string[]): { steps: string[]; within: Scope } | undefined {
    if (!aliases) return undefined
    const keys = steps.map((_step, at) => steps.slice(0, at + 1).join('.')).filter((key) => Object.hasOwn(aliases, key))
    if (!keys.length) return undefined
    let [left, within] = [steps, recordOf(row)]
    for (const key of keys) {
      // Whoever reads a picked record learns which one it is.
      getPrimaryField(left.slice(0, 1), within)
      const aliasDef = aliases[key]
      aliasDef.flag = true
      const reach = aliasDef.aliasType === 'docpicker' ? 'joined' : within.reach
      within = { doctypeId: aliasDef.doctypeId, reach, alias: key, aliasDef }
      left = steps.slice(key.split('.').length)
    }
    return { steps: left, within }
  }
}

const recordOf = ({ doctypeId, reach, isTableRow }: Scope): Scope => ({ doctypeId, reach, isTableRow })
