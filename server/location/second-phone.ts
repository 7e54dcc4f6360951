/** Whoever is signed in on two phones is at two places at once, and only one of them is his way. */
import { pointDistance } from 'core/utils/vyx-utility/positions'
import { accuracyOf, type Fix } from './fixes'

/** Metres a second, as the fastest trains. */
const fastest = 55
const mostPhones = 4
const hour = 3_600_000
/** Silent for longer, and the other phone tells where he is. */
const longestPause = hour / 6

/** The positions of the phone that he carries, which is the one that moves. `lengthOf` tells the kilometres of a way. */
export function withoutSecondPhone(fixes: Fix[], lengthOf: (way: Fix[]) => number): Fix[] {
  const ways = waysIn(fixes)
  if (ways.length < 2) return fixes
  const byPace = ways.map((way) => {
    const positions = way.map((at) => fixes[at])
    const time = Math.max(hour, positions.at(-1)!.time - positions[0].time)
    // A phone that lies still wanders, too.
    return { way, pace: Math.floor(lengthOf(positions)) / time }
  })
  byPace.sort((one, other) => other.pace - one.pace || other.way.length - one.way.length)
  const [isCarried, isKnown] = [new Uint8Array(fixes.length), new Uint8Array(fixes.length)]
  for (const { way } of byPace) {
    const rest = way.filter((at) => !isKnown[at])
    if (rest.length === 0) continue
    for (const at of rest) isCarried[at] = 1
    let [first, last] = [rest[0], rest.at(-1)!]
    const [begin, end] = [fixes[first].time - longestPause, fixes[last].time + longestPause]
    while (fixes[first - 1]?.time > begin) first--
    while (fixes[last + 1]?.time < end) last++
    isKnown.fill(1, first, last + 1)
  }
  return fixes.filter((_fix, at) => isCarried[at])
}

/** As indexes of positions. Each one continues the nearest way from whose end somebody can have come. */
function waysIn(fixes: Fix[]): number[][] {
  const ways: number[][] = []
  /** The last one was used last. */
  const open: number[][] = []
  for (const [at, fix] of fixes.entries()) {
    let [next, distance] = [-1, Number.POSITIVE_INFINITY]
    for (const [index, way] of open.entries()) {
      const last = fixes[way.at(-1)!]
      const metres = 1000 * pointDistance([last.longitude, last.latitude], [fix.longitude, fix.latitude])
      const reach = (fastest * (fix.time - last.time)) / 1000 + accuracyOf(last) + accuracyOf(fix)
      if (metres < distance && metres <= reach) [next, distance] = [index, metres]
    }
    const [way] = next < 0 ? [[]] : open.splice(next, 1)
    if (next < 0) ways.push(way)
    way.push(at)
    open.push(way)
    if (open.length > mostPhones) open.shift()
  }
  return ways
}
