import type { ClientConfig, QueryFn, TxnDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { type TxnRun, txnRun } from './txn-run'

/** What a kind of folder or a system table brings along. */
type KindTxns = {
  /** Its built-in transactions, made anew on every call, each with its `check`. */
  atxns: QueryFn<TxnDef[]>
  clientConfig?: ClientConfig
}

type TxnQuery = Exclude<keyof TxnRun, 'checkTxnFn'>

/**
 * The transaction queries of a kind, ready for its query table:
 * `queries: { fields, ...kindTxns(vyxDoctypes, { atxns, clientConfig }, ['txns', 'permittedTxns']) }`.
 * For the checks of its menu a kind asks `txnRun(vyxDoctypes).checkTxnFn(args)(inputs, { atxns })`.
 */
export function kindTxns<Name extends TxnQuery>(vyxDoctypes: VyxDoctypes, kind: KindTxns, names: Name[]): Pick<TxnRun, Name> {
  const queryOf =
    (name: Name): QueryFn =>
    (args) =>
    (inputs) =>
      txnRun(vyxDoctypes)[name](args)(inputs, kind)
  return Object.fromEntries(names.map((name) => [name, queryOf(name)])) as Pick<TxnRun, Name>
}
