/** What somebody earns in a full month, and what of it he has earned in this one. */
import type { LineOf, RecordOf, ValuesOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { Refusal } from 'server/refusal'
import { type AllocationDuty, type Duty, daysIn, overtimeIn, payrollDaysOf } from './duty'
import { roundMoney, roundParts, sumOf } from './money'
import { monthIn, monthNumber, monthTitle, type PayMonth } from './pay-month'
import type { PayRules, SalaryLine } from './pay-rules'

export const heads = ['basicSalary', 'hra', 'conveyance', 'da', 'uniform', 'washing', 'tea', 'food', 'shoe', 'gratuity'] as const
type Heads = Record<(typeof heads)[number], number>

/** The work under one contract, at one site, in one designation. */
export interface Work {
  /** None for staff. */
  contract?: RecordOf<'contracts'>
  /** The contract's line that he works on. */
  item?: LineOf<'contracts', 'contractItems'>
  site?: LineOf<'partners', 'locationItems'>
  designation?: RecordOf<'products'>
  attendanceDays: number
  workingDays: number
  /** Of a full month, to the paisa. */
  fullMonth: Heads
  /** What was earned. `amounts` holds overtime and the bonus that is paid now besides. */
  amounts: SalaryLine
  /** The bonus of this month, whenever it is paid. */
  ownBonus: number
  /** What he is paid by, where he has no salary of his own. */
  group?: RecordOf<'salarystructuregroups'>
}

type SalaryValues = ValuesOf<'salarystructure'>

/** One line for each contract, site and designation, or for the work of staff. */
export function worksOf(duty: Duty, structures: RecordOf<'salarystructure'>[], rules: PayRules): Work[] {
  const own = latestStructure(structures, rules.month)
  const places = grouped(duty.allocations, ({ sheet }) => JSON.stringify([sheet.contractId, sheet.locationCode, sheet.designation]))
  const works = [...places.values()].map((allocations) => workAt(allocations, duty, own, rules.month))
  // Rounded one by one the parts of a full month would miss a paisa now and then.
  for (const head of [...heads, 'bonus'] as const) {
    for (const [index, part] of roundParts(works.map(({ amounts }) => amounts[head] ?? 0)).entries()) works[index].amounts[head] = part
  }
  rules.addOvertime(works.map(({ amounts }) => amounts))
  return works
}

function workAt(allocations: AllocationDuty[], duty: Duty, own: SalaryValues | undefined, month: PayMonth): Work {
  const [{ sheet, contract, alcRow }] = allocations
  const days = allocations.flatMap((allocation) => allocation.days)
  const designation = (alcRow?.attributes.customFields ?? duty.employee.attributes.customFields).designation?.[0]
  const items = itemsAt(contract?.contractRow, sheet.locationCode, sheet.designation, mostFrequent(days.map(({ shiftCode }) => shiftCode)))
  const group = own ? undefined : items.find((item) => item.salarystructureGroupId?.length)?.salarystructureGroupId?.[0]
  const salary = own ?? group?.attributes.customFields
  const place = [designation?.name, contract && `at ${sheet.locationCode}`].filter(Boolean).join(' ')
  if (!salary) throw new Refusal(422, `No salary${place && ` for ${place}`}. Enter it in "Salary Structure".`)
  const workingDays = payrollDaysOf(allocations[0], duty)
  if (workingDays <= 0) throw new Refusal(422, `${monthTitle(month)} has no payroll days${place && ` for ${place}`}.`)

  const attendanceDays = daysIn(days)
  const isMonthly = salary.wagesOn?.id !== 'DailyBasis'
  const earned = (amount: number) => (isMonthly ? (amount * attendanceDays) / workingDays : amount * attendanceDays)
  const rates = Object.fromEntries(heads.map((head) => [head, salary[head] ?? 0])) as Heads
  const bonus = bonusOf(salary)
  const paidMonthly = salary.bonusPolicy?.id === 'monthly' ? bonus : 0
  return {
    contract: contract?.contractRow,
    item: items[0],
    site: valuesOf(contract?.customerRow).locationItems?.find(({ locationCode }) => locationCode === sheet.locationCode),
    designation,
    attendanceDays,
    workingDays,
    fullMonth: isMonthly ? rates : (Object.fromEntries(heads.map((head) => [head, roundMoney(rates[head] * workingDays)])) as Heads),
    ownBonus: earned(bonus),
    group,
    amounts: {
      locationCode: contract && sheet.locationCode,
      workingHrs: salary.workingHrs || sheet.contractHrs,
      workingDays,
      attendanceDays,
      overtimeHrs: overtimeIn(days),
      wagesOn: isMonthly ? 'MonthlyBasis' : 'DailyBasis',
      salarystructure: { ...rates, bonus: paidMonthly },
      bonusPolicy: salary.bonusPolicy,
      ...Object.fromEntries(heads.map((head) => [head, earned(rates[head])])),
      bonus: earned(paidMonthly),
    },
  }
}

/** The structure that took effect last. Of two for one month the newer one counts. */
export function latestStructure(structures: RecordOf<'salarystructure'>[], month: PayMonth): SalaryValues | undefined {
  const begins = (structure: RecordOf<'salarystructure'>) => monthIn(valuesOf(structure))
  const begun = structures.filter((structure) => begins(structure) <= monthNumber(month))
  return begun.sort((a, b) => begins(a) - begins(b) || a.id - b.id).at(-1)?.attributes.customFields
}

/** The contract's lines for a designation at a site, first those with the shift. */
export function itemsAt(contract: RecordOf<'contracts'> | undefined, site: unknown, designation: unknown, shiftCode: unknown) {
  const items = valuesOf(contract).contractItems ?? []
  const meant = items.filter((item) => item.locationCode?.id === site && item.designation?.[0]?.id === designation)
  return [...meant.filter((item) => item.shiftCode?.id === shiftCode), ...meant.filter((item) => item.shiftCode?.id !== shiftCode)]
}

/** Of a month, or of a day where the salary is meant by the day. */
function bonusOf({ bonusPolicy, bonus, bonusPercentage, basicSalary }: SalaryValues): number {
  if (!bonusPolicy || bonusPolicy.id === 'na') return 0
  return roundMoney(bonus && bonus > 0 ? bonus : ((basicSalary ?? 0) * (bonusPercentage ?? 0)) / 100)
}

function mostFrequent<Value>(values: Value[]): Value | undefined {
  const counts = [...grouped(values, (value) => value).values()].sort((a, b) => b.length - a.length)
  return counts[0]?.[0]
}

export const earningHeads = [...heads.filter((head) => head !== 'gratuity'), 'bonus', 'overtime', 'otherIncome'] as const

export interface Earned {
  amounts: { [Head in (typeof earningHeads)[number]]?: number }
}

export const earningsOf = ({ amounts }: Earned) => sumOf([...earningHeads], (head) => amounts[head] ?? 0)
