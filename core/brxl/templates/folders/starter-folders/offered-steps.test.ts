/** Which steps people, sales and stock folders offer, by user and by the state of the record. */
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, type PartnerEnv, type TxnDef } from 'core/lib/vyx-doctypes'
import { describe, expect, it } from 'vitest'

const users = {
  admin: { employeeId: 5, groups: ['admin', 'team'] },
  team: { employeeId: 6, groups: ['team'] },
  guard: { employeeId: 7, groups: ['guards'] },
}
type Who = keyof typeof users

const businesses = Object.fromEntries(Object.entries(users).map(([who, env]) => [who, newBusinessArgs(env)]))

function offered(doctypeId: string, who: Who, customFields: Record<string, unknown> = {}, keys = {}): string {
  const row = { id: 1, ...keys, attributes: { customFields } }
  const txns = createDoctypes().queryDoctype(businesses[who])<TxnDef[]>(doctypeId, [{ permittedTxns: 1 }], [{ row }])
  return (txns ?? []).map(({ id }) => id).join(' ')
}

it.each<[doctypeId: string, who: Who, steps: string, customFields?: object, keys?: object]>([
  ['employees', 'admin', 'create delete edit view list uploadData downloadTemplate'],
  ['employees', 'team', 'list'],
  ['employees', 'team', 'edit view list', {}, { id: 6 }],
  ['employees', 'guard', 'edit view', {}, { id: 7 }],
  ['holidays', 'admin', 'create delete print edit view list'],
  ['holidays', 'guard', 'print'],
  ['recruitment', 'team', 'print'],
  ['SVR', 'team', 'create delete edit view list'],
  ['SVR', 'guard', 'delete'],
  ['photoevidence', 'admin', 'view list'],
  ['photoevidence', 'team', 'list', {}, { createdBy: [{ id: 7 }] }],
  ['photoevidence', 'guard', 'create view', {}, { createdBy: [{ id: 7 }] }],
  ['photoevidence', 'guard', 'create', {}, { createdBy: [{ id: 8 }] }],
  ['products', 'admin', 'delete edit view list uploadData downloadTemplate'],
  ['products', 'team', 'view list'],
  ['products', 'guard', ''],
  ['orders', 'admin', 'create delete print edit view list'],
  ['orders', 'guard', 'delete print edit view'],
  ['invoices', 'admin', 'create delete print edit view list generateInvoice'],
  ['invoices', 'team', ''],
  ['quotations', 'admin', 'create delete print edit view list approve reject', { quotationStatus: { id: 'pending' } }],
  ['quotations', 'admin', 'create delete print edit view list approve', { quotationStatus: { id: 'rejected' } }],
  ['quotations', 'admin', 'create delete print edit view list', { quotationStatus: { id: 'approved' } }],
  ['quotations', 'team', '', { quotationStatus: { id: 'pending' } }],
  ['AV', 'admin', 'edit view list reject', { avStatus: { id: 'approved' } }],
  ['AV', 'admin', 'view list', { avStatus: { id: 'rejected' } }],
  ['AV', 'guard', 'create edit view', { avStatus: { id: 'applied' }, employeeId: [{ id: 7 }] }],
  ['AV', 'guard', 'create edit', { avStatus: { id: 'applied' }, employeeId: [{ id: 8 }] }],
])('%s offers %s: %s', (doctypeId, who, steps, customFields = {}, keys = {}) => {
  expect(offered(doctypeId, who, { ...customFields }, keys)).toBe(steps)
})

describe('each state offers its own steps', () => {
  const isCommon = (step: string) => ['create', 'view', 'list', 'print', 'uploadData', 'downloadTemplate'].includes(step)

  it.each([
    ['recruitment', '', '', 'applied', 'delete edit approve reject', ''],
    ['recruitment', '', '', 'rejected', 'delete edit approve', ''],
    ['recruitment', '', '', 'approved', 'delete edit', ''],
    ['purchase', 'purchaseOrder', 'orderStatus', 'review', 'delete edit poApprove poReject', 'delete edit'],
    ['purchase', 'purchaseOrder', 'orderStatus', 'rejected', 'delete edit poApprove poReview', 'delete edit poReview'],
    ['purchase', 'purchaseOrder', 'orderStatus', 'approved', 'delete poReceive poReturn', 'delete'],
    ['purchase', 'purchaseOrder', 'orderStatus', 'received', '', ''],
    ['purchase', 'purchaseOrder', 'orderStatus', 'returned', 'delete', 'delete'],
    ['purchase', 'purchaseReturn', 'returnStatus', 'pending', 'delete edit prApprove prReject', 'delete edit'],
    ['purchase', 'purchaseReturn', 'returnStatus', 'rejected', 'delete edit prApprove', 'delete edit'],
    ['purchase', 'purchaseReturn', 'returnStatus', 'approved', '', ''],
    ['inventoryAdjustments', 'issue', 'issueStatus', 'review', 'delete edit issueApprove issueReject', 'delete edit'],
    ['inventoryAdjustments', 'issue', 'issueStatus', 'rejected', 'delete edit issueApprove issueReview', 'delete edit issueReview'],
    ['inventoryAdjustments', 'issue', 'issueStatus', 'issued', '', ''],
    ['inventoryAdjustments', 'return', 'returnStatus', 'pending', 'delete edit returnApprove returnReject', 'delete edit'],
    ['inventoryAdjustments', 'return', 'returnStatus', 'rejected', 'delete edit returnApprove', 'delete edit'],
    ['inventoryAdjustments', 'return', 'returnStatus', 'returned', '', ''],
  ])('%s %s, %s %s: an administrator %j, a team member %j', (doctypeId, kind, status, state, toAdmin, toTeam) => {
    const type = { purchase: 'purchaseType', inventoryAdjustments: 'adjustmentType' }[doctypeId] ?? 'none'
    const record = { [type]: { id: kind }, [status || 'recruitmentStatus']: { id: state } }
    const steps = (who: Who) =>
      offered(doctypeId, who, record)
        .split(' ')
        .filter((step) => !isCommon(step))
        .join(' ')
    expect([steps('admin'), steps('team')]).toEqual([toAdmin, toTeam])
  })
})

it.each<[who: string, partner: PartnerEnv, customer: { id: number }[], steps: string[]]>([
  ['the customer himself', { id: 9, groups: ['buyers'] }, [{ id: 9 }], ['view']],
  ['another buyer', { id: 8, groups: ['buyers'] }, [{ id: 9 }], []],
  ['nobody, where no customer is named', { id: 9, groups: ['buyers'] }, [], []],
  ['a customer who is no buyer', { id: 9, groups: ['suppliers'] }, [{ id: 9 }], []],
])('photo evidence that is shared opens for %s', (_who, partnerEnv, customer, steps) => {
  const args = { ...businesses.admin, partnerEnv, shared: true }
  const row = { id: 1, attributes: { customFields: { customer } } }
  const txns = createDoctypes().queryDoctype(args)<TxnDef[]>('photoevidence', [{ permittedTxns: 1 }], [{ row }])
  expect(txns?.map(({ id }) => id)).toEqual(steps)
})
