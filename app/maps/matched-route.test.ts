import type { Services } from 'app/services'
import { expect, test, vi } from 'vitest'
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
