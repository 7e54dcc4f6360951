import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { DueArrears } from './arrears'
import { regularSlips, slipsOf } from './history'
import { addUp, type InsuredWork, pfWages, providentFund, stateInsurance } from './insurance'
import { spread, sumOf } from './money'
import { monthNumber, type PayMonth } from './pay-month'
import type { PayRules } from './pay-rules'
import { arrearKey, type Draft, deduct, keyOf, lineOf, noAmounts, type Office, type Payee, totalOf } from './payslip-parts'
import { wholeLines } from './wage-lines'

/** Insured by the rules of the month that it makes good, within what the payslips for that month have left of the limits. */
export function arrearPayslip(
  { employee, history }: Payee,
  { month: arrearOf, parts }: DueArrears,
  month: PayMonth,
  rules: PayRules,
  office: Office,
): Draft {
  const values = valuesOf(employee)
  const places = parts.map(({ arrear, amounts, contract }): InsuredWork => {
    const { locationCode } = valuesOf(arrear)
    const terms = contract?.attributes?.customFields
    const site = valuesOf(firstPicked(terms?.customerId)).locationItems?.find((item) => item.locationCode === locationCode)
    const district = valuesOf(firstPicked(site?.districtId)).districtCode as number | undefined
    return { earned: amounts, fullMonth: {}, weight: 1, ...(terms ? { terms, district } : office) }
  })
  const earned = addUp(places.map((place) => place.earned))
  const totalEarnings = totalOf(earned)

  const at = monthNumber(arrearOf)
  const regular = regularSlips(history).find((slip) => slip.at === at)?.values
  const before = slipsOf(history).filter(({ slip, at: paidIn }) => paidIn < monthNumber(month) && keyOf(slip) === arrearKey(arrearOf))
  const used = (id: 'epsSalary' | 'esiSalary') => (regular?.[id] ?? 0) + sumOf(before, ({ values: slip }) => slip[id] ?? 0)
  // Who earned too much for the insurance in that month is not insured for what he gets later either.
  const wasInsured = !regular?.totalEarnings || Boolean(regular.esiSalary)

  const wages = pfWages(places, values)
  const fund = providentFund(wages.whole, rules, values, rules.rates.epsSalaryLimit - used('epsSalary'))
  const { wages: esiWages, ...insurance } = stateInsurance(
    places,
    values,
    rules,
    wasInsured ? rules.rates.esiSalaryLimit - used('esiSalary') : 0,
  )
  const { deducted, notes } = deduct(totalEarnings, { pf: fund.pf, esi: insurance.esi })
  const [pfShares, esiShares] = [spread(deducted.pf, wages.parts), spread(deducted.esi, esiWages)]
  const lines = parts.map(({ arrear, amounts, contract }, index) => {
    const { locationCode, designation = values.designation } = valuesOf(arrear)
    const work = { contract, designation: designation?.[0], amounts: { ...amounts, locationCode } }
    return lineOf(work, { pf: pfShares[index], esi: esiShares[index] })
  })
  const amounts = { ...noAmounts, ...earned, ...fund, ...insurance, ...deducted }
  return {
    notes,
    arrearOf,
    arrears: parts.map(({ arrear }) => arrear.id),
    values: {
      ...amounts,
      payslipType: 'arrear',
      ...month,
      arrearMonth: arrearOf.month,
      arrearYear: arrearOf.year,
      employeeId: employee.id,
      designation: (valuesOf(parts[0].arrear).designation?.[0] ?? values.designation?.[0])?.id ?? null,
      contractSalaryItems: wholeLines(amounts, lines),
    },
  }
}
