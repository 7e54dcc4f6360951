import type { Services } from 'app/services'
import { decodeLine } from 'core/utils/vyx-utility/polyline'

interface MatchedLines {
  matchings?: { geometry: string }[]
}

/** The roads on which recorded points lie, by an outside service. Nothing here calls it yet. */
export async function getMatchedRoute(
  { config, http }: Pick<Services, 'config' | 'http'>,
  points: unknown[],
  countryCode: string,
): Promise<{ lat: number; lng: number }[]> {
  if (!config.routeMatchingUrl) throw new Error('No service that finds roads is set up.')
  const question = { api: 'match', points, profile: 'driving', countryCode }
  const { matchings = [] } = await http.post<MatchedLines>(config.routeMatchingUrl, question)
  return matchings.flatMap(({ geometry }) => decodeLine(geometry, 5).map(([lat, lng]) => ({ lat, lng })))
}
