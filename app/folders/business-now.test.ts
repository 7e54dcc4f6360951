import { afterEach, expect, test, vi } from 'vitest'
import { getCurrentDate, getCurrentDateTime, getCurrentDateTimeInBusinessTimezone } from './business-now'

afterEach(() => void vi.useRealTimers())

test('today and now, on a device in UTC for a business in India', () => {
  vi.useFakeTimers({ now: new Date('2020-01-01T20:00:00.000Z') })
  const zone = '+05:30'
  expect(getCurrentDate(zone)).toBe('2019-12-31T18:30:00.000Z')
  expect(getCurrentDateTime(zone)).toBe('2020-01-01T14:30:00.000Z')
  expect(getCurrentDateTimeInBusinessTimezone(zone, true)).toBe('2020-01-01T18:30:00.000Z')
  expect(getCurrentDateTimeInBusinessTimezone(zone)).toBe('2020-01-01T20:00:00.000Z')
})
