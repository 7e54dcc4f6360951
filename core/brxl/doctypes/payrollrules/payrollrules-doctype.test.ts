import { expect, it } from 'vitest'
import { createPayrollrulesDoctype } from './payrollrules-doctype'
import { findTaxSlab, type TaxSlab } from './tax-slabs'

const { queries } = createPayrollrulesDoctype()

function ask<Answer>(query: string, inputs: Record<string, unknown> = {}): Answer {
  return queries[query]({})({ doctypeId: 'payrollrules', ...inputs }) as Answer
}

it.each([
  [2016, 12, 15000, 0.85, 0.01],
  [2017, 3, 21000, 0.85, 0.01],
  ['2017', '04', 21000, 0.65, 0],
  [2018, 5, 21000, 0.65, 0],
  ['2018', '06', 21000, 0.5, 0],
  [2019, 1, 21000, 0.5, 0],
  [undefined, undefined, 15000, 0.85, 0.01],
  [2018, undefined, 21000, 0.65, 0],
  [2017, undefined, 21000, 0.85, 0.01],
])('rates of %s, month %s', (year, month, esiSalaryLimit, pfAdminChargesRate, edliAdminChargesRate) => {
  expect(ask('pfEsiRates', { year, month })).toMatchObject({ esiSalaryLimit, pfAdminChargesRate, edliAdminChargesRate, pfRate: 12 })
})

it.each([
  ['Madhya Pradesh', 18000, 3, 212],
  ['Madhya Pradesh', 18000, '04', 208],
  ['Maharashtra', 10001, '02', 300],
  ['Andhra Pradesh', 20000, 1, 150],
  ['Gujarat', 5999.5, 1, 80],
  ['Karnataka', 0, 1, 0],
])('professional tax in %s on %s, month %s', (state, salary, month, tax) => {
  expect(findTaxSlab(ask<TaxSlab[]>('ptRules', { state }), salary, month)?.tax).toBe(tax)
})

it.each([
  [0, 0],
  [250000.5, 10],
  [5000000, 30],
])('income tax of 2016 on %s', (income, rate) => {
  const slabs = ask<Record<string, Record<string, TaxSlab[]>>>('baseYear')
  expect(findTaxSlab(slabs['2016'].F, income)?.tax).toBe(rate)
})

it('answers null for a state without the tax, and copies for the others', () => {
  expect(ask('ptRules', { state: 'Kerala' })).toBeNull()
  expect(ask('ptRules', { state: 'constructor' })).toBeNull()
  ask<TaxSlab[]>('ptRules', { state: 'Gujarat' }).pop()
  expect(ask<TaxSlab[]>('ptRules', { state: 'Gujarat' })).toHaveLength(4)
})
