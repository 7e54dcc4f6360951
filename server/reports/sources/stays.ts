import { isSeenAt, sitesOf, tracksOf } from 'server/location'
import type { Firm } from 'server/txns/firm'

interface WantedStay {
  employeeId: number
  customerId: number
  locationCode: string
  from: string
  to: string
}

export interface Stay {
  first: string
  last: string
  minutesAway: number
  timesAway: number
}

const minute = 60_000
/** Shorter absences may be those of the phone. */
const longestBreak = 10 * minute

/** How long people were at their sites, by their positions. Nothing is known where no positions are recorded. */
export async function staysAtSites(firm: Firm, wanted: WantedStay[]): Promise<(Stay | undefined)[]> {
  if (wanted.length === 0) return []
  const employeeIds = [...new Set(wanted.map(({ employeeId }) => employeeId))]
  const [from, to] = [Math.min(...wanted.map((each) => Date.parse(each.from))), Math.max(...wanted.map((each) => Date.parse(each.to)))]
  const tracks = new Map((await tracksOf(firm, { from, to, employeeIds })).map((track) => [track.employeeId, track.fixes]))
  const sites = tracks.size ? await sitesOf(firm, [...new Set(wanted.map(({ customerId }) => customerId))]) : []
  return wanted.map((shift) => {
    const site = sites.find(({ partnerId, locationCode }) => partnerId === shift.customerId && locationCode === shift.locationCode)
    const [start, end] = [Date.parse(shift.from), Date.parse(shift.to)]
    const seen = (tracks.get(shift.employeeId) ?? []).filter(({ time }) => time >= start && time <= end)
    return stayOf(seen.map((fix) => ({ time: fix.time, isThere: isSeenAt(site, fix) })).filter(isKnown))
  })
}

interface Seen {
  time: number
  isThere: boolean
}

const isKnown = (seen: { time: number; isThere?: boolean }): seen is Seen => seen.isThere !== undefined

function stayOf(seen: Seen[]): Stay | undefined {
  const first = seen.findIndex(({ isThere }) => isThere)
  const last = seen.findLastIndex(({ isThere }) => isThere)
  if (first < 0) return undefined
  const breaks: number[] = []
  let awaySince: number | undefined
  for (const { time, isThere } of seen.slice(first, last + 1)) {
    if (!isThere) awaySince ??= time
    else if (awaySince !== undefined) {
      if (time - awaySince > longestBreak) breaks.push(time - awaySince)
      awaySince = undefined
    }
  }
  return {
    first: new Date(seen[first].time).toISOString(),
    last: new Date(seen[last].time).toISOString(),
    minutesAway: Math.round(breaks.reduce((sum, time) => sum + time, 0) / minute),
    timesAway: breaks.length,
  }
}
