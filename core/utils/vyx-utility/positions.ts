/** Positions on the earth. A point is [longitude, latitude] in degrees, distances are kilometres. */
import { type DateLike, timeOf } from './date-values'
import { isPresent, readMember } from './members'

export type Point = [longitude: number, latitude: number]

/** An area as its fields hold it, with one polygon. The first ring of its first feature is the boundary. */
export interface MapArea {
  type?: 'FeatureCollection'
  features?: {
    type?: 'Feature'
    /** `auto`: the search for places found it, nobody drew it. */
    properties?: { name?: string; auto?: boolean; [key: string]: unknown } | null
    geometry?: { type?: 'Polygon'; coordinates?: Point[][] }
  }[]
}

/** A site of a customer, as maps know it. */
export interface ClientLocation {
  uid: string
  partnerId: number
  partnerName: string
  locationCode: string
  /** None where nobody has drawn an area. */
  location: MapArea | null
}

/** A fix as the phone's location plugin delivers it. */
export interface LocationFix {
  timestamp: DateLike
  coords: {
    speed?: number | null
    longitude: number
    latitude: number
    accuracy?: number | null
    altitude?: number | null
    altitude_accuracy?: number | null
    heading?: number | null
  }
  activity?: unknown
  battery?: unknown
}

const earthRadius = 6371
const kmsPerDegree = 111.32
/** The names under which records carry a position, the first complete pair counts. */
const positionNames = [
  ['longitude', 'latitude'],
  ['lon', 'lat'],
  ['lng', 'lat'],
]

export function getLonLat(place: unknown): Point | undefined {
  for (const names of positionNames) {
    const point = names.map((name) => readMember(place, name))
    if (point.every(isPresent)) return point as Point
  }
  return undefined
}

export function getLatLon(place: unknown): [latitude: number, longitude: number] | undefined {
  const point = getLonLat(place)
  return point && [point[1], point[0]]
}

export function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180
}

export function degreeDistance(a: Readonly<Point>, b: Readonly<Point>): number {
  const halfLatitude = toRadians(b[1] - a[1]) / 2
  const halfLongitude = toRadians(b[0] - a[0]) / 2
  const chord = Math.sin(halfLatitude) ** 2 + Math.cos(toRadians(a[1])) * Math.cos(toRadians(b[1])) * Math.sin(halfLongitude) ** 2
  return earthRadius * 2 * Math.atan2(Math.sqrt(chord), Math.sqrt(1 - chord))
}

export const pointDistance = degreeDistance

/** Moves the given point north. */
export function addKmsToLat(point: Point, kms: number): Point {
  point[1] += kms / kmsPerDegree
  return point
}

/** Moves the given point east. The factor 0.018 stands for pi/180: map frames that are stored were made with it. */
export function addKmsToLng(point: Point, kms: number): Point {
  point[0] += kms / kmsPerDegree / Math.cos(point[1] * 0.018)
  return point
}

/** True when one of the points lies nearer to the centre than the radius, which is in metres. */
export function locationInRange(centre: Readonly<Point>, points: readonly Readonly<Point>[] | null | undefined, radius: number): boolean {
  return (points ?? []).some((point) => degreeDistance(centre, point) < radius / 1000)
}

/** True when the point lies inside of the area's first ring. The ring may be open or closed. */
export function isPointInsidePolygon(
  [longitude, latitude]: Readonly<Point>,
  [ring = []]: readonly (readonly Readonly<Point>[])[],
): boolean {
  let isInside = false
  let [lastLongitude, lastLatitude] = ring.at(-1) ?? [0, 0]
  for (const [eachLongitude, eachLatitude] of ring) {
    const isCrossed = eachLatitude > latitude !== lastLatitude > latitude
    const share = (latitude - eachLatitude) / (lastLatitude - eachLatitude)
    if (isCrossed && longitude < eachLongitude + (lastLongitude - eachLongitude) * share) isInside = !isInside
    ;[lastLongitude, lastLatitude] = [eachLongitude, eachLatitude]
  }
  return isInside
}

/** The flat record in which the server keeps a fix. */
export function changeFormatGPSData({ timestamp, coords, activity, battery }: LocationFix) {
  return {
    time: timeOf(timestamp),
    speed: coords.speed,
    longitude: coords.longitude,
    latitude: coords.latitude,
    accuracy: coords.accuracy,
    altitude: coords.altitude,
    altitudeAccuracy: coords.altitude_accuracy,
    bearing: coords.heading,
    activity,
    battery,
  }
}
