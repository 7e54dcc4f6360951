import type { QueryFn, TxnDef } from 'core/lib/vyx-doctypes'
import { folderRowOf } from '../../components/settings'
import { checkPermissionGroups } from '../../components/txns/txn-run'

/** What can be done in every generic document folder. The folder's own settings may decide otherwise. */
export const trackingTxns: QueryFn<TxnDef[]> =
  (args) =>
  ({ doctypeId, row }) => {
    const isRecord = Boolean(row?.id)
    // Attendance sheets are worked on in their own screens.
    const opens = isRecord && doctypeId !== 'attendancesheets'
    const hasPrintLayout = typeof folderRowOf(args, doctypeId)?.printPreviewTemplate === 'string'
    return [
      { id: 'create', label: 'Create', system: true, txnServerHandler: 'vyx_docs_txn_create', check: !isRecord },
      { id: 'delete', label: 'Delete', system: true, txnServerHandler: 'vyx_docs_txn_delete', check: isRecord },
      { id: 'print', label: 'Print', system: true, txnServerHandler: 'vyx_docs_txn_print_preview', editable: true, check: hasPrintLayout },
      { id: 'edit', label: 'Edit', system: true, txnServerHandler: 'vyx_docs_txn_edit', check: opens },
      { id: 'view', label: 'View', system: true, check: opens },
      { id: 'list', label: 'List', system: true, check: checkPermissionGroups(args, ['admin']) },
    ]
  }
