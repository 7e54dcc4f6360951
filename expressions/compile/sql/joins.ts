/** Conditions on records that a picker refers to, and on the elements of a list. */
import type { Table } from './folders'
import { getDbExpr, type JoinFrame, type SqlOperand } from './operands'
import { dquote } from './sql-text'

export type ListTest = 'some' | 'every'

/** A condition on a referenced record as a condition on the record that refers to it. Others stay as they are. */
export function applyFnJoin(condition: SqlOperand): SqlOperand {
  if (!condition.stack?.length) return condition
  return { type: 'boolean', dbExpr: condition.stack.reduceRight(leadsTo, `( ${getDbExpr(condition)} )`), path: '' }
}

/** The test that a reference leads to a record which passes `test`. */
function leadsTo(test: string, frame: JoinFrame): string {
  const { schema, table, businessId, type } = frame.table
  const kind = type ? ` and type =${type}` : ''
  return `${getDbExpr(frame)} IN ( SELECT ID FROM ${schema}.${table} Where owner_business_id = ${businessId}${kind} and ${test} )`
}

/** The test that one element of a record's list, or each of them, passes `body`. An empty list passes neither. */
export function applyFnSomeOrEvery(test: ListTest, body: SqlOperand, list: SqlOperand, alias: string, folder: Table): SqlOperand {
  const { schema, table, businessId, type } = folder
  const elements = getDbExpr(list)
  const element = dquote(alias)
  const kind = type ? `type= ${type} and ` : ''
  const all = test === 'every' ? `having jsonb_array_length(jsonb_agg( ${element})) = jsonb_array_length(${elements})` : ''
  return {
    type: 'boolean',
    dbExpr:
      `id IN( select ${table}.id from ${schema}.${table}, jsonb_array_elements(${elements} ) as ${element}` +
      ` where ${kind}owner_business_id = ${businessId} and ( ${getDbExpr(body)} ) group by id ${all} )`,
  }
}
