/** What raises or lowers the pay of a month besides the work: loans, arrears, deductions, reimbursements. */
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { roundMoney, sumOf } from './money'
import { monthIn, monthNumber, type PayMonth } from './pay-month'
import { heads } from './salary'

interface OpenLoan {
  begins: number
  emi: number
  owed: number
}

interface LoanDue {
  /** What is to be repaid in the month. */
  due: number
  /** What is still owed after it. */
  later: number
  /** The part of that for which nobody has entered an instalment. */
  unplanned: number
}

/**
 * `repaid` tells what earlier payslips took, by the number of their month: each loan is followed from its first month on, so that a
 * corrected payslip counts as corrected.
 */
export function loanDue(loans: RecordOf<'advance'>[], repaid: Map<number, number>, month: PayMonth): LoanDue {
  const now = monthNumber(month)
  const all = loans
    .map((loan) => ({ loan, begins: monthIn(valuesOf(loan)) }))
    .sort((a, b) => a.begins - b.begins || a.loan.id - b.loan.id)
    .map(({ loan, begins }): OpenLoan => {
      const { emi = 0, advance = 0 } = valuesOf(loan)
      return { begins, emi, owed: advance }
    })
  const open = all.filter(({ begins }) => begins <= now)
  const months = [...repaid].sort(([a], [b]) => a - b)
  for (const [at, amount] of months) if (at < now) repay(open, amount, at)
  // Who is paid late for a month may have repaid the rest in the months after it.
  const left = all.map((loan) => ({ ...loan }))
  for (const [at, amount] of months) if (at > now) repay(left, amount, at)
  const owedIn = (loans: OpenLoan[]) => sumOf(loans, ({ owed }) => Math.max(owed, 0))
  const due = roundMoney(Math.min(sumOf(open, instalment), owedIn(left.filter(({ begins }) => begins <= now))))
  return { due, later: roundMoney(owedIn(open) - due), unplanned: roundMoney(owedIn(open.filter(({ emi }) => emi <= 0))) }
}

const instalment = ({ emi, owed }: OpenLoan) => Math.max(Math.min(emi, owed), 0)

/** First each loan gets its instalment, the oldest first. What is left over goes to the oldest. */
function repay(loans: OpenLoan[], amount: number, month: number) {
  let left = amount
  const begun = loans.filter(({ begins }) => begins <= month)
  const give = (loan: OpenLoan, most: number) => {
    const part = Math.min(left, most)
    loan.owed -= part
    left -= part
  }
  for (const loan of begun) give(loan, instalment(loan))
  for (const loan of begun) give(loan, Math.max(loan.owed, 0))
}

/** The arrears of one earlier month that are paid now. */
export interface DueArrears {
  month: PayMonth
  parts: { arrear: RecordOf<'arrears'>; amounts: ValuesOf<'payslips'> }[]
}

const arrearHeads = [...heads, 'bonus'] as const

export function arrearsDue(arrears: RecordOf<'arrears'>[], month: PayMonth): DueArrears[] {
  const due = new Map<number, DueArrears>()
  for (const arrear of arrears) {
    const { arrearMonth, arrearYear, noOfInstallments, ...values } = valuesOf(arrear)
    const count = Math.max(Math.round(noOfInstallments ?? 1), 1)
    const next = monthNumber(month) - monthIn(valuesOf(arrear)) + 1
    if (next < 1 || next > count || !arrearMonth || !arrearYear) continue
    const earned: PayMonth = { month: arrearMonth.id, year: arrearYear.id }
    const amounts = Object.fromEntries(arrearHeads.map((head) => [head, instalmentOf(head, values[head] ?? 0, next, count)]))
    const slip = due.get(monthNumber(earned)) ?? { month: earned, parts: [] }
    slip.parts.push({ arrear, amounts })
    due.set(monthNumber(earned), slip)
  }
  return [...due.values()]
}

/** A payslip keeps its basic salary in whole rupees, so that is how it is divided. */
function instalmentOf(head: string, amount: number, next: number, count: number): number {
  const paidBy = (instalments: number) => roundMoney((amount * instalments) / count, head === 'basicSalary' ? 0 : 2)
  return roundMoney(paidBy(next) - paidBy(next - 1))
}
