import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { hintOf } from './field-hints'
import { createRecordForm } from './record-form'
import { testFolder } from './testing'

const path = (id: string) => `attributes.customFields.${id}`

function hint(doctypeId: string, field: FieldDef, customFields: object) {
  const form = createRecordForm({ folder: testFolder(doctypeId), context: 'create', row: { attributes: { customFields } } })
  return hintOf(form, field)
}

it.each([
  ['nothing without lines', {}, [], undefined],
  ['the days', {}, [{ monthlyRate: 13000 }], 'The amount is 0.00 until you enter "Working Days" and "Attendance Days".'],
  ['the rate', { workingDays: 26 }, [{ attendanceDays: 20 }], 'The amount is 0.00 until you enter "Monthly Rate".'],
  ['nothing once there is an amount', { workingDays: 26 }, [{ monthlyRate: 13000, attendanceDays: 20 }], undefined],
])('an invoice written by hand says what it lacks: %s', (_name, values, invoiceItems, expected) => {
  expect(hint('invoices', { id: 'invoiceItems', path: path('invoiceItems') }, { ...values, invoiceItems })).toBe(expected)
})

it.each([
  ['contracts', 'contractItems', ['Gate', 'Tower', 'Depot'], 'Choose a site of Mill in place of Tower and Depot.'],
  ['contracts', 'contractItems', ['Gate'], undefined],
  ['quotations', 'quotationItemsWithSSG', ['Tower'], 'Choose a site of Mill in place of Tower.'],
  ['quotations', 'quotationItemsWithoutSSG', ['Tower'], 'Choose a site of Mill in place of Tower.'],
])('%s: %s name sites that the customer does not have: %s', (doctypeId, id, sites, expected) => {
  const customerId = [{ id: 4, name: 'Mill', attributes: { customFields: { locationItems: [{ locationCode: 'Gate' }] } } }]
  const lines = sites.map((site) => ({ locationCode: { id: site } }))
  expect(hint(doctypeId, { id, path: path(id) }, { customerId, [id]: lines })).toBe(expected)
})

it.each([
  ['of a customer with several', [{ gstIn: '27LOTUS' }, { gstIn: '32LOTUS' }], null, 'Choose one. Tax and returns follow it.'],
  ['that is chosen', [{ gstIn: '27LOTUS' }, { gstIn: '32LOTUS' }], { id: '32LOTUS' }, undefined],
  ['of a customer without any', [], null, undefined],
])('an invoice asks for the GSTIN %s', (_name, gstInItems, cgstIn, expected) => {
  const customerId = [{ id: 4, attributes: { customFields: { gstInItems } } }]
  expect(hint('invoices', { id: 'cgstIn', path: path('cgstIn') }, { customerId, cgstIn })).toBe(expected)
})

it.each([
  ['all of them', { basicSalary: 13500, da: 2000, tea: 400, food: 600 }, 'dearness allowance, tea and food, 3,000.00 a month.'],
  ['one', { basicSalary: 13500, da: 2000 }, 'dearness allowance, 2,000.00 a month.'],
  ['none', { basicSalary: 13500, hra: 2000 }, undefined],
])('a quoted rate says which wages it leaves out: %s', (_name, customFields, expected) => {
  const quotationItemsWithSSG = [{ qty: 2, salarystructureGroupId: [{ id: 3, attributes: { customFields } }] }]
  const rate = { id: 'monthlyRate', path: path('quotationItemsWithSSG[0].monthlyRate') }
  expect(hint('quotations', rate, { quotationItemsWithSSG })).toBe(expected && `Not in the rate: ${expected}`)
})

it('a stored quotation says so when its salary or the rate of ESI has changed since', () => {
  const group = { id: 3, attributes: { customFields: { basicSalary: 10_000, bonusPolicy: { id: 'na' } } } }
  const quotationItemsWithSSG = [{ qty: 1, salarystructureGroupId: [group], esiRate: 3.25, totalProductsAmountAfterServiceCharge: 13_580 }]
  const customFields = { quotationType: { id: 'withSSG' }, quotationItemsWithSSG }
  const form = createRecordForm({ folder: testFolder('quotations'), context: 'edit', row: { id: 5, attributes: { customFields } } })
  const lines = { id: 'quotationItemsWithSSG', path: path('quotationItemsWithSSG') }
  expect(hintOf(form, lines)).toBe('Saved with 13,580.00. The salary or the rate of ESI has changed since.')
})

it.each([
  ['without instalments', { advance: 5000, emi: 0 }, 'Nothing is kept back from the pay until you enter this.'],
  ['with them', { advance: 5000, emi: 1000 }, undefined],
  ['without an amount yet', {}, undefined],
])('a loan %s', (_name, customFields, expected) => {
  expect(hint('advance', { id: 'emi', path: path('emi') }, customFields)).toBe(expected)
})

it.each([
  ['employees', 'esiPercentage', 1.75, true],
  ['employees', 'esiPercentage', 0.75, false],
  ['contracts', 'esiEmpPercentage', 4.75, true],
  ['contracts', 'esiEmpPercentage', 3.25, false],
])('%s: %s of %s tells whether the policy counts: %s', (doctypeId, id, percentage, isUsual) => {
  const expected = isUsual ? 'Payslips take the rate of "Business Policy".' : undefined
  expect(hint(doctypeId, { id, path: path(id) }, { [id]: percentage })).toBe(expected)
})

it('a new invoice says that its number comes by itself', () => {
  expect(hint('invoices', { id: 'invoiceNo', path: path('invoiceNo') }, {})).toBe('Comes by itself when this is saved.')
})

it.each([
  ['says so when its contract has changed since', 8, 'Saved with 11,800.00. The contract or a product has changed since.'],
  ['says nothing else', 0, undefined],
])('a stored invoice %s', (_name, serviceChargeRate, expected) => {
  const guard = { id: 3, attributes: { customFields: { taxable: true, gst: { id: 18 } } } }
  const customFields = {
    ...{ month: { id: '08' }, year: { id: '2026' }, workingDays: 30, netPayable: 11_800 },
    contractId: [{ id: 4, attributes: { customFields: { serviceChargeRate } } }],
    invoiceItems: [{ designation: [guard], dailyRate: 1000, attendanceDays: 10 }],
  }
  const form = createRecordForm({ folder: testFolder('invoices'), context: 'edit', row: { id: 5, attributes: { customFields } } })
  const netPayable = { id: 'netPayable', path: path('netPayable') }
  expect(hintOf(form, netPayable)).toBe(expected)
  form.write(path('workingDays'), 31)
  expect(hintOf(form, netPayable)).toBeUndefined()
})

it.each([
  ['taxed since', 'billOfSupply', 18, 'Tax Invoice, once this is saved.'],
  ['taxed no more', 'taxInvoice', 0, 'Bill Of Supply, once this is saved.'],
  ['taxed as before', 'taxInvoice', 18, undefined],
  ['written by hand', undefined, 18, undefined],
])('the type of an invoice that is %s', (_name, type, rate, expected) => {
  const guard = { id: 3, attributes: { customFields: { taxable: true, gst: { id: rate } } } }
  const customFields = {
    ...{ month: { id: '08' }, year: { id: '2026' }, workingDays: 30, invoiceType: type && { id: type } },
    invoiceItems: [{ designation: [guard], dailyRate: 1000, attendanceDays: 10 }],
  }
  const form = createRecordForm({ folder: testFolder('invoices'), context: 'edit', row: { id: 5, attributes: { customFields } } })
  expect(hintOf(form, form.fields.find(({ id }) => id === 'invoiceType')!)).toBe(expected)
})

it.each([
  [
    'without the old one',
    'oldRate',
    { monthlyRate: 23000 },
    'Until you enter this, days before "Applicable From" cost the new rate or are not billed.',
  ],
  ['with it', 'oldRate', { monthlyRate: 23000, oldRate: 21700 }, undefined],
  [
    'by the day',
    'dailyOldRate',
    { dailyRate: 800 },
    'Until you enter this, days before "Applicable From" cost the new rate or are not billed.',
  ],
])('a line of a contract gets a new rate %s', (_name, id, line, expected) => {
  const row = { id: 5, attributes: { customFields: { contractItems: [{ monthlyRate: 21700, dailyRate: 700 }] } } }
  const form = createRecordForm({ folder: testFolder('contracts'), context: 'edit', row })
  const oldRate = { id, path: path(`contractItems[0].${id}`) }
  expect(hintOf(form, oldRate)).toBeUndefined()
  form.write(path('contractItems'), [line, { monthlyRate: 15500, from: '2027-03-31T18:30:00.000Z' }])
  expect(hintOf(form, oldRate)).toBe(expected)
  expect(hintOf(form, { id, path: path(`contractItems[1].${id}`) })).toBeUndefined()
})

it.each([
  ['contracts', 'serviceChargeRate', 8, 10, 'invoiced'],
  ['contracts', 'contractItems[0].salarystructureGroupId', [{ id: 3 }], [{ id: 4 }], 'paid'],
  ['salarystructuregroups', 'basicSalary', 12000, 13000, 'paid'],
])('%s: a new %s says that it counts for earlier months, too', (doctypeId, id, before, after, done) => {
  const customFields = id.includes('[') ? { contractItems: [{ salarystructureGroupId: before }] } : { [id]: before }
  const form = createRecordForm({ folder: testFolder(doctypeId), context: 'edit', row: { id: 5, attributes: { customFields } } })
  const field = { id: id.replace(/.*\./, ''), path: path(id) }
  expect(hintOf(form, field)).toBeUndefined()
  form.write(path(id), after)
  expect(hintOf(form, field)).toBe(`It also counts for months before that are not ${done} yet.`)
})

it('a corrected opening stock says that the stock in hand stays', () => {
  const row = { id: 5, attributes: { customFields: { openingStock: 10, stockInHand: 7, rowCreated: true } } }
  const form = createRecordForm({ folder: testFolder('products'), context: 'edit', row })
  const openingStock = { id: 'openingStock', path: path('openingStock') }
  expect(hintOf(form, openingStock)).toBeUndefined()
  form.write(path('openingStock'), 50)
  expect(hintOf(form, openingStock)).toBe('Stock In Hand stays as it is.')
})

it('a taxable product says that it needs a rate of GST', () => {
  const gst = { id: 'gst', path: path('gst') }
  expect(hint('products', gst, { taxable: true })).toBe('Invoices add no GST until you choose one.')
  expect(hint('products', gst, { taxable: true, gst: { id: 0 } })).toBeUndefined()
})

const gate = { locationItems: [{ locationCode: 'Gate' }] }

it.each([
  ['no customer', 'locationCode', undefined, 'Pick the "Customer" of the contract first.'],
  ['a customer without sites', 'locationCode', {}, 'Add "Locations" to Mill first.'],
  ['a customer with a site', 'locationCode', gate, undefined],
  ['a site without shifts', 'shiftCode', gate, 'Add "Shifts" for Gate to Mill first.'],
  ['a site with a shift', 'shiftCode', { ...gate, shiftItems: [{ locationCode: { id: 'Gate' }, shiftCode: 'E' }] }, undefined],
])('a line of a contract says why it has nothing to choose: %s', (_name, id, customer, expected) => {
  const customerId = customer && [{ id: 3, name: 'Mill', attributes: { customFields: customer } }]
  const field = { id, path: path(`contractItems[0].${id}`) }
  expect(hint('contracts', field, { customerId, contractItems: [{ locationCode: { id: 'Gate' } }] })).toBe(expected)
})

it.each([
  ['meena', 'abc', 'The Password needs at least 6 characters.'],
  ['meena', 'gate-7', 'Yes, once this is saved.'],
  ['', 'gate-7', 'Set a Login Name and a Password.'],
])('a new colleague reads whether she can sign in: "%s" with "%s"', (name, password, expected) => {
  const row = { name, attributes: { customFields: { password } } }
  const form = createRecordForm({ folder: testFolder('employees'), context: 'create', row })
  expect(hintOf(form, { id: 'allowLogin', path: path('allowLogin') })).toBe(expected)
})

it('who may not give logins reads so of a guard whom she has hired', () => {
  const fields = [{ id: 'groups', path: path('groups'), readonly: true }]
  const form = createRecordForm({ fields, record: { id: 7, attributes: { customFields: { groups: ['team', 'guards'] } } } })
  Object.assign(form, { folder: testFolder('employees') })
  expect(hintOf(form, { id: 'allowLogin', path: path('allowLogin') })).toBe('Only an administrator can give somebody a login later.')
})

it.each([
  ['he has left', '2024-01-31T18:30:00.000Z', 'Clear the Login Name to end the login.'],
  ['he will leave', '9999-01-31T18:30:00.000Z', undefined],
  ['he stays', null, undefined],
])('Allow Login of somebody, when %s', (_name, dateOfLeaving, expected) => {
  expect(hint('employees', { id: 'allowLogin', path: path('allowLogin') }, { allowLogin: true, dateOfLeaving })).toBe(expected)
})

it.each([
  ['an administrator', false, 'Tick "Guards" for the roster, "Admin" for whoever plans, pays and invoices.'],
  ['who may not change groups', true, 'Only an administrator can add groups, such as "Guards" for the roster.'],
])('the groups of a new colleague say what they are for: to %s', (_name, readonly, expected) => {
  expect(hint('employees', { id: 'groups', path: path('groups'), readonly }, { groups: ['team'] })).toBe(expected)
})

it('a form for several records says nothing of what each of them lacks', () => {
  const form = createRecordForm({ folder: testFolder('employees'), context: 'edit', row: { id: [7, 8], attributes: { customFields: {} } } })
  expect(['groups', 'allowLogin'].map((id) => hintOf(form, { id, path: path(id) }))).toEqual([undefined, undefined])
})

it.each([
  ['of several', ['27A', '30A'], 'Choose one. Tax and returns follow it.'],
  ['but not the only one', ['27A'], undefined],
])('a form for several invoices asks for the GSTIN of the customer whom they are given, %s', (_name, gstIns, expected) => {
  const form = createRecordForm({ folder: testFolder('invoices'), context: 'edit', row: { id: [7, 8], attributes: { customFields: {} } } })
  const cgstIn = { id: 'cgstIn', path: path('cgstIn') }
  expect(hintOf(form, cgstIn)).toBeUndefined()
  form.write(path('customerId'), [{ id: 4, attributes: { customFields: { gstInItems: gstIns.map((gstIn) => ({ gstIn })) } } }])
  expect(hintOf(form, cgstIn)).toBe(expected)
})

const open = 'Without a rule everybody may run this step.'
const closed = 'Administrators may not run this step unless the rule names their group "admin".'

it.each([
  ['View', { id: 'view', system: true, permissions: '' }, open],
  ['a step with conditions alone', { id: 'approve', conditions: 'state == "asked"' }, open],
  ['a step of the firm', { id: 'approve' }, undefined],
  ['"List"', { id: 'list', system: true, check: true }, undefined],
  ['"Upload Data"', { id: 'uploadData', system: true }, 'Without a rule nobody may run this step.'],
  ['a step for accountants', { id: 'view', system: true, permissions: 'envGroups contains "accounts"' }, closed],
  [
    'one for administrators too',
    { id: 'view', system: true, permissions: 'envGroups contains "admin" or envGroups contains "hr"' },
    undefined,
  ],
  ['one for all but guards', { id: 'view', system: true, permissions: 'not(envGroups contains "guards")' }, undefined],
])('an administrator reads who may run a step: %s', (_name, record, expected) => {
  expect(hintOf(createRecordForm({ fields: [], record }), { id: 'permissionsEditor' })).toBe(expected)
})
