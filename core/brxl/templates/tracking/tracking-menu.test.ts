import type { AppMenuEntry, DoctypeArgs, FieldDef, FolderRow, UserEnv } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { ask, settings } from '../../testing/business'

const admin = { groups: ['admin'] }
const row = (txns: string[] = [], keys: FolderRow = {}): FolderRow => ({
  label: 'Things',
  templateId: 'tracking',
  enabled: true,
  txn: Object.fromEntries(txns.map((id) => [id, { id, system: true, permissions: 'env.employee.groups contains "admin"' }])),
  ...keys,
})

const bsettings = settings({
  folders: {
    folder: {
      visits: row(['create']),
      payslips: row(['create', 'generatePayroll', 'payslipRegister']),
      attendancesheets: row(['create']),
      invoices: row(['create', 'generateInvoice']),
      salarystructuregroups: row(['create', 'uploadData', 'downloadTemplate']),
      purchase: row(['create', 'uploadData']),
      SVR: row(['create']),
      employees: row(['create']),
    },
    folderContainer: { fieldAutomation: { id: 'fieldAutomation', enabled: true } },
  },
  resources: {
    filter: { mine: { title: 'Mine', doctypeId: 'invoices' }, other: { title: 'Other', doctypeId: 'visits' } },
    report: {
      kms: { reportType: 'gps' },
      distanceInKms: { reportType: 'gps', y: 'rate' },
      office: { reportType: 'predefined', dataSource: 'payslips' },
    },
  },
})

const menu = (doctypeId: string, args: DoctypeArgs) => ask({ bsettings, ...args })<AppMenuEntry[]>(doctypeId, 'appMenu')
const names = (doctypeId: string, args: DoctypeArgs) => menu(doctypeId, args).map(({ name }) => name)

it.each<[string, UserEnv, string[]]>([
  ['visits', admin, ['New Things', 'Filter', 'Other', 'Reports', 'Folder Settings']],
  ['visits', {}, ['Filter', 'Other', 'Reports']],
  ['payslips', admin, ['Generate Payroll', 'Payslip Model', 'Filter', 'Reports', 'Folder Settings', 'Predefined Reports']],
  ['attendancesheets', admin, ['Filter', 'Reports', 'Folder Settings']],
  ['invoices', admin, ['New Things', 'Generate Invoice', 'Filter', 'Mine', 'Reports', 'GSTR 1', 'Folder Settings']],
  ['salarystructuregroups', admin, ['New Things', 'Upload Data', 'Download Template', 'Filter', 'Reports', 'Folder Settings']],
  ['purchase', admin, ['New Things', 'Filter', 'Reports', 'Stock Register', 'Folder Settings']],
  ['SVR', { groups: ['sales-manager'] }, ['Filter', 'Reports', 'SVR Report']],
  [
    'employees',
    admin,
    [
      'New Things',
      'Filter',
      'Reports',
      'Distance(Kms)',
      'Distance(Miles)',
      'Time Spent',
      'Visits',
      'Location Dashboard',
      'Folder Settings',
    ],
  ],
  ['employees', { role: ['buyer'] }, ['Filter', 'Reports', 'Location Dashboard']],
])('the menu of %s for %j', (doctypeId, env, expected) => {
  expect(names(doctypeId, { env })).toEqual(expected)
})

it('a partner finds no reports in a folder that is shared with him', () => {
  expect(names('invoices', { env: {}, shared: true })).toEqual(['Filter'])
})

it('route reports come with their settings, and stay away while nobody is tracked', () => {
  expect(menu('employees', { env: admin }).find(({ name }) => name === 'Distance(Kms)')?.params?.reportParams).toMatchObject({ y: 'rate' })
  const folders = { folder: bsettings.folders.folder }
  expect(names('employees', { env: admin, bsettings: { folders } })).toEqual(['New Things', 'Filter', 'Reports', 'Folder Settings'])
})

it('menus may write into what they get', () => {
  const settingsEntry = menu('visits', { env: admin }).at(-1)
  Object.assign(settingsEntry?.params ?? {}, { doctypeId: 'visits' })
  expect(menu('visits', { env: admin }).at(-1)?.params).not.toHaveProperty('doctypeId')
})

it('a mail can be read but not changed once it is sent', () => {
  const readonly = (selTxn?: string) => ask()<FieldDef[]>('tracking', 'emailFields', { selTxn }).map((field) => field.readonlyExpr)
  expect(readonly('view')).toEqual(Array(5).fill('true'))
  expect(readonly()).toEqual(['true', 'false', 'false', 'false', 'false'])
})

it("offers the user's own tax report filters", () => {
  const usettings = { invoices: { gstReportFilter: { March: { month: '03' } } } }
  expect(ask({ usettings })('invoices', 'gstReportFilters')).toBeNull()
  expect(ask({ usettings, bsettings })('invoices', 'gstReportFilters')).toEqual([
    { name: 'March', value: { month: '03' }, type: 'gstReportFilter', doctypeId: 'invoices', check: true },
  ])
  expect(ask({ bsettings })('invoices', 'gstReportFilters')).toEqual([])
})
