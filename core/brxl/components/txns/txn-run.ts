/** The transaction engine: what can be done to a folder's records, who may do it, and what runs it. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { ClientConfig, DoctypeArgs, FieldDef, LocalInputs, QueryFn, QueryInputs, TxnDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { TranspiledFn } from 'core/utils/vyx-expression'
import { vyxExpressionUtils } from 'core/utils/vyx-expression-utils'
import { vyxUtility } from 'core/utils/vyx-utility'
import { bindDoctypes, expressionsOf, perLibrary } from '../per-library'
import { folderRowOf, keptPerSettings } from '../settings'
import { writtenText } from '../written-texts'
import { isForPartner, permissionRule } from './permission-rule'

export interface TxnRun {
  /** The folder's transactions: the built-in ones with the folder's own laid over them. */
  txns: QueryFn<TxnDef[]>
  /** Those that the user may run on `row`. */
  permittedTxns: QueryFn<TxnDef[]>
  /** One rights question for a whole menu: a test by transaction id. */
  checkTxnFn: QueryFn<(txnId: string) => boolean>
  editableTxns: QueryFn<TxnDef[]>
  shareableTxns: QueryFn<TxnDef[]>
  /** The screen of the transaction `id`, under "partials/". */
  txnClientHandler: QueryFn<string | null>
  txnServerHandler: QueryFn<[string]>
  txnWorkerHandler: QueryFn<[string] | undefined>
  txnPostHandler: QueryFn<[string] | undefined>
  /** The fields that the transaction `txnId` asks the user for. */
  userInputFields: QueryFn<FieldDef[]>
}

type Handler = 'txnServerHandler' | 'txnWorkerHandler' | 'txnPostHandler'
type PermissionTest = (txn: TxnDef) => boolean

const applyActions = 'vyx_apply_txn_batchexpr'
const actionsScreen = 'txn-ui.html'

const screens: Record<string, keyof ClientConfig['partials']> = {
  list: 'list',
  create: 'edit',
  edit: 'edit',
  editTeamMember: 'edit',
  editMyProfile: 'edit',
  editAccount: 'edit',
  view: 'edit',
  configure: 'configure',
  copy: 'copy',
  print: 'print',
}

/** Kinds hand over their built-in transactions as `atxns` and their screens as `clientConfig`. */
export const txnRun = perLibrary((vyxDoctypes): TxnRun => {
  const permissionTest = permissionTests(vyxDoctypes)

  const txns: QueryFn<TxnDef[]> = (args) => (inputs, local) =>
    mergeTxns(args, inputs, sharedBuiltIns(args, inputs, builtIns(args, inputs, local)))

  const permittedTxns: QueryFn<TxnDef[]> = (args) => (inputs, local) =>
    mergeTxns(args, inputs, builtIns(args, inputs, local)).filter(permissionTest(args, inputs))

  return {
    txns,
    permittedTxns,
    checkTxnFn: (args) => (inputs, local) => {
      const permitted = new Set(permittedTxns(args)(inputs, local).map(({ id }) => id))
      return (txnId) => permitted.has(txnId)
    },
    editableTxns: (args) => (inputs, local) =>
      (args.shared ? permittedTxns : txns)(args)(inputs, local).filter(({ editable }) => editable !== false),
    shareableTxns: (args) => (inputs, local) => txns(args)(inputs, local).filter(({ shareable }) => shareable !== false),

    txnClientHandler: (args) => (inputs, local) => {
      const own = ownTxn(args, inputs.doctypeId, inputs.id)
      const screen = own?.txnClientHandler || local?.clientConfig?.partials[screens[inputs.id ?? '']]
      return screen || (own?.actions ? actionsScreen : null)
    },
    txnServerHandler: (args) => (inputs, local) => namedHandler('txnServerHandler', args, inputs, local) ?? [applyActions],
    txnPostHandler: (args) => (inputs, local) => namedHandler('txnPostHandler', args, inputs, local),
    txnWorkerHandler: (args) => (inputs) => namedHandler('txnWorkerHandler', args, inputs),

    userInputFields: (args) => (inputs) => {
      const { doctypeId, txnId } = inputs
      const asked = askedFieldIds(vyxDoctypes, args, doctypeId, ownTxn(args, doctypeId, txnId)?.actions)
      if (asked.length === 0) return []
      const fields = askFolder<FieldDef[]>(vyxDoctypes, args, doctypeId, 'fields', { selTxn: txnId }) ?? []
      return asked.flatMap((fieldId) => fields.filter(({ id }) => id === fieldId).map(openField))
    },
  }
})

/** Whether the user belongs to one of the groups. No groups: everybody does. */
export function checkPermissionGroups(args: DoctypeArgs, groups?: string[]): boolean {
  return !groups?.length || vyxUtility.intersection(groups, args.env?.groups).length > 0
}

/** Compiles each permission once per version of the settings, and asks for the folder's fields only to compile. */
function permissionTests(vyxDoctypes: VyxDoctypes): (args: DoctypeArgs, inputs: QueryInputs) => PermissionTest {
  const compiled = keptPerSettings<Map<string, TranspiledFn | undefined>>()

  const compiler = (args: DoctypeArgs, doctypeId: string) => {
    const fields = askFolder<FieldDef[]>(vyxDoctypes, args, doctypeId, 'fields', { selTxn: 'brixel' }) ?? []
    return expressionsOf(vyxDoctypes).transpile({ doctypeId, fields }, args)
  }

  return (args, { doctypeId, row }) => {
    const functions = compiled(args, doctypeId, () => new Map())
    const evaluate = once(() => expressionsOf(vyxDoctypes).evaluate({ row: withoutEnv(row) }, args))
    const transpile = once(() => compiler(args, doctypeId))
    const functionOf = (expr: string) => {
      if (!functions.has(expr)) functions.set(expr, transpile()({ expr, isRule: true }))
      return functions.get(expr)
    }

    return (txn) => {
      const rule = permissionRule(args, txn)
      if (typeof rule === 'boolean') return rule
      const tests = rule.texts.map((expr) => ({ expr, transpiledFn: functionOf(expr) }))
      return isForPartner(args, rule) && tests.every((test) => Boolean(evaluate()(test)))
    }
  }
}

/** A record that was saved with an `env` would otherwise bring its own user. */
function withoutEnv(row: QueryInputs['row']): Record<string, unknown> {
  const { env: _saved, ...record } = row ?? { attributes: { customFields: {} } }
  return record
}

function once<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined
  return () => {
    made ??= { value: make() }
    return made.value
  }
}

function builtIns(args: DoctypeArgs, inputs: QueryInputs, local?: LocalInputs): TxnDef[] {
  return local?.atxns?.(args)(inputs, local) ?? []
}

/** In a folder received from another business only the built-in transactions that were shared with it remain. */
function sharedBuiltIns(args: DoctypeArgs, { doctypeId }: QueryInputs, txns: TxnDef[]): TxnDef[] {
  if (!/__\d+$/.test(doctypeId)) return txns
  return txns.filter(({ id, system }) => system !== true || ownTxn(args, doctypeId, id))
}

/** The folder's own entry wins key by key, a null included. Built-in entries are flat, so there is nothing below to merge. */
function mergeTxns(args: DoctypeArgs, { doctypeId }: QueryInputs, txns: TxnDef[]): TxnDef[] {
  const own = folderRowOf(args, doctypeId)?.txn ?? {}
  const merged = txns.map((txn) => (Object.hasOwn(own, txn.id) ? { ...txn, ...own[txn.id] } : txn))
  const builtIn = new Set(txns.map(({ id }) => id))
  for (const id of Object.keys(own)) if (own[id] && !builtIn.has(id)) merged.push(own[id])
  return merged
}

function ownTxn(args: DoctypeArgs, doctypeId: string, txnId = ''): TxnDef | null | undefined {
  return vyxUtility.getObjectValueByKey<TxnDef>(folderRowOf(args, doctypeId)?.txn, [txnId])
}

/** A folder with settings names its handlers itself, anything else has those of its built-in transactions. */
function namedHandler(handler: Handler, args: DoctypeArgs, inputs: QueryInputs, local?: LocalInputs): [string] | undefined {
  const { doctypeId, id } = inputs
  const txn = folderRowOf(args, doctypeId) ? ownTxn(args, doctypeId, id) : builtIns(args, inputs, local).find((each) => each.id === id)
  const name = txn?.[handler]
  return name ? [name] : undefined
}

/** What a transaction asks for can be entered, whatever other forms lock and hide. */
function openField({ visible, visibleExpr, readonly, readonlyExpr, ...field }: FieldDef): FieldDef {
  return field
}

function askedFieldIds(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, actions: TxnDef['actions']): string[] {
  const text = writtenText(actions)
  if (!text) return []
  const exportEdits = vyxExpressionUtils.lexprExportFn(bindDoctypes(vyxDoctypes, args), 'txnActions', 'editObj')
  try {
    return exportEdits(text, doctypeId).userInputFields
  } catch {
    return [] // Who runs it hears why the text cannot be read.
  }
}
