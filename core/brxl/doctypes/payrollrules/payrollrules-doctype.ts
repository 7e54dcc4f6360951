/** The public tables of Indian payroll: taxes, provident fund, pension, state insurance, bonus. */
import type { DoctypeModule, QueryFn } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { answering } from '../../components/answering'
import { incomeTaxSlabs, professionalTaxSlabs, type TaxSlab } from './tax-slabs'

/** Limits are monthly salaries, rates are in percent. */
export interface StatutoryRates {
  epsSalaryLimit: number
  esiSalaryLimit: number
  pfRate: number
  esiRate: number
  employerEpsRate: number
  pfAdminChargesRate: number
  edliContributionRate: number
  edliAdminChargesRate: number
  employerEsicRate: number
  bonusRate: number
}

const pfEsiRates: QueryFn<StatutoryRates> =
  () =>
  ({ year, month }) => {
    const paidIn = payMonth(year, month)
    return {
      epsSalaryLimit: 15000,
      esiSalaryLimit: paidIn >= payMonth(2017) ? 21000 : 15000,
      pfRate: 12,
      esiRate: 1.75,
      employerEpsRate: 8.33,
      pfAdminChargesRate: paidIn >= payMonth(2018, 6) ? 0.5 : paidIn >= payMonth(2017, 4) ? 0.65 : 0.85,
      edliContributionRate: 0.5,
      edliAdminChargesRate: paidIn >= payMonth(2017, 4) ? 0 : 0.01,
      employerEsicRate: 4.75,
      bonusRate: 8.33,
    }
  }

/** Orders months. A year without a month comes before its January. */
function payMonth(year: unknown, month?: unknown): number {
  return (Number(year) || 0) * 100 + (Number(month) || 0)
}

const ptRules: QueryFn<TaxSlab[] | null> =
  () =>
  ({ state }) =>
    Object.hasOwn(professionalTaxSlabs, String(state)) ? vyxUtility.clone(professionalTaxSlabs[String(state)]) : null

export function createPayrollrulesDoctype(): DoctypeModule {
  return {
    queries: {
      serverConfig: answering({}),
      clientConfig: answering({ partials: {}, urls: {} }),
      baseYear: () => incomeTaxSlabs,
      pfEsiRates,
      ptRules,
    },
  }
}
