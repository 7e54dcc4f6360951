/** What earlier payslips tell about the present one: loans that were repaid, a bonus that was earned and not paid yet. */
import type { RecordOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { roundMoney, sumOf } from './money'
import { monthIn, monthNumber, monthOfNumber, type PayMonth } from './pay-month'
import type { Work } from './salary'

export const regularSlips = (history: RecordOf<'payslips'>[]) =>
  slipsOf(history).filter(({ values }) => values.payslipType?.id !== 'arrear')

export const slipsOf = (history: RecordOf<'payslips'>[]) =>
  history.map((slip) => {
    const values = valuesOf(slip)
    return { slip, values, at: monthIn(values) }
  })

export function repaidBy(history: RecordOf<'payslips'>[]): Map<number, number> {
  return new Map(regularSlips(history).map(({ at, values }) => [at, values.advance ?? 0]))
}

/** The months in which a bonus is paid, and for how many. */
const bonusMonths: Record<string, { months: string[]; length: number }> = {
  quarterly: { months: ['03', '06', '09', '12'], length: 3 },
  halfYearly: { months: ['03', '09'], length: 6 },
  yearly: { months: ['03'], length: 12 },
}

/** By its policy, or of earlier months by `earnedIn`. */
type Bonuses = Record<string, number>

export const earnedIn = (month: number, policy: string) => `${policy} ${month}`

/** `bonusPaid` tells which earlier months it holds, where the month pays a bonus at all. */
export function periodicBonus(works: Work[], history: RecordOf<'payslips'>[], month: PayMonth) {
  const bonusEarned: Bonuses = {}
  for (const { amounts, ownBonus } of works) {
    const policy = amounts.bonusPolicy?.id ?? ''
    if (policy in bonusMonths) bonusEarned[policy] = roundMoney((bonusEarned[policy] ?? 0) + ownBonus)
  }
  const due = Object.entries(bonusMonths).filter(([, { months }]) => months.includes(month.month))
  const earlier = due.flatMap(([policy, { length }]) => {
    const since = regularSlips(history).filter(({ at }) => at < monthNumber(month) && at > monthNumber(month) - length)
    return since.map(({ slip, at }): [string, number] => [earnedIn(at, policy), bonusesOf(slip).bonusEarned?.[policy] ?? 0])
  })
  const paid = sumOf(earlier, ([, amount]) => amount) + sumOf(due, ([policy]) => bonusEarned[policy] ?? 0)
  return { paid, bonusEarned, bonusPaid: due.length ? Object.fromEntries(earlier.filter(([, amount]) => amount)) : undefined }
}

export const bonusesOf = (payslip?: RecordOf<'payslips'>) => (payslip?.attributes ?? {}) as { bonusEarned?: Bonuses; bonusPaid?: Bonuses }

/** The later months with which a bonus of this one is paid, by its policy. */
export function laterBonuses(month: PayMonth): [policy: string, payday: PayMonth][] {
  const year = Array.from({ length: 12 }, (_, later) => monthOfNumber(monthNumber(month) + later))
  return Object.entries(bonusMonths)
    .filter(([, { months }]) => !months.includes(month.month))
    .map(([policy, { months }]) => [policy, year.find((each) => months.includes(each.month))!])
}

/** For how many months, this one included, a bonus may be paid in it. None in most months. */
export const monthsOfBonus = ({ month }: PayMonth) =>
  Math.max(0, ...Object.values(bonusMonths).map(({ months, length }) => (months.includes(month) ? length : 0)))
