import { expect, it } from 'vitest'
import type { MapKit } from './map-kit'
import { createPeopleLayer, type PinnedPerson } from './people-layer'

it('makes one number of many people, also where the map was there before them', () => {
  const radii: unknown[] = []
  const group = { addTo: () => group, on: () => group, addLayers() {}, removeLayers() {} }
  const createClusters = ({ maxClusterRadius }: { maxClusterRadius: number }) => {
    radii.push(maxClusterRadius)
    return group
  }
  const layer = createPeopleLayer({ createClusters } as unknown as MapKit, { describe: () => document.body, hasNames: true })
  layer.show([])
  layer.show(Array.from({ length: 101 }, (_, id) => ({ id }) as PinnedPerson))
  expect(radii).toEqual([45])
})
