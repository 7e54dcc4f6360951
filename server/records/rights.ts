/** Who may do what with which records, asked of the doctype engine; and the same rule as a condition of a query. */
import { keptPerSettings } from 'core/brxl/components/settings'
import { type DoctypeArgs, type PermissionRule, permissionRule, type TxnDef, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { parse, processNodes } from 'expressions/parse'
import { startOfDay } from './dates'
import type { StoredRecord } from './stored-record'

/** The ids of the transactions that the caller may run on a record; without one, on a new record. */
export function permittedTxns(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, record?: StoredRecord): Set<string> {
  const permitted = doctypes.queryDoctype(args)<TxnDef[]>(folderId, [{ permittedTxns: 1 }], record && [[{ row: record }]])
  return new Set(permitted?.map(({ id }) => id))
}

/** Some kinds of folder offer a transaction only on a record, so a right on all of them is asked with an empty one. */
const anyRecord: StoredRecord = { id: -1, attributes: { customFields: {} } }

export function mayOnAll(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): boolean {
  return permittedTxns(doctypes, args, folderId, anyRecord).has(txnId)
}

/** Whether the caller may run a transaction on a record. A rule that reads nothing of the record is asked once. */
export function rightOn(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): (record: StoredRecord) => boolean {
  if (readsRecord(ruleOf(doctypes, args, folderId, txnId)))
    return (record) => permittedTxns(doctypes, args, folderId, record).has(txnId)
  const answer = mayOnAll(doctypes, args, folderId, txnId)
  return () => answer
}

/**
 * The rule of a transaction as SQL over the folder's table, or the answer where it is the same for all records. Nothing for a
 * rule that has no SQL form.
 */
export function ruleCondition(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): string | boolean | undefined {
  const rule = ruleOf(doctypes, args, folderId, txnId)
  if (!readsRecord(rule)) return mayOnAll(doctypes, args, folderId, txnId)
  if (typeof rule === 'boolean') return rule
  if (rule.partnerGroups && vyxUtility.intersection(rule.partnerGroups, args.partnerEnv?.groups).length === 0) return false
  // A condition holds the day on which it was compiled.
  const today = startOfDay(new Date(), args.env?.timezone ?? '')
  const compiled = conditions(args, [folderId, txnId, args.shared, args.env?.timezone].join(), () => ({ day: '', sql: undefined }))
  if (compiled.day !== today) Object.assign(compiled, { day: today, sql: allTexts(doctypes, args, folderId, rule.texts) })
  return compiled.sql
}

const conditions = keptPerSettings<{ day?: string; sql?: string }>()

function allTexts(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, texts: string[]): string | undefined {
  try {
    return texts.map((text) => `(${booleanCondition(doctypes, args, folderId, text)})`).join(' and ')
  } catch {
    return undefined
  }
}

/** The SQL of one condition. Throws what is wrong with the text. */
export function booleanCondition(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, text: string): string {
  const statements = doctypes.parseExprToSql(args)(text, { doctypeId: folderId })
  if (statements.length !== 1 || statements[0].type !== 'boolean') throw new Error('It must be one condition.')
  return statements[0].dbExpr
}

function ruleOf(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): PermissionRule {
  const txns = doctypes.queryDoctype(args)<TxnDef[]>(folderId, [{ txns: 1 }], [[{ row: anyRecord }]])
  const txn = txns?.find(({ id }) => id === txnId)
  return txn ? permissionRule(args, txn) : false
}

function readsRecord(rule: PermissionRule): boolean {
  return typeof rule !== 'boolean' && rule.texts.some(namesField)
}

/** A text that cannot be read counts as one that does: whoever runs it learns what is wrong. */
function namesField(text: string): boolean {
  let found = false
  try {
    processNodes(parse(text), (node) => {
      if (node.type === 'Identifier' && !/^env\b/.test(node.value)) found = true
    })
    return found
  } catch {
    return true
  }
}
