/**
 * What the transactions of folders may run, by the names that are stored with them. A function runs only for the kinds of
 * folder it was written for. Functions of settings, accounts, businesses and notifications have routes of their own.
 */
import type { ServerFunction } from 'core/lib/vyx-doctypes'
import { judgeAnew, judgeVerification, nameCustomer, readCapture, readVerification } from 'server/location/verification'
import { createMedia } from 'server/media/media-txns'
import { previewPrint } from 'server/print/print-txn'
import { createContact, editContacts, importContacts, moveBetweenGroups } from './address-book'
import { takeCustomer } from './deployment'
import { createDevice } from './devices'
import { createGroup, deleteGroups } from './groups'
import { joinBusinesses, publishFolders } from './partnership'
import { createProducts, moveProducts } from './products'
import { applyActions, createRecord, deleteRecords, editRecords } from './record-changes'
import { acceptInvitation, activateTeam, declineInvitation, inviteTeam, reactivateTeam, terminateTeam } from './team'
import type { Later, TxnFunction } from './txn-run'

type OtherRoutes = `vyx_${'users' | 'businesses' | 'notifications'}_txn_${string}` | SettingsFunction

type SettingsFunction =
  'vyx_apply_app_settings' | 'vyx_delete_app_settings' | 'vyx_apply_display_order' | 'vyx_subscribe_folder' | 'vyx_unsubscribe_folder'

export type FolderFunction = Exclude<ServerFunction, OtherRoutes>

const documents = (run: TxnFunction['run']): TxnFunction => ({ kinds: ['tracking'], run, plain: true })

const ofKind = (kind: string, run: TxnFunction['run']): TxnFunction => ({ kinds: [kind], run })

const printed: TxnFunction = { kinds: ['tracking'], run: previewPrint, answers: true }

/** Work of its own that a folder does not have yet, and does not miss. */
const nothing = (...kinds: string[]): TxnFunction => ({ kinds, run: async () => [], plain: true })

const deployed: TxnFunction = { kinds: ['allocation', 'attendance'], run: takeCustomer, plain: true }

const later: Later = 'later'

export const txnFunctions: Record<FolderFunction, TxnFunction | Later> = {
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

  vyx_employees_create: nothing('employees'),
  vyx_employees_edit: nothing('employees'),
  vyx_employee_edit_post_handler: nothing('employees'),
  vyx_recruitment_create: nothing('recruitment'),
  vyx_recruitment_edit: nothing('recruitment'),
  vyx_recruitment_edit_post_handler: nothing('recruitment'),
  vyx_leaves_create: nothing('leaves'),
  vyx_leaves_edit: nothing('leaves'),
  vyx_leaves_delete: nothing('leaves'),
  vyx_holidays_create: nothing('holidays'),
  vyx_holidays_edit: nothing('holidays'),
  vyx_holidays_delete: nothing('holidays'),
  vyx_payslips_create: nothing('payslips'),
  vyx_payslips_edit: nothing('payslips'),
  vyx_payslips_delete: nothing('payslips'),
  vyx_salarystructure_create: nothing('salarystructure'),
  vyx_salarystructure_edit: nothing('salarystructure'),
  vyx_salarystructure_delete: nothing('salarystructure'),
  vyx_salarystructuregroups_create: nothing('salarystructuregroups'),
  vyx_salarystructuregroups_edit: nothing('salarystructuregroups'),
  vyx_salarystructuregroups_delete: nothing('salarystructuregroups'),
  vyx_advance_create: nothing('advance'),
  vyx_advance_edit: nothing('advance'),
  vyx_advance_delete: nothing('advance'),
  vyx_arrears_create: nothing('arrears'),
  vyx_arrears_edit: nothing('arrears'),
  vyx_arrears_delete: nothing('arrears'),
  vyx_deductions_create: nothing('deductions'),
  vyx_deductions_edit: nothing('deductions'),
  vyx_deductions_delete: nothing('deductions'),
  vyx_reimbursements_create: nothing('reimbursements'),
  vyx_reimbursements_edit: nothing('reimbursements'),
  vyx_reimbursements_delete: nothing('reimbursements'),
  vyx_contracts_create: nothing('contracts'),
  vyx_contracts_edit: nothing('contracts'),
  vyx_contracts_delete: nothing('contracts'),
  vyx_allocation_create: deployed,
  vyx_allocation_edit: deployed,
  vyx_allocation_delete: nothing('allocation'),
  vyx_attendance_create: deployed,
  vyx_attendance_edit: deployed,
  vyx_attendance_delete: nothing('attendance'),
  vyx_partners_create: nothing('partners'),
  vyx_partners_edit: nothing('partners'),
  vyx_invoices_create: nothing('invoices'),
  vyx_invoices_edit: nothing('invoices'),
  vyx_quotations_create: nothing('quotations'),
  vyx_quotations_edit: nothing('quotations'),
  vyx_quotations_delete: nothing('quotations'),
  vyx_orders_txn_post_handler: nothing('orders'),
  vyx_products_create: nothing('products'),
  vyx_products_edit: nothing('products'),
  vyx_purchase_create: nothing('purchase'),
  vyx_purchase_edit: nothing('purchase'),
  vyx_inventoryadjustment_create: nothing('inventoryAdjustments'),
  vyx_inventoryadjustment_edit: nothing('inventoryAdjustments'),
  // Goods that were received without moving the stock could not be mended afterwards.
  vyx_inventory_txn_post_handler: later,
  vyx_photo_evidence_create: { kinds: ['photoevidence'], prepare: readCapture, run: nameCustomer },
  vyx_insert_av_record: { kinds: ['AV'], prepare: readVerification, run: judgeVerification },
  edit_av_record: { kinds: ['AV'], run: judgeAnew },

  vyx_recruitment_approve: later,
  vyx_quotations_approve: later,
  vyx_payslips_generate_payroll: later,
  vyx_invoices_generate_invoice: later,
  vyx_payslips_print_preview: printed,
  vyx_invoices_print_preview: printed,
  vyx_get_attendance_and_leaves: later,
  vyx_get_contract_attendance_summary: later,
  vyx_roll_back_upload_data: later,
}
