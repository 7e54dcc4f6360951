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
  ['all of them', { basicSalary: 13500, da: 2000, tea: 400, food: 600 }, 'dearness allowance, tea and food, 3,000.00 a month.'],
  ['one', { basicSalary: 13500, da: 2000 }, 'dearness allowance, 2,000.00 a month.'],
  ['none', { basicSalary: 13500, hra: 2000 }, undefined],
])('a quoted rate says which wages it leaves out: %s', (_name, customFields, expected) => {
  const quotationItemsWithSSG = [{ qty: 2, salarystructureGroupId: [{ id: 3, attributes: { customFields } }] }]
  const rate = { id: 'monthlyRate', path: path('quotationItemsWithSSG[0].monthlyRate') }
  expect(hint('quotations', rate, { quotationItemsWithSSG })).toBe(expected && `Not in the rate: ${expected}`)
})

it.each([
  ['without instalments', { advance: 5000, emi: 0 }, 'Nothing is kept back from the pay until you enter this.'],
  ['with them', { advance: 5000, emi: 1000 }, undefined],
  ['without an amount yet', {}, undefined],
])('a loan %s', (_name, customFields, expected) => {
  expect(hint('advance', { id: 'emi', path: path('emi') }, customFields)).toBe(expected)
})
