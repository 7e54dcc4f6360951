/** The rules by which a month is paid: the tables of law, and the texts that the firm keeps under Business Policy. */
import { expressionsOf } from 'core/brxl/components/per-library'
import type { StatutoryRates } from 'core/brxl/doctypes/payrollrules/payrollrules-doctype'
import { findTaxSlab, type TaxSlab } from 'core/brxl/doctypes/payrollrules/tax-slabs'
import type { LineOf, ValuesOf } from 'core/brxl/records'
import type { LwfPolicy } from 'core/brxl/templates/folders/lwf-policies'
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { TranspiledFn } from 'core/utils/vyx-expression'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { Refusal } from 'server/refusal'
import type { Firm } from 'server/txns/firm'
import type { PayMonth } from './pay-month'

export interface PayRules {
  month: PayMonth
  rates: StatutoryRates
  /** Fills in the overtime pay of the lines as the payslip itself does. */
  addOvertime(lines: SalaryLine[]): void
  /** The wages on which state insurance is paid, by the firm's text or by one of its own. */
  esiWages(amounts: ValuesOf<'payslips'>, text?: string): number
  /** Nothing in a district without state insurance. */
  esiPercentages(district?: number): EsiPercentages | undefined
  professionalTax(state: string | undefined, earnings: number): number
  welfareFund(state: string | undefined, member: WelfareMember): Contribution
}

type OfWholePayslip = 'otherIncome' | 'advance' | 'otherDeductions' | 'incomeTax'
export type SalaryLine = Omit<LineOf<'payslips', 'contractSalaryItems'>, OfWholePayslip> & { [Head in OfWholePayslip]?: number }

export interface EsiPercentages {
  employee: number
  employer: number
}

export interface Contribution {
  employee: number
  employer: number
}

/** What the conditions of the welfare funds ask about. */
interface WelfareMember {
  employeeType?: string
  productSubCategory?: string
  grossSalary: number
}

interface EsiDistrict {
  districtId: [number]
  esiStatus: string
}

const policies = {
  districts: 'esiPolicy',
  employee: 'esiEmployeePercentage',
  employer: 'esiEmployerPercentage',
  welfare: 'lwfPolicy',
  wages: 'Projected Esi Salary Expr (Default)',
}

/** Reads them once. They then answer for any month. */
export async function readPayRules(firm: Firm, doctypes: VyxDoctypes, args: DoctypeArgs): Promise<(month: PayMonth) => PayRules> {
  const stored = await firm.find('businesspolicy')
  const definitions = new Map(stored.map((policy) => [policy.name, valuesOf(policy).definition ?? '']))
  const ask = doctypes.queryDoctype(args)
  const run = textRunner(doctypes, args)

  const districts = listIn<EsiDistrict>(policies.districts)
  const covers = new Map(districts.map(({ districtId: [code], esiStatus }) => [code, esiStatus !== 'Non Implemented Districts']))
  const funds = new Map(listIn<LwfPolicy>(policies.welfare).map((policy) => [policy.state, policy]))
  const overtimeText = ask<FieldDef[]>('payslips', [{ fields: 1 }])?.find(({ id }) => id === 'contractSalaryItems')?.expr ?? ''
  const percentages = new Map<string, EsiPercentages>()

  return (month) => ({
    month,
    rates: ask<StatutoryRates>('payrollrules', [{ pfEsiRates: 1 }], [[{ year: month.year }, { month: month.month }]])!,
    addOvertime(lines) {
      run(overtimeText, { attributes: { customFields: { contractSalaryItems: lines } } }, 'payslips')
    },
    esiWages: (amounts, text) =>
      amountOf(text ?? definitionOf(policies.wages), { attributes: { customFields: { ...amounts } } }, 'payslips'),
    esiPercentages(district) {
      if (district !== undefined && covers.get(district) === false) return undefined
      const key = `${district}/${month.year}/${month.month}`
      const known = percentages.get(key) ?? percentagesIn(district, month)
      percentages.set(key, known)
      return known
    },
    professionalTax(state, earnings) {
      const slabs = ask<TaxSlab[]>('payrollrules', [{ ptRules: 1 }], [[{ state }]])
      return (slabs && findTaxSlab(slabs, earnings, month.month)?.tax) || 0
    },
    welfareFund(state, member) {
      const fund = funds.get(state ?? '')
      const record = { ...member, month: Number(month.month), year: Number(month.year) }
      const isDue = (fund: LwfPolicy) =>
        fund.contributionMonths.includes(month.month) && (!fund.rules || run(fund.rules, { ...record }) === true)
      if (!fund || !isDue(fund)) return { employee: 0, employer: 0 }
      const contribution = (given: number | string) => (typeof given === 'number' ? given : amountOf(given, { ...record }))
      return { employee: contribution(fund.employeeContribution), employer: contribution(fund.employerContribution) }
    },
  })

  function percentagesIn(districtId: number | undefined, { month, year }: PayMonth): EsiPercentages {
    const payslipDate = vyxUtility.getLastDateOfMonth(month, year, firm.timezone)
    const percentage = (name: string) => amountOf(definitionOf(name), { districtInfo: districts, districtId, payslipDate })
    return { employee: percentage(policies.employee), employer: percentage(policies.employer) }
  }

  function definitionOf(name: string): string {
    const definition = definitions.get(name)
    if (!definition?.trim()) throw new Refusal(422, `Business Policy has no definition of "${name}".`)
    return definition
  }

  function listIn<Entry>(name: string): Entry[] {
    try {
      const list = JSON.parse(definitionOf(name))
      if (Array.isArray(list)) return list
    } catch (failure) {
      if (failure instanceof Refusal) throw failure
    }
    throw new Refusal(422, `The business policy "${name}" is no list that can be read.`)
  }

  function amountOf(text: string, record: Record<string, unknown>, folderId?: string): number {
    const amount = run(text, record, folderId)
    if (typeof amount !== 'number' || !Number.isFinite(amount)) throw new Refusal(422, `This rule gives no amount: ${text}`)
    return amount
  }
}

/** Runs texts on records, each compiled once. With a folder they name its fields, else the members of the record. */
function textRunner(doctypes: VyxDoctypes, args: DoctypeArgs) {
  const compiled = new Map<string, TranspiledFn | undefined>()
  const { transpile, evaluate } = expressionsOf(doctypes)
  return (expr: string, row: Record<string, unknown>, doctypeId?: string): unknown => {
    const key = `${doctypeId}/${expr}`
    if (!compiled.has(key)) compiled.set(key, compile(expr, doctypeId))
    return evaluate({ row }, args)({ expr, transpiledFn: compiled.get(key) })
  }

  function compile(expr: string, doctypeId?: string): TranspiledFn | undefined {
    try {
      return transpile({ doctypeId }, args)({ expr })
    } catch {
      throw new Refusal(422, `This rule cannot be read: ${expr}`)
    }
  }
}
