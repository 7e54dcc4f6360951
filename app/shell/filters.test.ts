import type { Services } from 'app/services'
import { expect, test } from 'vitest'
import { createFilters } from './filters'

const { vyxAddressLine, vyxAllocationStatus, vyxCompile, vyxFormatRange, vyxMobileNumber } = createFilters({
  config: { webServerBaseUrl: 'https://app.example' },
  vyxShell: { getEnv: () => ({ timezone: '+05:30' }) },
} as unknown as Services)

test.each([
  ['Open {{webServerBaseUrl}}/docs', 'Open https://app.example/docs'],
  ['{"msgTemplate":"Visit {{site}}","site":"North gate"}', 'Visit North gate'],
  [{ msgTemplate: 'Visit {{site}}{{missing}}', site: 'South' }, 'Visit South'],
  ['{"site":"North gate"}', undefined],
  ['42', '42'],
  [undefined, undefined],
  [null, undefined],
])('vyxCompile fills %o', (message, text) => {
  expect(vyxCompile!(message)).toBe(text)
})

test('a day on duty is ticked', () => {
  expect(['A', true, 'U', false, null, 'P'].map((value) => vyxAllocationStatus!(value))).toEqual([
    '&#x2714;',
    '&#x2714;',
    '&nbsp;',
    '&nbsp;',
    '&nbsp;',
    'P',
  ])
})

test('dates are those of the business', () => {
  expect(vyxFormatRange!('2017-02-11T18:30:00.000Z')).toBe('2017-02-12')
})

test.each([
  [{ city: 'Pune', country: 'in' }, 'Pune, IN'],
  [{ address1: ' 4 Mill Road ', address2: 'Gate <b>2</b>', city: 'Pune' }, '4 Mill Road, Gate &lt;b&gt;2&lt;/b&gt;<br>Pune'],
  [undefined, ''],
])('the address %o is text on at most two lines', (row, html) => {
  expect(vyxAddressLine!(row)).toEqual({ html })
})

test('a number stands behind its prefix, else behind the dialling code', () => {
  const number = '9845011111'
  expect([vyxMobileNumber!(number), vyxMobileNumber!(number, 91), vyxMobileNumber!(number, 91, 0)]).toEqual([
    number,
    `+91${number}`,
    `0${number}`,
  ])
})
