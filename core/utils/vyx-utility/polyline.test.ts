/*
 * Pins the encoded text of three points and sends four through encodeLine and decodeLine.
 */
import { expect, test } from 'vitest'
import { decodeLine, encodeLine } from './polyline'

test('a line becomes the text that other maps know, and comes back', () => {
  const line: [number, number][] = [[38.5, -120.2], [40.7, -120.95], [43.252, -126.453], [-18.520431, 179.999999]] // biome-ignore format: points
  expect(encodeLine(line.slice(0, 3))).toBe('_izlhA~rlgdF_{geC~ywl@_kwzCn`{nI')
  // Steps are summed as whole numbers before the division, so six decimals return exactly.
  expect(decodeLine(encodeLine(line))).toEqual(line)
  expect(decodeLine('')).toEqual([])
})
