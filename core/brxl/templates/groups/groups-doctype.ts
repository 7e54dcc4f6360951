/** The user groups of a business. Permissions, menus and shared folders name a group by its id. */
import type { ClientConfig, DoctypeModule, FieldDef, QueryFn, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { folderKind, onNew, onRecord, storedIn } from '../../components/kind/folder-kind'
import { radio, range, select, text } from '../../components/resources/field-builders'
import { type SystemTxn, systemTxns } from '../../doctypes/system-doctype'

const clientConfig: ClientConfig = {
  partials: { list: 'groups-list.html', edit: 'groups-details.html' },
  urls: { list: '/txn/list', txn: '/txn/apply' },
}

const serverConfig = storedIn('groups')

const txns: SystemTxn<{ systemGroup?: boolean }>[] = [
  { id: 'create', label: 'Create', txnServerHandler: 'vyx_groups_txn_create', check: onNew },
  { id: 'edit', label: 'Edit', txnServerHandler: 'vyx_groups_txn_edit', check: onRecord },
  { id: 'view', label: 'View', check: onRecord },
  { id: 'list', label: 'List', check: onRecord },
  {
    id: 'delete',
    label: 'Delete',
    txnServerHandler: 'vyx_groups_txn_delete',
    check: ({ row }) => row !== undefined && !row.systemGroup,
  },
]

/** Groups that every business has and cannot delete. */
const systemGroupNames = {
  admin: 'Admin',
  sales: 'Sales',
  support: 'Support',
  leads: 'Leads',
  customers: 'Customers',
  vendors: 'Vendors',
  team: 'Team',
  author: 'Author',
}

/** A built-in group as the database stores it. */
export type SystemGroup = {
  id: string
  name: string
  system_group: boolean
  owner_business_id?: number
  group_leader_id: null
  attributes: null
}

const systemGroups: QueryFn<SystemGroup[]> =
  ({ businessId }) =>
  () =>
    Object.entries(systemGroupNames).map(([id, name]) => ({
      id,
      name,
      system_group: true,
      owner_business_id: businessId,
      group_leader_id: null,
      attributes: null,
    }))

export function createGroupsDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  const kind = { clientConfig, serverConfig, ownFields, atxns: systemTxns(txns), filterScreen: 'groups-list-filters.html' }
  const { customFields, ...queries } = folderKind(vyxDoctypes, kind)
  return { queries: { ...queries, systemGroups } }
}

function ownFields({ selTxn = '', values }: QueryInputs): FieldDef[] {
  const whenViewed = { readonlyExpr: String(selTxn === 'view') }
  const trackingPath = 'attributes.customFields.tracking'
  return [
    text('id', 'Id', {
      readonlyExpr: String(!['create', 'filter'].includes(selTxn)),
      includeInFilters: true,
      includeInReports: true,
    }),
    text('name', 'Name', whenViewed),
    select('groupLeaderId', 'Group Leader Id', {
      ...whenViewed,
      placeholder: 'Select',
      source: { url: '/txn/list' },
      textField: 'name',
      valueField: 'id',
    }),
    radio(
      'tracking',
      'Track User Location',
      [
        { value: 'enforced', text: 'Enforced' },
        { value: 'optional', text: 'Optional (Will be Enabled by default)' },
      ],
      { path: trackingPath },
    ),
    range('trackingTimeRange', 'Tracking Hrs', {
      path: 'attributes.customFields.trackingTimeRange',
      rangeType: 'time',
      visible: Boolean(vyxUtility.getObjectValueByKey(values, trackingPath)),
    }),
  ]
}
