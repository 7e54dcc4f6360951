/** What the parts of a condition are, and how they enter its SQL text. */
import type { FieldDef } from 'core/utils/vyx-utility/records'
import type { Table } from './folders'
import { quote } from './sql-text'

/** What a value is for the operators. An interval is a "dtInterval", the result of `if` a "variable". */
export type OperandType = 'number' | 'string' | 'boolean' | 'date' | 'time' | 'jsonbArray' | 'array' | 'null' | 'dtInterval' | 'variable'

/** A value of a condition: either SQL text, or the place of a field that becomes SQL text when it is used. */
export interface SqlOperand {
  /** Missing for a word that has no SQL form. No operator accepts it. */
  type?: OperandType
  dbExpr?: string
  /** What `dbExpr` is, where brackets around it depend on that. */
  form?: 'operation' | 'path'
  /** Of an operation that joins conditions. */
  connective?: 'and' | 'or'
  isConstant?: boolean
  /** The value of a constant text, number, boolean or list. */
  value?: unknown

  /** The column and the steps below it at which a field is stored. */
  colName?: string
  dbTokens?: string[]
  /** The folder whose field this is. */
  doctypeId?: string
  /** A rule takes the field for 0 or for a day long ago where it is empty. */
  isFilled?: boolean
  /** Of a condition that may hold for a record that has nothing. */
  asksForLack?: boolean
  /** The id of a chosen option, which is stored as a text or a number and read as text. */
  isOption?: boolean
  /** The field of a record list. */
  list?: FieldDef

  /** The document pickers that lead to the field's record, "" for a field of the record itself, missing for a constant. */
  path?: string
  stack?: JoinFrame[]
}

/** One hop through a document picker: where the referring record holds the id, and the table of the referenced one. */
export interface JoinFrame {
  type: 'number' | 'string'
  colName: string
  dbTokens: string[]
  table: Table
}

const beginnings: { [Type in OperandType]?: string } = { number: '0', date: "'epoch'::timestamptz" }

const casts: { [Type in OperandType]?: string } = { number: 'numeric', date: 'timestamp', boolean: 'boolean', time: 'time' }

/** The SQL text of an operand. A field that lies in a document is text there and is cast to its type. */
export function getDbExpr(operand: SqlOperand, withoutCast = false): string {
  if (operand.dbExpr !== undefined) return operand.dbExpr
  const beginning = operand.isFilled && operand.dbTokens?.length && operand.type && beginnings[operand.type]
  if (beginning) return `coalesce(${getDbExpr({ ...operand, isFilled: false })}, ${beginning})`
  const path = fieldPath(operand)
  const cast = operand.type && casts[operand.type]
  if (!cast || withoutCast || !operand.dbTokens?.length) return path
  const typed = `( ${path} )::${cast}`
  return operand.type === 'date' ? `vyx_set_date_to_local_timezone(${typed}, '+5:30'::text)` : typed
}

/** An operand beside an operator: the result of another operator stands in brackets, so that the tree's grouping stays. */
export function term(operand: SqlOperand, withoutCast = false): string {
  const text = getDbExpr(operand, withoutCast)
  return operand.form === 'operation' ? `(${text})` : text
}

/** An operand to the right of `||` or `@>`, which would otherwise take the first step of its path for themselves. */
export function rightTerm(operand: SqlOperand): string {
  const isPath = operand.form === 'path' || (operand.dbTokens?.length && !(operand.type && casts[operand.type]))
  return isPath ? `(${getDbExpr(operand)})` : term(operand)
}

export function isPosition(step: string): boolean {
  return /^\d+$/.test(step)
}

function fieldPath({ type, colName = '', dbTokens = [] }: SqlOperand): string {
  const keepsJson = type === 'array' || type === 'jsonbArray'
  const steps = dbTokens.map((step, at) => {
    const arrow = at === dbTokens.length - 1 && !keepsJson ? '->>' : '->'
    return arrow + (isPosition(step) ? Number(step) : quote(step))
  })
  return colName + steps.join('')
}
