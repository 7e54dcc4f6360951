import { openForm, picked } from 'core/brxl/testing/open-form'
import { describe, expect, it } from 'vitest'

type Values = Record<string, unknown>

const option = (id: string) => ({ id, name: id })
const shift = (site: string, shiftCode: string, inTime: string, outTime: string) => ({
  locationCode: option(site),
  shiftCode,
  inTime: option(inTime),
  outTime: option(outTime),
})
const customerId = picked({
  locationItems: [{ locationCode: 'gate' }, { locationCode: 'yard' }],
  shiftItems: [shift('gate', 'day', '0480', '1200'), shift('gate', 'night', '1200', '0480'), shift('yard', 'noon', '0600', '0960')],
})
const designation = picked({ price: 1000, uom: option('Head'), pfDeduction: true, esiDeduction: false })

const start = '2017-03-31T18:30:00.000Z'

/** The line after an edit of its contract. */
function computed(line: Values, contract: Values = {}): Values {
  const item = { designation, qty: 3, locationCode: option('gate'), shiftCode: option('day'), ...line }
  openForm('contracts', { customerId, monthlyRateSwitch: true, contractPeriod: { min: start }, contractItems: [item], ...contract })
  return item
}

describe('a contract line', () => {
  it('takes price, unit, hours and start by itself', () => {
    expect(computed({})).toMatchObject({
      monthlyRate: 1000,
      amount: 3000,
      uom: { id: 'Head' },
      overtimeRate: 1000,
      workingHrs: 12,
      from: start,
      pfDeduction: true,
      esiDeduction: false,
    })
  })

  it.each([
    ['a rate that was agreed stays', { monthlyRate: 1200 }, {}, { monthlyRate: 1200, amount: 3600 }],
    ['a daily rate counts only by the switch', { dailyRate: 600 }, {}, { amount: 3000, dailyOvertimeRate: 50 }],
    ['with daily rates', { dailyRate: 500 }, { monthlyRateSwitch: false }, { amount: 1500 }],
    ['with daily rates, without one', {}, { monthlyRateSwitch: false }, { amount: 0 }],
    ['a switch that was turned off stays off', { pfDeduction: false }, {}, { pfDeduction: false }],
    ['what follows is not entered', { overtimeRate: 5, uom: option('Box') }, {}, { overtimeRate: 1000, uom: { id: 'Head' } }],
    [
      'a shift that the customer does not have',
      { shiftCode: option('noon'), dailyRate: 600 },
      {},
      { shiftPeriod: null, workingHrs: 0, dailyOvertimeRate: null },
    ],
    ['without a customer', { dailyRate: 600 }, { customerId: undefined }, { amount: 3000, dailyOvertimeRate: null, from: start }],
  ])('%s', (_case, line, contract, expected) => {
    expect(computed(line, contract)).toMatchObject(expected)
  })

  it.each([
    ['gate', ['day', 'night']],
    ['yard', ['noon']],
    [undefined, []],
  ])('at site %s is offered the shifts %j', (site, expected) => {
    const contractItems = [{ locationCode: option('gate') }, { locationCode: site && option(site) }]
    const { field } = openForm('contracts', { customerId, contractItems }, { editIdx: 1 })
    expect(field('contractItems.shiftCode').source?.data).toEqual(expected.map(option))
    expect(field('contractItems.locationCode').source?.data).toEqual(['gate', 'yard'].map(option))
  })
})

it.each([
  [{}, []],
  [{ pfDeduct: true }, ['pfPolicy', 'pfPercentage']],
  [{ pfDeduct: false, pfPolicy: true }, []],
  [{ pfDeduct: true, pfPolicy: true }, ['pfPolicy', 'pfPercentage', 'pfAmount']],
  [{ esiDeduct: true, esiPolicy: true }, ['esiExceed', 'esiEmpPercentage']],
  [{ esiDeduct: true, esiExceed: true, esiPolicy: true }, ['esiExceed', 'esiEmpPercentage', 'esiPolicy', 'esiAmount']],
])('with %j a contract asks for %j', (values, expected) => {
  const { field } = openForm('contracts', values)
  const dependent = ['pfPolicy', 'pfPercentage', 'pfAmount', 'esiExceed', 'esiEmpPercentage', 'esiPolicy', 'esiAmount']
  expect(dependent.filter((id) => field(id).visible)).toEqual(expected)
})
