import type { ValuesOf } from 'core/brxl/records'
import { expect, it } from 'vitest'
import { sumOf } from './money'
import type { SalaryLine } from './pay-rules'
import { wageLines } from './wage-lines'

const guard = { id: 1, name: 'Guard', attributes: { customFields: {} } }
const place = (basicSalary: number, pf: number) => ({ basicSalary, pf, totalEarnings: basicSalary, netSalary: basicSalary - pf })
const sum = (lines: ReturnType<typeof wageLines>, head: keyof SalaryLine) => Number(sumOf(lines, (line) => Number(line[head])).toFixed(2))

it('a payslip for two places is signed for in two lines, which hold its loan, penalty, taxes and reimbursement', () => {
  const payslip: ValuesOf<'payslips'> = {
    ...{ basicSalary: 12000, otherIncome: 300, bonus: 100.01 },
    ...{ pf: 1440, advance: 1000, otherDeductions: 200, incomeTax: 50 },
    // Payslips keep whole rupees, their lines the paise.
    contractSalaryItems: [place(8000.25, 960), place(4000.12, 480)],
  }
  const lines = wageLines(payslip)
  for (const head of ['basicSalary', 'otherIncome', 'bonus', 'pf', 'advance', 'otherDeductions', 'incomeTax'] as const) {
    expect([head, sum(lines, head)]).toEqual([head, payslip[head]])
  }
  // 12,400.01 less 2,690.
  expect([sum(lines, 'totalEarnings'), sum(lines, 'totalDeductions'), sum(lines, 'netSalary')]).toEqual([12400.01, 2690, 9710.01])
  expect(lines[0].advance).toBeCloseTo(666.67, 2)
})

it('who works in the office has a line, and so have arrears', () => {
  const [office] = wageLines({ basicSalary: 10000, pf: 1200, attendanceDays: 27, designation: [guard] })
  expect(office).toMatchObject({ attendanceDays: 27, netSalary: 8800, designation: [guard] })
  const months = { arrearMonth: { id: '07' as const }, arrearYear: { id: '2026' } }
  const [arrear] = wageLines({ payslipType: { id: 'arrear' }, ...months, conveyance: 1000, esi: 18, designation: [guard] })
  expect(arrear).toMatchObject({ netSalary: 982, designation: [{ name: 'Guard arrears of July 2026' }] })
})
