/**
 * The navigation that the product ships: modules, the containers in them, and what a container shows, in display order.
 * A business gets its own copy. Everybody reads this list, nobody changes it.
 */

/** A node of the tree, or of the containers of a business. */
export interface FolderNode {
  /** Of a folder: the doctype that it opens. */
  id: string
  label: string
  type: 'folderContainer' | 'folder' | 'folderLink'
  enabled: boolean
  /** File name in the app's icon folder. */
  iconPath?: string
  /** Modules only. */
  displayOrder?: number
  /** Ids of the children in display order. */
  subFolders?: string[]
  /** Of a link: the list that it opens. */
  source?: { doctypeId: string; filters: string | Record<string, unknown> }
  /** Of a container made for the shared folders of another business. Never stored. */
  targetBusinessId?: number
}

const container = (id: string, label: string, iconPath: string, subFolders: string[]): FolderNode => ({
  id,
  label,
  type: 'folderContainer',
  enabled: true,
  iconPath,
  subFolders,
})

const bareFolder = (id: string, label: string, iconPath?: string): FolderNode => ({
  id,
  label,
  type: 'folder',
  enabled: true,
  ...(iconPath !== undefined && { iconPath }),
})

const folder = (id: string, label: string, iconPath?: string): FolderNode => ({ ...bareFolder(id, label, iconPath), subFolders: [] })

const folderLink = (id: string, label: string, iconPath: string, source: FolderNode['source']): FolderNode => ({
  ...folder(id, label, iconPath),
  type: 'folderLink',
  source,
})

export const foldersTree: FolderNode[] = [
  {
    ...container('erp', 'ERP', 'erp.png', [
      'employeesContainer',
      'partnersContainer',
      'attendanceContainer',
      'invoices',
      'reports',
      'printTemplate',
      'payslips',
      'productsContainer',
      'businessContainer',
    ]),
    displayOrder: 1,
    enabled: true,
  },
  container('employeesContainer', 'Employees', 'employees-container.png', [
    'employees',
    'recruitment',
    'groups',
    'salarystructure',
    'advance',
    'reimbursements',
    'arrears',
    'deductions',
    'AV',
  ]),
  folder('employees', 'Employees', 'employees.png'),
  folder('recruitment', 'Recruitment', 'recruitment.png'),
  folder('groups', 'Groups', 'groups.png'),
  folder('salarystructure', 'Salary Structure', 'salarystructure.png'),
  folder('advance', 'Loan/Advance', 'advance.png'),
  folder('reimbursements', 'Reimbursements', 'reimbursements.png'),
  folder('arrears', 'Arrears', 'arrears.png'),
  folder('deductions', 'Payroll Deductions', 'deductions.png'),
  container('partnersContainer', 'Partners', 'partners-container.png', [
    'partners',
    'customers',
    'quotations',
    'contracts',
    'salarystructuregroups',
  ]),
  folder('partners', 'Partners', 'partners.png'),
  folderLink('customers', 'Customers', 'partners.png', { doctypeId: 'partners', filters: 'groups contains "customers"' }),
  folder('quotations', 'Quotations', 'quotations.png'),
  folder('contracts', 'contracts', 'contracts.png'),
  folder('salarystructuregroups', 'Salary Structure Groups', 'salarystructuregroups.png'),
  container('attendanceContainer', 'Attendance', 'attendance-container.png', ['attendance', 'allocation', 'leaves', 'attendancesheets']),
  folder('attendance', 'Attendance', 'attendance.png'),
  folder('allocation', 'Allocation', 'allocation.png'),
  folder('leaves', 'Leaves', 'leaves.png'),
  folder('attendancesheets', 'Attendance Sheets', 'attendancesheets.png'),
  folder('invoices', 'Invoices', 'invoices.png'),
  folderLink('reports', 'Reports', 'reports.png', { doctypeId: 'reports', filters: '' }),
  folder('payslips', 'Payslips', 'payslips.png'),
  container('productsContainer', 'Products', 'products-container.png', ['products', 'purchase', 'inventoryAdjustments']),
  folder('products', 'Products', 'products.png'),
  folder('purchase', 'Purchase', 'purchase.png'),
  folder('inventoryAdjustments', 'Inventory Adjustments', 'inventory-adjustments.png'),
  container('businessContainer', 'Business', 'business-container.png', [
    'businessdocs',
    'holidays',
    'media',
    'notifications',
    'pendingtxns',
    'uploadData',
    'district',
    'businesspolicy',
    'esiPolicyMap',
    'photoevidence',
  ]),
  folder('businessdocs', 'Business Documents', 'businessdocs.png'),
  folder('holidays', 'Business Holidays ', 'holidays.png'),
  folder('media', 'Media', 'media.png'),
  folder('notifications', 'Notifications', 'notifications.png'),
  folder('pendingtxns', 'Pending Txns', 'pendingtxns.png'),
  bareFolder('uploadData', 'Upload Data', 'upload.png'),
  bareFolder('district', 'District', 'districts.png'),
  bareFolder('businesspolicy', 'BusinessPolicy', 'policy.png'),
  bareFolder('esiPolicyMap', 'ESI Policy Map', 'policy.png'),
  bareFolder('photoevidence', 'Photo Evidence', ''),
  {
    ...container('channelAutomation', 'Channel Automation', 'channel-automation.png', ['ordersContainer']),
    displayOrder: 2,
    enabled: false,
  },
  container('ordersContainer', 'Orders', 'orders-container.png', ['orders', 'customers', 'products']),
  folder('orders', 'Orders', 'orders.png'),
  bareFolder('printTemplate', 'Print Templates', 'print-template.png'),
  { ...container('fieldAutomation', 'Field Automation', 'field-automation.png', ['SVRContainer']), displayOrder: 3, enabled: false },
  container('SVRContainer', 'SVR', 'svr-container.png', ['SVR', 'employees', 'customers']),
  folder('SVR', 'Site Visit Reports', 'svr.png'),
  folder('AV', 'Attendance Verification'),
]
