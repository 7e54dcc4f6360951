import { type Point, toRadians } from 'core/utils/vyx-utility/positions'

const metresPerDegree = 111_320

/** How far a point lies from the boundary of an area. Flat, which is exact enough for the size of a site. */
export function metresFrom([longitude, latitude]: Readonly<Point>, ring: readonly Readonly<Point>[]): number {
  const width = metresPerDegree * Math.cos(toRadians(latitude))
  const corners = ring.map(([x, y]) => [(x - longitude) * width, (y - latitude) * metresPerDegree])
  return Math.min(...corners.map((corner, at) => metresToEdge(corner, corners[(at + 1) % corners.length])))
}

/** From the origin to the nearest point between two corners. */
function metresToEdge([x, y]: number[], [toX, toY]: number[]): number {
  const [dx, dy] = [toX - x, toY - y]
  const length = dx * dx + dy * dy
  const share = length ? Math.min(1, Math.max(0, -(x * dx + y * dy) / length)) : 0
  return Math.hypot(x + share * dx, y + share * dy)
}
