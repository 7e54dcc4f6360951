/** How people come into a business and leave it: invited by their mobile number, accepted by themselves. */
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { disableAccounts, enableAccounts } from 'server/accounts/account-changes'
import { countTry } from 'server/accounts/attempts'
import { handleWithoutBusiness } from 'server/accounts/environment'
import type { Db } from 'server/db'
import { type Addressee, notify } from 'server/notifications'
import { india, plainNumber } from 'server/outbox/countries'
import { withoutLinks } from 'server/outbox/without-links'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { type Firm, firmOf, rule } from 'server/txns/firm'
import { editRecords } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'

interface MobileNumber {
  mobile: string
  mobileCountryId: number
}

interface Account {
  id: number
  businessId: number | null
  hasPassword: boolean
  isVerified: boolean
}

export async function inviteTeam(txn: TxnRun) {
  const invited = await changeStatus(txn, 'invited')
  for (const member of invited) {
    // Who was here before needs his login to accept.
    if (member.userId) await enableAccounts(txn.db, txn.folder.ownerBusinessId, [Number(member.userId)])
    await inviteMember(txn, member)
  }
  return invited
}

/** The person himself joins. He is the one who is signed in, and keeps his number as employee. */
export async function acceptInvitation(txn: TxnRun) {
  const { session, folder, records } = txn
  if (session.businessId !== undefined && session.businessId !== folder.ownerBusinessId) {
    const { businessName, loginName } = session.env
    throw new Refusal(
      422,
      `This login belongs to ${businessName}. To join, sign out and sign in with the Brixholm Handle "${handleWithoutBusiness}" and the Employee Id "${loginName}". "Forgot password?" gives you a password.`,
    )
  }
  if (session.businessId === undefined) {
    const author = { createdBy: session.userId, db: txn.db }
    await txn.system.inFirm(folder.ownerBusinessId, (firm) => addEmployee(firm, records[0], session.userId), author)
  }
  return changeStatus(txn, 'accepted', { userId: session.userId })
}

export const declineInvitation = (txn: TxnRun) => changeStatus(txn, 'declined')

/** An administrator confirms people who have no account of their own yet. Everybody else accepts for himself. */
export async function activateTeam(txn: TxnRun) {
  const { db, folder } = txn
  const activated: StoredRecord[] = []
  for (const member of txn.records) {
    const known = Number(member.userId)
    if (known) await enableAccounts(db, folder.ownerBusinessId, [known])
    const userId = known || (await addByAdministrator(txn, member))
    activated.push(...(await changeStatus({ ...txn, records: [member] }, 'accepted', { userId })))
  }
  return activated
}

async function addByAdministrator(txn: TxnRun, member: StoredRecord): Promise<number> {
  const account = (await accountsOf(txn.db, numberOf(member))).find(({ businessId }) => businessId === null)
  if (account?.hasPassword) throw new Refusal(422, `${member.name} has to accept the invitation himself.`)
  // The account of the number stays with its owner: another business may have invited him there.
  const [userId] = await txn.store.drawIds(1)
  await addEmployee(firmOf(txn), member, userId)
  return userId
}

export async function reactivateTeam(txn: TxnRun) {
  await enableAccounts(txn.db, txn.folder.ownerBusinessId, userIdsOf(txn))
  return changeStatus(txn, 'accepted')
}

export async function terminateTeam(txn: TxnRun) {
  const departed = await changeStatus(txn, 'departed')
  await txn.store.flush()
  if (userIdsOf(txn).length) await disableAccounts(txn.db, txn.folder.ownerBusinessId, userIdsOf(txn))
  return departed
}

/** Puts people into a group or takes them out, here and in their records in `employees`, which give them their rights. */
export async function changeGroups(txn: TxnRun, change: (groups: string[]) => string[]) {
  const changed: StoredRecord[] = []
  for (const record of txn.records) {
    const groups = change((record.groups as string[] | null | undefined) ?? [])
    changed.push(...(await editRecords({ ...txn, records: [record], input: {} }, { attributes: { groups } })))
  }
  const firm = firmOf(txn)
  for (const employee of await firm.find('employees', rule`id containedIn ${userIdsOf(txn)}`)) {
    await firm.edit('employees', [employee], { groups: change(valuesOf(employee).groups ?? []) })
  }
  return changed
}

/** Tells the owner of the number, in the app and by a message with the way to sign in. */
export async function inviteMember(txn: TxnRun, member: StoredRecord) {
  const { system, db, session, folder } = txn
  const number = numberOf(member)
  if (!number.mobile) return
  const known = await accountsOf(db, number)
  const from = { id: folder.ownerBusinessId, name: session.env.businessName }
  const attributes = { businessId: from.id, addressbookId: member.id }
  // A number that nobody has proved gets its news when somebody does. A login of another business cannot accept.
  const proved = known.filter(({ isVerified }) => isVerified)
  const mayAccept = proved.some(({ businessId }) => businessId === null || businessId === from.id)
  if (!mayAccept) await openAccountOf(db, number)
  const addressees: Addressee[] = proved.map(({ id }) => ({ userId: id }))
  await notify(txn, { type: 'inviteTeamMember', from, attributes }, mayAccept ? addressees : [...addressees, number])

  const way = mayAccept
    ? ''
    : ` Your Brixholm Handle is "${handleWithoutBusiness}" and your Employee Id this number; "Forgot password?" gives you a password.`
  const text = `${withoutLinks(from.name ?? '')} invites you to join its team. Sign in at ${system.config.publicUrl} to answer.${way}`
  await sendLater(txn, number, 'Invitation', text)
}

const invitationsPerDay = { tries: 300, seconds: 24 * 3600 }

/** Invites a number by a text message, once everything is stored. */
export async function sendLater(txn: TxnRun, { mobile, mobileCountryId }: MobileNumber, subject: string, text: string) {
  const { system, db, folder, afterCommit } = txn
  if (!(await countTry(db, `invitations of ${folder.ownerBusinessId}`, invitationsPerDay))) {
    throw new Refusal(429, '300 people were invited today. Please go on tomorrow.')
  }
  afterCommit(() => system.outbox.send({ medium: 'mobile', to: mobile, countryId: mobileCountryId, subject, text }))
}

const changeStatus = (txn: TxnRun, status: string, more: object = {}) =>
  editRecords({ ...txn, input: {} }, { attributes: { status, ...more } })

const userIdsOf = ({ records }: TxnRun) => records.flatMap(({ userId }) => (userId ? [Number(userId)] : []))

export function numberOf({ mobile, mobileCountryId }: StoredRecord) {
  const country = Number(mobileCountryId) || india
  return { mobile: plainNumber(String(mobile ?? ''), country), mobileCountryId: country }
}

/** Outside of all businesses the owner of a number has an account, to which invitations come. */
async function openAccountOf(db: Db, number: MobileNumber) {
  await db.rows(
    `insert into directory.users (id, mobile, mobile_country_id) values (nextval('applications.ids'), $1, $2) on conflict do nothing`,
    [number.mobile, number.mobileCountryId],
  )
}

/** Accounts that the owner of the number can use. */
function accountsOf(db: Db, { mobile, mobileCountryId }: MobileNumber): Promise<Account[]> {
  return db.rows<Account>(
    `select id, business_id as "businessId", password_hash is not null as "hasPassword", mobile_verified as "isVerified"
     from directory.users where mobile = $1 and mobile_country_id = $2 and closed_at is null and not disabled order by id`,
    [mobile, mobileCountryId],
  )
}

/** His login name is his number, until he chooses another. */
function addEmployee(firm: Firm, member: StoredRecord, id: number) {
  const { name, emailId, groups } = member as StoredRecord & { emailId?: string; groups?: string[] }
  const { mobile, mobileCountryId } = numberOf(member)
  const values = { employeeName: name, groups: groups ?? undefined, allowLogin: true, emailId, mobile }
  return firm.create('employees', values, { id, name: mobile || null, attributes: { customFields: { mobileCountryId } } })
}
