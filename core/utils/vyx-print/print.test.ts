import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { describe, expect, it, vi } from 'vitest'
import { type PrintChoices, type PrintedRecord, printedRecord, renderPrint } from '.'

const site = (locationCode: string, city: string, more = {}) => ({
  locationCode,
  city,
  address1: `${locationCode} Road`,
  zipcode: '4',
  ...more,
})
const guard = {
  id: 1,
  type: 'products',
  name: 'Guard',
  attributes: { customFields: { productCategory: { id: 'manPower', label: 'Man Power' } } },
}
const gunman = { ...guard, id: 2, name: 'Gunman' }

const customer = {
  id: 9,
  type: 'partners',
  name: 'Mill',
  attributes: {
    customFields: {
      locationItems: [site('gate', 'St. Thomas Mount'), site('yard', 'Goa'), site('dock', 'Goa', { headOffice: true })],
      gstInItems: [
        { gstIn: '33M', locationCode: ['gate'] },
        { gstIn: '30M', locationCode: ['yard', 'dock'] },
      ],
    },
  },
}

const line = (product: object, locationCode: string, amount: number) => ({
  ...{ designation: [product], locationCode: { id: locationCode, name: locationCode }, sacCode: '998525' },
  ...{ qty: 1, monthlyRate: 1000, amount, serviceCharge: amount / 10, gstAmt: amount / 5, totalPayable: amount * 1.3 },
})

const fields: FieldDef[] = [
  { id: 'month', type: 'select' },
  { id: 'cgstIn', type: 'select' },
  { id: 'cBillingState', type: 'select' },
  { id: 'customerId', type: 'docpicker' },
  {
    id: 'invoiceItems',
    type: 'recordset',
    recordDef: [
      { id: 'locationCode', type: 'select' },
      { id: 'designation', type: 'docpicker' },
    ],
  },
]

const invoice: PrintedRecord = {
  id: 41,
  type: 'invoices',
  txnDate: '2026-08-31T18:30:00.000Z',
  attributes: {
    customFields: {
      month: { id: '08', label: 'August' },
      cgstIn: { id: '33M' },
      customerId: [customer],
      invoiceItems: [line(guard, 'gate', 1000), line(guard, 'yard', 2000), line(gunman, 'yard', 1000)],
      ...{ totalProductsAmount: 4000, gstAmt: 800, cgstAmt: 400, sgstAmt: 400, igstAmt: 0, netPayable: 5200 },
    },
  },
}

const printed = (choices?: PrintChoices, record = invoice): Record<string, any> => valuesOf(printedRecord(fields, record, choices))

describe('a printed invoice', () => {
  it('has the ids of its options, the billed site and what its lines share', () => {
    expect(printed()).toMatchObject({
      ...{ month: '08', cgstIn: '33M', sacCode: '998525', serviceName: 'Man Power', itemizeByLocationCode: true },
      customerId: [{ name: 'Mill', city: 'St. Thomas Mount', address1: 'gate Road', attributes: { customFields: { gstIn: '33M' } } }],
    })
    expect(printed({ customerLocation: 1 }).customerId[0]).toMatchObject({
      address1: 'yard Road',
      attributes: { customFields: { gstIn: '33M' } },
    })
    const { cgstIn: _, ...without } = valuesOf(invoice)
    expect(printed({}, { ...invoice, attributes: { customFields: without } }).customerId[0].address1).toBe('dock Road')
    expect(valuesOf(invoice).customerId).toEqual([customer])
  })

  it.each([
    ['of a GSTIN for the whole state', { cgstIn: { id: '30M' }, cBillingState: { id: 'Goa' } }, 'Panaji Road'],
    ['in the state that is billed', { cgstIn: null, cBillingState: { id: 'Goa' } }, 'Panaji Road'],
    ['of the head office where no site is in that state', { cgstIn: null, cBillingState: { id: 'Kerala' } }, 'Pune Road'],
  ])('has the address %s', (_name, billed, address1) => {
    const locationItems = [
      site('Pune', 'Pune', { state: { id: 'Maharashtra' }, headOffice: true }),
      site('Panaji', 'Panaji', { state: { id: 'Goa' } }),
    ]
    const gstInItems = [
      { gstIn: '27M', state: { id: 'Maharashtra' } },
      { gstIn: '30M', state: { id: 'Goa' } },
    ]
    const customerId = [{ ...customer, attributes: { customFields: { locationItems, gstInItems } } }]
    const record = { ...invoice, attributes: { customFields: { ...valuesOf(invoice), ...billed, customerId } } }
    expect(printed({}, record).customerId[0].address1).toBe(address1)
  })

  it('is narrowed to cities, sites or designations by the amounts of its lines', () => {
    const mount = printed({ city: { 'St. Thomas Mount': true, Goa: false } })
    expect(mount.invoiceItems).toHaveLength(1)
    expect(mount).toMatchObject({ totalProductsAmount: 1000, gstAmt: 200, cgstAmt: 100, sgstAmt: 100, igstAmt: 0, netPayable: 1300 })
    const ofYard = { totalProductsAmount: 3000, netPayable: 3900, itemizeByLocationCode: true }
    expect(printed({ location: { yard: true } })).toMatchObject(ofYard)
    expect(printed({ designation: { 2: true } })).toMatchObject({ totalProductsAmount: 1000 })
    expect(printed({ location: { yard: false } })).toMatchObject({ totalProductsAmount: 4000, netPayable: 5200 })
  })

  it('adds up its lines by designation and rate in a summary', () => {
    const { invoiceItems, itemizeByLocationCode } = printed({ summaryReport: true })
    expect(invoiceItems.map(({ qty, amount, locationCode }: any) => [qty, amount, locationCode])).toEqual([
      [2, 3000, undefined],
      [1, 1000, undefined],
    ])
    expect(itemizeByLocationCode).toBe(false)
  })
})

it('a payslip of one contract has the figures of its line alone', () => {
  const columns: FieldDef[] = [
    { id: 'basicSalary', type: 'number' },
    { id: 'advance', type: 'number' },
  ]
  const items = [
    { basicSalary: 100, locationCode: 'gate' },
    { basicSalary: 200, locationCode: 'yard', customerId: [customer] },
  ]
  const payslip = { id: 1, type: 'payslips', attributes: { customFields: { basicSalary: 300, advance: 50, contractSalaryItems: items } } }
  const { customFields } = printedRecord(columns, payslip, { contractSalaryItemIdx: 1 }).attributes!
  expect(customFields).toMatchObject({
    basicSalary: 200,
    advance: 0,
    locationCode: 'yard',
    customerId: [{ id: 9 }],
    contractSalaryItems: items,
  })
})

it('a quotation names the rate of state insurance by which each of its lines was priced', () => {
  const quotationItemsWithSSG = [{ esiRate: 3.25, esiCharges: 416 }, { esiCharges: 608 }]
  const quotation = { id: 3, type: 'quotations', attributes: { customFields: { quotationItemsWithSSG } } }
  const printed = valuesOf(printedRecord([], quotation)).quotationItemsWithSSG
  expect(printed).toMatchObject([{ esiRate: 3.25 }, { esiRate: 4.75 }])
})

it('each record is rendered with its own branch and layout', () => {
  const profile = {
    name: 'North Gate',
    logo: [7],
    locationItems: [
      { locationCode: 'pune', city: 'Pune', telephone: '020' },
      { locationCode: 'delhi', city: 'Delhi' },
    ],
    gstInItems: [{ gstIn: '27N', locationCode: ['pune'] }],
  }
  const layout =
    '{{ row.id }} {{ env.businessName }} {{ businessRow.city }} {{ businessRow.phone }} {{ businessRow.attributes.customFields.gstIn }} {{ env.webServerBaseUrl }}{{ businessRow.attributes.customFields.logo[0].id }}'
  const frame = { layout, profile: Object.freeze(profile), env: { businessName: 'Other', webServerBaseUrl: '/media/' } }
  const text = (customFields: Record<string, unknown>) => renderPrint({ id: 1, attributes: { customFields } }, frame).replace(/\s+/g, ' ')
  expect([{}, { businessLocationId: 'delhi' }, { busLocIdx: 0 }, { busLocIdx: 'delhi' }].map(text)).toEqual([
    '1 North Gate Pune 020 27N /media/7',
    '1 North Gate Delhi /media/7',
    '1 North Gate Pune 020 27N /media/7',
    '1 North Gate Delhi /media/7',
  ])
  expect(text({ printPreviewTemplate: 'Own {{ row.id }}' })).toBe('Own 1')
})

it.each([
  ['which names it', 'goa', '30GOA'],
  ['of its state, which names none', 'pune', '27ALL'],
  ['of no other state', 'surat', ''],
])('a branch prints the GSTIN %s', (_name, businessLocationId, gstIn) => {
  const locationItems = [
    { locationCode: 'pune', state: 'Maharashtra' },
    { locationCode: 'goa', state: 'Goa' },
    { locationCode: 'surat', state: 'Gujarat' },
  ]
  const gstInItems = [
    { gstIn: '30ALL', state: 'Goa' },
    { gstIn: '27ALL', state: 'Maharashtra' },
    { gstIn: '30GOA', state: 'Goa', locationCode: ['goa'] },
  ]
  const frame = { layout: '{{ businessRow.attributes.customFields.gstIn }}', profile: { locationItems, gstInItems }, env: {} }
  expect(renderPrint({ id: 1, attributes: { customFields: { businessLocationId } } }, frame)).toBe(gstIn)
})

it('an invoice that is not complete says what it lacks', () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const frame = { layout: '<% var customer = row.attributes.customFields.customerId[0] %>{{ customer.name }}', profile: {}, env: {} }
  const text = (customFields: Record<string, unknown>) => renderPrint({ id: 1, type: 'invoices', attributes: { customFields } }, frame)
  expect(text({ customerId: [customer] })).toBe('Mill')
  expect(() => text({})).toThrow(/^It has no customer\.$/)
})

it('a record without a layout is no white sheet', () => {
  const print = (layout: string, printPreviewTemplate?: string) =>
    renderPrint({ id: 1, attributes: { customFields: { printPreviewTemplate } } }, { layout, profile: {}, env: {} })
  expect(() => print('')).toThrow('There is no layout.')
  expect(print('', 'Own')).toBe('Own')
  expect(print('<table></table>')).toBe('<table></table>')
})
