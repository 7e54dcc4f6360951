import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { PrintChoices } from './printed-record'
import { numberOf, sumOf, type Values } from './values'

/** The invoice with what the layout reads beside the folder's fields, for the chosen lines alone. */
export function completeInvoice(whole: Values, choices: PrintChoices): Values {
  const values = narrowInvoice(whole, choices)
  const lines = linesOf(values.invoiceItems)
  const shared = (key: string) => {
    const codes = different(lines.map((line) => line[key]))
    return codes.length === 1 && lines.every((line) => line[key]) ? codes[0] : undefined
  }
  return {
    ...values,
    sacCode: shared('sacCode'),
    hsnCode: shared('hsnCode'),
    serviceName: different(lines.map(categoryOf)).join(', '),
    // Who gets the lines of one site alone has to read which.
    itemizeByLocationCode: !choices.summaryReport && different(linesOf(whole.invoiceItems).map((line) => line.locationCode)).length > 1,
    ...(choices.businessLocation && { busLocIdx: choices.businessLocation }),
  }
}

/** Why an invoice has no layout yet, for whoever can complete it. */
export function missingInInvoice({ customerId, invoiceItems }: Values): string | undefined {
  if (!firstPicked(customerId)) return 'It has no customer.'
  const isNamed = ({ description, designation }: Values) => Boolean(description || firstPicked(designation))
  return linesOf(invoiceItems).every(isNamed) ? undefined : 'One of its lines has neither a description nor a designation.'
}

const different = (values: unknown[]) => [...new Set(values.filter(Boolean))]

function categoryOf({ designation }: Values): unknown {
  const category = valuesOf(firstPicked(designation)).productCategory as Values | undefined
  return category?.label ?? category?.name
}

const groups = ['city', 'location', 'designation'] as const

/** Only the chosen cities, sites or designations. Nothing is priced anew: stored amounts are added up. */
function narrowInvoice(values: Values, choices: PrintChoices): Values {
  const all = linesOf(values.invoiceItems)
  const sites = linesOf(valuesOf(firstPicked(values.customerId)).locationItems)
  const keyOf: Record<(typeof groups)[number], (line: Values) => unknown> = {
    city: (line) => sites.find(({ locationCode }) => locationCode === line.locationCode)?.city,
    location: ({ locationCode }) => locationCode,
    designation: ({ designation }) => firstPicked(designation)?.id,
  }
  const chosen = groups.map((group) => ({ group, ticked: tickedIn(choices[group]) })).filter(({ ticked }) => ticked.length)
  const lines = all.filter((line) => chosen.every(({ group, ticked }) => ticked.includes(String(keyOf[group](line)))))
  const narrowed = lines.length < all.length ? { ...values, ...totalsOf(values, all, lines) } : values
  return { ...narrowed, invoiceItems: choices.summaryReport ? summary(lines) : lines }
}

const tickedIn = (ticks: Record<string, boolean> = {}) => Object.keys(ticks).filter((key) => ticks[key] === true)

function totalsOf(values: Values, all: Values[], lines: Values[]): Values {
  const stored = (key: string) => numberOf(values[key])
  /** What no line carries keeps its share. */
  const shareBy = (key: string) => (sumOf(all, key) ? sumOf(lines, key) / sumOf(all, key) : 0)
  const shares = (part: number, ...keys: string[]) => Object.fromEntries(keys.map((key) => [key, stored(key) * part]))
  const totalProductsAmount = sumOf(lines, 'amount')
  const serviceCharge = sumOf(lines, 'serviceCharge')
  const gstAmt = sumOf(lines, 'gstAmt')
  const otherTaxAmt = sumOf(lines, 'otherTaxAmt')
  const serviceTaxes = shares(shareBy('amount'), 'serviceTax', 'swachhBharatCess', 'kkCess')
  const totalTaxesAmount = gstAmt + otherTaxAmt + Object.values(serviceTaxes).reduce((sum, tax) => sum + tax, 0)
  const totalProductsAmountAfterServiceCharge = totalProductsAmount + serviceCharge
  const invoiceAmount = totalProductsAmountAfterServiceCharge + totalTaxesAmount
  const isPaidByCustomer = stored('serviceTax') > 0 && values.serviceTaxToBePaidByCustomer === 'yes'
  return {
    ...{ totalProductsAmount, serviceCharge, totalProductsAmountAfterServiceCharge },
    ...{ gstAmt, otherTaxAmt, totalTaxesAmount, invoiceAmount },
    ...serviceTaxes,
    ...shares(shareBy('gstAmt'), 'cgstAmt', 'sgstAmt', 'igstAmt'),
    netPayable: isPaidByCustomer ? invoiceAmount - totalTaxesAmount + otherTaxAmt : invoiceAmount,
  }
}

const added = [
  ...['qty', 'attendanceDays', 'overtimeHrs', 'totalDays', 'attendanceAmount', 'overtimeAmount'],
  ...['amount', 'gstAmt', 'serviceCharge', 'otherTaxAmt', 'totalPayable'],
]

/** One line for each designation and monthly rate, whatever the site. */
function summary(lines: Values[]): Values[] {
  const kinds = grouped(lines, ({ designation, description, monthlyRate }) =>
    JSON.stringify([idOf(designation) ?? description, numberOf(monthlyRate)]),
  )
  return [...kinds.values()].map((same) => ({
    ...same[0],
    ...Object.fromEntries(added.map((key) => [key, sumOf(same, key)])),
    locationCode: undefined,
  }))
}
