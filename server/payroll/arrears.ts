/**
 * Arrears that are paid with a month. Each is followed from payslip to payslip, so that in all people get what is entered, also when
 * somebody changes it after the first instalment.
 */
import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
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
  parts: {
    arrear: RecordOf<'arrears'>
    amounts: Amounts
    /** As deep as others are read: the district of a site decides about its insurance. */
    contract?: RecordOf<'contracts'>
  }[]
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

/** What no payslip can put right, or nobody may expect. */
export function doubtfulArrears(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[], month: PayMonth): string[] {
  return follow(arrears, history, month).flatMap((followed) => {
    const { arrear, earned, entered, instalments, next, paid } = followed
    const title = `arrears of ${monthTitle(earned)}`
    if (isForgotten(followed)) {
      const begin = monthTitle(monthOfNumber(monthNumber(month) - next + 1))
      const steps = 'Run that month again, let them start later, or delete them if they are settled.'
      return [`The ${title} were to be paid from ${begin} on, and never were. ${steps}`]
    }
    const rest = next > instalments ? totalOf(instalmentOf(followed)) : 0
    if (rest) {
      const steps = 'If they are settled, correct "Arrears" to what was paid, and run again.'
      return [`${rest.toFixed(2)} of the ${title} are paid now, because less was paid in their time than is entered. ${steps}`]
    }
    if (paid - Math.max(totalOf(entered), 0) < 1) return []
    if (!arrears.includes(arrear)) {
      const steps = 'Enter in "Payroll Deductions" what was too much.'
      return [`${paid.toFixed(2)} were paid of ${title} that are not entered any more. ${steps}`]
    }
    const difference = `${paid.toFixed(2)} of the ${title} were paid, but ${totalOf(entered).toFixed(2)} are entered now`
    return [`${difference}. Correct "Arrears" to what was paid, and enter the difference in "Payroll Deductions".`]
  })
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
    const { arrearMonth, arrearYear, noOfInstallments } = values
    const next = now - monthIn(values) + 1
    const instalments = Math.max(Math.round(noOfInstallments ?? 1), 1)
    if (next < 1 || next > instalments + monthsFollowed || !arrearMonth || !arrearYear) return []
    const earned = { month: arrearMonth.id, year: arrearYear.id }
    const own = payments.filter(({ id }) => id === arrear.id)
    const others = own.filter(({ at, slip }) => at !== now || (keyOf(slip) !== arrearKey(earned) && reasonToKeep(slip)))
    const before = others.filter(({ at }) => at <= now)
    return {
      arrear,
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

interface Payment {
  /** Of the arrear. */
  id: number
  at: number
  amounts: Amounts
  slip: RecordOf<'payslips'>
}

/** An arrear payslip has a line for each arrear. */
function paymentsOf(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[]): Payment[] {
  return slipsOf(history).flatMap(({ slip, values, at }) => {
    if (values.payslipType?.id !== 'arrear') return []
    const ids = paidBy(slip, at, arrears)
    return ids.length ? wageLines(values).map((line, index) => ({ id: ids[Math.min(index, ids.length - 1)], at, amounts: line, slip })) : []
  })
}

/** Whoever has deleted arrears and entered them again has been paid a part of them. */
function paidBy(slip: RecordOf<'payslips'>, at: number, arrears: RecordOf<'arrears'>[]): number[] {
  const ofMonth = arrears.filter((arrear) => earnedIn(arrear) === keyOf(slip))
  const noted = slip.attributes.arrears as number[] | undefined
  if (!noted) return paidFormerly(ofMonth, at)
  const again = ofMonth.filter((arrear) => arrear.creationDate! > slip.creationDate! && monthIn(valuesOf(arrear)) <= at)
  return noted.map((id) => {
    if (arrears.some((arrear) => arrear.id === id)) return id
    return (again.length > 1 ? again.shift() : again[0])?.id ?? deletedId(slip)
  })
}

/** All deleted arrears of a month are followed as one. */
function deletedId(slip: RecordOf<'payslips'>): number {
  const { arrearMonth, arrearYear } = valuesOf(slip)
  return -monthIn({ month: arrearMonth, year: arrearYear })
}

/** The month that it makes good, as `keyOf` names it. */
function earnedIn(arrear: RecordOf<'arrears'>): string {
  const { arrearMonth, arrearYear } = valuesOf(arrear)
  return arrearKey({ month: arrearMonth?.id, year: arrearYear?.id })
}

/** Payslips of former versions don't name the arrears. First come those of which an instalment fell into the month; the others have been changed since. */
function paidFormerly(ofMonth: RecordOf<'arrears'>[], at: number): number[] {
  const isDue = (arrear: RecordOf<'arrears'>) => {
    const begins = monthIn(valuesOf(arrear))
    return begins <= at && at < begins + (valuesOf(arrear).noOfInstallments ?? 0)
  }
  return ofMonth.toSorted((one, other) => Number(isDue(other)) - Number(isDue(one))).map(({ id }) => id)
}

/**
 * Of which he has got something the month before, and that are entered for nobody any more, or for somebody else. Of older ones most were
 * paid to the end and then deleted to tidy up.
 */
function deletedArrears(arrears: RecordOf<'arrears'>[], payments: Payment[], now: number): RecordOf<'arrears'>[] {
  const lost = payments.filter(({ id }) => !arrears.some((arrear) => arrear.id === id)).sort((a, b) => a.at - b.at)
  const recent = [...grouped(lost, ({ id }) => id)].filter(([, own]) => own.some(({ at }) => at === now - 1))
  return recent.map(([id, [{ slip }]]) => {
    const { arrearMonth, arrearYear, month, year } = valuesOf(slip)
    return { ...slip, id, attributes: { customFields: { arrearMonth, arrearYear, month, year } } }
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
