/**
 * What the transactions of folders may run, by the names that are stored with them. A function runs only for the kinds of
 * folder it was written for. Functions of settings, accounts, businesses and notifications have routes of their own.
 */
import type { ServerFunction } from 'core/lib/vyx-doctypes'
import { createContact, editContacts, importContacts, moveBetweenGroups } from 'server/folders/address-book'
import { createDevice } from 'server/folders/devices'
import { approveApplicants, followApplicants, followColleagues } from 'server/folders/employees'
import { createGroup, deleteGroups } from 'server/folders/groups'
import { joinBusinesses, publishFolders } from 'server/folders/partners'
import { createProducts, moveProducts } from 'server/folders/products'
import { approveQuotations } from 'server/folders/quotations'
import { acceptInvitation, activateTeam, declineInvitation, inviteTeam, reactivateTeam, terminateTeam } from 'server/folders/team'
import { rollBackUploads } from 'server/imports/roll-back'
import { generateInvoices } from 'server/invoicing'
import { judgeAnew, judgeVerification, nameCustomer, readCapture, readVerification } from 'server/location/verification'
import { createMedia } from 'server/media/media-txns'
import { generatePayroll, markCorrected } from 'server/payroll'
import { previewPrint } from 'server/print/print-txn'
import { Refusal } from 'server/refusal'
import { asDailyRecord, attendanceAndLeaves, contractSummary, keepOthersDays, oneRecordADay, takeCustomer } from 'server/rosters'
import { moveStock, settleOrders } from 'server/stock'
import { applyActions, createRecord, deleteRecords, editRecords } from './record-changes'
import type { TxnFunction } from './txn-run'

type OtherRoutes = `vyx_${'users' | 'businesses' | 'notifications'}_txn_${string}` | SettingsFunction

type SettingsFunction =
  'vyx_apply_app_settings' | 'vyx_delete_app_settings' | 'vyx_apply_display_order' | 'vyx_subscribe_folder' | 'vyx_unsubscribe_folder'

export type FolderFunction = Exclude<ServerFunction, OtherRoutes>

const documents = (run: TxnFunction['run']): TxnFunction => ({ kinds: ['tracking'], run, plain: true })

const ofKind = (kind: string, run: TxnFunction['run']): TxnFunction => ({ kinds: [kind], run })

const printed: TxnFunction = { kinds: ['tracking'], run: previewPrint, answers: true }

/** Work of its own that a folder does not have yet, and does not miss. */
const nothing = (...kinds: string[]): TxnFunction => ({ kinds, run: async () => [], plain: true })

/** Long work that runs by itself. */
const streamed = (kind: string, stream: TxnFunction['stream']): TxnFunction => ({
  kinds: [kind],
  stream,
  async run() {
    throw new Refusal(422, 'This cannot be done together with other changes.')
  },
})

const deployed: TxnFunction = { kinds: ['allocation', 'attendance'], run: takeCustomer, plain: true }

/** Folders that name functions of their own for what happens to every record anyway. */
const usualFolders = [
  ...(['employees', 'recruitment', 'partners', 'contracts', 'allocation', 'attendance', 'leaves', 'holidays'] as const),
  ...(['salarystructure', 'salarystructuregroups', 'payslips', 'advance', 'arrears', 'deductions', 'reimbursements'] as const),
  ...(['quotations', 'invoices', 'products', 'purchase'] as const),
]

type UsualFunction = Extract<FolderFunction, `vyx_${(typeof usualFolders)[number]}_${'create' | 'edit' | 'delete'}`>

const usualFunctions = Object.fromEntries(
  usualFolders.flatMap((folder) => ['create', 'edit', 'delete'].map((step) => [`vyx_${folder}_${step}`, nothing(folder)])),
) as Record<UsualFunction, TxnFunction>

export const txnFunctions: Record<FolderFunction, TxnFunction> = {
  ...usualFunctions,

  vyx_apply_txn_batchexpr: { kinds: ['tracking', 'products', 'media', 'groups', 'devices', 'addressbook'], run: applyActions, plain: true },

  vyx_docs_txn_create: documents(createRecord),
  vyx_docs_txn_edit: documents(editRecords),
  vyx_docs_txn_delete: documents(deleteRecords),
  vyx_docs_txn_print_preview: printed,
  vyx_tracking_txn_create: documents(createRecord),
  vyx_tracking_txn_edit: documents(editRecords),
  vyx_tracking_txn_delete: documents(deleteRecords),

  vyx_media_txn_create: ofKind('media', createMedia),
  vyx_media_txn_delete: ofKind('media', deleteRecords),
  vyx_media_create: nothing('media'),
  vyx_groups_txn_create: ofKind('groups', createGroup),
  vyx_groups_txn_edit: ofKind('groups', editRecords),
  vyx_groups_txn_delete: ofKind('groups', deleteGroups),
  vyx_devices_txn_create: ofKind('devices', createDevice),
  vyx_devices_txn_edit: ofKind('devices', editRecords),
  vyx_devices_txn_delete: ofKind('devices', deleteRecords),
  vyx_products_txn_create: ofKind('products', createProducts),
  vyx_products_txn_edit: ofKind('products', editRecords),
  vyx_products_txn_delete: ofKind('products', deleteRecords),
  vyx_products_txn_publish: ofKind('products', moveProducts('published')),
  vyx_products_txn_disable: ofKind('products', moveProducts('disabled')),
  vyx_addressbook_txn_create_account: ofKind('addressbook', createContact('accounts')),
  vyx_addressbook_txn_create_team_member: ofKind('addressbook', createContact('team')),
  vyx_addressbook_txn_import_accounts: ofKind('addressbook', importContacts('accounts')),
  vyx_addressbook_txn_import_team: ofKind('addressbook', importContacts('team')),
  vyx_addressbook_txn_edit: ofKind('addressbook', editContacts),
  vyx_addressbook_txn_edit_post_handler: nothing('addressbook'),
  vyx_addressbook_txn_publish_folders: ofKind('addressbook', publishFolders),
  vyx_addressbook_txn_apply_business_settings: ofKind('addressbook', joinBusinesses),
  vyx_addressbook_txn_add_group: ofKind('addressbook', moveBetweenGroups(true)),
  vyx_addressbook_txn_delete_group: ofKind('addressbook', moveBetweenGroups(false)),
  vyx_addressbook_txn_team_invite: ofKind('addressbook', inviteTeam),
  vyx_addressbook_txn_team_accept: ofKind('addressbook', acceptInvitation),
  vyx_addressbook_txn_team_decline: ofKind('addressbook', declineInvitation),
  vyx_addressbook_txn_team_activate: ofKind('addressbook', activateTeam),
  vyx_addressbook_txn_team_reactivate: ofKind('addressbook', reactivateTeam),
  vyx_addressbook_txn_team_terminate: ofKind('addressbook', terminateTeam),

  vyx_employee_edit_post_handler: ofKind('employees', followColleagues),
  vyx_recruitment_edit_post_handler: ofKind('recruitment', followApplicants),
  vyx_payslips_edit: { kinds: ['payslips'], run: markCorrected, plain: true },
  vyx_allocation_create: deployed,
  vyx_allocation_edit: { ...deployed, prepare: keepOthersDays },
  vyx_attendance_create: { ...deployed, prepare: asDailyRecord, repeats: oneRecordADay },
  vyx_attendance_edit: deployed,
  vyx_orders_txn_post_handler: ofKind('orders', settleOrders),
  vyx_inventoryadjustment_create: nothing('inventoryAdjustments'),
  vyx_inventoryadjustment_edit: nothing('inventoryAdjustments'),
  vyx_inventory_txn_post_handler: { kinds: ['purchase', 'inventoryAdjustments'], run: moveStock },
  vyx_photo_evidence_create: { kinds: ['photoevidence'], prepare: readCapture, run: nameCustomer },
  vyx_insert_av_record: { kinds: ['AV'], prepare: readVerification, run: judgeVerification },
  edit_av_record: { kinds: ['AV'], run: judgeAnew },

  vyx_recruitment_approve: ofKind('recruitment', approveApplicants),
  vyx_quotations_approve: ofKind('quotations', approveQuotations),
  vyx_payslips_generate_payroll: streamed('payslips', generatePayroll),
  vyx_invoices_generate_invoice: streamed('invoices', generateInvoices),
  vyx_payslips_print_preview: printed,
  vyx_invoices_print_preview: printed,
  vyx_get_attendance_and_leaves: { kinds: ['allocation'], run: attendanceAndLeaves, answers: true },
  vyx_get_contract_attendance_summary: { kinds: ['contracts'], run: contractSummary, answers: true },
  vyx_roll_back_upload_data: ofKind('uploadData', rollBackUploads),
}
