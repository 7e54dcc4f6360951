/** What a record is lent while a text is evaluated: the caller's environment, and the values that override picked documents. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { type Budget, withBudget } from 'core/utils/vyx-utility/budget'
import { logAbout } from 'core/utils/vyx-utility/log-writer'
import { getPathTokens } from 'core/utils/vyx-utility/record-paths'
import type { RuntimeTable } from 'expressions/compile/js/transpiled-fn'
import { OpenQuestion, type OutsideCall, outsideFunctions } from 'expressions/run/outside-calls'
import type { ExprParams } from './types'

type Row = Record<string, unknown>

/** Evaluates compiled texts for one record and one caller. */
export function evaluator(row: Row, env: Row | undefined, runtime: RuntimeTable, budget?: Budget): (params: ExprParams) => unknown {
  return ({ transpiledFn, expr }) => {
    if (typeof transpiledFn !== 'function') return undefined
    if (budget && budget.steps <= 0) return null
    const lentEnv = Object.hasOwn(row, 'env') ? undefined : env
    const giveBack = lendOverrides(row)
    if (lentEnv) row.env = lentEnv
    const keys = Object.keys(row)
    try {
      return budget ? withBudget(budget, () => transpiledFn(row, runtime)) : transpiledFn(row, runtime)
    } catch (failure) {
      if (failure instanceof OpenQuestion) throw failure
      logAbout(row, 'error in evaluation: ', String(failure), 'expr: ', expr)
      return null
    } finally {
      dropNewKeys(row, keys)
      if (lentEnv) delete row.env
      giveBack()
    }
  }
}

/** The namespaces `seq` and `cons`, whose functions only the caller can answer. */
export function outsideNamespaces(answer: (call: OutsideCall) => unknown): RuntimeTable {
  const namespaces: Record<string, RuntimeTable> = {}
  for (const name of outsideFunctions) {
    const [namespace, member] = name.split('.') as [string, string]
    namespaces[namespace] ??= {}
    // The record comes last and is no part of the call.
    namespaces[namespace][member] = (...args: unknown[]) => answer({ name, args: args.slice(0, -1) as OutsideCall['args'] })
  }
  return namespaces
}

/** Names that a text assigned for its own use. New members stand behind the old ones. */
function dropNewKeys(row: Row, before: string[]): void {
  const after = Object.keys(row)
  if (after.length === before.length && after.at(-1) === before.at(-1)) return
  const known = new Set(before)
  // From the last one on, which keeps the record's memory layout fast.
  for (const key of after.reverse()) if (!known.has(key)) delete row[key]
}

/**
 * Merges each override into the picked document that it names, `"employeeId[0]:12"` the document with id 12.
 * The result takes them back.
 */
function lendOverrides(row: Row): () => void {
  const overrides = (row.attributes as Row | undefined)?.overrides as Row | undefined
  if (!overrides) return nothingLent
  const lent: Lent[] = []
  for (const [key, value] of Object.entries(overrides)) {
    const [path, id] = key.split(':') as [string, string?]
    const picked = vyxUtility.getObjectValueByKey<Row>(row, path)
    if ((value ?? null) === null || !vyxUtility.isObject(picked) || String(picked.id) !== id) continue
    lent.push(lend(row, getPathTokens(path), vyxUtility.merge(vyxUtility.clone(picked), vyxUtility.clone(value))))
  }
  return () => {
    for (const { holder, member, before } of lent.reverse()) holder[member] = before
  }
}

interface Lent {
  holder: Row
  member: string
  before: unknown
}

/** Other records may share the picked document and what lies on the way to it, so copies take their place for the moment. */
function lend(row: Row, path: string[], document: Row): Lent {
  let holder = row
  let at = 0
  while (at < path.length - 1 && !Object.isFrozen(holder[path[at]!])) holder = holder[path[at++]!] as Row
  const member = path[at]!
  const before = holder[member]
  holder[member] = copyAlong(before, path.slice(at + 1), document)
  return { holder, member, before }
}

function copyAlong(value: unknown, path: string[], document: Row): unknown {
  const [step, ...rest] = path
  if (step === undefined) return document
  const copy = (Array.isArray(value) ? [...value] : { ...(value as Row) }) as Row
  copy[step] = copyAlong(copy[step], rest, document)
  return copy
}

function nothingLent(): void {}
