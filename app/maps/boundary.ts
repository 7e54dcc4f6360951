/** Who has left his post. One wrong position says little, so once there are three before it, all four must lie outside. */
import type { LocalStore } from 'app/shell/local-store'
import { isPointInsidePolygon, type Point } from 'core/utils/vyx-utility/positions'
import type { ClientLocation } from './client-locations'

const historyKey = 'empsStatusCache'
const remembered = 3

type History = Record<string, boolean[]>

/** Tests one position of each person, and answers who is still taken to be at his site. The server may know it: `inLocation`. */
export function createBoundaryTest({ localStore }: { localStore: LocalStore }) {
  return (tests: { uid: string; point?: Point; site: ClientLocation; inLocation?: boolean }[]): Map<string, boolean> => {
    const history = readHistory(localStore.get(historyKey))
    const reported = new Map<string, boolean>()
    for (const { uid, point, site, inLocation } of tests) {
      const isInside = inLocation ?? isInsideOf(site, point)
      const samples = Object.hasOwn(history, uid) ? history[uid]! : []
      reported.set(uid, isInside || (samples.length >= remembered && samples.includes(true)))
      history[uid] = [...samples.slice(1 - remembered), isInside]
    }
    if (tests.length) localStore.set(historyKey, JSON.stringify(history))
    return reported
  }
}

/** By the bare area. Nobody can leave a site that has none, nor without a position. */
function isInsideOf({ location }: ClientLocation, point?: Point): boolean {
  const area = location?.features?.[0]?.geometry?.coordinates
  return area && point ? isPointInsidePolygon(point, area) : true
}

function readHistory(text: unknown): History {
  try {
    return JSON.parse(String(text ?? '{}')) ?? {}
  } catch {
    return {}
  }
}
