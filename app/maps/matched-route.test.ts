import type { Services } from 'app/services'
import { expect, test, vi } from 'vitest'
import { getColor, getColorHsl } from './colours'
import { getMatchedRoute } from './matched-route'

test('the roads of all matches follow each other', async () => {
  const post = vi.fn(async () => ({ matchings: [{ geometry: '_p~iF~ps|U' }, { geometry: '_p~iF~ps|U_ulLnnqC' }] }))
  const services = { config: { routeMatchingUrl: 'https://roads.example/match' }, http: { post } } as unknown as Services
  const start = { lat: 38.5, lng: -120.2 }
  expect(await getMatchedRoute(services, [[1, 2]], 'IN')).toEqual([start, start, { lat: 40.7, lng: -120.95 }])
  expect(post).toHaveBeenCalledWith('https://roads.example/match', {
    api: 'match',
    points: [[1, 2]],
    profile: 'driving',
    countryCode: 'IN',
  })
  post.mockResolvedValue({} as never)
  expect(await getMatchedRoute(services, [], 'IN')).toEqual([])
})

test('a colour is the same one in parts', () => {
  const [hue, saturation, lightness] = getColorHsl('Ravi Kumar')
  const [red, green, blue] = getColor('Ravi Kumar')
    .match(/[\da-f]{2}/g)!
    .map((digits) => Number.parseInt(digits, 16) / 255)
  const [least, most] = [Math.min(red!, green!, blue!), Math.max(red!, green!, blue!)]
  expect((most + least) / 2).toBeCloseTo(lightness, 2)
  expect((most - least) / (most + least)).toBeCloseTo(saturation, 1)
  expect(hue).toBeGreaterThan(0)
  expect(getColorHsl('Asha')[0]).not.toBe(hue)
})
