import type { Services } from 'app/services'
import { expect, test } from 'vitest'
import { createFilters } from './filters'

const { vyxCompile, vyxFormatRange } = createFilters({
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

test('dates are those of the business', () => {
  expect(vyxFormatRange!('2017-02-11T18:30:00.000Z')).toBe('2017-02-12')
})
