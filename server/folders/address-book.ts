/** Contacts of a business: the accounts that it deals with, and its team. `team.ts` tells how people come and go. */
import { recordIn, textsIn } from 'server/body'
import { countryIdIn, mobileCountries, plainNumber } from 'server/outbox/countries'
import type { StoredRecord } from 'server/records/stored-record'
import { isEmpty, storedResult } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { formFields } from 'server/txns/computing'
import { createRecord, editRecords } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'
import { hasChanged, isAdministrator, onlyAdministrators } from './administrators'
import type { FolderWork } from './folder-work'
import { changeGroups, inviteMember } from './team'

export const addressBook: FolderWork = {
  async keep({ session, folder }, changes) {
    const isOpen = !session || isAdministrator(session, folder)
    if (!isOpen && changes.some((change) => hasChanged(change, ['groups']))) throw onlyAdministrators()
    return changes.map(({ after }) => after)
  },
}

type Kind = 'accounts' | 'team'

const newContact: Record<Kind, object> = { accounts: { type: 'accounts' }, team: { type: 'team', status: 'invited', groups: ['team'] } }

/** A new member of the team is invited at once. */
export const createContact =
  (kind: Kind, own: Record<string, unknown> = {}) =>
  async (txn: TxnRun) => {
    const mobileCountryId = countryIdIn(txn.input.mobileCountryId)
    const input = { ...txn.input, mobile: plainNumber(textsIn(txn.input, 'mobile').mobile, mobileCountryId), mobileCountryId }
    const created = await createRecord({ ...txn, input }, { type: kind, attributes: { ...newContact[kind], ...own } })
    if (kind === 'team') for (const member of created) await inviteMember(txn, member)
    return created
  }

/** Takes one contact of a phone, or a list of them. */
export const importContacts = (kind: Kind) => async (txn: TxnRun) => {
  const contacts = Array.isArray(txn.input.list) ? txn.input.list.map(recordIn) : [txn.input]
  const created: StoredRecord[] = []
  for (const contact of contacts) {
    const { contactPerson } = textsIn(contact, 'contactPerson')
    const own = kind === 'accounts' && contactPerson ? { contactPerson } : {}
    created.push(...(await createContact(kind, own)({ ...txn, input: fromPhone(txn, contact) })))
  }
  return created
}

/** Phones know their contacts by other words. What fits no field is left out, and does not keep the contact out. */
function fromPhone(txn: TxnRun, contact: Record<string, unknown>): Record<string, unknown> {
  const { countryCode, contactPerson, contactPersonDesignation, ...values } = contact
  const country = mobileCountries.find(({ regionCode }) => regionCode === countryCode)
  const person = { name: contactPerson, contactDesignation: contactPersonDesignation }
  const known: Record<string, unknown> = {
    ...values,
    mobileCountryId: country?.id,
    contacts: isEmpty(contactPerson) ? undefined : [person],
  }
  const fields = formFields(txn).filter(({ id = '' }) => !isEmpty(known[id]))
  return Object.fromEntries(fields.map((field) => [field.id, storedResult(field, known[field.id ?? ''], txn.folder.values)]))
}

/** What the person himself may not decide about. */
const decidedByOthers = ['groups', 'status', 'mobile', 'mobileCountryId']

export function editContacts(txn: TxnRun) {
  if (txn.txnId !== 'editMyProfile') return editRecords(txn)
  const input = Object.fromEntries(Object.entries(txn.input).filter(([key]) => !decidedByOthers.includes(key)))
  return editRecords({ ...txn, input })
}

export const moveBetweenGroups = (joins: boolean) => async (txn: TxnRun) => {
  const { groupName } = textsIn(txn.input, 'groupName')
  const [group] = await txn.db.rows('select id from applications.groups where owner_business_id = $1 and id = $2 and deleted_at is null', [
    txn.folder.ownerBusinessId,
    groupName,
  ])
  if (!group) throw new Refusal(422, `There is no group "${groupName}".`)
  return changeGroups(txn, (groups) => [...groups.filter((id) => id !== groupName), ...(joins ? [groupName] : [])])
}
