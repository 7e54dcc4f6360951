/** User accounts of the platform. */
import type { ClientConfig, Deployment, DoctypeModule, FieldDef, QueryFn, ServerConfig, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { checkbox, password, text } from '../../components/resources/field-builders'
import { type SystemTxn, systemQueries, type TxnCall } from '../system-doctype'
import { settingsMenu } from './settings-menu'

interface UserRow {
  id: number
  businessId?: number | null
  disabled?: boolean
}

type Call = TxnCall<UserRow>

const clientConfig: ClientConfig = { partials: {}, urls: { txn: '/users/applyTransaction', list: '/shells/list' } }

const serverConfig: ServerConfig = {
  schema: 'directory',
  table: 'users',
  view: 'vyxview_shells',
  queue: 'vyxview_shells_queue',
  api: { sendNotifications: 'settings.sendNotifications' },
  sqlApi: { list: 'vyxview_shells_list' },
}

const isOwnAccount = ({ row, env }: Call) => row !== undefined && row.id === env.userId
const isWithoutBusiness = ({ row, env }: Call) => row !== undefined && !row.businessId && Boolean(env.userId)

const txns: SystemTxn<UserRow>[] = [
  { id: 'create', label: 'Create', txnServerHandler: 'vyx_users_txn_create', check: ({ row }) => !row },
  { id: 'edit', label: 'Edit', txnServerHandler: 'vyx_users_txn_edit', check: isOwnAccount },
  { id: 'view', label: 'View', check: isOwnAccount },
  { id: 'list', label: 'List', check: ({ isHome, isAdmin }) => isHome && isAdmin },
  { id: 'setupBusiness', label: 'Start A Business', txnServerHandler: 'vyx_users_txn_setupbusiness', check: isWithoutBusiness },
  {
    id: 'editBusinessModules',
    label: 'Update Business Modules',
    txnServerHandler: 'vyx_users_txn_editbusinessmodules',
    check: ({ row, isAdmin }) => Boolean(row) && isAdmin,
  },
  { id: 'applyToBusiness', label: 'Apply To A Business', txnServerHandler: 'vyx_users_txn_applytobusiness', check: isWithoutBusiness },
  {
    id: 'authenticate',
    label: 'Authenticate',
    txnServerHandler: 'vyx_users_txn_authenticate',
    check: ({ row }) => row !== undefined && !row.disabled,
  },
  {
    id: 'delete',
    label: 'Delete',
    txnServerHandler: 'vyx_users_txn_delete',
    check: ({ row, isHome, isAdmin }) => Boolean(row) && isHome && isAdmin,
  },
  {
    id: 'enable',
    label: 'Enable',
    txnServerHandler: 'vyx_users_txn_enable',
    check: ({ row, isAdmin }) => Boolean(row?.disabled) && isAdmin,
  },
  {
    id: 'disable',
    label: 'Disable',
    txnServerHandler: 'vyx_users_txn_disable',
    check: ({ row, isAdmin }) => row !== undefined && !row.disabled && isAdmin,
  },
]

/** The ids are those of the modules that a business can have. */
const moduleSwitches = () => [
  checkbox('erp', 'ERP', { defaults: true }),
  checkbox('fieldAutomation', 'Field Automation', { defaults: false }),
]

const fields: QueryFn<FieldDef[]> =
  () =>
  ({ selTxn }) => {
    if (selTxn === 'setupBusiness') return [text('name', 'Business Name'), text('userName', 'User Name'), ...moduleSwitches()]
    if (selTxn === 'editBusinessModules') return moduleSwitches()
    return [password('password', 'Password', { readonlyExpr: String(selTxn === 'view') })]
  }

export function createUsersDoctype(vyxDoctypes: VyxDoctypes, { homeBusinessId }: Deployment): DoctypeModule {
  return {
    queries: {
      fields,
      ...systemQueries(vyxDoctypes, { txns, clientConfig, serverConfig, homeBusinessId }),
      settings: settingsMenu(homeBusinessId),
    },
  }
}
