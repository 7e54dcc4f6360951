/** Folders of media files: a record is one uploaded file. */
import type { ClientConfig, DoctypeModule, FieldDef, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { folderKind, onNew, onRecord, storedIn } from '../../components/kind/folder-kind'
import { field, text } from '../../components/resources/field-builders'
import { kindTxns } from '../../components/txns/kind-txns'
import { type SystemTxn, systemTxns } from '../../doctypes/system-doctype'

const clientConfig: ClientConfig = {
  partials: { list: 'media-list.html', edit: 'media-row-details.html', print: 'print-document.html' },
  urls: { list: '/txn/list', txn: '/txn/apply' },
}

const serverConfig = storedIn('media', 'vyx_media_list')

/** A stored file is never changed, so there is no "edit". */
const txns: SystemTxn<unknown>[] = [
  { id: 'create', label: 'Create', txnServerHandler: 'vyx_media_txn_create', check: onNew },
  { id: 'delete', label: 'Delete', txnServerHandler: 'vyx_media_txn_delete', check: onRecord },
  { id: 'view', label: 'View', check: onRecord },
  { id: 'list', label: 'List', check: onRecord },
]

export function createMediaDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const kind = { clientConfig, serverConfig, ownFields, atxns: systemTxns(txns) }
  return { queries: { ...folderKind(vyxDoctypes, kind), ...kindTxns(vyxDoctypes, kind, ['shareableTxns']) } }
}

function ownFields({ selTxn }: QueryInputs): FieldDef[] {
  return [
    field(selTxn === 'brixel' ? 'docpicker' : 'hidden', 'id', 'Id', {
      readonlyExpr: 'true',
      includeInFilters: true,
      includeInReports: true,
    }),
    text('name', 'File Name', { readonlyExpr: String(selTxn === 'view') }),
  ]
}
