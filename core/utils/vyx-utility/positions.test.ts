/*
 * Checks reading positions, measuring and moving them, testing areas, formatting values and timing
 * steps. Points are written longitude first. The timer tests depend on a fake clock and a silenced
 * console, and call initTimer first because the timers live in one map shared by the module.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { vyxUtility } from '.'
import type { Point } from './positions'

const { applyFormat, degreeDistance, getLatLon, getLonLat, locationInRange } = vyxUtility

// The null longitude makes that pair incomplete, so lng and lat are used. A longitude of 0 is a
// real value and must not fall through to `lon`.
it('a position is read from the first complete pair of names', () => {
  expect(getLonLat({ lng: 77.2, lat: 28.6, longitude: null })).toEqual([77.2, 28.6])
  expect(getLatLon({ longitude: 0, latitude: 28.6, lon: 5, lat: 5 })).toEqual([28.6, 0])
  expect([getLonLat({ lat: 28.6 }), getLatLon(null)]).toEqual([undefined, undefined])
})

it('distances are kilometres on the mean radius of the earth', () => {
  expect(degreeDistance([0, 0], [0, 1])).toBeCloseTo((6371 * Math.PI) / 180, 9)
  // Precision -1 allows a difference of less than 5 kilometres.
  expect(degreeDistance([77.2, 28.6], [72.88, 19.08])).toBeCloseTo(1147, -1)
})

it('a point is in range when it is nearer than the radius in metres', () => {
  // Turns kilometres into degrees of latitude on the same radius, so 0.4 lands 400 metres away.
  // One near point among far ones is enough.
  const north = (kms: number): Point => [0, (kms / 6371) * (180 / Math.PI)]
  expect(locationInRange([0, 0], [north(2), north(0.4)], 500)).toBe(true)
  expect(locationInRange([0, 0], [north(0.6)], 500)).toBe(false)
  expect(locationInRange([0, 0], null, 500)).toBe(false)
})

it('a point is inside of an area by its first ring', () => {
  // The ring has a notch down to [77.001, 28.001]. The second place lies in it, so a mere bounding
  // box test would wrongly accept it.
  const dock: Point[] = [[77, 28], [77.002, 28], [77.002, 28.002], [77.001, 28.001], [77, 28.002]] // biome-ignore format: one ring
  const places: Point[] = [[77.0005, 28.0005], [77.001, 28.0015], [77.003, 28.0005], [76.999, 28.0005], [77.0005, 28.01]] // biome-ignore format: one row
  const insideOf = (area: Point[][]) => places.map((place) => vyxUtility.isPointInsidePolygon(place, area))
  expect(insideOf([dock])).toEqual([true, false, false, false, false])
  // Neither a repeated closing point nor a second ring over the same ground changes the answer.
  expect(insideOf([[...dock, dock[0]], dock])).toEqual([true, false, false, false, false])
  expect(insideOf([])).toEqual([false, false, false, false, false])
})

it('addKmsToLat and addKmsToLng move the given point', () => {
  const point: Point = [77, 28]
  expect(vyxUtility.addKmsToLat(point, 111.32)).toBe(point)
  expect(point).toEqual([77, 29])
  // Latitude 0 is chosen because a degree of longitude is as long there as one of latitude.
  expect(vyxUtility.addKmsToLng([77, 0], 111.32)).toEqual([78, 0])
})

it('changeFormatGPSData flattens a fix', () => {
  const coords = { speed: 1, longitude: 77, latitude: 28, accuracy: 5, altitude: 200, altitude_accuracy: 9, heading: 90 }
  // toEqual treats an undefined member like a missing one, so `activity` passes either way.
  expect(vyxUtility.changeFormatGPSData({ timestamp: '1970-01-01T00:00:01Z', coords, battery: 0.5 })).toEqual({
    time: 1000,
    speed: 1,
    longitude: 77,
    latitude: 28,
    accuracy: 5,
    altitude: 200,
    altitudeAccuracy: 9,
    bearing: 90,
    activity: undefined,
    battery: 0.5,
  })
})

// Halves round away from zero, %d cuts decimals off, and a result of zero loses its minus. The
// closing bar makes padding visible. Text that is no number, a null value and a blank format give
// the value back as it came.
it.each([
  ['%.2f', 2.34567, '2.35'],
  ['%.2f', '1234.5', '1234.50'],
  ['%.2f', -0.001, '0.00'],
  ['%.0f', 2.5, '3'],
  ['%.0f', -2.5, '-3'],
  ['%f', 0.1, '0.1'],
  ['%d', -7.9, '-7'],
  ['%2d', 7, '7'],
  ['Rs %.2f (100%%)', 5, 'Rs 5.00 (100%)'],
  ['%+08.2f|', 3.5, '+0003.50|'],
  ['%-6s|', 'ab', 'ab    |'],
  ['%.2f', 'on leave', 'on leave'],
  ['%.2f', null, null],
  ['  ', 5, 5],
  [null, 5, 5],
])('applyFormat %j of %j is %j', (format, value, text) => expect(applyFormat(format, value)).toBe(text))

it.each(['%x', '%', '%d of %d'])('applyFormat refuses %s', (format) => {
  expect(() => applyFormat(format, 5)).toThrow(`Unknown format: ${format}`)
})

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

it('timers are few, whoever names them', () => {
  const logged = vi.spyOn(console, 'log').mockReturnValue()
  vyxUtility.initTimer()
  for (let at = 0; at < 300; at++) vyxUtility.startTimer(`timer ${at}`)
  vyxUtility.printTimers()
  // 300 names leave at most 100 timers, which makes 101 entries with the heading.
  expect(logged.mock.calls.length).toBeLessThan(150)
  logged.mockRestore()
})

it('starting a timer ends the one before', () => {
  const logged = vi.spyOn(console, 'log').mockReturnValue()
  vyxUtility.initTimer()
  vyxUtility.startTimer('a')
  vi.advanceTimersByTime(1500)
  vyxUtility.startTimer('b')
  vi.advanceTimersByTime(250)
  vyxUtility.printTimers('b')
  vyxUtility.printTimers()
  // Each entry reaches the console as a list inside the call's arguments, hence flat(2). `b` runs
  // from 1500 to 1750, and printing it again does not move its end.
  expect(logged.mock.calls.flat(2)).toEqual(['b : 0.25 secs', '======= dumping all timers ======= ', 'a : 1.5 secs', 'b : 0.25 secs'])
  logged.mockRestore()
})
