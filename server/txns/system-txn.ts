/** Transactions on accounts, businesses and notifications: the system's own tables, which are no folders. */
import type { DoctypeArgs, TxnDef } from 'core/lib/vyx-doctypes'
import type { Session } from 'server/accounts/sessions'
import { idIn, recordIn } from 'server/body'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { businessFunctions, findBusiness } from './businesses'
import { findNotification, notificationFunctions } from './notifications'
import { findAccount, userFunctions } from './users'

export interface SystemTxn {
  system: System
  session: Session
  txnId: string
  /** The row on which the right was tested; none for a new one. */
  row?: SystemRow
  input: Record<string, unknown>
}

export type SystemRow = { id: number; [key: string]: unknown }

/** Answers the changed row, or whatever else its caller expects. Each opens its own transaction, since many hash before it. */
export type SystemFunction = (txn: SystemTxn) => Promise<unknown>

interface SystemTable {
  find(system: System, session: Session, id: number): Promise<SystemRow | undefined>
  functions: Record<string, SystemFunction>
}

const tables: Record<string, SystemTable> = {
  users: { find: findAccount, functions: userFunctions },
  businesses: { find: findBusiness, functions: businessFunctions },
  notifications: { find: findNotification, functions: notificationFunctions },
}

export const systemTables = Object.keys(tables)

export async function applySystemTxn(system: System, session: Session, table: string, body: unknown): Promise<unknown> {
  const { txnId, id, userInput } = recordIn(body)
  const { find, functions } = tables[table]
  const rowId = idIn(id)
  const row = rowId === undefined ? undefined : await find(system, session, rowId)
  if (rowId !== undefined && !row) throw new Refusal(422, 'This record does not exist.')

  const args: DoctypeArgs = { businessId: session.businessId, env: session.env, shared: false }
  const ask = system.doctypes.queryDoctype(args)
  const permitted = ask<TxnDef[]>(table, [{ permittedTxns: 1 }], [[{ row }]]) ?? []
  const txn = permitted.find((each) => each.id === txnId)
  if (!txn) throw new Refusal(403, 'You may not do this.')
  const [name] = ask<[string]>(table, [{ txnServerHandler: 1 }], [[{ id: txnId }]]) ?? []
  const run = Object.hasOwn(functions, name ?? '') ? functions[name!] : answerRow
  return run({ system, session, txnId: String(txnId), row, input: recordIn(userInput ?? {}) })
}

/** To view and to list change nothing. */
const answerRow: SystemFunction = async ({ row }) => (row ? [row] : [])
