import type { RecordOf } from 'core/brxl/records'
import { expect, it } from 'vitest'
import { arrearsWith } from './arrears'

const choice = (id: string) => ({ id })
const record = <Row>(id: number, customFields: object) => ({ id, attributes: { customFields } }) as Row
const ofMay = { arrearMonth: choice('05'), arrearYear: choice('2026'), year: choice('2026') }
const arrear = (id: number, month: string, noOfInstallments: number, conveyance: number, others = {}) =>
  record<RecordOf<'arrears'>>(id, { ...ofMay, month: choice(month), noOfInstallments, conveyance, ...others })
/** As former versions stored it: without the arrears that it paid. */
const payslip = (month: string, ...conveyances: number[]) =>
  record<RecordOf<'payslips'>>(100, {
    ...ofMay,
    payslipType: choice('arrear'),
    month: choice(month),
    conveyance: conveyances.reduce((sum, each) => sum + each),
    contractSalaryItems: conveyances.map((conveyance) => ({ conveyance })),
  })

it.each([
  [
    'goes on with the instalments of each',
    [arrear(1, '09', 3, 300), arrear(2, '09', 2, 400)],
    [payslip('09', 100, 200)],
    [
      [1, 100],
      [2, 200],
    ],
  ],
  ['pays nothing twice that somebody has entered twice', [arrear(1, '08', 0, 300), arrear(2, '09', 1, 300)], [payslip('09', 300)], []],
  ['pays the rest of one whose start was changed', [arrear(1, '10', 1, 300)], [payslip('09', 100)], [[1, 200]]],
  ['knows that none were paid without instalments', [arrear(1, '09', 0, 500), arrear(2, '09', 3, 300)], [payslip('09', 100)], [[2, 100]]],
  ['still takes back what is entered below zero', [arrear(1, '09', 3, -300, { washing: 900 })], [payslip('09', -100)], [[1, -100]]],
])('%s after payslips of a former version', (_, arrears, history, expected) => {
  const { due } = arrearsWith({ month: '10', year: '2026' }, arrears, history)
  expect(due.flatMap(({ parts }) => parts.map((part) => [part.arrear.id, part.amounts.conveyance]))).toEqual(expected)
})
