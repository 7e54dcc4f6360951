import { isPointInsidePolygon, type Point } from 'core/utils/vyx-utility/positions'
import { metresFrom } from './metres-from'
import type { ClientLocation } from './sites'

interface Position {
  latitude: number
  longitude: number
  accuracy?: number | null
}

/** How far outside of an area somebody may stand, when his phone is not sure. In metres. */
const mostOutside = 100

/** Whoever stands in the area, or outside by no more than his accuracy. */
export function isAtSite(site: Pick<ClientLocation, 'location'> | undefined, { latitude, longitude, accuracy }: Position): boolean {
  const area = site?.location?.features?.[0]?.geometry?.coordinates
  if (!area) return false
  const point: Point = [longitude, latitude]
  return isPointInsidePolygon(point, area) || metresFrom(point, area[0]) <= Math.min(accuracy ?? 0, mostOutside)
}
