import { isPointInsidePolygon, type Point } from 'core/utils/vyx-utility/positions'
import { accuracyOf, type Fix } from './fixes'
import { metresFrom } from './metres-from'
import type { ClientLocation } from './sites'

interface Position {
  latitude: number
  longitude: number
  accuracy?: number | null
}

type Area = Pick<ClientLocation, 'location'>

/** How far outside of an area somebody may stand, when his phone is not sure. In metres. */
const mostOutside = 100

/** Whoever stands in the area, or outside by no more than his accuracy. */
export const isAtSite = (site: Area | undefined, position: Position): boolean =>
  metresOutside(site, position) <= Math.min(position.accuracy ?? 0, mostOutside)

/**
 * Whether a position proves that somebody is not at his site. A third of all positions are less exact than they say, so the thousands
 * of a day would send everybody away who sits beside the fence. Twice the accuracy holds nearly all.
 */
export const hasLeftSite = (site: Area, fix: Pick<Fix, 'latitude' | 'longitude' | 'accuracy'>): boolean =>
  metresOutside(site, fix) > 2 * accuracyOf(fix)

/** None in the area. Nobody is near a site that has none. */
function metresOutside(site: Area | undefined, { latitude, longitude }: Position): number {
  const area = site?.location?.features?.[0]?.geometry?.coordinates
  if (!area) return Number.POSITIVE_INFINITY
  const point: Point = [longitude, latitude]
  return isPointInsidePolygon(point, area) ? 0 : metresFrom(point, area[0])
}
