/** Taxes that are paid once a month, whatever the number of contracts: by the one under which most was earned. */
import type { ValuesOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { sumOf } from './money'
import type { Contribution, PayRules } from './pay-rules'
import { earningsOf, type Work } from './salary'

/** The contract under which most was earned, of those that it is about. */
function mainContract(works: Work[], isMeant: (terms: ValuesOf<'contracts'>) => boolean): Work | undefined {
  const meant = works.filter(({ contract }) => contract && isMeant(valuesOf(contract)))
  const contracts = [...grouped(meant, ({ contract }) => contract).values()]
  const [most] = contracts.sort((a, b) => sumOf(b, earningsOf) - sumOf(a, earningsOf))
  return most?.toSorted((a, b) => earningsOf(b) - earningsOf(a))[0]
}

export function professionalTax(works: Work[], totalEarnings: number, rules: PayRules): { amount: number; work?: Work } {
  const work = mainContract(works, ({ professionalTaxPolicy }) => (professionalTaxPolicy?.id ?? 'na') !== 'na')
  if (!work) return { amount: 0 }
  const { professionalTaxPolicy, professionalTax: fixed } = valuesOf(work.contract!)
  const amount = professionalTaxPolicy?.id === 'fixedAmount' ? (fixed ?? 0) : rules.professionalTax(stateOf(work), totalEarnings)
  return { amount, work }
}

export function welfareFund(
  works: Work[],
  { employeeType }: ValuesOf<'employees'>,
  grossSalary: number,
  rules: PayRules,
): Contribution & { work?: Work } {
  const work = mainContract(works, ({ lwfDeduction }) => lwfDeduction === true)
  if (!work || !grossSalary) return { employee: 0, employer: 0 }
  const productSubCategory = valuesOf(work.designation).productSubCategory?.id
  return { ...rules.welfareFund(stateOf(work), { employeeType: employeeType?.id, productSubCategory, grossSalary }), work }
}

function stateOf({ site, contract }: Work): string | undefined {
  return (site?.state ?? valuesOf(firstPicked(valuesOf(contract).customerId)).state)?.id
}
