import type { Services } from 'app/services'
import { expect, test } from 'vitest'
import { createFilters } from './filters'

const filters = createFilters({
  config: { webServerBaseUrl: 'https://app.example' },
  vyxShell: { getEnv: () => ({ timezone: '+05:30' }) },
} as unknown as Services)
const { vyxAddressLine, vyxAllocationStatus, vyxCompile, vyxFormatRange, vyxMobileNumber } = filters
const { vyxDate, vyxOrderObjectBy, vyxSidebarFilter } = filters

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

test.each([
  ['2017-02-28T18:30:00.000Z', '1D', 'Mar 01 00:00'],
  ['2017-02-28T18:30:00.000Z', '1W', 'Mar 01, Wed'],
  ['2017-02-28T18:30:00.000Z', '1M', 'March 01'],
  ['2017-02-28T18:30:00.000Z', '1Yq', '2017, March'],
  ['2016-12-31T18:30:00.000Z', '3Mw', 'Week #00'],
  ['2017-03-05T18:29:00.000Z', '3Mw', 'Week #09'],
  ['2017-03-05T18:30:00.000Z', '3Mw', 'Week #10'],
  ['', '1D', undefined],
])('the table of a chart writes %s over %s', (date, range, text) => {
  expect(vyxDate!(date, range)).toBe(text)
})

test('markers are ordered, and narrowed to the active or the inactive ones', () => {
  const marker = (name: string, active?: boolean) => ({ display: { name, active } })
  const markers = { 7: marker('Sunil', true), 8: marker('Asha', false), 9: marker('Ravi') }
  const names = (list: unknown) => (list as ReturnType<typeof marker>[]).map(({ display }) => display.name)
  expect(names(vyxOrderObjectBy!(markers, 'display.name'))).toEqual(['Asha', 'Ravi', 'Sunil'])
  expect(names(vyxOrderObjectBy!(markers, 'display.name', true))).toEqual(['Sunil', 'Ravi', 'Asha'])
  expect(vyxOrderObjectBy!(null, 'display.name')).toEqual([])
  const shown = (active: unknown) => Object.keys(vyxSidebarFilter!(markers, { display: { active } }) as object)
  expect([true, false, undefined, null, 'yes'].map(shown)).toEqual([['7'], ['8'], ['7', '8', '9'], ['7', '8', '9'], []])
})
