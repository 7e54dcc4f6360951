import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import { openForm, picked } from 'core/brxl/testing/open-form'
import { printContext } from 'core/brxl/testing/sample-records'
import { vyxTemplate } from 'core/utils/vyx-template'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { describe, expect, it, vi } from 'vitest'
import { gstr1 } from './config/gstr'
import { invoiceTempl } from './config/invoiceTempl'

type Values = Record<string, any>

/** A business with an office in each of two states. */
const args = structuredClone(newBusinessArgs())
const { resources } = args.bsettings as { resources: Values }
resources.profile[businessId].profile = {
  name: 'North Gate',
  state: 'Delhi',
  locationItems: [{ locationCode: 'pune', state: 'Maharashtra' }, { locationCode: 'goa', state: 'Goa' }, { locationCode: 'depot' }],
}
frozen(args.bsettings)

const guard = picked({ taxable: true, gst: { id: 18 }, totalTaxes: 0, sacCode: '998525' }, { name: 'Security Guard' })
const customer = picked({
  gstInItems: [{ gstIn: '27A', state: { id: 'Maharashtra' } }],
  locationItems: [{ locationCode: 'gate' }, { locationCode: 'yard' }],
})

const month = (text: string) => ({ month: { id: text.slice(5) }, year: { id: text.slice(0, 4) } })

/** One guard at 13000 a month, there for 20 of 26 days, with a contract that was picked just now. */
const invoice = (values: Values = {}, line: Values = {}): Values => ({
  ...month('2017-07'),
  workingDays: 26,
  customerId: customer,
  contractId: picked({ serviceChargeRate: 5 }),
  cgstIn: { id: '27A' },
  cBillingState: { id: 'Maharashtra' },
  businessLocationId: { id: 'pune' },
  invoiceItems: [{ designation: guard, qty: 1, monthlyRate: 13000, workingHrs: 8, attendanceDays: 20, ...line }],
  ...values,
})

const computed = (values: Values): Values => openForm('invoices', values, {}, args).values

describe('an invoice totals', () => {
  it.each<[string, Values, Values]>([
    ['GST in the same state', {}, { netPayable: 12390, gstAmt: 1890, cgstAmt: 945, sgstAmt: 945, igstAmt: 0 }],
    ['GST from another state', { businessLocationId: { id: 'goa' } }, { netPayable: 12390, cgstAmt: 0, sgstAmt: 0, igstAmt: 1890 }],
    ['GST from an unknown location', { businessLocationId: null }, { state: { id: 'Delhi' }, igstAmt: 1890 }],
    ['GST from a location without a state', { businessLocationId: { id: 'depot' } }, { state: { id: 'Delhi' }, igstAmt: 1890 }],
    ['GST without a customer', { customerId: [] }, { gstAmt: 1890, cgstAmt: 0, sgstAmt: 0, igstAmt: 0 }],
    ['service tax', month('2017-05'), { netPayable: 12075, serviceTax: 1470, swachhBharatCess: 52.5, kkCess: 52.5, gstAmt: 0 }],
    [
      'service tax that the customer pays himself',
      { ...month('2017-05'), contractId: picked({ serviceChargeRate: 5, serviceTaxToBePaidByCustomer: { id: 'yes' } }) },
      { netPayable: 10500, invoiceAmount: 12075 },
    ],
    ['nothing without lines', { invoiceItems: [] }, { netPayable: 0, invoiceAmount: 0 }],
  ])('%s', (_name, values, totals) => {
    expect(computed(invoice(values))).toMatchObject(totals)
  })
})

describe('a new invoice knows its parties', () => {
  const [mumbai, pune, panaji] = [
    ['Mumbai', 'Maharashtra'],
    ['Pune', 'Maharashtra'],
    ['Panaji', 'Goa'],
  ].map(([locationCode, state]) => ({ locationCode, state: { id: state }, gstIn: `${state} 1` }))
  const own = { state: { id: 'Maharashtra' } }
  const line = { designation: guard, monthlyRate: 13000, attendanceDays: 20 }

  it.each<[string, Values, Values, unknown[]]>([
    [
      'his only GSTIN, state and site',
      { locationItems: [mumbai], gstInItems: [mumbai] },
      {},
      ['Maharashtra 1', 'Maharashtra', 'Mumbai', 0],
    ],
    ['one state with two sites', { locationItems: [mumbai, pune] }, {}, [undefined, 'Maharashtra', undefined, 0]],
    ['no state where his sites lie in several', { locationItems: [mumbai, panaji] }, {}, [undefined, undefined, undefined, 1800]],
    [
      'the chosen one of them',
      { locationItems: [mumbai, panaji] },
      { cBillingState: { id: 'Maharashtra' } },
      [undefined, 'Maharashtra', undefined, 0],
    ],
    ['another state', { gstInItems: [panaji] }, {}, ['Goa 1', 'Goa', undefined, 1800]],
    ['a chosen GSTIN', { gstInItems: [mumbai, panaji] }, { cgstIn: { id: 'Goa 1' } }, ['Goa 1', 'Goa', undefined, 1800]],
    ['nothing where he has to choose', { gstInItems: [mumbai, panaji] }, {}, [undefined, undefined, undefined, 1800]],
    [
      'another customer than before',
      { gstInItems: [mumbai] },
      { cgstIn: { id: 'Goa 1' }, cBillingState: { id: 'Goa' } },
      ['Maharashtra 1', 'Maharashtra', undefined, 0],
    ],
    ['the state of the business', {}, {}, [undefined, 'Maharashtra', undefined, 0]],
  ])('%s', (_name, partner, chosen, expected) => {
    const parties = { contractId: [], cgstIn: null, cBillingState: null, ...chosen, customerId: picked(partner), state: own.state }
    const customFields = invoice({ ...parties, invoiceItems: [{ ...line }] })
    const { cgstIn, cBillingState, invoiceItems, igstAmt } = openForm(
      'invoices',
      customFields,
      { row: { attributes: { customFields } } },
      args,
    ).values as Values
    expect([cgstIn?.id, cBillingState?.id, invoiceItems[0].locationCode?.id, igstAmt]).toEqual(expected)
  })

  it.each([
    ['his only one', [mumbai], 'Mumbai'],
    ['none of several', [pune, panaji], undefined],
    ['the one that is his, too', [panaji, { locationCode: 'Dock' }], 'Dock'],
  ])('in place of a site of the customer before: %s', (_name, locationItems, site) => {
    const invoiceItems = [{ ...line, locationCode: { id: 'Dock' } }]
    const customFields = invoice({ customerId: picked({ locationItems }), invoiceItems })
    openForm('invoices', customFields, { row: { attributes: { customFields } } }, args)
    expect(customFields.invoiceItems[0].locationCode?.id).toBe(site)
  })

  it('and a stored one keeps them', () => {
    const stored = { cgstIn: null, cBillingState: null, customerId: picked({ locationItems: [mumbai], gstInItems: [mumbai] }) }
    expect(computed(invoice(stored))).toMatchObject({ cgstIn: null, cBillingState: null })
  })
})

describe('an invoice line', () => {
  it.each<[string, number, Values, Values]>([
    [
      'with overtime',
      30,
      { monthlyRate: 600, attendanceDays: 28, overtimeHrs: 16, overtimeAmt: 0, overtimeRate: 2.5 },
      { dailyRate: 20, overtimeAmt: 600, totalDays: 30, attendanceAmount: 560, overtimeAmount: 40, amount: 600 },
    ],
    ['with a daily rate', 26, { monthlyRate: 0, dailyRate: 30 }, { monthlyRate: 780 }],
    ['without working days', 0, { overtimeAmt: 500 }, { monthlyRate: 13000, dailyRate: 0, overtimeRate: 0, totalDays: 20, amount: 0 }],
    ['without working days, rates entered', 0, { dailyRate: 500 }, { monthlyRate: 13000, dailyRate: 500, amount: 10000 }],
    ['without working hours', 26, { workingHrs: null, overtimeHrs: 4, overtimeAmt: 500 }, { overtimeRate: 0, totalDays: 20 }],
    ['that is not taxable', 26, { designation: picked({ taxable: false, gst: { id: 18 }, totalTaxes: 2 }) }, { gst: 0, otherTaxes: 0 }],
  ])('%s', (_name, workingDays, line, figures) => {
    const { invoiceItems, ...totals } = computed(invoice({ workingDays }, line))
    expect(invoiceItems[0]).toMatchObject(figures)
    const numbers = [...Object.values(invoiceItems[0]), ...Object.values(totals)].filter((value) => typeof value === 'number')
    expect(numbers.every(Number.isFinite)).toBe(true)
  })
})

it('takes what the contract expects once, without items that were re-rated', () => {
  const contractItems = [
    { qty: 2, workingHrs: 12 },
    { qty: 1, oldRate: 9000 },
    { qty: 1, dailyOldRate: 300 },
  ]
  const expecting = { expectedAttendance: true, useWorkingDays: true, contractId: picked({ contractItems }), invContractItems: null }
  const values = computed(invoice(expecting))
  const [item] = values.invContractItems
  expect(values.invContractItems).toHaveLength(1)
  expect(item).toMatchObject({ workingHrs: 12, expectedUnitDays: 26, expectedAttendanceDays: 52, expectedOvertimeHrs: 0 })
  expect(contractItems[0]).toEqual({ qty: 2, workingHrs: 12 })
  computed(values)
  expect(values.invContractItems[0]).toBe(item)
  expect(computed(invoice({ contractId: picked({ contractItems }) })).invContractItems).toEqual([])
})

it('offers what customer and business have', () => {
  const { field } = openForm('invoices', invoice(), { editIdx: 0 }, args)
  const offered = (path: string) => ((field(path).source?.data ?? []) as { id: string }[]).map(({ id }) => id)
  expect(offered('cgstIn')).toEqual(['27A'])
  expect(offered('cBillingState')).toEqual(['Maharashtra'])
  expect(offered('businessLocationId')).toEqual(['pune', 'goa', 'depot'])
  expect(offered('invoiceItems.locationCode')).toEqual(['gate', 'yard'])
})

it('offers the GSTINs of its customer also under a contract of another one, and before he is known those of the contract', () => {
  const contractId = picked({ gstInItems: [], customerId: picked({ gstInItems: [{ gstIn: '30B' }] }, { id: 2 }) })
  const offered = (values: Values) => openForm('invoices', invoice({ contractId, ...values }), {}, args).field('cgstIn').source?.data
  expect(offered({})).toEqual([{ id: '27A', name: '27A' }])
  expect(offered({ customerId: [] })).toEqual([{ id: '30B', name: '30B' }])
})

it('offers the states of his sites for a customer without a GSTIN, each once', () => {
  const sites = [
    ['a', 'Maharashtra'],
    ['b', 'Maharashtra'],
    ['c', 'Goa'],
    ['d', undefined],
  ].map(([locationCode, state]) => ({ locationCode, state: state && { id: state } }))
  const { field } = openForm('invoices', invoice({ cgstIn: null, customerId: picked({ locationItems: sites }) }), {}, args)
  expect(field('cBillingState').source?.data).toEqual([
    { id: 'Maharashtra', name: 'Maharashtra' },
    { id: 'Goa', name: 'Goa' },
  ])
})

it.each([
  ['2017-06', ['serviceTaxToBePaidByCustomer', 'serviceTax', 'kkCess']],
  ['2017-07', ['gstAmt', 'igstAmt', 'invoiceItems.gst']],
])('shows the taxes of %s', (period, shown) => {
  const { field } = openForm('invoices', invoice(month(period)), {}, args)
  const taxes = ['serviceTaxToBePaidByCustomer', 'serviceTax', 'kkCess', 'gstAmt', 'igstAmt', 'invoiceItems.gst']
  expect(taxes.filter((id) => field(id).visible)).toEqual(shown)
})

describe('the printed invoice', () => {
  const line = { designation: [{ name: 'Night & Day' }], qty: 1, totalDays: 20, monthlyRate: 13000, amount: 10000, totalPayable: 12390 }
  const fields = (values: Values) => ({ month: '07', year: '2017', customerId: [{ name: 'Mill' }], invoiceItems: [line], ...values })
  const printed = (values: Values, template = invoiceTempl()) => {
    const row = { txnDate: '2017-07-04T18:30:00.000Z', attributes: { customFields: fields(values) } }
    const page = vyxTemplate.processTemplate(template, { ...printContext, row }, { html: true })
    return page.replace(/<[^>]+>/g, '|').replace(/[|\s]+/g, '|')
  }
  const taxed = (rates: Values) => ({ invoiceItems: [{ ...line, ...rates }] })

  it.each<[string, Values, string[], string[]]>([
    ['two taxes', { ...taxed({ cgst: 9, sgst: 9, igst: 0 }), cgstAmt: 945 }, ['|CGST|SGST|', '|9.00%|9.00%|'], ['|IGST|']],
    ['one tax', taxed({ cgst: 0, sgst: 0, igst: 18 }), ['|IGST|', '|18.00%|', 'Reverse'], ['|CGST|SGST|']],
    [
      'service tax',
      { month: '06', serviceTaxToBePaidByCustomer: 'yes' },
      ['|Service|Tax|@|14%|', 'to|be|deposited|by|Mill|'],
      ['GSTIN', 'SAC', 'IGST', 'Reverse'],
    ],
    ['no tax that the customer owes himself', { cgstAmt: 945, igstAmt: 1890 }, ['Reverse|Charges|:|0.00|'], []],
    ['the tax that he owes himself', { igstAmt: 1890, serviceTaxToBePaidByCustomer: 'yes' }, ['Reverse|Charges|:|1890.00|'], []],
    ['no service charge rate', {}, ['|Service|Charge|@|:|'], ['Sub|Total|:|Service|Charge|@0']],
    ['a service charge rate of 0', { serviceChargeRate: 0 }, ['|Service|Charge|@0.00%|on|Sub|Total|:|'], []],
    ['what was typed, as text', taxed({ description: '<b>Night & Day</b>' }), ['&lt;b&gt;Night|&amp;|Day&lt;/b&gt;'], []],
    ['no amount in words for nothing', { netPayable: 0 }, ['|Total|Bill|Amount|0.00|'], ['RUPEES']],
  ])('%s', (_name, values, shown, hidden) => {
    const page = printed(values)
    for (const text of shown) expect(page).toContain(text)
    for (const text of hidden) expect(page).not.toContain(text)
  })

  it.each([
    ['a customer', { customerId: [] }],
    ['description and designation', taxed({ designation: [] })],
  ])('is refused without %s', (_name, values) => {
    vi.spyOn(console, 'log').mockReturnValue()
    expect(() => printed(values)).toThrow('record that is missing')
  })
})

it('each section of the GST return shows its heading and columns, also without rows', () => {
  const { exprBag } = gstr1()
  expect(Object.keys(exprBag)).toHaveLength(19)
  for (const [id, section] of Object.entries(exprBag) as [string, Values][]) {
    const show = (rows: unknown[][], header = section.header) =>
      vyxTemplate.processLodashTemplate(section[`${id}Lodash`], { gstr1: { [id]: { header, rows } } }, { html: true })
    const titles = section.header.flatMap((column: object) => Object.values(column))
    expect(show([])).toContain(`Summary for ${id.toUpperCase()}`)
    expect([...show([]).matchAll(/<th>(.*?)<\/th>/g)].map(([, title]) => title)).toEqual(titles)
    expect(show([['27A', 1180]])).toContain('<td>27A</td><td>1180</td>')
    expect(show([], ['plain'])).toContain('<th></th>')
  }
})
