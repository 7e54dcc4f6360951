/** Conditions on records that a picker refers to, and on the elements of a list. */
import type { Table } from './folders'
import { getDbExpr, type JoinFrame, type SqlOperand } from './operands'
import { dquote } from './sql-text'

export type ListTest = 'some' | 'every'

/** A condition on a referenced record as a condition on the record that refers to it. Others stay as they are. */
export function applyFnJoin(condition: SqlOperand): SqlOperand {
  if (!condition.stack?.length) return condition
  const asked = `( ${getDbExpr(condition)} )`
  const throughPicker = (test: string, frame: JoinFrame, hop: number) => {
    const found = leadsTo(test, frame)
    const answer = condition.asksForLack
      ? `(${found} or ${getDbExpr(frame)} is null and ${ofNothing(asked, condition.stack!.at(-1)!)})`
      : found
    return hop > 0 ? searchedOnce(answer) : answer
  }
  const dbExpr = condition.stack.reduceRight(throughPicker, asked)
  return { type: 'boolean', dbExpr, path: '' }
}

/**
 * Keeps a search through another folder apart, so that it runs once. Joined with the records around it, it would run for each
 * of them where the database does not know yet how many there are.
 */
export function searchedOnce(condition: string): string {
  return condition.includes(' SELECT ') ? `( ${condition} ) is true` : `(${condition})`
}

/** The test that a reference leads to a record which passes `test`. */
function leadsTo(test: string, frame: JoinFrame): string {
  const { schema, table, businessId, type } = frame.table
  const kind = type ? ` and type =${type}` : ''
  return `${getDbExpr(frame)} IN ( SELECT ID FROM ${schema}.${table} Where owner_business_id = ${businessId}${kind} and ${test} )`
}

/** What the test says where nothing is picked: all values of that record are empty. */
function ofNothing(test: string, { type }: JoinFrame): string {
  const id = type === 'number' ? 'bigint' : 'text'
  const columns = `null::${id} as id, null::text as name, null::timestamptz as txn_date, null::bigint as created_by, null::jsonb as attributes`
  return `(select ${test} from (select ${columns}) as nothing)`
}

/** The test that one element of a record's list, or each of them, passes `body`. An empty list passes neither. */
export function applyFnSomeOrEvery(test: ListTest, body: SqlOperand, list: SqlOperand, alias: string): string {
  const elements = `jsonb_array_elements(${getDbExpr(list)}) as ${dquote(alias)}`
  const passes = getDbExpr(body)
  if (test === 'some') return `exists (select from ${elements} where ${searchedOnce(passes)})`
  return `(exists (select from ${elements}) and not exists (select from ${elements} where (${passes}) is not true))`
}

/** A test of the table's own row, asked of the row of a report. */
export function applyToReportRow(test: string, { schema, table, businessId, type }: Table): string {
  const kind = type ? ` and type = ${type}` : ''
  return `id in (select id from ${schema}.${table} where owner_business_id = ${businessId}${kind} and ${test})`
}
