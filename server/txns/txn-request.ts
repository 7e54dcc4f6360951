/** One posted transaction, as far as it can be judged before the database transaction begins. */
import { type TxnPlan, txnPlan } from 'core/brxl/components/txns/txn-plan'
import { askFolder } from 'core/lib/vyx-doctypes'
import type { Session } from 'server/accounts/sessions'
import { idIn, recordIn, textsIn } from 'server/body'
import { type Folder, openFolder } from 'server/records/folder'
import { createRecordStore } from 'server/records/record-store'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { type FolderFunction, txnFunctions } from './functions'
import { hashPasswords, hasPasswords, nestedInput } from './input'
import { readRecords, refuseUnpermitted } from './permission'
import type { TxnFunction } from './txn-run'

export interface TxnRequest {
  folder: Folder
  plan: TxnPlan
  /** Empty for a new record. */
  ids: (number | string)[]
  input: Record<string, unknown>
  /** Names a request that may arrive twice. */
  reqId?: string
  functions: TxnFunctions
}

interface TxnFunctions {
  server: TxnFunction
  /** The folder's own work beside it, and what follows. */
  others: TxnFunction[]
}

/** Reads requests for one caller. Folders are opened once. */
export function requestReader(system: System, session: Session, usualFolder?: string) {
  const folders = new Map<string, Promise<Folder>>()

  return async (body: unknown): Promise<TxnRequest> => {
    const { doctypeId = usualFolder, targetBusinessId, userInput, id, reqId } = recordIn(body)
    const { txnId } = textsIn(body, 'txnId')
    const key = JSON.stringify([doctypeId, targetBusinessId])
    const opening = folders.get(key) ?? openFolder(system, session, doctypeId, targetBusinessId)
    folders.set(key, opening)
    const folder = forTxn(await opening, session, txnId)
    const plan = txnPlan(system.doctypes, folder, txnId)
    if (!plan) throw new Refusal(422, 'This transaction does not exist.')
    if (plan.fault) throw new Refusal(422, `The actions of "${plan.label}" cannot be read. ${plan.fault}`)
    if (folder.row?.enabled === false && !readingTxns.includes(txnId)) throw new Refusal(422, `"${folder.label}" is switched off.`)
    // Contacts are imported as a list.
    const input = nestedInput(Array.isArray(userInput) ? { list: userInput } : recordIn(userInput ?? {}))
    // A copy may still carry the id of its original.
    const ids = txnId === 'create' ? [] : idsOf(folder, id)
    if (hasPasswords(folder, input)) {
      await refuseEarly(system, session, folder, plan, ids)
      await hashPasswords(folder, input, session)
    }
    return {
      folder,
      plan,
      ids,
      input,
      reqId: reqId === undefined || reqId === null ? undefined : String(idIn(reqId)),
      functions: functionsOf(system, folder, plan),
    }
  }
}

/** Hashing takes a tenth of a second for each password, which nobody gets who is refused anyway. */
async function refuseEarly(system: System, session: Session, folder: Folder, plan: TxnPlan, ids: (number | string)[]) {
  system.workOf(folder).refuseEarly?.(session, folder, ids)
  const store = createRecordStore(system, folder.args, { db: system.db })
  refuseUnpermitted(system, session, folder, plan, ids.length ? await readRecords(system, session, store, folder, ids) : [])
}

export const readingTxns = ['view', 'list']
const invitationTxns = ['teamAccept', 'teamDecline']

/** An invitation is answered by the person alone: neither groups nor what is shared with his business count. */
function forTxn(folder: Folder, { env, verifiedMobile }: Session, txnId: string): Folder {
  const isInvitation = folder.table.ofContacts && folder.args.shared && invitationTxns.includes(txnId) && verifiedMobile !== undefined
  return isInvitation ? { ...folder, args: { ...folder.args, shared: false, env: { ...env, groups: [] } } } : folder
}

/** Ids that a client made up for new records count as none. */
function idsOf({ table }: Folder, id: unknown): (number | string)[] {
  if (id === null || id === undefined) return []
  if (Array.isArray(id) && id.length === 0) throw new Refusal(422, 'Choose at least one record.')
  const given = [id].flat().filter((each) => !String(each).startsWith('new_'))
  return [...new Set(given.map((each) => (table.named ? String(each) : (idIn(each) ?? 0))))]
}

const applyActions = 'vyx_apply_txn_batchexpr'

function functionsOf({ doctypes }: System, { args, id, kind }: Folder, plan: TxnPlan): TxnFunctions {
  const ask = (query: string) => askFolder<string[]>(doctypes, args, id, query, { id: plan.txnId })?.[0]
  let server = ask('txnServerHandler') ?? applyActions
  // A copied folder names no functions, and its records would not even be deleted.
  if (server === applyActions && !plan.actions) {
    const bare = askFolder<string[]>(doctypes, { ...args, bsettings: {} }, kind, 'txnServerHandler', { id: plan.txnId })
    server = bare?.[0] ?? applyActions
  }
  const isMeant = (each: TxnFunction) => each.kinds.includes(kind) || each.kinds.includes(id)
  const found = functionNamed(server)
  if (!found || !isMeant(found)) throw new Refusal(422, 'This transaction does not exist.')
  const others = [ask('txnWorkerHandler'), ask('txnPostHandler')].flatMap((name) => (name && functionNamed(name)) || []).filter(isMeant)
  return { server: found, others }
}

const functionNamed = (name: string) => (Object.hasOwn(txnFunctions, name) ? txnFunctions[name as FolderFunction] : undefined)
