/** What the system tables have in common: fixed records, and one list of built-in transactions with checks. */
import type {
  ClientConfig,
  Deployment,
  DoctypeArgs,
  QueryFn,
  QueryTable,
  ServerConfig,
  TxnDef,
  UserEnv,
  VyxDoctypes,
} from 'core/lib/vyx-doctypes'
import { answering } from '../components/answering'
import { kindTxns } from '../components/txns/kind-txns'
import { checkPermissionGroups } from '../components/txns/txn-run'

/** The situation in which a transaction is offered or not. */
export interface TxnCall<Row> {
  env: UserEnv
  /** The record; one without an id counts as none. */
  row?: Row
  isAdmin: boolean
  /** The user works in the business that operates the platform. */
  isHome: boolean
}

export interface SystemTxn<Row> {
  id: string
  label: string
  txnServerHandler?: string
  /** Runs once the record is stored. */
  txnPostHandler?: string
  check: (call: TxnCall<Row>) => boolean
}

interface SystemDoctype<Row> extends Deployment {
  txns: SystemTxn<Row>[]
  clientConfig: ClientConfig
  serverConfig: ServerConfig | Record<string, never>
}

export function isAdmin(args: DoctypeArgs): boolean {
  return checkPermissionGroups(args, ['admin'])
}

export function systemQueries<Row>(vyxDoctypes: VyxDoctypes, doctype: SystemDoctype<Row>): QueryTable {
  const { txns, clientConfig, serverConfig, homeBusinessId } = doctype
  const kind = { atxns: systemTxns(txns, homeBusinessId), clientConfig }
  return {
    serverConfig: answering(serverConfig),
    clientConfig: answering(clientConfig),
    ...kindTxns(vyxDoctypes, kind, ['permittedTxns', 'txns', 'editableTxns', 'txnClientHandler', 'txnServerHandler']),
  }
}

export function systemTxns<Row>(txns: SystemTxn<Row>[], homeBusinessId?: Deployment['homeBusinessId']): QueryFn<TxnDef[]> {
  return (args) =>
    ({ row }) => {
      const call: TxnCall<Row> = {
        env: args.env ?? {},
        row: row?.id ? (row as Row) : undefined,
        isAdmin: isAdmin(args),
        isHome: Boolean(homeBusinessId) && args.businessId === homeBusinessId,
      }
      return txns.map(({ check, ...txn }) => ({ ...txn, system: true, check: check(call) }))
    }
}
