import { expect, test } from 'vitest'
import { writeDay, writePeriod } from './written-days'

const day = (month: number, date: number, hour = 0, year = 2026) => new Date(year, month - 1, date, hour)

test('days read alike, and a period says once what both ends share', () => {
  expect([writeDay(day(3, 4)), writeDay(day(3, 4, 9), true), writeDay(null)]).toEqual(['04 Mar 2026', '04 Mar 2026, 09:00', ''])
  const periods = [
    writePeriod({ min: day(12, 22), max: day(12, 24) }),
    writePeriod({ min: day(12, 22, 9), max: day(12, 24, 18) }, true),
    writePeriod({ min: day(12, 22, 9), max: day(12, 22, 18) }, true),
    writePeriod({ min: day(12, 22), max: day(12, 22) }),
    writePeriod({ min: day(4, 1), max: day(3, 31, 0, 2027) }),
    writePeriod({ min: day(4, 1) }),
    writePeriod({ max: day(4, 1) }),
    writePeriod({}),
  ]
  expect(periods).toEqual([
    '22 Dec – 24 Dec 2026',
    '22 Dec, 09:00 – 24 Dec 2026, 18:00',
    '22 Dec 2026, 09:00 – 18:00',
    '22 Dec 2026',
    '01 Apr 2026 – 31 Mar 2027',
    '01 Apr 2026 –',
    '– 01 Apr 2026',
    '',
  ])
})
