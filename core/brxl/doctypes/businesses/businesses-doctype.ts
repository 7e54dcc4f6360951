/** The businesses on the platform. */
import type { ClientConfig, Deployment, DoctypeModule, FieldDef, QueryFn, ServerConfig, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { text } from '../../components/resources/field-builders'
import { type SystemTxn, systemQueries, type TxnCall } from '../system-doctype'

interface BusinessRow {
  disabled?: boolean
  /** The count of users comes as a number or as text. */
  attributes?: { numUsers?: number | string | null }
}

const clientConfig: ClientConfig = { partials: {}, urls: { txn: '/businesses/applyTransaction', list: '/shells/business-env-list' } }

const serverConfig: ServerConfig = {
  schema: 'directory',
  table: 'businesses',
  view: 'vyxview_business_env',
  queue: 'vyxview_shells_queue',
  api: { sendNotifications: 'settings.sendNotifications' },
  sqlApi: { list: 'vyxview_business_env_list' },
}

const isAdmin = (call: TxnCall<BusinessRow>) => call.isAdmin
/** A business whose count is unknown is not taken for an empty one. */
const hasNoUsers = (row?: BusinessRow) => Number.parseInt(String(row?.attributes?.numUsers), 10) === 0

const txns: SystemTxn<BusinessRow>[] = [
  { id: 'edit', label: 'Edit', txnServerHandler: 'vyx_businesses_txn_edit', check: ({ row, isAdmin }) => Boolean(row) && isAdmin },
  { id: 'view', label: 'View', check: isAdmin },
  { id: 'list', label: 'List', check: isAdmin },
  { id: 'delete', label: 'Delete', txnServerHandler: 'vyx_businesses_txn_delete', check: isAdmin },
  {
    id: 'cleanup',
    label: 'Cleanup',
    txnServerHandler: 'vyx_businesses_txn_cleanup',
    check: ({ row, isHome }) => isHome && hasNoUsers(row),
  },
  {
    id: 'enable',
    label: 'Enable',
    txnServerHandler: 'vyx_businesses_txn_enable',
    check: ({ row, isHome, isAdmin }) => isHome && Boolean(row?.disabled) && isAdmin,
  },
  {
    id: 'disable',
    label: 'Disable',
    txnServerHandler: 'vyx_businesses_txn_disable',
    check: ({ row, isHome, isAdmin }) => isHome && row !== undefined && !row.disabled && isAdmin,
  },
]

const fields: QueryFn<FieldDef[]> =
  () =>
  ({ selTxn }) => [text('bxhandle', 'BX Handle', { readonlyExpr: String(selTxn === 'view') })]

export function createBusinessesDoctype(vyxDoctypes: VyxDoctypes, { homeBusinessId }: Deployment): DoctypeModule {
  return { queries: { fields, ...systemQueries(vyxDoctypes, { txns, clientConfig, serverConfig, homeBusinessId }) } }
}
