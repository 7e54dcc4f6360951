/** Who may do what with which records, asked of the doctype engine; and the same rule as a condition of a query. */
import { expressionsOf } from 'core/brxl/components/per-library'
import { keptPerSettings } from 'core/brxl/components/settings'
import { isWritten } from 'core/brxl/components/written-texts'
import {
  askFolder,
  type DoctypeArgs,
  isForPartner,
  type PermissionRule,
  permissionRule,
  type TxnDef,
  type VyxDoctypes,
} from 'core/lib/vyx-doctypes'
import { type FieldRead, type ScopeParams, searchedOnce } from 'expressions/compile/sql'
import { type ExprNode, isOfUser, parse, processNodes, toExprString } from 'expressions/parse'
import { startOfDay } from './dates'
import type { StoredRecord } from './stored-record'

/** The ids of the transactions that the caller may run on a record; without one, on a new record. */
export function permittedTxns(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, record?: StoredRecord): Set<string> {
  const permitted = askFolder<TxnDef[]>(doctypes, args, folderId, 'permittedTxns', record && { row: record })
  return new Set(permitted?.map(({ id }) => id))
}

/** Some kinds of folder offer a transaction only on a record, so a right on all of them is asked with an empty one. */
const anyRecord: StoredRecord = { id: -1, attributes: { customFields: {} } }

export function mayOnAll(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): boolean {
  return permittedTxns(doctypes, args, folderId, anyRecord).has(txnId)
}

/** Whether the caller may run a transaction on a record. */
export function rightOn(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): (record: StoredRecord) => boolean {
  const open = openRule(doctypes, args, folderId, txnId)
  return typeof open === 'boolean' ? () => open : (record) => permittedTxns(doctypes, args, folderId, record).has(txnId)
}

/** Whether the caller may run a transaction as such, and only what has become of the record is against it. */
export function isPastStep(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string, record: StoredRecord): boolean {
  const txns = askFolder<TxnDef[]>(doctypes, args, folderId, 'txns', { row: record })
  const { permissions, conditions } = txns?.find(({ id }) => id === txnId) ?? {}
  if (!isWritten(conditions)) return false
  return !isWritten(permissions) || Boolean(expressionsOf(doctypes).run({ row: record }, args)({ expr: permissions, isRule: true }))
}

/**
 * Whether a record stands where a step begins. In a shared folder this is no part of the right, and has to be asked apart. Only what
 * the conditions ask of the record alone counts: who may run the step is decided by the sharing.
 */
export function isBeforeStep(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string, record: StoredRecord): boolean {
  const txns = askFolder<TxnDef[]>(doctypes, args, folderId, 'txns', { row: record })
  const { conditions } = txns?.find(({ id }) => id === txnId) ?? {}
  const statements = isWritten(conditions) ? readable(conditions) : []
  const state = statements?.length !== 1 || settleNode(statements[0], (part) => readsUser(part) || !readsRecord(part) || undefined)
  if (typeof state === 'boolean') return state
  return Boolean(expressionsOf(doctypes).run({ row: record, doctypeId: folderId }, args)({ expr: toExprString([state]), isRule: true }))
}

/**
 * The rule of a transaction as SQL over the folder's table, or the answer where it is the same for all records. Nothing for a
 * rule that has no SQL form.
 */
export function ruleCondition(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): string | boolean | undefined {
  const open = openRule(doctypes, args, folderId, txnId)
  if (typeof open === 'boolean') return open
  // A condition holds the day on which it was compiled.
  const compiled = conditions(args, JSON.stringify([folderId, open, args.env?.timezone]), () => ({}))
  const today = startOfDay(new Date(), args.env?.timezone ?? '')
  if (compiled.day !== today) Object.assign(compiled, { day: today, sql: allTexts(doctypes, args, folderId, open) })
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

/** The SQL of one rule. Throws what is wrong with the text. */
export function booleanCondition(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, text: string): string {
  return compileCondition(doctypes, args, text, { doctypeId: folderId, isRule: true }).condition
}

interface ReadCondition {
  condition: string
  reads: FieldRead[]
}

/** The SQL of a search with all that it reads, which decides whether a caller may ask it. */
export function readCondition(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, text: string): ReadCondition {
  return compileCondition(doctypes, args, text, { doctypeId: folderId, isSearch: true })
}

function compileCondition(doctypes: VyxDoctypes, args: DoctypeArgs, text: string, scope: ScopeParams): ReadCondition {
  const statements = doctypes.parseExprToSql(args)(withPlainCreators(text), scope)
  if (statements.length !== 1 || statements[0].type !== 'boolean') throw new Error('It must be one condition.')
  return { condition: searchedOnce(statements[0].dbExpr), reads: statements[0].reads }
}

/** A creator may belong to a partner. His number is compared as it stands, and not looked up among the people of the business. */
const withPlainCreators = (text: string) => text.replace(/\bcreatedBy\[0\]\.id\b/g, 'createdBy.id')

function ruleOf(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): PermissionRule {
  const txns = askFolder<TxnDef[]>(doctypes, args, folderId, 'txns', { row: anyRecord })
  const txn = txns?.find(({ id }) => id === txnId)
  return txn ? permissionRule(args, txn) : false
}

/** What is left of a rule once everything that only asks about the caller is answered: of "admin or own record" often nothing. */
function openRule(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, txnId: string): boolean | string[] {
  const rule = ruleOf(doctypes, args, folderId, txnId)
  if (typeof rule === 'boolean') return rule
  if (!isForPartner(args, rule)) return false
  const texts = rule.texts.map((text) => settle(doctypes, args, text))
  if (texts.includes(false)) return false
  const open = texts.filter((text) => typeof text === 'string')
  return open.length === 0 || open
}

function settle(doctypes: VyxDoctypes, args: DoctypeArgs, text: string): boolean | string {
  const evaluate = expressionsOf(doctypes).run({ row: {} }, args)
  const statements = readable(text)
  // Whoever runs an unreadable text learns what is wrong with it.
  if (statements?.length !== 1) return text
  const answer = (part: ExprNode) => (readsRecord(part) ? undefined : Boolean(evaluate({ expr: toExprString([part]), isRule: true })))
  const settled = settleNode(statements[0], answer)
  return typeof settled === 'boolean' ? settled : toExprString([settled])
}

function readable(text: string): ExprNode[] | undefined {
  try {
    return parse(text)
  } catch {
    return undefined
  }
}

/** Joins the answers to the parts of a condition. Those that have none stay in it. */
function settleNode(node: ExprNode, answer: (part: ExprNode) => boolean | undefined): boolean | ExprNode {
  if (node.type !== 'Operator' || (node.value !== 'and' && node.value !== 'or')) return answer(node) ?? node
  const [left, right] = [settleNode(node.left, answer), settleNode(node.right, answer)]
  const decisive = node.value === 'or'
  if (left === decisive || right === decisive) return decisive
  if (typeof left === 'boolean') return right
  return typeof right === 'boolean' ? left : { ...node, left, right }
}

const readsUser = (node: ExprNode) => reads(node, isOfUser)
const readsRecord = (node: ExprNode) => reads(node, (path) => !isOfUser(path))

function reads(node: ExprNode, isMeant: (path: string) => boolean): boolean {
  let found = false
  processNodes([node], (each) => {
    if (each.type === 'Identifier' && isMeant(each.value)) found = true
  })
  return found
}
