/** Income tax and professional tax by slabs. */

export interface TaxSlab {
  min: number
  /** Both bounds belong to the slab. The top slab is open: 0 or null. */
  max: number | null
  /** Income tax: a rate in percent. Professional tax: the amount of the month. */
  tax: number
  /** The slab holds in this month only. */
  month?: number
}

/** The slab that an amount falls into: the first one for the month that does not end below the amount. */
export function findTaxSlab(slabs: TaxSlab[], amount: number, month?: number | string): TaxSlab | undefined {
  return slabs.find((slab) => (!slab.month || slab.month === Number(month)) && (!slab.max || amount <= slab.max))
}

/** By year and gender. */
export function incomeTaxSlabs(): Record<string, Record<string, TaxSlab[]>> {
  const slabs = (lowRate: number): TaxSlab[] => [
    { min: 1, max: 250000, tax: 0 },
    { min: 250001, max: 500000, tax: lowRate },
    { min: 500001, max: 1000000, tax: 20 },
    { min: 1000001, max: 0, tax: 30 },
  ]
  const forBoth = (lowRate: number) => ({ M: slabs(lowRate), F: slabs(lowRate) })
  return { 2016: forBoth(10), 2017: forBoth(5), 2018: forBoth(5) }
}

/** By state, named as in the list of states. A slab for one month stands before the one for the others. */
export const professionalTaxSlabs: Record<string, TaxSlab[]> = {
  Maharashtra: [
    { min: 0, max: 7500, tax: 0 },
    { min: 7501, max: 10000, tax: 175 },
    { min: 10001, max: null, tax: 300, month: 2 },
    { min: 10001, max: null, tax: 200 },
  ],
  Karnataka: [
    { min: 0, max: 14999, tax: 0 },
    { min: 15000, max: null, tax: 200 },
  ],
  'West Bengal': [
    { min: 0, max: 8500, tax: 0 },
    { min: 8501, max: 10000, tax: 90 },
    { min: 10001, max: 15000, tax: 110 },
    { min: 15001, max: 25000, tax: 130 },
    { min: 25001, max: 40000, tax: 150 },
    { min: 40001, max: null, tax: 200 },
  ],
  'Madhya Pradesh': [
    { min: 0, max: 12499, tax: 0 },
    { min: 12500, max: 14999, tax: 125 },
    { min: 15000, max: null, tax: 212, month: 3 },
    { min: 15000, max: null, tax: 208 },
  ],
  'Tamil Nadu': [
    { min: 0, max: 3500, tax: 0 },
    { min: 3501, max: 5000, tax: 16.66 },
    { min: 5001, max: 9000, tax: 40 },
    { min: 9001, max: 12500, tax: 126.67 },
    { min: 12501, max: null, tax: 182.5 },
  ],
  'Andhra Pradesh': [
    { min: 0, max: 15000, tax: 0 },
    { min: 15001, max: 20000, tax: 150 },
    { min: 20000, max: null, tax: 200 },
  ],
  Gujarat: [
    { min: 0, max: 5999, tax: 0 },
    { min: 6000, max: 8999, tax: 80 },
    { min: 9000, max: 11999, tax: 150 },
    { min: 12000, max: null, tax: 200 },
  ],
}
