/** A payslip as lines that people sign for: one for each place of work, which together hold all that he gets and owes. */
import type { ValuesOf } from 'core/brxl/records'
import { firstPicked, linesOf } from 'core/utils/vyx-utility/record-values'
import { roundMoney, spread, sumOf } from './money'
import { earnedMonth, monthTitle } from './pay-month'
import type { SalaryLine } from './pay-rules'
import { earningHeads, earningsOf } from './salary'

const deductions = ['pf', 'esi', 'professionalTax', 'lwfDeduction', 'advance', 'otherDeductions', 'incomeTax'] as const

type Head = (typeof earningHeads)[number] | (typeof deductions)[number]

export const amountsOf = (payslip: { [Id in Head]?: number | null }) => [...earningHeads, ...deductions].map((head) => payslip[head] ?? 0)

export const storedLines = (payslip: ValuesOf<'payslips'>) => linesOf(payslip.contractSalaryItems) as SalaryLine[]

export function wageLines(payslip: ValuesOf<'payslips'>) {
  const stored = storedLines(payslip)
  const { designation, attendanceDays, overtimeHrs } = payslip
  const lines = stored.length ? stored : [{ designation, attendanceDays, overtimeHrs }]
  return wholeLines(
    payslip,
    lines.map((line) => namedAsArrears(payslip, line)),
  )
}

/** Loans, taxes and reimbursements belong to no place, and people correct amounts of the whole payslip: each line gets its share. */
export function wholeLines<Line extends { [Id in Head]?: number }>(payslip: { [Id in Head]?: number | null }, lines: Line[]) {
  const weights = lines.map((line) => Math.max(earningsOf({ amounts: line }), 0))
  const shares = [...earningHeads, ...deductions].map((head) => {
    const rest = roundMoney((payslip[head] ?? 0) - sumOf(lines, (line) => line[head] ?? 0))
    return [head, spread(rest, weights)] as const
  })
  return lines.map((line, index) => {
    const amounts: { [Id in Head]?: number } = Object.fromEntries(
      shares.map(([head, parts]) => [head, roundMoney((line[head] ?? 0) + parts[index])]),
    )
    const totalEarnings = roundMoney(earningsOf({ amounts }))
    const totalDeductions = roundMoney(sumOf([...deductions], (head) => amounts[head] ?? 0))
    return { ...line, ...amounts, totalEarnings, totalDeductions, netSalary: roundMoney(totalEarnings - totalDeductions) }
  })
}

/** "Guard arrears of July 2026", beside the line of the month itself. */
function namedAsArrears(payslip: ValuesOf<'payslips'>, line: SalaryLine): SalaryLine {
  const earned = earnedMonth(payslip)
  if (payslip.payslipType?.id !== 'arrear' || !earned) return line
  const name = `${firstPicked(line.designation)?.name ?? ''} arrears of ${monthTitle(earned)}`.trim()
  return { ...line, designation: [{ id: 0, name, attributes: { customFields: {} } }] }
}
