import { createBusinessDoctypes } from 'app/data/business-doctypes'
import { folderRef } from 'app/data/folder-ref'
import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, it } from 'vitest'
import { createRecordForm, type RecordForm } from './record-form'

const field = (id: string) => `attributes.customFields.${id}`
const place = (locationCode: string, state: string) => ({ locationCode, state: { id: state }, gstIn: `${state} ${locationCode}` })
const customer = (id: number, ...places: object[]) => [
  { id, name: `Customer ${id}`, attributes: { customFields: { locationItems: places, gstInItems: places } } },
]

const [mill, port, bank] = [
  customer(1, place('Mill', 'Goa'), place('Yard', 'Kerala')),
  customer(2, place('Port', 'Kerala')),
  customer(3, place('North', 'Goa'), place('South', 'Kerala')),
]
const guard = [{ id: 9, attributes: { customFields: { taxable: true, gst: { id: 18 }, totalTaxes: 0 } } }]
const line = (site: string) => ({ designation: guard, dailyRate: 100, attendanceDays: 10, locationCode: { id: site, name: site } })
const stored = (values: object = {}) => ({
  id: 5,
  name: 'August',
  attributes: {
    customFields: {
      month: { id: '08' },
      year: { id: '2026' },
      workingDays: 26,
      customerId: mill,
      cgstIn: { id: 'Goa Mill', name: 'Goa Mill' },
      cBillingState: { id: 'Goa', name: 'Goa' },
      businessLocationId: { id: 'Office' },
      invoiceItems: [line('Mill'), line('Yard')],
      ...values,
    },
  },
})

/** The firm itself is in Goa. */
const args = structuredClone(newBusinessArgs())
const { resources } = args.bsettings as { resources: any }
resources.profile[businessId].profile.state = 'Goa'
const folder = { ref: folderRef('invoices'), doctypes: createBusinessDoctypes()(frozen(args)) }
const openInvoice = (values?: object) => createRecordForm({ folder, context: 'edit', row: stored(values) })

function billed(form: RecordForm) {
  form.recalculate()
  const { cgstIn, cBillingState, invoiceItems, cgstAmt, igstAmt } = valuesOf<any>(form.record)
  return [idOf(cgstIn), idOf(cBillingState), invoiceItems.map((each: any) => idOf(each.locationCode)), cgstAmt, igstAmt]
}

it('a stored invoice follows its customer, with GSTIN, state, sites and tax, and finds everything as it was on the way back', () => {
  const form = openInvoice()
  const before = billed(form)
  expect(before).toEqual(['Goa Mill', 'Goa', ['Mill', 'Yard'], 180, 0])
  form.write(field('customerId'), port)
  expect(billed(form)).toEqual(['Kerala Port', 'Kerala', ['Port', 'Port'], 0, 360])
  form.write(field('customerId'), bank)
  expect(billed(form)).toMatchObject([undefined, 'Kerala', [undefined, undefined], 0, 360])
  form.write(field('cgstIn'), { id: 'Goa North' })
  expect(billed(form)).toMatchObject(['Goa North', 'Goa', [undefined, undefined], 180, 0])
  form.write(field('customerId'), mill)
  expect(billed(form)).toEqual(before)
})

it.each([
  ['Customer 1', ['Customer 2', 'Customer 1']],
  ['August', ['August', 'August']],
])('"%s" is called after the next customer only where it was called after the first', (name, expected) => {
  const form = createRecordForm({ folder, context: 'edit', row: { ...stored(), name } })
  form.recalculate()
  const names = [port, mill].map((customer) => {
    form.write(field('customerId'), customer)
    form.recalculate()
    return form.value('name')
  })
  expect(names).toEqual(expected)
})

it('the state follows another GSTIN of the same customer, and the sites stay', () => {
  const form = openInvoice()
  form.write(field('cgstIn'), { id: 'Kerala Yard' })
  expect(billed(form)).toEqual(['Kerala Yard', 'Kerala', ['Mill', 'Yard'], 0, 360])
})

it('another number changes nothing in an invoice that was billed without a state', () => {
  const form = openInvoice({ cBillingState: null, invoiceItems: [line('Former site')] })
  form.write(field('invoiceNo'), '12')
  expect(billed(form)).toEqual(['Goa Mill', undefined, ['Former site'], 0, 180])
})

it('another GSTIN leaves a site that the customer has renamed since', () => {
  const form = openInvoice({ invoiceItems: [line('Mill'), line('Former site')] })
  form.write(field('cgstIn'), { id: 'Kerala Yard' })
  expect(billed(form)).toEqual(['Kerala Yard', 'Kerala', ['Mill', 'Former site'], 0, 360])
})

it('a GSTIN can be taken out', () => {
  const form = openInvoice({
    customerId: port,
    cgstIn: { id: 'Kerala Port' },
    cBillingState: { id: 'Kerala' },
    invoiceItems: [line('Port')],
  })
  form.write(field('cgstIn'), null)
  expect(billed(form)[0]).toBe(undefined)
})
