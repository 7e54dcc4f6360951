/** The percentages of state insurance, by the texts that a firm keeps under "Business Policy". */
import { vyxUtility } from 'core/utils/vyx-utility'
import { lib } from 'expressions/compile/js/lib'
import { Expression } from 'expressions/run/expression'
import { extensions } from './extensions'

/** Those of the employee and of the employer. The settings of a business carry them by these names. */
export const esiPolicies = ['esiEmployeePercentage', 'esiEmployerPercentage'] as const

/** These stand in "ESI Percentage" where nobody has chosen any, and mean the rate of the policy. */
export const usualEsiRates = { employee: 1.75, employer: 4.75 }

/** One that has been insured for longer than any reduced percentage holds. */
const insuredDistrict = { districtInfo: [{ districtId: [1], esiStatus: '', esiRegDate: '' }], districtId: 1 }

/** What such a text takes for a month. Nothing where it gives no number. */
export function esiRate(text: unknown, month: string | number, year: string | number, timezone = ''): number | undefined {
  if (typeof text !== 'string' || !text.trim()) return undefined
  const payslipDate = vyxUtility.getLastDateOfMonth(month, year, timezone)
  try {
    const rate = new Expression(text).compile()(
      { ...insuredDistrict, payslipDate, env: { employee: { timezone } } },
      { ...lib, ...extensions },
    )
    return typeof rate === 'number' ? rate : undefined
  } catch {
    return undefined
  }
}
