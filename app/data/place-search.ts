import type { Services } from 'app/services'
import { readTimeout } from './http'

/** An area on the map, as its fields hold it. */
export interface MarkedArea {
  features?: { properties?: { auto?: boolean; [key: string]: unknown }; [key: string]: unknown }[]
  [key: string]: unknown
}

/** The first place that is found for a city and its state. */
export async function findPlace({ http }: Pick<Services, 'http'>, city: string, state: string): Promise<MarkedArea | null> {
  const places = await http.post<MarkedArea[]>(
    '/nominatim/search',
    { city, state, country: 'India', asFeatures: true },
    { timeout: readTimeout },
  )
  return places[0] ?? null
}
