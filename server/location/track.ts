/** What positions tell: kilometres, driving time and visits. Phones that lie still wander, so most positions are no move. */
import { pointDistance } from 'core/utils/vyx-utility/positions'
import { isAtSite } from './at-site'
import { accuracyOf, type Fix, isRough } from './fixes'
import { withoutSecondPhone } from './second-phone'
import type { ClientLocation } from './sites'

export interface Track {
  /** Where he began, and each place to which he moved. */
  places: Fix[]
  kms: number
  /** Milliseconds. */
  drivingTime: number
  stays: Stay[]
}

/** A visit at a site. */
export interface Stay {
  uid: string
  from: number
  to: number
  /** It began on the day before, where it is counted. */
  goesOn?: boolean
}

const minute = 60_000
const leastMove = 50
const mostDriving = 5 * minute
const shortestStay = 5 * minute
/** Longer elsewhere, or not seen at all, and the next time is another visit. */
export const longestAway = 10 * minute
const longestUnseen = 60 * minute

/** Of one person's positions in their order. */
export function trackOf(all: Fix[], siteAt: SiteFinder): Track {
  const exact = all.filter((fix) => !isRough(fix))
  const fixes = withoutSecondPhone(exact, (way) => movesOf(way).kms)
  return { ...movesOf(fixes), stays: staysOf(fixes, siteAt) }
}

function movesOf(fixes: Fix[]): Omit<Track, 'stays'> {
  const places = fixes.slice(0, 1)
  let [kms, drivingTime] = [0, 0]
  for (const [index, fix] of fixes.entries()) {
    const last = places.at(-1)!
    const next = fixes[index + 1]
    // A position alone in the distance is a mistake.
    if (!isAway(fix, last) || (next && !isAway(next, last))) continue
    kms += kmsBetween(last, fix)
    drivingTime += Math.min(mostDriving, fix.time - fixes[index - 1].time)
    places.push(fix)
  }
  return { places, kms, drivingTime }
}

const kmsBetween = (one: Fix, other: Fix) => pointDistance([one.longitude, one.latitude], [other.longitude, other.latitude])
const isAway = (fix: Fix, place: Fix) => kmsBetween(fix, place) * 1000 > Math.max(leastMove, 3 * accuracyOf(fix))

function staysOf(fixes: Fix[], siteAt: SiteFinder): Stay[] {
  const stays: Stay[] = []
  const open = new Map<string, Stay & { awaySince?: number }>()
  const end = ({ uid, from, to }: Stay) => {
    open.delete(uid)
    if (to - from >= shortestStay) stays.push({ uid, from, to })
  }
  let before = Number.NEGATIVE_INFINITY
  for (const fix of fixes) {
    const here = siteAt(fix)
    for (const stay of [...open.values()]) {
      if (fix.time - before > longestUnseen) end(stay)
      else if (stay.uid === here) Object.assign(stay, { to: fix.time, awaySince: undefined })
      else if (fix.time - (stay.awaySince ??= fix.time) > longestAway) end(stay)
    }
    if (here && !open.has(here)) open.set(here, { uid: here, from: fix.time, to: fix.time })
    before = fix.time
  }
  for (const stay of [...open.values()]) end(stay)
  return stays.sort((one, other) => one.from - other.from)
}

/** The `uid` of the site at which a position lies. */
export type SiteFinder = (fix: Fix) => string | undefined

/** Whether a position shows somebody at a site. Nothing for a position that is too rough to tell. */
export const isSeenAt = (site: ClientLocation | undefined, fix: Fix): boolean | undefined =>
  isRough(fix) ? undefined : isAtSite(site, { ...fix, accuracy: accuracyOf(fix) })

/** Squares of about a kilometre. A position is compared with the sites of its own square. */
const squares = 100
/** Some metres more than a position may lie outside of its site. */
const margin = 0.002

export function createSiteFinder(sites: ClientLocation[]): SiteFinder {
  const bySquare = new Map<string, ClientLocation[]>()
  for (const site of sites) for (const square of squaresOf(site)) bySquare.set(square, [...(bySquare.get(square) ?? []), site])
  return (fix) => {
    const near = bySquare.get(squareAt(Math.floor(fix.latitude * squares), Math.floor(fix.longitude * squares)))
    return near?.find((site) => isSeenAt(site, fix))?.uid
  }
}

const squareAt = (row: number, column: number) => `${row} ${column}`

/** An area as large as a country is no site. */
const mostSquares = 10_000

function squaresOf({ location }: ClientLocation): string[] {
  const ring = location?.features?.[0]?.geometry?.coordinates?.[0] ?? []
  const [west, east, south, north] = [0, 1].flatMap((axis) => {
    const values = ring.map((corner) => corner[axis])
    return [Math.floor((Math.min(...values) - margin) * squares), Math.floor((Math.max(...values) + margin) * squares)]
  })
  if (!ring.length || (east - west + 1) * (north - south + 1) > mostSquares) return []
  const found: string[] = []
  for (let row = south; row <= north; row++) for (let column = west; column <= east; column++) found.push(squareAt(row, column))
  return found
}
