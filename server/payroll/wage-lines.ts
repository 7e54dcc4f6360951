/** A payslip as lines that people sign for: one for each place of work, which together hold all that he gets and owes. */
import type { LineOf, RecordOf, ValuesOf } from 'core/brxl/records'
import { firstPicked, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { roundMoney, spread, sumOf } from './money'
import { monthTitle } from './pay-month'

const earnings = [
  'basicSalary',
  'hra',
  'conveyance',
  'da',
  'uniform',
  'washing',
  'tea',
  'food',
  'shoe',
  'bonus',
  'overtime',
  'otherIncome',
] as const
const deductions = ['pf', 'esi', 'professionalTax', 'lwfDeduction', 'advance', 'otherDeductions', 'incomeTax'] as const

type Amounts = { [Head in (typeof earnings)[number] | (typeof deductions)[number]]?: number }
export type WageLine = Omit<LineOf<'payslips', 'contractSalaryItems'>, keyof Amounts> & Amounts

/** `arrears` are the records that an arrear payslip makes good: they name the place. */
export function wageLines(payslip: ValuesOf<'payslips'>, arrears: RecordOf<'arrears'>[]): WageLine[] {
  const stored: WageLine[] = linesOf(payslip.contractSalaryItems)
  const lines = stored.length ? stored : [lineWithout(payslip, arrears)]
  const weights = lines.map((line) => Math.max(line.totalEarnings ?? 0, 0))
  // Loans, taxes and reimbursements belong to no place, and people correct amounts of the whole payslip.
  const shares = [...earnings, ...deductions].map((head) => {
    const rest = roundMoney((payslip[head] ?? 0) - sumOf(lines, (line) => line[head] ?? 0))
    return [head, spread(rest, weights)] as const
  })
  return lines.map((line, index) => {
    const amounts: Amounts = Object.fromEntries(shares.map(([head, parts]) => [head, roundMoney((line[head] ?? 0) + parts[index])]))
    const total = (heads: readonly (keyof Amounts)[]) => roundMoney(sumOf([...heads], (head) => amounts[head] ?? 0))
    const [totalEarnings, totalDeductions] = [total(earnings), total(deductions)]
    return { ...line, ...amounts, totalEarnings, totalDeductions, netSalary: roundMoney(totalEarnings - totalDeductions) }
  })
}

/** Of arrears, and of who works in the office. */
function lineWithout({ designation, ...payslip }: ValuesOf<'payslips'>, arrears: RecordOf<'arrears'>[]): WageLine {
  const { attendanceDays, overtimeHrs, payslipType, arrearMonth, arrearYear } = payslip
  if (payslipType?.id !== 'arrear' || !arrearMonth || !arrearYear) return { designation, attendanceDays, overtimeHrs }
  const { contractId, locationCode } = valuesOf(arrears[0])
  const name = `${firstPicked(designation)?.name ?? ''} arrears of ${monthTitle({ month: arrearMonth.id, year: arrearYear.id })}`.trim()
  const { customerId } = valuesOf(firstPicked(contractId))
  return { contractId, customerId, locationCode, designation: [{ id: 0, name, attributes: { customFields: {} } }] }
}
