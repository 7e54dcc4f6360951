import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { openForm } from 'core/brxl/testing/open-form'
import { createDoctypes } from 'core/lib/vyx-doctypes'
import { vyxTemplate } from 'core/utils/vyx-template'
import { describe, expect, it } from 'vitest'
import { payslipTempl } from './config/payslipTempl'

type Values = Record<string, unknown>

const library = createDoctypes()
const args = newBusinessArgs()

it('adds up earnings and deductions around a whole basic salary', () => {
  expect(openForm('payslips', { basicSalary: 9000.5, hra: 1800, da: 500, pf: 1080, advance: 300 }).values).toMatchObject({
    basicSalary: 9001,
    projectedEpsSalary: 9501,
    totalEarnings: 11301,
    grossSalary: 10221,
    totalDeductions: 1380,
    netSalary: 9921,
  })
})

it.each([
  ['monthly wages', { wagesOn: 'MonthlyBasis', salarystructure: { basicSalary: 12000, hra: 3000 } }, 15000, 1730.769],
  ['daily wages', { workingDays: 25, salarystructure: { basicSalary: 30, bonus: 10 } }, 1000, 120],
  ['no overtime', { overtimeHrs: 0, salarystructure: { basicSalary: 30 } }, 0, 0],
  ['no working days', { workingDays: undefined, wagesOn: 'MonthlyBasis', salarystructure: { basicSalary: 15000 } }, 15000, 0],
  ['no working hours', { workingHrs: 0, wagesOn: 'MonthlyBasis', salarystructure: { basicSalary: 15000 } }, 15000, 0],
  ['no salary', {}, 0, 0],
])('overtime of a contract line: %s', (_name, line, base, overtime) => {
  const contractSalaryItems: Values[] = [{ workingDays: 26, workingHrs: 8, overtimeHrs: 12, ...line }]
  openForm('payslips', { basicSalary: 0, contractSalaryItems })
  expect(contractSalaryItems[0].overtimeSalary).toBe(base)
  expect(contractSalaryItems[0].overtime).toBeCloseTo(overtime, 3)
})

it('can be approved once', () => {
  const offered = (payslipStatus: string) => {
    const row = { id: 7, attributes: { customFields: { payslipStatus: { id: payslipStatus } } } }
    const txns = library.queryDoctype(args)<{ id: string }[]>('payslips', [{ permittedTxns: 1 }], [[{ row }]]) ?? []
    return txns.map(({ id }) => id)
  }
  expect(offered('created')).toContain('approve')
  expect(offered('approved')).not.toContain('approve')
  expect(offered('approved')).toContain('print')
})

describe('the wage slip', () => {
  const line = (id: number, name: string, locationCode: string) => ({ customerId: [{ id, name }], locationCode })
  const contractSalaryItems = [line(1, 'Mill', 'gate'), line(2, 'Bank', 'vault'), line(3, 'Port', '')]
  const printed = (customFields: Values) => {
    const page = vyxTemplate.processTemplate(payslipTempl(), { row: { attributes: { customFields } }, env: {} }, { html: true })
    return page
      .replace(/<[^>]+>/g, '|')
      .replace(/\s*\|[\s|]*/g, '|')
      .replace(/\s+/g, ' ')
  }

  it('names all customers and sites, or the one that it is for', () => {
    expect(printed({ contractSalaryItems })).toContain('|Customer|Mill, Bank, Port|PAN No|Location|gate, vault|')
    const ofOne = { contractSalaryItems, customerId: [{ id: 2 }], locationCode: 'vault' }
    expect(printed(ofOne)).toContain('|Customer|Bank|PAN No|Location|vault|')
  })

  it('says for which month an arrear is', () => {
    const period = { month: 'Jul', year: '2017', arrearMonth: 'May', arrearYear: '2017' }
    expect(printed({ ...period, payslipType: 'arrear' })).toContain('month of Jul 2017 ( Arrear Payment For May-2017 )|')
    expect(printed({ ...period, payslipType: 'regular' })).toContain('month of Jul 2017|')
  })

  it('leaves a missing amount empty', () => {
    expect(printed({ hra: 0 })).toContain('|Basic Salary|PF|HRA|0.00|ESIC|')
  })
})
