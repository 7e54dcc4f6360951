import { expect, test } from 'vitest'
import { shortLabel } from './employees-report'

test.each([
  ['Aggregated distance', 'Aggregat.. distance'],
  ['nineteens  of ten', 'nineteens  of ten'],
])('the title "%s" reads "%s"', (label, short) => expect(shortLabel(label)).toBe(short))
