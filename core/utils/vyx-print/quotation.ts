import { firstPicked, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Values } from './values'

/** By which the folder prices its lines, in percent. Those of today name the one of state insurance themselves. */
const rates = { esiRate: 4.75, epfRate: 12, edliRate: 0.5, pfAdminRate: 0.65 }

/** Lines that were priced by a group of salaries show its heads. */
export function completeQuotation(values: Values): Values {
  if (!values.quotationItemsWithSSG) return values
  const quotationItemsWithSSG = linesOf(values.quotationItemsWithSSG).map((line) => {
    const group = valuesOf(firstPicked(line.salarystructureGroupId))
    return { ...rates, ...line, salarystructure: { ...group, ...(line.salarystructure as Values | undefined) } }
  })
  return { ...values, quotationItemsWithSSG }
}
