/**
 * Arrears that are paid with a month. Each is followed from payslip to payslip, so that in all people get what is entered, also when
 * somebody changes it after the first instalment.
 */
import type { RecordOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { deletedArrears, paymentsOf } from './arrear-payments'
import { roundMoney, sumOf } from './money'
import { earnedMonth, monthIn, monthNumber, monthOfNumber, monthTitle, type PayMonth } from './pay-month'
import { arrearKey, keyOf, reasonToKeep } from './payslip-parts'
import { heads } from './salary'

const arrearHeads = [...heads, 'bonus'] as const
type Head = (typeof arrearHeads)[number]
type Amounts = { [Id in Head]?: number }

/** The arrears of one earlier month that are paid now. */
export interface DueArrears {
  month: PayMonth
  parts: {
    arrear: RecordOf<'arrears'>
    amounts: Amounts
    /** As deep as others are read: the district of a site decides about its insurance. */
    contract?: RecordOf<'contracts'>
  }[]
}

interface Followed {
  arrear: RecordOf<'arrears'>
  isDeleted: boolean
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

/** What somebody gets of his arrears with a month, and what the run has to tell about them. */
export function arrearsWith(month: PayMonth, arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[]) {
  const all = follow(arrears, history, month)
  return { due: dueOf(all), doubts: all.flatMap((followed) => doubtAbout(followed, month) ?? []) }
}

function dueOf(all: Followed[]): DueArrears[] {
  const due = new Map<number, DueArrears>()
  for (const followed of all) {
    const amounts = isForgotten(followed) ? {} : instalmentOf(followed)
    if (!totalOf(amounts)) continue
    const { arrear, earned } = followed
    const slip = due.get(monthNumber(earned)) ?? { month: earned, parts: [] }
    slip.parts.push({ arrear, amounts })
    due.set(monthNumber(earned), slip)
  }
  return [...due.values()]
}

/** What no payslip can put right, or nobody may expect. */
function doubtAbout(followed: Followed, month: PayMonth): string | undefined {
  const { isDeleted, earned, entered, instalments, next, paid } = followed
  const title = `arrears of ${monthTitle(earned)}`
  if (isForgotten(followed)) {
    const begin = monthTitle(monthOfNumber(monthNumber(month) - next + 1))
    const steps = 'Run that month again, let them start later, or delete them if they are settled.'
    return `The ${title} were to be paid from ${begin} on, and never were. ${steps}`
  }
  const rest = next > instalments ? totalOf(instalmentOf(followed)) : 0
  if (rest) {
    const steps = 'If they are settled, correct "Arrears" to what was paid, and run again.'
    return `${rest.toFixed(2)} of the ${title} are paid now, because less was paid in their time than is entered. ${steps}`
  }
  if (paid - Math.max(totalOf(entered), 0) < 1) return undefined
  if (isDeleted) {
    const steps = 'Enter in "Payroll Deductions" what was too much.'
    return `${paid.toFixed(2)} were paid of ${title} that are not entered any more. ${steps}`
  }
  const difference = `${paid.toFixed(2)} of the ${title} were paid, but ${totalOf(entered).toFixed(2)} are entered now`
  return `${difference}. Correct "Arrears" to what was paid, and enter the difference in "Payroll Deductions".`
}

/** Of which nothing was paid in its time. Somebody may have settled it in another way, so it is not paid by surprise. */
const isForgotten = ({ entered, instalments, next, wasPaid }: Followed) => next > instalments && !wasPaid && totalOf(entered) !== 0

/** For so many months after their last instalment arrears are looked at: somebody may have changed them since. */
export const monthsFollowed = 12

function follow(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[], month: PayMonth): Followed[] {
  const now = monthNumber(month)
  const payments = paymentsOf(arrears, history)
  return [...arrears, ...deletedArrears(arrears, payments, now)].flatMap((arrear) => {
    const values = valuesOf(arrear)
    const earned = earnedMonth(values)
    const next = now - monthIn(values) + 1
    const instalments = Math.max(Math.round(values.noOfInstallments ?? 1), 1)
    if (!earned || next < 1 || next > instalments + monthsFollowed) return []
    const own = payments.filter(({ id }) => id === arrear.id)
    const others = own.filter(({ at, slip }) => at !== now || (keyOf(slip) !== arrearKey(earned) && reasonToKeep(slip)))
    const before = others.filter(({ at }) => at <= now)
    return {
      arrear,
      isDeleted: !arrears.includes(arrear),
      earned,
      entered: amountsBy((head) => values[head] ?? 0),
      instalments,
      next,
      paidBefore: amountsBy((head) => sumOf(before, ({ amounts }) => amounts[head] ?? 0)),
      paid: roundMoney(sumOf(others, ({ amounts }) => totalOf(amounts))),
      wasPaid: own.length > 0,
    }
  })
}

/**
 * What is still owed is divided as the whole was. It never exceeds what is left of all that is entered. Who was paid too much of a head
 * gets less of the others, and an amount below zero that somebody has entered counts as it is.
 */
function instalmentOf({ entered, instalments, next, paidBefore, paid }: Followed): Amounts {
  const due = amountsBy((head) => {
    const whole = entered[head] ?? 0
    const owed = whole - (paidBefore[head] ?? 0)
    const plannedUpTo = (count: number) => roundHead(head, (whole * count) / instalments)
    const [before, after] = [plannedUpTo(next - 1), plannedUpTo(next)]
    const amount = next < instalments && whole ? (owed * (after - before)) / (whole - before) : owed
    return whole < 0 ? Math.min(amount, 0) : Math.max(amount, 0)
  })
  let left = Math.max(totalOf(entered) - paid, 0) - sumOf([...arrearHeads], (head) => Math.min(due[head] ?? 0, 0))
  return amountsBy((head) => {
    const amount = Math.min(due[head] ?? 0, left)
    left = roundMoney(left - Math.max(amount, 0))
    return amount
  })
}
