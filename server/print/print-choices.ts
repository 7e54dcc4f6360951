import type { PrintChoices } from 'core/utils/vyx-print'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { idsIn, type PrintRequest } from './printed-records'

/** What was chosen on an options page. Anything else that came along is left out. */
export function choicesIn(input: unknown): Pick<PrintRequest, 'choices' | 'layouts'> {
  const given: Record<string, unknown> = isPlainObject(input) ? input : {}
  const choices: PrintChoices = {
    summaryReport: given.summaryReport === true,
    businessLocation: textIn(given.businessLocation),
    customerLocation: placeIn(given.customerLocation),
    city: ticksIn(given.city),
    location: ticksIn(given.location),
    designation: ticksIn(given.designation),
    contractSalaryItemIdx: placeIn(given.contractSalaryItemIdx),
  }
  return { choices, layouts: idsIn(given.printTemplate) }
}

const textIn = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

const placeIn = (value: unknown) => (/^\d{1,6}$/.test(String(value)) ? Number(value) : undefined)

const ticksIn = (value: unknown) => (isPlainObject(value) ? (value as Record<string, boolean>) : undefined)
