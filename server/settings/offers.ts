/** Folders between businesses: offered by their owner, taken by the partner's administrators, given back. */
import { randomBytes } from 'node:crypto'
import type { FolderRow } from 'core/lib/vyx-doctypes'
import { countTry } from 'server/accounts/attempts'
import { businessOf, type Session } from 'server/accounts/sessions'
import { idIn } from 'server/body'
import type { Db } from 'server/db'
import { administratorsOf, type NoticeType, notify } from 'server/notifications'
import { withoutLinks } from 'server/outbox/without-links'
import { Refusal } from 'server/refusal'
import type { Change } from './change'
import { isSharedWith } from './shared-folders'
import { entryOf, folderKey, foldersOf } from './tree'

/** A change of the settings, or of a partner. */
interface Occasion extends Pick<Change, 'system' | 'db' | 'afterCommit'> {
  /** The business that tells another one something. */
  from: { id: number; name?: string }
}

interface Partner {
  businessId: number
  groups: string[]
}

/** Groups of a partner; nothing while he is none. */
type Access = string[] | undefined

/** After a folder's sharing was changed: who gets something now is offered the folder, who gets nothing any more is told. */
export async function announceSharing(change: Change, before: FolderRow, after: FolderRow) {
  const occasion = occasionOf(change)
  for (const partner of await partnersOf(change.db, change.businessId)) {
    const [had, has] = [before, after].map((folder) => isSharedWith(folder, partner.groups))
    if (has && !had) await tellPartner(occasion, partner.businessId, 'publishFolder', after)
    if (had && !has) await tellPartner(occasion, partner.businessId, 'unPublishFolder', after)
  }
}

/**
 * After a partner came, went or changed his groups: he is offered what he gets now, and told what he gets no more. His record is
 * stored in any case, so what is too much for a day is not told.
 */
export async function announceAccess(occasion: Occasion, businessId: number, before: Access, after: Access) {
  const { system, db, from } = occasion
  for (const folder of Object.values(foldersOf(await system.settings.treeOf(db, from.id), from.id))) {
    const [had, has] = [before, after].map((groups) => groups !== undefined && isSharedWith(folder, groups))
    if (had === has || !(await mayTell(occasion, businessId))) continue
    await tell(occasion, businessId, has ? 'publishFolder' : 'unPublishFolder', folder)
  }
}

/** After a folder was switched off or on: partners find it as long as the owner does. */
export function announceSwitch(change: Change, before: FolderRow, after: FolderRow) {
  const found = (folder: FolderRow) => (folder.enabled ? folder : { ...folder, txn: {} })
  return announceSharing(change, found(before), found(after))
}

/** Offers one partner every folder that he gets and has not taken. Answers how many. */
export async function offerFolders(occasion: Occasion, partnerBusinessId: number): Promise<number> {
  const { system, db, from } = occasion
  const owner = from.id
  const partner = (await partnersOf(db, owner)).find(({ businessId }) => businessId === partnerBusinessId)
  if (!partner) return 0
  const tree = await system.settings.treeOf(db, owner)
  const folders = Object.values(foldersOf(tree, owner))
  const taken = await takenFolders(db, partnerBusinessId, owner)
  const offered = folders.filter((folder) => isSharedWith(folder, partner.groups) && !taken.includes(folder.id ?? ''))
  for (const folder of offered) await tellPartner(occasion, partnerBusinessId, 'publishFolder', folder)
  return offered.length
}

/** The posted attributes of an offer only point to the stored one. Taking a folder twice is taking it once. */
export async function takeFolder(change: Change, input: Record<string, unknown>) {
  const { system, session, db, businessId } = change
  const [offer] = await db.rows<{ owner: number; folder: { id: string; label?: string } }>(
    `select n.owner_business_id as owner, n.attributes -> 'folderValue' as folder
       from applications.notifications n join directory.users u on u.id = n.user_id
       where n.type = 'publishFolder' and n.attributes @> $1 and u.business_id = $2 limit 1`,
    [JSON.stringify({ offer: String(input.offer ?? '') }), businessId],
  )
  const shared = offer && (await system.settings.sharedTree(db, offer.owner, session))
  if (!shared || !entryOf(shared, folderKey(offer.owner, offer.folder.id))) {
    throw new Refusal(422, 'This folder is not shared with your business any more.')
  }
  await closeOffers(db, offer.owner, businessId, offer.folder.id)
  if ((await takenFolders(db, businessId, offer.owner)).includes(offer.folder.id)) return
  change.writeTaken(offer.owner, offer.folder.id, { enabled: true })
  change.afterwards(() => tellPartner(occasionOf(change), offer.owner, 'subscribeFolder', offer.folder))
}

export async function giveBackFolder(change: Change, { id, targetBusinessId }: Record<string, unknown>) {
  const { db, businessId } = change
  const owner = idIn(targetBusinessId) ?? businessId
  const folderId = String(id ?? '')
  if (owner === businessId || !(await takenFolders(db, businessId, owner)).includes(folderId)) {
    throw new Refusal(422, 'Your business has not taken this folder.')
  }
  const folder = change.read<FolderRow>(folderKey(owner, folderId))
  change.writeTaken(owner, folderId, undefined)
  if (folder) change.afterwards(() => tellPartner(occasionOf(change), owner, 'unSubscribeFolder', folder))
}

/** The businesses among the partners, each by its oldest record. */
async function partnersOf(db: Db, owner: number): Promise<Partner[]> {
  const partners = await db.rows<{ businessId: number; groups: string[] | null }>(
    `select distinct on (b.id) b.id as "businessId", p.attributes -> 'customFields' -> 'groups' as groups
     from applications.docs p join directory.businesses b on b.id = vyx_number(p.attributes ->> 'partnerBusinessId')
     where p.owner_business_id = $1 and p.type = 'partners' and p.deleted_at is null and b.id <> $1 and not b.disabled
     order by b.id, p.id`,
    [owner],
  )
  return partners.map(({ businessId, groups }) => ({ businessId, groups: groups ?? [] }))
}

async function takenFolders(db: Db, businessId: number, owner: number): Promise<string[]> {
  const taken = await db.rows<{ id: string }>(
    `select entry_id as id from applications.settings
     where owner_business_id = $1 and business_id = $2 and application = 'folders' and setting_type = 'folder'`,
    [businessId, owner],
  )
  return taken.map(({ id }) => id)
}

const occasionOf = (change: Change): Occasion => ({ ...change, from: senderOf(change.session) })

export const senderOf = (session: Session) => ({ id: businessOf(session), name: session.env.businessName })

/** Anybody can enter any business as his partner, and each notice also shows on the phones of its administrators. */
const noticesPerDay = { tries: 100, seconds: 24 * 3600 }

const mayTell = ({ db, from }: Occasion, businessId: number) => countTry(db, `folders of ${from.id} for ${businessId}`, noticesPerDay)

async function tellPartner(occasion: Occasion, businessId: number, type: NoticeType, folder: FolderRow) {
  if (!(await mayTell(occasion, businessId))) {
    throw new Refusal(429, 'A partner was told of 100 changes of your shared folders today. Please go on tomorrow.')
  }
  await tell(occasion, businessId, type, folder)
}

async function tell(occasion: Occasion, businessId: number, type: NoticeType, { id = '', label }: FolderRow) {
  const { db, from } = occasion
  if (type === 'unPublishFolder') await closeOffers(db, from.id, businessId, id)
  const offer = type === 'publishFolder' ? { offer: randomBytes(18).toString('base64url') } : {}
  await notify(
    occasion,
    { type, from, attributes: { folderValue: { id, label: withoutLinks(label ?? '') }, ...offer } },
    await administratorsOf(db, businessId),
  )
}

/** Each administrator is asked. Once one of them has taken the folder, or it is withdrawn, nobody has to answer any more. */
async function closeOffers(db: Db, owner: number, businessId: number, folderId: string) {
  await db.rows(
    `update applications.notifications n set attributes = attributes || '{"allowUserAction": false}', last_modified = now()
     from directory.users u
     where n.owner_business_id = $1 and n.type = 'publishFolder' and n.attributes @> $3 and u.id = n.user_id and u.business_id = $2`,
    [owner, businessId, JSON.stringify({ allowUserAction: true, folderValue: { id: folderId } })],
  )
}
