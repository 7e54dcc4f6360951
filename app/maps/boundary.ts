/** Who has left his post. One wrong position says little, so the answer is that of the third test before, once there are three. */
import type { LocalStore } from 'app/shell/local-store'
import { isPointInsidePolygon, type Point } from 'core/utils/vyx-utility/positions'
import type { ClientLocation } from './client-locations'

const historyKey = 'empsStatusCache'
const remembered = 3

type History = Record<string, boolean[]>

/** Tests one position of each person, and answers who is still taken to be at his site. */
export function createBoundaryTest({ localStore }: { localStore: LocalStore }) {
  return (tests: { uid: string; point?: Point; site: ClientLocation }[]): Map<string, boolean> => {
    const history = readHistory(localStore.get(historyKey))
    const reported = new Map<string, boolean>()
    for (const { uid, point, site } of tests) {
      const isInside = isInsideOf(site, point)
      const samples = Object.hasOwn(history, uid) ? history[uid]! : []
      reported.set(uid, samples.length < remembered ? isInside : samples[0]!)
      history[uid] = [...samples.slice(1 - remembered), isInside]
    }
    if (tests.length) localStore.set(historyKey, JSON.stringify(history))
    return reported
  }
}

/** Nobody can leave a site that has no area, nor without a position. */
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
