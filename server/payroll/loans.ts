/** What people repay of their loans. */
import type { RecordOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { roundMoney, sumOf } from './money'
import { monthIn, monthNumber, type PayMonth } from './pay-month'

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
  // Who is paid late for a month may have repaid the rest in the months after it. What these took for newer loans is not part of it.
  const left = all.map((loan) => ({ ...loan }))
  for (const [at, amount] of months) if (at > now) repay(left.toReversed(), amount, at)
  const owedIn = (loans: OpenLoan[]) => sumOf(loans, ({ owed }) => Math.max(owed, 0))
  const due = roundMoney(Math.min(sumOf(open, instalment), owedIn(left.filter(({ begins }) => begins <= now))))
  return { due, later: roundMoney(owedIn(open) - due), unplanned: roundMoney(owedIn(open.filter(({ emi }) => emi <= 0))) }
}

const instalment = ({ emi, owed }: OpenLoan) => Math.max(Math.min(emi, owed), 0)

/** First each loan gets its instalment, in this order. What is left over goes to the first. */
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
