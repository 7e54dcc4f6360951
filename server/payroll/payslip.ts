/** What somebody is paid for a month, to the last paisa. Nothing here reads or stores a record. */
import type { ValuesOf } from 'core/brxl/records'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { arrearPayslip } from './arrear-payslip'
import { periodicBonus, repaidBy } from './history'
import { addUp, type InsuredWork, pfWages, providentFund, stateInsurance } from './insurance'
import { loanDue } from './loans'
import { roundMoney, spread, sumOf } from './money'
import type { PayMonth } from './pay-month'
import type { PayRules } from './pay-rules'
import { type Draft, deduct, lineOf, noAmounts, type Office, type Payee, totalOf } from './payslip-parts'
import { heads, type Work, worksOf } from './salary'
import { professionalTax, welfareFund } from './taxes'
import { wholeLines } from './wage-lines'

/** One regular payslip, and one for each month of which arrears are paid. None where nothing is due. */
export function payslipsOf(payee: Payee, month: PayMonth, rulesOf: (month: PayMonth) => PayRules, office: Office): Draft[] {
  const isPaid = payee.duty || payee.reimbursements.length > 0 || periodicBonus([], payee.history, month).paid > 0
  const arrears = payee.arrears.map((due) => arrearPayslip(payee, due, month, rulesOf(due.month), office))
  return [...(isPaid ? [regularPayslip(payee, rulesOf(month), office)] : []), ...arrears]
}

function regularPayslip(payee: Payee, rules: PayRules, office: Office): Draft {
  const { employee, duty, structures, history, loans } = payee
  const values = valuesOf(employee)
  const works = duty ? worksOf(duty, structures, rules) : []
  const [main] = works.toSorted((a, b) => b.attendanceDays - a.attendanceDays)

  const places = works.map((work) => insuredWork(work, office))
  const { bonusEarned, bonusPaid, ...extra } = extraPay(payee, works, rules.month)
  const earned = addUp([...places.map((place) => place.earned), extra])
  const totalEarnings = totalOf(earned)

  const wages = pfWages(places, values)
  const fund = providentFund(wages.whole, rules, values, rules.rates.epsSalaryLimit)
  // What was earned at no place is insured like the work at the main one.
  const beside = { ...(places[works.indexOf(main)] ?? office), earned: { otherIncome: extra.otherIncome }, fullMonth: {}, weight: 0 }
  const { wages: esiWages, ...insurance } = stateInsurance(extra.otherIncome ? [...places, beside] : places, values, rules)
  const tax = professionalTax(works, totalEarnings, rules)
  const welfare = welfareFund(works, values, totalEarnings, rules)
  const loan = loanDue(loans, repaidBy(history), rules.month)
  const { deducted, notes } = deduct(totalEarnings, {
    pf: fund.pf,
    esi: insurance.esi,
    professionalTax: tax.amount,
    lwfDeduction: welfare.employee,
    otherDeductions: sumOf(
      payee.deductions,
      ({ attributes: { customFields } }) => (customFields.penalty ?? 0) + (customFields.otherDeductions ?? 0),
    ),
    advance: loan.due,
  })
  if (loan.later && payee.isLeaving) notes.push(`${loan.later.toFixed(2)} of the loan that is due later`)
  else if (loan.unplanned) notes.push(`${loan.unplanned.toFixed(2)} of a loan without "Deduction Per Month"`)

  const pfShares = spread(deducted.pf, wages.parts)
  const esiShares = spread(deducted.esi, esiWages.slice(0, works.length))
  const lines = works.map((work, index) =>
    lineOf(work, {
      pf: pfShares[index],
      esi: esiShares[index],
      professionalTax: work === tax.work ? deducted.professionalTax : 0,
      lwfDeduction: work === welfare.work ? deducted.lwfDeduction : 0,
      employerLwfDeduction: work === welfare.work ? welfare.employer : 0,
    }),
  )
  const amounts = { ...noAmounts, ...earned, ...fund, ...insurance, ...deducted }
  return {
    notes,
    groups: works.flatMap(({ group }) => group ?? []),
    bonusEarned,
    bonusPaid,
    values: {
      ...amounts,
      ...rules.month,
      payslipType: 'regular',
      employeeId: employee.id,
      designation: (main?.designation ?? values.designation?.[0])?.id ?? null,
      workingHrs: main?.amounts.workingHrs ?? 0,
      workingDays: main?.workingDays ?? 0,
      attendanceDays: roundMoney(sumOf(works, ({ attendanceDays }) => attendanceDays)),
      overtimeHrs: roundMoney(sumOf(works, ({ amounts }) => amounts.overtimeHrs ?? 0)),
      ncpDays: duty?.ncpDays ?? 0,
      deductPf: fund.pf ? 'yes' : 'no',
      deductEsi: insurance.esi ? 'yes' : 'no',
      projectedEsiSalary: roundMoney(rules.esiWages(earned)),
      employerLwfDeduction: welfare.employer,
      contractSalaryItems: wholeLines(amounts, lines.length ? lines : [lineOf({ amounts: {} }, {})]),
    },
  }
}

/** Reimbursements, and a bonus that was earned over several months. */
function extraPay({ reimbursements, history }: Payee, works: Work[], month: PayMonth) {
  const sum = (...ids: ('bonus' | 'lta' | 'otherIncome')[]) => sumOf(reimbursements, (each) => sumOf(ids, (id) => valuesOf(each)[id] ?? 0))
  const { paid, ...bonuses } = periodicBonus(works, history, month)
  return { bonus: sum('bonus') + paid, otherIncome: sum('lta', 'otherIncome'), ...bonuses }
}

function insuredWork({ contract, item, site, fullMonth, amounts, attendanceDays }: Work, office: Office): InsuredWork {
  const earned: ValuesOf<'payslips'> = Object.fromEntries(
    ([...heads, 'bonus', 'overtime'] as const).map((head) => [head, amounts[head] ?? 0]),
  )
  const district = valuesOf(firstPicked(site?.districtId)).districtCode as number | undefined
  return {
    earned,
    fullMonth,
    weight: attendanceDays,
    ...(contract ? { terms: valuesOf(contract), line: item, district } : office),
  }
}
