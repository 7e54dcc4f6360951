/** Bonuses that are on no payslip, because the month with which they are paid was run before. */
import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type Firm, rule } from 'server/txns/firm'
import { allocatedIn } from './deployment'
import { bonusesOf, earnedIn, laterBonuses } from './history'
import { monthNumber, monthOfNumber, monthTitle, type PayMonth } from './pay-month'
import { type Draft, keyOf, reasonToKeep } from './payslip-parts'

/** A later month that has been run, and with which the bonus of this one is paid. */
export interface Payday {
  policies: string[]
  month: PayMonth
  onDuty: Set<number>
}

export async function readPaydays(firm: Firm, month: PayMonth): Promise<Payday[]> {
  const paydays: Payday[] = []
  for (const [at, bonuses] of grouped(laterBonuses(month), ([, payday]) => monthNumber(payday))) {
    const payday = monthOfNumber(at)
    if (!(await firm.findIds('payslips', regularIn(payday))).length) continue
    const onDuty = new Set(await firm.findIds('allocation', allocatedIn(payday), 'employeeId'))
    paydays.push({ policies: bonuses.map(([policy]) => policy), month: payday, onDuty })
  }
  return paydays
}

interface Paid {
  id: number
  /** None of somebody who cannot be paid. */
  drafts?: Draft[]
  /** His payslips as they were before this run. */
  present?: RecordOf<'payslips'>[]
}

/** Says which month to run again, by the ids of the people. */
export async function lateBonuses(firm: Firm, month: PayMonth, paydays: Payday[], people: Paid[]): Promise<Map<number, string>> {
  const late = new Map<number, string>()
  const ids = people.map(({ id }) => id)
  for (const { policies, month: payday, onDuty } of paydays) {
    const payslips = await firm.findPicking('payslips', 'employeeId', ids, regularIn(payday))
    const paidWith = new Map(payslips.map((payslip) => [idOf(valuesOf(payslip).employeeId), payslip]))
    for (const person of people) {
      const isLate = (policy: string) => {
        const { before, earned } = bonusOf(person, policy)
        const held = heldBy(paidWith.get(person.id), earnedIn(monthNumber(month), policy), before)
        // Who is still to be paid gets it then.
        return Math.abs(earned - (held ?? (onDuty.has(person.id) ? earned : 0))) >= 1
      }
      if (policies.some(isLate))
        late.set(person.id, `The bonus of ${monthTitle(month)} belongs to ${monthTitle(payday)}. Run that month again.`)
    }
  }
  return late
}

/** Payslips of former versions don't name the months of which they hold a bonus. Then it was what he had earned before. */
function heldBy(payslip: RecordOf<'payslips'> | undefined, bonus: string, before: number): number | undefined {
  const { bonusPaid } = bonusesOf(payslip)
  return payslip && (bonusPaid ? (bonusPaid[bonus] ?? 0) : before)
}

function bonusOf({ drafts, present = [] }: Paid, policy: string) {
  const known = present.find((payslip) => keyOf(payslip) === 'regular')
  const before = bonusesOf(known).bonusEarned?.[policy] ?? 0
  if (!drafts || (known && reasonToKeep(known))) return { before, earned: before }
  return { before, earned: drafts.find(({ bonusEarned }) => bonusEarned)?.bonusEarned?.[policy] ?? 0 }
}

const regularIn = ({ month, year }: PayMonth) => rule`payslipType != "arrear" and month == ${month} and year == ${year}`
