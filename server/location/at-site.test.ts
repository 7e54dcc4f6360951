import { expect, it } from 'vitest'
import { hasLeftSite, isAtSite } from './at-site'

const metre = 1 / 111_195
/** Some 200 metres wide, at the equator. */
const ring = [[0, 0], [200, 0], [200, 200], [0, 200], [0, 0]].map(([x, y]): [number, number] => [x * metre, y * metre]) // biome-ignore format: one ring
const site = { location: { features: [{ geometry: { coordinates: [ring] } }] } }

/** The same errors in every run. */
let seed = 7
const random = () => {
  seed = (seed * 16_807) % 2_147_483_647
  return seed / 2_147_483_647
}
const normal = () => Math.sqrt(-2 * Math.log(random())) * Math.cos(2 * Math.PI * random())

it.each([10, 20])('thirty guards sit for a day eight metres inside of the fence, with an accuracy of %i metres', (accuracy) => {
  // Two of three positions lie within the accuracy that phones tell, and an error lasts for some minutes.
  const spread = accuracy / 1.51
  const lasting = 0.9
  let [outside, reported] = [0, 0]
  for (let guard = 0; guard < 30; guard++) {
    let [x, y, inARow] = [0, 0, 0]
    for (let time = 0; time < 2880; time++) {
      ;[x, y] = [x, y].map((error) => lasting * error + Math.sqrt(1 - lasting ** 2) * spread * normal())
      const fix = { longitude: (8 + x) * metre, latitude: (100 + y) * metre, accuracy }
      if (!isAtSite(site, { ...fix, accuracy: 0 })) outside++
      inARow = hasLeftSite(site, fix) ? inARow + 1 : 0
      if (inARow >= 4) reported++
    }
  }
  expect(outside).toBeGreaterThan(5000)
  expect(reported).toBe(0)
})

it.each([
  ['walks off with an exact phone', -25, 10, true],
  ['stands at the tea stall with an ordinary one', -60, null, true],
  ['may stand beside the fence', -35, 20, false],
  ['is somewhere in the town', -900, 900, false],
  ['is in another town', -9000, 900, true],
])('who %s', (_, x, accuracy, hasLeft) => {
  expect(hasLeftSite(site, { longitude: x * metre, latitude: 100 * metre, accuracy })).toBe(hasLeft)
})
