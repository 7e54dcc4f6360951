import { vyxTemplate } from 'core/utils/vyx-template'
import { expect, it } from 'vitest'
import { allocation } from './allocation'
import { attendance } from './attendance'
import { contracts } from './contracts'
import type { StarterFolder } from './starter-folder'

/** The words of the page, with a bar where an element begins or ends. */
function printed(folder: () => StarterFolder, customFields: Record<string, unknown>): string {
  const data = {
    row: { id: 12, attributes: { customFields } },
    businessRow: { address1: 'Hill Road', city: 'Pune' },
    env: { timezone: '+05:30' },
  }
  const page = vyxTemplate.processTemplate(folder().config.printPreviewTemplate, data, { html: true })
  return page.replace(/\s*<[^>]+>\s*/g, '|').replace(/\|+/g, '|')
}

const midnight = (date: string) => new Date(`${date}T00:00+05:30`).toISOString()

it.each([
  [
    'of all its runs',
    [
      ['2017-04-01', '2017-04-05'],
      ['2017-04-07', '2017-06-30'],
    ],
    '01 Apr 2017 - 30 Jun 2017',
  ],
  ['with an open end', [['2017-04-01', null]], '01 Apr 2017 -'],
  ['without runs', [], ''],
])('an allocation prints the period %s', (_case, runs, expected) => {
  const allocationPeriod = runs.map(([min, max]) => ({ min: midnight(min!), max: max && midnight(max) }))
  const page = printed(allocation, { allocationPeriod })
  expect(page.split('|Allocation Period:|')[1]).toBe(expected && `${expected}|`)
})

it('attendance prints its own site, not the first one of its contract', () => {
  const contract = { id: 90, attributes: { customFields: { contractItems: [{ locationCode: 'gate' }] } } }
  expect(printed(attendance, { locationCode: 'yard', contractId: [contract] })).toContain('|Contract Id:|90|Location Code:|yard|')
})

it('a contract prints its customer and its lines', () => {
  const customer = { name: '<b>Night & Day</b>', address1: '1 Mill Road', city: 'Goa' }
  const line = { locationCode: { id: 'gate' }, designation: [{ name: 'Guard' }], workingHrs: 12, qty: 3, monthlyRate: 1000, amount: 3000 }
  const page = printed(contracts, {
    customerId: [customer],
    contractPeriod: { min: midnight('2017-04-01') },
    contractItems: [line, { locationCode: 'yard' }],
  })
  expect(page).toContain('|&lt;b&gt;Night &amp; Day&lt;/b&gt;|1 Mill Road|Goa|Contracts No.:|12|Contracts Period:|01 Apr 2017|')
  expect(page).toContain('|AMOUNT|1|gate|Guard|12|3|1000|3000|2|yard|')
})
