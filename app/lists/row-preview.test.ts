import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { startApp } from 'app/testing/start-app'
import { businessId } from 'core/brxl/testing/new-business'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { renderMarkupText } from 'core/utils/vyx-template'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { expect, test } from 'vitest'
import { createRowFilters } from './row-filters'
import { getPreviewTemplate, rowTemplates } from './row-preview'

const fields: Record<string, FieldDef> = {
  remark: { type: 'text', label: 'Remark' },
  isPaid: { type: 'switch', label: 'Paid' },
  isOpen: { type: 'switch', label: 'Open' },
  days: { type: 'range', label: 'Days', rangeType: 'date' },
  guard: { type: 'docpicker', label: 'Guard', doctypeId: 'employees', textFields: { birthDate: true, state: true } },
  visitors: { type: 'recordset', label: 'Visitors', recordDef: [{ id: 'pin', type: 'password', label: 'Pin' }] },
  rate: { type: 'number', label: 'Rate' },
  rules: { type: 'text', label: 'Rules' },
  secret: { type: 'text', label: 'Secret', visibleExpr: 'isPaid == false' },
  workingHrs: { type: 'number' },
}
const customField = Object.fromEntries(Object.entries(fields).map(([id, field], index) => [id, { ...field, displayOrder: index + 1 }]))

const guard = { id: 7, attributes: { customFields: { birthDate: '1987-11-08T18:30:00.000Z', state: { id: 'GA', label: 'Goa' } } } }
const values = {
  ...{ remark: 'false', isPaid: true, isOpen: false, rate: 0, rules: '{"a":[1]}', secret: 'hidden in the form', workingHrs: 8 },
  ...{ days: { min: '2027-01-04T18:30:00.000Z', max: '2027-01-06T18:30:00.000Z' }, guard: [guard], visitors: [{ pin: '4711' }] },
}

async function rowOf(row: object, doctypeId = 'visits', picker?: string) {
  const folders = {
    [`folders.folder.${businessId}.visits`]: { id: 'visits', label: 'Visits', templateId: 'tracking', enabled: true, customField },
  }
  const { services } = await startApp({ settings: folders })
  const folder = folderService(services, folderRef(doctypeId))
  const shown = { txnDate: '2027-01-04T18:30:00.000Z', createdByUserName: 'Anita', ...row } as Row
  return renderMarkupText(
    picker ? rowTemplates[picker]! : getPreviewTemplate(folder),
    { row: shown },
    { timezone: '+05:30', filters: createRowFilters(folder) },
  )
}

test('a row made from fields shows what the form shows, and nothing that says nothing', async () => {
  expect(await rowOf({ id: 3, name: 'Gate', attributes: { customFields: values } })).toBe(
    '05 Jan 2027 Anita [3] Gate Remark: false Paid: Yes Days: 05 Jan – 07 Jan 2027 Guard: 09-11-1987/Goa Visitors: 1 Working Hrs: 8.00',
  )
})

test('a record without a name is headed by the first record that it picked', async () => {
  const mahesh = { id: 7, attributes: { customFields: { employeeName: 'Mahesh Jadhav' } } }
  const customFields = { employeeId: [mahesh], leaveType: { id: 'SL', label: 'Sick Leave' } }
  expect(await rowOf({ id: 3, attributes: { customFields } }, 'leaves')).toBe('05 Jan 2027 Anita [3] Mahesh Jadhav Leave Type: Sick Leave')
  const contractId = [{ id: 750, type: 'contracts', name: 'Mill' }]
  expect(await rowOf({ id: 3, attributes: { customFields: { contractId, employeeId: [mahesh] } } }, 'attendance')).toBe(
    '05 Jan 2027 Anita [3] Mahesh Jadhav Contract Id: 750 Mill',
  )
})

test('an applicant is headed by his name, not by the work that he asks for', async () => {
  const customFields = { designation: [{ id: 4, name: 'Security Guard' }], applicantName: 'Ramesh Kumar', beltNo: '12' }
  expect(await rowOf({ id: 3, attributes: { customFields } }, 'recruitment')).toBe(
    '05-Jan-2027 [ 3 ] - Ramesh Kumar Designation: Security Guard Belt No: 12',
  )
})

test("a folder's own card has a heading too, and leaves out what is empty, said already or the same everywhere", async () => {
  const mill = [{ id: 4, name: 'Mill' }]
  const contract = { customerId: mill, quotationId: 12, pfDeduct: true, esiDeduct: false }
  expect(await rowOf({ id: 3, attributes: { customFields: contract } }, 'contracts')).toBe('05-Jan-2027 [ 3 ] - Mill Quotation Id: 12')
  expect(await rowOf({ id: 3, name: 'Gate', attributes: { customFields: { customerId: mill } } }, 'contracts')).toBe(
    '05-Jan-2027 [ 3 ] - Gate Customer: Mill',
  )
  const guard = { employeeName: 'Ravi', beltNoPicker: [{ id: 6, attributes: { customFields: { beltNo: 7 } } }] }
  expect(await rowOf({ id: 5, attributes: { customFields: guard } }, 'employees')).toBe('05-Jan-2027 [ 5 ] - Ravi Rec. Belt No: 7')
})

test('a value that only steps change is told first, also where it is the usual one, and a number has a name beside it', async () => {
  const contract = { id: 750, type: 'contracts', attributes: { customFields: { customerId: [{ id: 4, name: 'Mill' }] } } }
  const leave = { leaveType: { id: 'SL', label: 'Sick Leave' }, leaveStatus: { id: 'created', label: 'Created' } }
  expect(await rowOf({ id: 3, name: 'Fever', attributes: { customFields: leave } }, 'leaves')).toBe(
    '05 Jan 2027 Anita [3] Fever Status: Created Leave Type: Sick Leave',
  )
  const contractId = [contract, { id: 751, type: 'contracts', name: 'Pier' }]
  expect(await rowOf({ id: 3, name: 'May', attributes: { customFields: { contractId } } }, 'attendancesheets')).toBe(
    '05 Jan 2027 Anita [3] May Contract Id: 750 Mill, 751 Pier',
  )
})

test('the month of a record is told also where it is the one that new records begin with', async () => {
  const customFields = { month: { id: '01', label: 'Jan' }, year: { id: '2027', label: '2027' } }
  expect(await rowOf({ id: 3, name: 'Mill', attributes: { customFields } }, 'invoices')).toContain('Month: Jan Year: 2027')
  const loan = { month: { id: '12', label: 'Dec' }, year: { id: '2026', label: '2026' } }
  expect(await rowOf({ id: 3, name: 'Ravi', attributes: { customFields: loan } }, 'advance')).toContain('Deduction Start Month: Dec')
})

test('returns are headed by their order, also where they share it, and orders tell their number and supplier', async () => {
  const values = { purchaseType: { id: 'purchaseOrder' }, poNo: 'PO-7', supplier: [{ id: 9, name: 'Uniform House' }] }
  const order = { id: 8, type: 'purchase', attributes: { customFields: values } }
  expect(await rowOf(order, 'purchase', 'partials/tracking-row.html')).toBe('[8] PO-7, Uniform House')
  const back = { purchaseType: { id: 'purchaseReturn', label: 'Purchase Return' }, purchaseOrder: frozen([order]) }
  expect(await rowOf({ id: 3, attributes: { customFields: back } }, 'purchase')).toBe(
    '05 Jan 2027 Anita [3] 8 Uniform House Purchase Type: Purchase Return',
  )
})
