import { createBusinessDoctypes } from 'app/data/business-doctypes'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { expect, test } from 'vitest'
import { definitionFault, formatSums, reportFields, typeColumns, types } from './report-design'

test('what a salary register adds up can be added up in another way', () => {
  const doctypes = createBusinessDoctypes()(newBusinessArgs())
  const stored = doctypes.getBsettings<ListReportConfig>('resources', 'report').monthlyConsolidatedSalaryRegister!
  const register = vyxUtility.clone(stored)
  const gone = { expr: 'noSuchField.id', header: 'Gone', show: true }
  register.projections!.cols.push(gone)
  typeColumns(doctypes, doctypes.reportAliases('payslips'), register)
  const summed = register.projections!.cols.filter(({ agg }) => agg)
  expect(summed).toHaveLength(21)
  expect(summed.filter(({ type, op }) => !types[type ?? '']?.includes(op!))).toEqual([])
})

test('sums are written like their fields, unless their format was emptied', () => {
  const doctypes = createBusinessDoctypes()(newBusinessArgs())
  const taxes = vyxUtility.clone(doctypes.getBsettings<ListReportConfig>('resources', 'report').monthlyServiceTaxReport!)
  const [, , subTotal, serviceTax] = taxes.projections!.cols
  serviceTax!.format = ''
  formatSums(doctypes, taxes)
  expect([subTotal!.format, serviceTax!.format]).toEqual(['%.2f', ''])
})

test('only fields that a column can show are offered', () => {
  const doctypes = createBusinessDoctypes()(newBusinessArgs())
  const offered = ['payslips', 'AV'].flatMap((id) => reportFields(doctypes, id).flatMap(({ fields }) => fields.map((field) => field.id)))
  expect(offered).toEqual(expect.arrayContaining(['netSalary', 'employeeId.uanNo', 'contractSalaryItems.basicSalary', 'month.label']))
  const lineOfTwoLists = 'contractSalaryItems.contractId.contractItems.from'
  const never = ['employeeId.password', 'employeeId.locationMarker', 'location', lineOfTwoLists]
  expect(never.filter((id) => offered.includes(id))).toEqual([])
})

test.each([
  ['customerId.name == "Acme"', 'Please write customerId[0].name in place of customerId.name.'],
  ['customerId.panNo != null', 'Please write customerId[0].panNo in place of customerId.panNo.'],
  ['customerId[0].panNo != null and createdBy.id == 5', undefined],
  ['invoiceAmount', 'It must be one condition.'],
  ['nothing == 5', 'There is no field "nothing".'],
  ['invoiceAmount > 5', undefined],
])('the filter %s', (filters, reason) => {
  const doctypes = createBusinessDoctypes()(newBusinessArgs())
  const config = { filters, title: 'Sales', dataSource: 'invoices', projections: { cols: [{ header: 'X', expr: 'id' }] } }
  expect(definitionFault(doctypes, config)).toBe(reason && `Invalid filters\n${reason}`)
})
