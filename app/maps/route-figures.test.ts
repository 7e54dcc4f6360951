import { encodeLine } from 'core/utils/vyx-utility/polyline'
import { expect, test } from 'vitest'
import { durationText, routeOf } from './route-figures'

test.each([
  [1.9972, '2 Hrs 0 mins'],
  [0.5, '0 Hrs 30 mins'],
  [2.57, '2 Hrs 34 mins'],
  [0, '0 Hrs 0 mins'],
])('%s hours read %s', (hours, text) => expect(durationText(hours)).toBe(text))

test('a route has its figures, also where the phone did not tell them', () => {
  const fix = (time: number, speed: number | null) => ({ time, speed, latitude: 1, longitude: 2 })
  const shape = encodeLine([[1, 2], [1.5, 2.5]]) // biome-ignore format: points
  const trip = { legs: [{ shape }], summary: { length: 8.904, time: null } }
  const entry = {
    id: 1,
    name: 'Asha',
    mobile: '',
    routeData: { trip, recLocations: [] },
    locationData: [fix(3_600_000, 10), fix(9_000_000, null)],
  }
  expect(routeOf(entry)).toMatchObject({
    line: [[1, 2], [1.5, 2.5]], // biome-ignore format: points
    figures: {
      Distance: '8.90 Kms',
      'Total Time': '1 Hrs 30 mins',
      DrivingTime: 'n/a',
      'Avg. Speed': '18.00 Kms/Hr',
      'Max Speed': '36.00 Kms/Hr',
    },
  })
  expect(routeOf({ id: 2, name: 'Sunil', mobile: '', leftOut: true })).toBeUndefined()
})
