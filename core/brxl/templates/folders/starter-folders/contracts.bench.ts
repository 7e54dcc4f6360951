/** One edit of a contract with 60 lines, for a customer with 40 sites and three shifts at each. */
import { formOf, picked } from 'core/brxl/testing/open-form'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { bench, describe } from 'vitest'

type Values = Record<string, any>

const list = <Entry>(count: number, entry: (index: number) => Entry) => Array.from({ length: count }, (_, index) => entry(index))
const option = (id: string) => ({ id, name: id })

const codes = list(40, (index) => `site ${index}`)
const customerId = picked({
  locationItems: codes.map((locationCode) => ({ locationCode })),
  shiftItems: codes.flatMap((code) =>
    ['early', 'late', 'night'].map((shiftCode) => ({
      locationCode: option(code),
      shiftCode,
      inTime: option('0480'),
      outTime: option('1200'),
    })),
  ),
})
const designation = picked({ price: 13000, uom: option('Head'), pfDeduction: true, esiDeduction: true })

const contract = (): Values => ({
  customerId,
  monthlyRateSwitch: true,
  contractPeriod: { min: '2017-03-31T18:30:00.000Z' },
  contractItems: list(60, (index) => ({
    designation,
    qty: index,
    dailyRate: 600,
    locationCode: option(codes[index % codes.length]),
    shiftCode: option('late'),
  })),
})

/** The same values and the same two lists of options. */
function byHand({ customerId, contractPeriod, contractItems, monthlyRateSwitch }: Values, edited: number) {
  const { locationItems, shiftItems } = valuesOf<any>(customerId[0])
  for (const item of contractItems) {
    const product = valuesOf<any>(item.designation[0])
    item.monthlyRate ??= product.price
    item.amount = item.qty * (monthlyRateSwitch && item.monthlyRate > 0 ? item.monthlyRate : item.dailyRate)
    item.uom = { id: product.uom.id }
    item.overtimeRate = item.monthlyRate
    item.shiftPeriod = vyxPayrollEngine.getShiftItem(customerId[0], item.locationCode.id, item.shiftCode.id)
    item.workingHrs = vyxPayrollEngine.getHrsFromTimeSlot(item.shiftPeriod?.inTime.id, item.shiftPeriod?.outTime.id)
    item.dailyOvertimeRate = item.workingHrs > 0 ? item.dailyRate / item.workingHrs : null
    item.from ??= contractPeriod.min
    item.pfDeduction ??= product.pfDeduction
    item.esiDeduction ??= product.esiDeduction
  }
  const site = contractItems[edited].locationCode.id
  return {
    sites: locationItems.map(({ locationCode }: Values) => option(locationCode)),
    shifts: shiftItems.filter(({ locationCode }: Values) => locationCode.id === site).map(({ shiftCode }: Values) => option(shiftCode)),
  }
}

describe('one edit of a large contract', () => {
  const { compute } = formOf('contracts')
  const values = contract()
  bench('its form, with a line open', () => {
    compute(values, { editIdx: 30 })
  })
  bench('its form', () => {
    compute(values)
  })
  bench('the same rules by hand', () => {
    byHand(values, 30)
  })
})
