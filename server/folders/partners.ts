/**
 * Partners are the other businesses that a firm deals with. A partner is known by the number of his business: he may take another
 * handle, and a stranger his old one. Here also is what an administrator arranges with them: folders offered, partners by a code, a
 * business for an account.
 */

import { randomBytes } from 'node:crypto'
import { vyxUtility } from 'core/utils/vyx-utility'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { readBusinessNames } from 'server/accounts/business-names'
import { partnerEnvOf } from 'server/accounts/environment'
import { unknownPassword } from 'server/accounts/passwords'
import { idIn, textsIn } from 'server/body'
import { notify } from 'server/notifications'
import { withoutLinks } from 'server/outbox/without-links'
import { startBusiness } from 'server/provisioning'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow, RowChange } from 'server/records/tables'
import { storedResult } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { raiseTakers } from 'server/settings/change'
import { announceAccess, offerFolders, senderOf } from 'server/settings/offers'
import { refuseLostSites } from 'server/settings/site-codes'
import { formFields, judgeFields, wholeRecord } from 'server/txns/computing'
import { type Firm, rule } from 'server/txns/firm'
import { editRecords } from 'server/txns/record-changes'
import type { RecordRun, TxnRun } from 'server/txns/txn-run'
import { withFirstGroups } from './administrators'
import type { FolderWork, WrittenRun } from './folder-work'
import { numberOf, sendLater } from './team'

export const partners: FolderWork = {
  async keep(txn, changes) {
    if (txn.folder.args.shared) refuseChangedAccess(txn.folder, changes)
    for (const { before, after } of changes) if (before && !after.deleted) await keepSites(txn, before, after)
    return findBusinesses(txn, await Promise.all(changes.map((change) => withOpenGroups(txn, change))))
  },
  async written(run, changes) {
    const changed = changes.filter(({ before, after }) => !vyxUtility.isEqual(accessOf(before), accessOf(after)))
    if (changed.length) await raiseTakers(run.db, run.businessId)
    if (changed.length) await tellBusinesses(run, changed)
    return false
  },
  plain: true,
}

/** Who is a partner himself, and may enter or edit partners here, would open more of the firm's folders to himself or to others. */
function refuseChangedAccess({ fields, values }: Folder, changes: RowChange[]) {
  const field = fields.find((each) => fieldId(each) === 'groups')
  const first = field && storedResult(field, field.defaults, values)
  const groupsOf = (row?: RecordRow) => (row ? valuesOf(row).groups : first) ?? []
  for (const { before, after } of changes) {
    // Another record of the same business would count instead.
    if (after.deleted && accessOf(before))
      throw new Refusal(403, 'Only the firm that shares this folder can delete a partner with a Brixholm Handle.')
    if (handleOf(before) !== handleOf(after) || !vyxUtility.isEqual(groupsOf(before), groupsOf(after)))
      throw new Refusal(403, 'Only the firm that shares this folder can change Groups and Brixholm Handle.')
  }
}

/** Whose form shows the groups locked gives a new partner those that every partner begins with. */
async function withOpenGroups(txn: RecordRun, change: RowChange): Promise<RowChange> {
  const { before, after } = change
  const field = txn.session && !before ? formFields(txn).find((each) => fieldId(each) === 'groups') : undefined
  if (!field) return change
  judgeFields(txn, [field], await wholeRecord(txn, after))
  return field.readonly ? { after: withFirstGroups(txn.folder, after) } : change
}

/** Contracts and the people who work under them stay at a customer's sites. */
function keepSites({ db }: RecordRun, before: RecordRow, after: RecordRow) {
  const customerId = [after.id]
  return refuseLostSites(db, after.ownerBusinessId, {
    before: valuesOf(before),
    after: valuesOf(after),
    uses: ({ locationCode, shiftCode }) => ({
      contracts: { customerId, contractItems: [{ locationCode, shiftCode }] },
      allocation: { customerId, locationCode, ...(shiftCode && { allocationPeriod: [{ shiftCode }] }) },
    }),
  })
}

interface Access {
  id: number
  business: number
  groups: string[]
}

/** A partner's groups decide which folders his business sees. */
function accessOf(row?: RecordRow): Access | null {
  const business = row?.deleted ? undefined : row?.attributes.partnerBusinessId
  return business ? { id: Number(row!.id), business: Number(business), groups: (valuesOf(row).groups as string[]) ?? [] } : null
}

/** Of several records of one business the oldest counts, also when it has just gone. */
async function tellBusinesses({ system, db, session, businessId, afterCommit }: WrittenRun, changes: RowChange[]) {
  if (session?.businessId !== businessId || !afterCommit) return
  const [before, after] = [changes.map((change) => accessOf(change.before)), changes.map((change) => accessOf(change.after))]
  const businesses = new Set([...before, ...after].flatMap((access) => access?.business ?? []))
  businesses.delete(businessId)
  const others = await db.rows<Access>(
    `select id, vyx_number(attributes ->> 'partnerBusinessId') as business, coalesce(attributes -> 'customFields' -> 'groups', '[]') as groups
     from applications.docs
     where owner_business_id = $1 and type = 'partners' and deleted_at is null and id <> all($2::bigint[])
       and vyx_number(attributes ->> 'partnerBusinessId') = any($3::bigint[])`,
    [businessId, changes.map((change) => change.after.id), [...businesses]],
  )
  const groupsIn = (records: (Access | null)[], business: number) =>
    [...others, ...records]
      .filter((access) => access?.business === business)
      .reduce((oldest, access) => (oldest && oldest.id < access!.id ? oldest : access), null)?.groups
  const occasion = { system, db, afterCommit, from: senderOf(session) }
  for (const business of businesses) await announceAccess(occasion, business, groupsIn(before, business), groupsIn(after, business))
}

const handleOf = (row?: RecordRow) =>
  String(valuesOf(row).bxhandle ?? '')
    .trim()
    .toLowerCase()

/** Puts the number of the business beside each handle that is entered. */
async function findBusinesses({ db }: RecordRun, changes: RowChange[]): Promise<RecordRow[]> {
  const isEntered = ({ before, after }: RowChange) => handleOf(after) !== handleOf(before)
  const entered = changes.filter(isEntered).flatMap(({ after }) => handleOf(after) || [])
  const owners = entered.length
    ? await db.rows<{ id: number; handle: string }>(
        'select id, lower(handle) as handle from directory.businesses where lower(handle) = any($1::text[])',
        [entered],
      )
    : []
  const numbers = new Map(owners.map(({ handle, id }) => [handle, id]))
  if (entered.some((handle) => !numbers.has(handle))) throw new Refusal(422, 'There is no business with this handle.')
  return changes.map((change) => {
    const { after } = change
    return isEntered(change) ? { ...after, attributes: { ...after.attributes, partnerBusinessId: numbers.get(handleOf(after)) } } : after
  })
}

export async function publishFolders(txn: TxnRun) {
  const { records } = txn
  for (const { name, businessId } of records) {
    const offered = await offerFolders({ ...txn, from: senderOf(txn.session) }, Number(businessId))
    if (offered === 0) throw new Refusal(422, `Nothing is shared with "${name}" that it has not taken yet.`)
  }
  return records
}

export function joinBusinesses(txn: TxnRun) {
  return txn.txnId === 'applyPartnership' ? applyPartnership(txn) : startBusinessFor(txn)
}

/** Without a code it makes one to pass on. With the code of another business both become partners. */
async function applyPartnership(txn: TxnRun): Promise<StoredRecord[]> {
  const { db, session, folder, input } = txn
  const code = textsIn(input, 'srcAccountContainerAddressbookId').srcAccountContainerAddressbookId.trim()
  const own = folder.ownerBusinessId
  const from = { id: own, name: session.env.businessName }
  if (!code) {
    const partnershipCode = randomBytes(9).toString('base64url')
    const message = `Your partnership code is ${partnershipCode}. It is good once, for ten days.`
    const lockedScreenText = 'Your partnership code is in your inbox.'
    const notice = { type: 'standardMessage' as const, from, attributes: { message, partnershipCode }, lockedScreenText }
    await notify(txn, notice, [{ userId: session.userId }])
    return []
  }
  const [issuer] = await db.rows<{ businessId: number; userId: number }>(
    // Of who has left meanwhile, or is no administrator any more, it opens nothing.
    `update applications.notifications n set attributes = n.attributes - 'partnershipCode'
     from directory.users u join applications.docs e on e.id = u.id
     where n.attributes @> $1 and n.owner_business_id <> $2 and n.creation_date > now() - interval '10 days'
       and u.id = n.user_id and not u.disabled and u.closed_at is null
       and e.deleted_at is null and e.attributes @> '{"customFields": {"groups": ["admin"]}}'
     returning n.owner_business_id as "businessId", n.user_id as "userId"`,
    [JSON.stringify({ partnershipCode: code }), own],
  )
  if (!issuer) throw new Refusal(422, 'This partnership code is not valid, or was used already.')
  await addPartner(txn, own, issuer.businessId, session.userId)
  await addPartner(txn, issuer.businessId, own, issuer.userId)
  const message = `${withoutLinks(from.name ?? '')} is your partner now.`
  await notify(txn, { type: 'standardMessage', from, attributes: { message } }, [{ userId: issuer.userId }])
  return []
}

/** As a record of `partners`, whose groups decide what it gets, and as an account of the address book. It is offered what it gets. */
async function addPartner(txn: TxnRun, owner: number, partner: number, createdBy: number) {
  const { system, db } = txn
  const businesses = await readBusinessNames(db, [owner, partner])
  const [giver, { handle, name }] = [owner, partner].map((id) => businesses.find((business) => business.id === id)!)
  const isKnown = await partnerEnvOf(db, owner, partner)
  const addTo = async (firm: Firm) => {
    if (!isKnown) await firm.create('partners', { bxhandle: handle }, { name })
    const accounts = await firm.find('addressbook', rule`type == "accounts" and businessId == ${partner}`)
    if (accounts.length) return
    await firm.create('addressbook', {}, { type: 'accounts', name, attributes: { type: 'accounts', businessId: partner } })
  }
  await system.inFirm(owner, addTo, { createdBy, db })
  if (!isKnown) await offerFolders({ ...txn, from: { id: owner, name: giver.name } }, partner)
}

/** Gives an account without a business one of its own, with the same folders as the caller's. */
async function startBusinessFor(txn: TxnRun): Promise<StoredRecord[]> {
  const { system, db, folder, store, input } = txn
  const [source] = await pickedContact(txn, input.srcAccount)
  const [target] = await pickedContact(txn, input.targetAccount)
  const own = folder.ownerBusinessId
  if (source?.businessId !== own) throw new Refusal(403, 'Only the settings of your own business can be handed on.')
  if (target?.type !== 'accounts' || target.businessId) throw new Refusal(422, 'Choose an account that has no business yet.')
  const number = numberOf(target)
  if (!number.mobile) throw new Refusal(422, `"${target.name}" needs a mobile number, by which its administrator signs in.`)

  // A login of its own: what belongs to the number stays with its owner.
  const [id] = await store.drawIds(1)
  const name = String(target.name)
  const administrator = { id, name: number.mobile, ...number, passwordHash: unknownPassword() }
  const copyOf = { businessId: own, settings: folder.args.bsettings ?? {} }
  const business = await startBusiness(system, db, { name, administrator, copyOf })
  const text = `"${withoutLinks(name)}" has a business on Brixholm now. Sign in at ${system.config.publicUrl} with the Brixholm Handle "${business.handle}" and this number as Employee Id. "Forgot password?" gives you a password.`
  await sendLater(txn, number, 'Your business', text)
  return editRecords({ ...txn, records: [target], input: {} }, { attributes: { businessId: business.id } })
}

async function pickedContact({ store, folder }: TxnRun, picked: unknown): Promise<StoredRecord[]> {
  const id = idIn(idOf(picked))
  const rows = id === undefined ? [] : await store.lock(folder, [id])
  await store.records.follow(folder, rows)
  return rows.map((row) => store.records.whole(folder, row))
}
