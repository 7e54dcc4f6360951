import { expect, test } from 'vitest'
import type { Fix } from './fixes'
import { trackOf } from './track'

const minute = 60_000
/** So many kilometres east of the office. */
const at = (minutes: number, kms: number): Fix => ({
  ...{ time: minutes * minute, latitude: 0, longitude: kms / 111.195 },
  ...{ accuracy: 10, speed: null },
})
const every = (step: number, from: number, to: number, kms: (minutes: number) => number) =>
  Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => at(from + index * step, kms(from + index * step)))
/** Half an hour in the office, 20 km in 40 minutes, and there until the third hour ends. */
const drive = every(1, 0, 180, (minutes) => Math.min(20, Math.max(0, (minutes - 30) / 2)))
/** 20 km out and back on each of ten days. */
const trips = every(1, 0, 14_400, (minutes) => Math.max(0, 20 - Math.abs((minutes % 1440) - 720) / 3))
const flight = [...every(1, 0, 60, () => 0), ...every(1, 180, 240, () => 1200)]

test.each<[string, Fix[], Fix[], number]>([
  ['one phone', drive, [], 20],
  ['a second phone at home, 7 km away', drive, every(1.3, 0.5, 180, () => -7), 20],
  ['a second phone that sends twice as often', drive, every(0.45, 0.1, 180, () => -7), 20],
  ['a phone that was left behind on the way', drive, every(0.7, 50.5, 180, () => 10), 20],
  ['a phone that stays at home on ten days', trips, every(0.9, 0.3, 14_400, () => 0), 400],
  ['some minutes at a wrong place', drive, [at(100.2, 90), at(100.4, 90), at(100.6, 90)], 20],
  ['a flight', flight, [], 1200],
])('%s', (_name, carried, other, kms) => {
  const fixes = [...carried, ...other].sort((one, next) => one.time - next.time)
  expect(Math.abs(trackOf(fixes, () => undefined).kms - kms)).toBeLessThanOrEqual(kms / 20)
})

test('positions all over the world keep nobody waiting', () => {
  const fixes = Array.from({ length: 50_000 }, (_, index) => at(index / 60, (index * 7919) % 18_000))
  const start = performance.now()
  trackOf(fixes, () => undefined)
  expect(performance.now() - start).toBeLessThan(5000)
})
