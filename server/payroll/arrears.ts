/**
 * Arrears that are paid with a month. Each is followed from payslip to payslip, so that in all people get what is entered, also when
 * somebody changes it after the first instalment.
 */
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { slipsOf } from './history'
import { roundMoney, sumOf } from './money'
import { monthIn, monthNumber, monthOfNumber, monthTitle, type PayMonth } from './pay-month'
import { arrearKey, keyOf, reasonToKeep } from './payslip-parts'
import { heads } from './salary'
import { wageLines } from './wage-lines'

const arrearHeads = [...heads, 'bonus'] as const
type Head = (typeof arrearHeads)[number]
type Amounts = { [Id in Head]?: number }

/** The arrears of one earlier month that are paid now. */
export interface DueArrears {
  month: PayMonth
  parts: { arrear: RecordOf<'arrears'>; amounts: Amounts }[]
}

interface Followed {
  arrear: RecordOf<'arrears'>
  /** The month that it makes good. */
  earned: PayMonth
  entered: Amounts
  instalments: number
  /** Which of them falls into the month that is paid. Later ones than the last make up for what was changed since. */
  next: number
  paidBefore: Amounts
  /** With all payslips but the one that is computed. Who is paid late for a month may have got the rest in the months after it. */
  paid: number
  /** Also by the payslip of the month itself, which is computed anew. */
  wasPaid: boolean
}

const totalOf = (amounts: Amounts) => roundMoney(sumOf([...arrearHeads], (head) => amounts[head] ?? 0))

/** A payslip keeps its basic salary in whole rupees. */
const roundHead = (head: Head, amount: number) => roundMoney(amount, head === 'basicSalary' ? 0 : 2)

const amountsBy = (amountOf: (head: Head) => number): Amounts =>
  Object.fromEntries(arrearHeads.map((head) => [head, roundHead(head, amountOf(head))]))

export function arrearsDue(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[], month: PayMonth): DueArrears[] {
  const due = new Map<number, DueArrears>()
  for (const followed of follow(arrears, history, month)) {
    const amounts = isForgotten(followed) ? {} : instalmentOf(followed)
    if (!totalOf(amounts)) continue
    const { arrear, earned } = followed
    const slip = due.get(monthNumber(earned)) ?? { month: earned, parts: [] }
    slip.parts.push({ arrear, amounts })
    due.set(monthNumber(earned), slip)
  }
  return [...due.values()]
}

/** What no payslip can put right. */
export function doubtfulArrears(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[], month: PayMonth): string[] {
  return follow(arrears, history, month).flatMap((followed) => {
    const { earned, entered, next, paid } = followed
    const title = `arrears of ${monthTitle(earned)}`
    if (isForgotten(followed)) {
      const begin = monthTitle(monthOfNumber(monthNumber(month) - next + 1))
      return [`The ${title} were to be paid from ${begin} on, and never were. Run that month again, or let them start later.`]
    }
    if (paid - totalOf(entered) < 1) return []
    const difference = `${paid.toFixed(2)} of the ${title} were paid, but ${totalOf(entered).toFixed(2)} are entered now`
    return [`${difference}. Enter the difference in "Payroll Deductions", and what was paid in "Arrears".`]
  })
}

/** Of which nothing was paid in its time. Somebody may have settled it in another way, so it is not paid by surprise. */
const isForgotten = ({ entered, instalments, next, wasPaid }: Followed) => next > instalments && !wasPaid && totalOf(entered) > 0

function follow(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[], month: PayMonth): Followed[] {
  const now = monthNumber(month)
  const payments = paymentsOf(arrears, history)
  return arrears.flatMap((arrear) => {
    const values = valuesOf(arrear)
    const { arrearMonth, arrearYear, noOfInstallments } = values
    const next = now - monthIn(values) + 1
    if (next < 1 || !arrearMonth || !arrearYear) return []
    const earned = { month: arrearMonth.id, year: arrearYear.id }
    const own = payments.filter(({ id }) => id === arrear.id)
    const others = own.filter(({ at, slip }) => at !== now || (keyOf(slip) !== arrearKey(earned) && reasonToKeep(slip)))
    const before = others.filter(({ at }) => at <= now)
    return {
      arrear,
      earned,
      entered: amountsBy((head) => values[head] ?? 0),
      instalments: Math.max(Math.round(noOfInstallments ?? 1), 1),
      next,
      paidBefore: amountsBy((head) => sumOf(before, ({ amounts }) => amounts[head] ?? 0)),
      paid: roundMoney(sumOf(others, ({ amounts }) => totalOf(amounts))),
      wasPaid: own.length > 0,
    }
  })
}

interface Payment {
  /** Of the arrear. */
  id: number
  at: number
  amounts: Amounts
  slip: RecordOf<'payslips'>
}

/** An arrear payslip has a line for each arrear. Those of former versions don't name them, and paid what was entered for their month. */
function paymentsOf(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[]): Payment[] {
  return slipsOf(history).flatMap(({ slip, values, at }) => {
    if (values.payslipType?.id !== 'arrear') return []
    const ids = (slip.attributes.arrears as number[] | undefined) ?? paidFormerly(arrears, values, at)
    return ids.length ? wageLines(values).map((line, index) => ({ id: ids[Math.min(index, ids.length - 1)], at, amounts: line, slip })) : []
  })
}

/** First those of which an instalment fell into the month. The others have been changed since. */
function paidFormerly(arrears: RecordOf<'arrears'>[], { arrearMonth, arrearYear }: ValuesOf<'payslips'>, at: number): number[] {
  const isDue = (arrear: RecordOf<'arrears'>) => {
    const begins = monthIn(valuesOf(arrear))
    return begins <= at && at < begins + Math.max(valuesOf(arrear).noOfInstallments ?? 1, 1)
  }
  return arrears
    .filter((arrear) => valuesOf(arrear).arrearMonth?.id === arrearMonth?.id && valuesOf(arrear).arrearYear?.id === arrearYear?.id)
    .sort((one, other) => Number(isDue(other)) - Number(isDue(one)))
    .map(({ id }) => id)
}

/** What is still owed is divided as the whole was. It never exceeds what is left of all that is entered. */
function instalmentOf({ entered, instalments, next, paidBefore, paid }: Followed): Amounts {
  let left = Math.max(roundMoney(totalOf(entered) - paid), 0)
  return amountsBy((head) => {
    const whole = entered[head] ?? 0
    const owed = whole - (paidBefore[head] ?? 0)
    const plannedUpTo = (count: number) => roundHead(head, (whole * count) / instalments)
    const [before, after] = [plannedUpTo(next - 1), plannedUpTo(next)]
    const due = next < instalments && whole ? (owed * (after - before)) / (whole - before) : owed
    const amount = Math.min(Math.max(roundHead(head, due), 0), left)
    left = roundMoney(left - amount)
    return amount
  })
}
