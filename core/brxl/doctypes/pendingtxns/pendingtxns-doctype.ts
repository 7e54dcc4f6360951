/** Transactions that a device saved while offline. They live on the device; here is only what can be done with them. */
import type { DoctypeModule, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { type SystemTxn, systemQueries } from '../system-doctype'

const always = () => true

const txns: SystemTxn<unknown>[] = [
  { id: 'create', label: 'Create', check: always },
  { id: 'view', label: 'View', check: always },
  { id: 'list', label: 'List', check: always },
  { id: 'delete', label: 'Delete', check: always },
  { id: 'sync', label: 'Sync', check: always },
]

export function createPendingtxnsDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const clientConfig = { partials: { list: 'pendingtxns-list.html' }, urls: {} }
  return { queries: systemQueries(vyxDoctypes, { txns, clientConfig, serverConfig: {} }) }
}
