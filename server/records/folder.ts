import {
  askFolder,
  type DoctypeArgs,
  type FieldDef,
  isForPartner,
  permissionRule,
  type TxnDef,
  undeclaredValues,
  type VyxDoctypes,
} from 'core/lib/vyx-doctypes'
import { partnerEnvOf } from 'server/accounts/environment'
import { businessOf, type Session } from 'server/accounts/sessions'
import { idIn } from 'server/body'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { type FolderPlan, folderPlan } from './folder-plan'
import { ruleBudget } from './rule-budget'
import type { ValueContext } from './values'

/** A folder as its caller finds it. */
export interface Folder extends FolderPlan {
  /** The business context of the caller in the owner's settings, for every question to the core. */
  args: DoctypeArgs
  ownerBusinessId: number
  /** How its values are read and written. */
  values: ValueContext
  /** The fields of another folder of the same business. */
  fieldsOf(folderId: string): FieldDef[]
  /** Another business's contacts, of which nothing is open but the rows with the caller's own number. */
  onlyOwnNumber?: boolean
}

/**
 * The only way to a business's data. `doctypeId` may end in "__" and the id of the business that shares the folder, which may
 * also be given apart. An unknown folder and one that is not shared are refused alike.
 */
export async function openFolder(system: System, session: Session, doctypeId: unknown, targetBusinessId?: unknown): Promise<Folder> {
  const { id, businessId = businessOf(session) } = addressOf(doctypeId, targetBusinessId)
  const args =
    businessId === session.businessId ? await ownArgs(system, session, businessId) : await sharedArgs(system, session, businessId)
  const plan = id ? folderPlan(system.doctypes, args, id) : null
  const isOpen = plan && (!args.shared || isShared(system.doctypes, args, plan))
  // A business must not be told from one that does not exist, so its contacts open for everybody with a number.
  const onlyOwnNumber = plan?.table.ofContacts && !isOpen && session.verifiedMobile !== undefined
  if (!plan || !(isOpen || onlyOwnNumber)) throw new Refusal(422, 'This folder does not exist.')
  return { ...inContext(system.doctypes, args, plan), onlyOwnNumber }
}

/** The same for whom a closed folder is no fault: nothing. */
export async function folderIfOpen(...asked: Parameters<typeof openFolder>): Promise<Folder | undefined> {
  try {
    return await openFolder(...asked)
  } catch (failure) {
    if (failure instanceof Refusal) return undefined
    throw failure
  }
}

/** A folder as the server itself finds it, whoever may open it. */
export function ownFolder(doctypes: VyxDoctypes, args: DoctypeArgs, id: string): Folder | undefined {
  const plan = folderPlan(doctypes, args, id)
  return plan ? inContext(doctypes, args, plan) : undefined
}

function inContext(doctypes: VyxDoctypes, args: DoctypeArgs, plan: FolderPlan): Folder {
  const values: ValueContext = {
    timezone: args.env?.timezone ?? '',
    isNamed: (id) => folderPlan(doctypes, args, id)?.table.named === true,
    undeclared: (listId) => keysOfLines(plan.id, listId),
  }
  const fieldsOf = (id: string) => folderPlan(doctypes, args, id)?.fields ?? []
  return { ...plan, args, ownerBusinessId: Number(args.businessId), values, fieldsOf }
}

/** Keys that lines of a list carry beside their columns. */
function keysOfLines(folderId: string, listId: string): string[] {
  const start = `attributes.customFields.${listId}[].`
  return (undeclaredValues[folderId] ?? []).filter((path) => path.startsWith(start)).map((path) => path.slice(start.length))
}

function addressOf(doctypeId: unknown, targetBusinessId: unknown): { id: string; businessId?: number } {
  const text = typeof doctypeId === 'string' ? doctypeId : ''
  const [, id, digits] = /^(.*)__(\d+)$/s.exec(text) ?? []
  const target = idIn(targetBusinessId)
  if (id === undefined) return { id: text, businessId: target }
  if (target !== undefined && target !== Number(digits)) throw new Refusal(422, 'This folder does not exist.')
  return { id, businessId: Number(digits) }
}

async function ownArgs({ db, settings }: System, { env, settingsVersion }: Session, businessId: number): Promise<DoctypeArgs> {
  return { businessId, env, bsettings: await settings.treeOf(db, businessId, settingsVersion), shared: false, budget: ruleBudget() }
}

async function sharedArgs({ db, settings }: System, { env, businessId: own }: Session, businessId: number): Promise<DoctypeArgs> {
  const partnerEnv = own === undefined ? undefined : await partnerEnvOf(db, businessId, own)
  // Without a partner record nothing can be shared, and nothing needs to be read.
  const bsettings = partnerEnv ? await settings.treeOf(db, businessId) : {}
  return { businessId, env, partnerEnv, shared: true, bsettings, budget: ruleBudget() }
}

/** Something in it is open to the caller's business, if only for some records. */
function isShared(doctypes: VyxDoctypes, args: DoctypeArgs, { id }: FolderPlan): boolean {
  if (!args.partnerEnv) return false
  const txns = askFolder<TxnDef[]>(doctypes, args, id, 'txns') ?? []
  return txns.some((txn) => {
    const rule = permissionRule(args, txn)
    return typeof rule === 'boolean' ? rule : isForPartner(args, rule)
  })
}
