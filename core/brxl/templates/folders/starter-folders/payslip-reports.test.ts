import { vyxTemplate } from 'core/utils/vyx-template'
import { expect, it } from 'vitest'
import { dgOfficeReportTempl } from './config/dgOfficeReportTempl'

/** The cells of the three tables, line by line. */
function statements(invoices: object[], payslips: object[]): string[][] {
  const data = { rows: [invoices, payslips], env: { businessName: 'North Gate' }, config: {} }
  const page = vyxTemplate.processLodashTemplate(dgOfficeReportTempl, data, { html: true })
  const lines = page.match(/<tr>.*?<\/tr>/gs) ?? []
  return lines.map((line) => [...line.matchAll(/<t[dh][^>]*>(.*?)<\/t[dh]>/gs)].map(([, text]) => text))
}

it('the DG office report puts each quarter and month into its place', () => {
  const payslip = { annualEpf: 3000, annualEsic: 90 }
  const [quarters, serviceTax, months, epf, , esic] = statements(
    [{ quarter: 2, quarterlySum: 250.5, annualSum: 250.5, year: '2017' }],
    [
      { month: '08', monthlyEpf: 1000, monthlyEsic: 30, ...payslip },
      { month: '12', monthlyEpf: 2000, monthlyEsic: 60, ...payslip },
    ],
  )
  expect(quarters).toEqual(['Month', 'Jan-Mar', 'Apr-Jun', 'Jul-Sep', 'Oct-Dec', 'Total'])
  expect(serviceTax).toEqual(['Service Tax', '0.00', '250.50', '0.00', '0.00', '250.50'])
  expect([months[8], epf[8], esic[8]]).toEqual(['Aug', '1000.00', '30.00'])
  expect([months[12], epf[12], esic[12]]).toEqual(['Dec', '2000.00', '60.00'])
  expect([epf[1], epf[13], esic[13]]).toEqual(['0.00', '3000.00', '90.00'])
})

it('the DG office report names its year, also without invoices', () => {
  const data = { rows: [[], [{ month: '08' }]], env: {}, config: { period: { year: '2026' } } }
  expect(vyxTemplate.processLodashTemplate(dgOfficeReportTempl, data, { html: true })).toContain('for the year: 2026:')
})

it('the DG office report of an empty year is all zero', () => {
  const [, serviceTax, , epf] = statements([], [])
  expect(serviceTax.slice(1)).toEqual(Array(5).fill('0.00'))
  expect(epf.slice(1)).toEqual(Array(13).fill('0.00'))
})
