/** The tracking devices that a business gives to its people. */
import type { ClientConfig, DoctypeModule, FieldDef, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { folderKind, onNew, onRecord, storedIn } from '../../components/kind/folder-kind'
import { barcode, select, text } from '../../components/resources/field-builders'
import { type SystemTxn, systemTxns } from '../../doctypes/system-doctype'

const clientConfig: ClientConfig = {
  partials: { list: 'devices-list.html', edit: 'device-details.html' },
  urls: { list: '/devices/list', txn: '/devices/applyTransaction' },
}

const serverConfig = storedIn('devices')

const txns: SystemTxn<unknown>[] = [
  { id: 'create', label: 'Create', txnServerHandler: 'vyx_devices_txn_create', check: onNew },
  { id: 'edit', label: 'Edit', txnServerHandler: 'vyx_devices_txn_edit', check: onRecord },
  { id: 'delete', label: 'Delete', txnServerHandler: 'vyx_devices_txn_delete', check: onRecord },
  { id: 'view', label: 'View', check: onRecord },
  { id: 'list', label: 'List', check: onRecord },
]

export function createDevicesDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const kind = { clientConfig, serverConfig, ownFields, atxns: systemTxns(txns), filterScreen: 'devices-list-filters.html' }
  return { queries: folderKind(vyxDoctypes, kind) }
}

function ownFields({ selTxn = '' }: QueryInputs): FieldDef[] {
  const types = [{ value: 'gpstracker', text: 'GPS Tracker' }]
  return [
    // The select takes its options from the source.
    select('type', 'Type', types, { data: types, defaults: 'gpstracker' }),
    barcode('id', 'id', {
      readonlyExpr: String(!['create', 'filter'].includes(selTxn)),
      includeInFilters: true,
      includeInReports: true,
    }),
    text('name', 'Name'),
  ]
}
