/** Provident fund and state insurance: once a person, on the sum of what he earned wherever he is insured. */
import { usualEsiRates } from 'core/brxl/extensions/esi-rates'
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { roundMoney, roundUp, sumOf } from './money'
import type { EsiPercentages, PayRules } from './pay-rules'

/** What was earned at one place, and how it is insured there. */
export interface InsuredWork {
  /** Amounts by the fields of a payslip. */
  earned: ValuesOf<'payslips'>
  /** The same for a full month without overtime, by which the limit of state insurance is judged. */
  fullMonth: ValuesOf<'payslips'>
  /** The part of the month that it stands for. */
  weight: number
  /** The contract, or the profile of the business for staff. */
  terms: Terms
  /** What the line of the contract adds. Its own switches start as off, so one of the two is enough. */
  line?: { pfDeduction?: boolean; esiDeduction?: boolean; esiPolicyId?: RecordOf<'esiPolicyMap'>[] }
  district?: number
}

export type Terms = Pick<
  ValuesOf<'contracts'>,
  'pfDeduct' | 'pfPolicy' | 'pfAmount' | 'esiDeduct' | 'esiExceed' | 'esiEmpPercentage' | 'esiPolicy' | 'esiAmount' | 'esiPolicyId'
>

interface ProvidentFund {
  /** Up to the limit of the pension scheme; the charges are counted on it. */
  epsSalary: number
  pf: number
  employerEps: number
  employerPf: number
  employerTotalPfContribution: number
  pfAdminCharges: number
  edliContribution: number
  edliAdminCharges: number
  netPfContribution: number
}

const percent = (amount: number, rate: number) => (amount * rate) / 100

/** The wages that count, as a whole and at each place. */
export function pfWages(works: InsuredWork[], employee: ValuesOf<'employees'>): { whole: number; parts: number[] } {
  const isInsured = ({ terms, line }: InsuredWork) =>
    employee.pfDeduct !== false && (terms.pfDeduct !== false || line?.pfDeduction === true)
  const earned = addUp(works.filter(isInsured).map((work) => work.earned))
  let whole = (earned.basicSalary ?? 0) + (earned.da ?? 0)
  const parts = works.map((work) => (isInsured(work) ? (work.earned.basicSalary ?? 0) + (work.earned.da ?? 0) : 0))
  // A contract may restrict the salary that counts under it.
  for (const indexes of grouped([...works.keys()], (index) => works[index].terms).values()) {
    const { pfPolicy, pfAmount = 0 } = works[indexes[0]].terms
    const sum = sumOf(indexes, (index) => parts[index])
    if (!pfPolicy || pfAmount <= 0 || sum <= pfAmount) continue
    whole -= sum - pfAmount
    for (const index of indexes) parts[index] *= pfAmount / sum
  }
  return { whole: roundMoney(whole), parts }
}

export function providentFund(wages: number, { rates }: PayRules, { pfExceed }: ValuesOf<'employees'>, limit: number): ProvidentFund {
  const epsSalary = roundMoney(Math.max(Math.min(wages, limit), 0))
  const pf = roundMoney(percent(pfExceed ? wages : epsSalary, rates.pfRate), 0)
  const employerEps = roundMoney(percent(epsSalary, rates.employerEpsRate), 0)
  const charges = {
    pfAdminCharges: roundMoney(percent(epsSalary, rates.pfAdminChargesRate)),
    edliContribution: roundMoney(percent(epsSalary, rates.edliContributionRate)),
    edliAdminCharges: roundMoney(percent(epsSalary, rates.edliAdminChargesRate)),
  }
  return {
    epsSalary,
    pf,
    employerEps,
    employerPf: pf - employerEps,
    employerTotalPfContribution: pf,
    ...charges,
    netPfContribution: roundMoney(2 * pf + sumOf(Object.values(charges), (charge) => charge)),
  }
}

interface StateInsurance {
  esiSalary: number
  esi: number
  employerEsic: number
  netEsicContribution: number
  /** The insured wages of each place. */
  wages: number[]
}

export function stateInsurance(
  works: InsuredWork[],
  employee: ValuesOf<'employees'>,
  rules: PayRules,
  /** The wages that still count, where an earlier payslip of the month was insured already. */
  left = Number.POSITIVE_INFINITY,
): StateInsurance {
  const wages = works.map(() => 0)
  const due = { employee: 0, employer: 0 }
  const isAbove = fullMonthWages(works, rules) > rules.rates.esiSalaryLimit
  const insured = [...works.keys()].filter((index) => {
    const { terms, line } = works[index]
    const isMeant = employee.esiDeduct !== false && (terms.esiDeduct !== false || line?.esiDeduction === true)
    return isMeant && percentagesOf(works[index], employee, rules) && (!isAbove || employee.esiExceed || terms.esiExceed)
  })
  // Places with the same text and percentages count as one payslip.
  const alike = (index: number) => JSON.stringify([ownTextOf(works[index]) && index, percentagesOf(works[index], employee, rules)])
  for (const indexes of grouped(insured, alike).values()) {
    const places = indexes.map((index) => works[index])
    const parts = places.map(({ earned }) => earned)
    const { terms } = places[0]
    const ceiling = isAbove && terms.esiPolicy ? terms.esiAmount || rules.rates.esiSalaryLimit : Number.POSITIVE_INFINITY
    const sum = Math.min(rules.esiWages(addUp(parts), ownTextOf(places[0])), ceiling)
    const percentages = percentagesOf(places[0], employee, rules)!
    due.employee += percent(sum, percentages.employee)
    due.employer += percent(sum, percentages.employer)
    const weights = sumOf(places, earnedAt)
    for (const index of indexes) wages[index] = weights ? (sum * earnedAt(works[index])) / weights : sum / indexes.length
  }
  const whole = sumOf(wages, (wage) => wage)
  const share = whole > left ? Math.max(left, 0) / whole : 1
  const [esi, employerEsic] = [roundUp(due.employee * share), roundUp(due.employer * share)]
  return { esiSalary: roundMoney(whole * share), esi, employerEsic, netEsicContribution: esi + employerEsic, wages }
}

const ownTextOf = ({ terms, line }: InsuredWork) =>
  (line?.esiPolicyId?.[0] ?? terms.esiPolicyId?.[0])?.attributes.customFields.esicExpr || undefined

function percentagesOf({ terms, district }: InsuredWork, employee: ValuesOf<'employees'>, rules: PayRules): EsiPercentages | undefined {
  const byLaw = rules.esiPercentages(district)
  const chosen = (own: number | undefined, unchanged: number) => (own === undefined || own === unchanged ? undefined : own)
  return (
    byLaw && {
      employee: chosen(employee.esiPercentage, usualEsiRates.employee) ?? byLaw.employee,
      employer: chosen(terms.esiEmpPercentage, usualEsiRates.employer) ?? byLaw.employer,
    }
  )
}

/** Overtime takes nobody out of the insurance, and a short month takes nobody in. */
function fullMonthWages(works: InsuredWork[], rules: PayRules): number {
  const whole = sumOf(works, ({ weight }) => weight)
  return roundMoney(
    sumOf(works, (work) => rules.esiWages(work.fullMonth, ownTextOf(work)) * (whole ? work.weight / whole : 1 / works.length)),
  )
}

const earnedAt = ({ earned }: InsuredWork) => sumOf(Object.values(earned) as number[], (amount) => amount)

/** Several places as one payslip, whose basic salary is whole. */
export function addUp(parts: ValuesOf<'payslips'>[]): ValuesOf<'payslips'> {
  const sums: Record<string, number> = {}
  for (const part of parts) for (const [id, amount] of Object.entries(part)) sums[id] = roundMoney((sums[id] ?? 0) + Number(amount))
  return { ...sums, basicSalary: roundMoney(sums.basicSalary ?? 0, 0) }
}
