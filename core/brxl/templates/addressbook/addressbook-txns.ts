/** What can be done with contacts: accounts and team members come, change, are invited, accept and leave. */
import type { QueryFn, TxnDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { onNew, onRecord } from '../../components/kind/folder-kind'
import { type SystemTxn, systemTxns, type TxnCall } from '../../doctypes/system-doctype'

/** A contact as far as the checks read it. */
type AddressbookRow = {
  id: number
  type?: 'accounts' | 'team'
  /** The business that an account stands for. */
  businessId?: number | null
  ownerBusinessId?: number | null
  groups?: string[] | null
  status?: string
  mobile?: string | null
  mobileCountryId?: number | null
  attributes?: Record<string, unknown> | null
}

/**
 * Answers for one user and one record; the record is undefined where something new is created.
 */
type Check = (call: TxnCall<AddressbookRow>) => boolean

/**
 * Stops at the first check that fails. An empty list of checks would pass, so who may do something
 * has to be named in each transaction.
 */
const all =
  (...checks: Check[]): Check =>
  (call) =>
    checks.every((check) => check(call))

const admin: Check = ({ isAdmin }) => isAdmin
const ofTeam: Check = ({ row }) => row?.type === 'team'
const ofAccounts: Check = ({ row }) => row?.type === 'accounts'

/**
 * Any one of the statuses will do; a record without a status matches none of those used below.
 */
const inStatus =
  (...statuses: string[]): Check =>
  ({ row }) =>
    statuses.includes(row?.status ?? '')

/** The signed-in person is found by the login; a contact without a number is nobody's. */
const ownLogin: Check = ({ row, env }) =>
  Boolean(row?.mobile) && row?.mobile === env.loginName && row?.mobileCountryId === env.loginCountryId

/**
 * Without the first test, a missing record and a user without an address book entry would both
 * give undefined and count as equal.
 */
const ownEntry: Check = ({ row, env }) => row !== undefined && row.id === env.addressbookId
/**
 * Not the exact opposite of `otherBusiness`. With owner 42, business 42 is the own one, 7 or none
 * is another one; if both ids are missing, neither check holds.
 */
const ownBusiness: Check = ({ row }) => Boolean(row?.businessId) && row?.businessId === row?.ownerBusinessId
const otherBusiness: Check = ({ row }) => (row?.businessId ?? null) !== (row?.ownerBusinessId ?? null)
/**
 * Needs a business on the other side and at least one group: business 42 with `customers` passes,
 * business 7 with an empty list does not.
 */
const sharesFolders: Check = ({ row }) => Boolean(row?.businessId) && Boolean(row?.groups?.length)

const dailyWager: Check = ({ row }) => vyxUtility.getObjectValueByKey(row, 'attributes.customFields.employeeType') === 'dailyWager'

/**
 * `work` is the end of the function's name: `edit` becomes `vyx_addressbook_txn_edit`. Null leaves
 * the key out altogether, as for viewing and listing, which change nothing.
 */
const txn = (id: string, label: string, work: string | null, ...checks: Check[]): SystemTxn<AddressbookRow> => ({
  id,
  label,
  ...(work && { txnServerHandler: `vyx_addressbook_txn_${work}` }),
  check: all(...checks),
})

/**
 * What is offered comes in this order. Some entries share their work and differ only in their
 * checks: four of them run `edit`, and quitting runs `team_terminate`. The status checks carry the
 * course of a membership: `invited` can be accepted, declined or activated, `accepted` ends by
 * quitting or termination, and `departed` can be invited again.
 */
export const contactTxns: SystemTxn<AddressbookRow>[] = [
  txn('createAccount', 'Create Account', 'create_account', onNew, admin),
  txn('importAccounts', 'Import Accounts', 'import_accounts', onNew, admin),
  txn('editAccount', 'Edit Account', 'edit', ofAccounts, otherBusiness, admin),
  txn('editBusinessProfile', 'Edit Business Profile', 'edit', ofAccounts, ownBusiness, admin),
  txn('publishFolders', 'Publish Folders', 'publish_folders', sharesFolders, admin),
  txn('createTeamMember', 'Create Team Member', 'create_team_member', onNew, admin),
  txn('importTeam', 'Import Team', 'import_team', onNew, admin),
  {
    ...txn('editTeamMember', 'Edit Team Member', 'edit', ofTeam, admin),
    txnPostHandler: 'vyx_addressbook_txn_edit_post_handler',
  },
  txn('editMyProfile', 'Edit User Profile', 'edit', ofTeam, ownEntry),
  txn('teamAccept', 'Accept Invitation', 'team_accept', ownLogin, inStatus('invited', 'rejected')),
  txn('teamDecline', 'Decline Invitation', 'team_decline', ownLogin, inStatus('invited'), ofTeam),
  txn('teamInvite', 'Invite', 'team_invite', ofTeam, inStatus('declined', 'departed'), admin),
  txn('teamTerminate', 'Terminate', 'team_terminate', ofTeam, inStatus('accepted'), admin),
  txn('teamReactivate', 'Reactivate', 'team_reactivate', ofTeam, inStatus('departed'), dailyWager, admin),
  txn('teamActivate', 'Activate', 'team_activate', ofTeam, inStatus('invited'), admin),
  txn('teamQuit', 'Quit', 'team_terminate', ownLogin, inStatus('accepted'), ofTeam),
  txn('applyBusinessSettings', 'Apply Business Settings', 'apply_business_settings', onNew, admin),
  txn('applyPartnership', 'Business Partnership', 'apply_business_settings', onNew, admin),
  txn('view', 'View', null, onRecord, admin),
  txn('list', 'List', null, onRecord, admin),
  txn('addGroup', 'Add Group', 'add_group', onRecord, admin),
  txn('deleteGroup', 'Delete Group', 'delete_group', onRecord, admin),
]

/**
 * The menu and the doctype both take the transactions from here, so a change to the list above
 * reaches the two together.
 */
export const addressbookTxns: QueryFn<TxnDef[]> = systemTxns(contactTxns)
