import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Config } from 'server/config'
import { expect, test } from 'vitest'
import { areaAround, areaOf, createPlaceSearch } from './places'

const pune = { display_name: 'Pune', lat: '18.52', lon: '73.85', boundingbox: ['18.4', '18.6', '73.7', '74.0'] }

test('places are asked for once, and a service that is away finds nothing', async () => {
  const asked: string[] = []
  const service = createServer((request, reply) => {
    asked.push(`${request.headers['user-agent']} ${request.url}`)
    reply.writeHead(asked.length === 1 ? 503 : 200).end(JSON.stringify([pune, { display_name: 'Nowhere' }]))
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => service.once('listening', resolve))
  const placeSearchUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}/search`
  const search = createPlaceSearch({ placeSearchUrl } as Config)
  expect(await search({ q: 'Pune & more' })).toEqual([])
  expect(await search({ q: 'Pune & more' })).toEqual([pune])
  service.closeAllConnections()
  service.close()
  expect(await search({ q: 'Pune & more' })).toEqual([pune])
  expect(await search({ q: 'Delhi' })).toEqual([])
  expect(asked).toEqual(Array(2).fill('Brixholm /search?q=Pune+%26+more&format=json&limit=5'))
  expect(await createPlaceSearch({} as Config)({ q: 'Pune' })).toEqual([])
})

test('a place is the box around it, a position a square of 100 metres', () => {
  const ringOf = ({ features: [{ geometry }] }: ReturnType<typeof areaOf>) => geometry.coordinates[0]
  expect(areaOf(pune).features[0].properties).toEqual({ auto: true })
  expect(ringOf(areaOf(pune))).toEqual([[73.7, 18.4], [74, 18.4], [74, 18.6], [73.7, 18.6], [73.7, 18.4]]) // biome-ignore format: one ring
  const [southWest, , northEast] = ringOf(areaAround([73.85, 18.52]))
  expect(northEast[1] - southWest[1]).toBeCloseTo(0.1 / 111.32, 6)
  expect(northEast[0] - southWest[0]).toBeCloseTo(0.1 / 111.32 / Math.cos((18.52 * Math.PI) / 180), 5)
})
