/** Looks for places by their names, at a search service that speaks like Nominatim. Without one nothing is found. */
import { addKmsToLat, addKmsToLng, type Point } from 'core/utils/vyx-utility/positions'
import { remember } from 'core/utils/vyx-utility/remember'
import type { Config } from 'server/config'

interface Place {
  display_name: string
  lat: string
  lon: string
  /** South, north, west and east. */
  boundingbox?: string[]
}

const longestWait = 5000
/** Public services ask for no more than one search a second. */
const pause = 1000
const keptAnswers = 2000

/** Answers nothing when the service is away. What was found once is kept. */
export function createPlaceSearch({ placeSearchUrl }: Config): (query: Record<string, string>) => Promise<Place[]> {
  let free = 0
  const answers = remember(keptAnswers, (): { places?: Promise<Place[]> } => ({}))

  return async (query) => {
    if (!placeSearchUrl) return []
    const text = new URLSearchParams({ ...query, format: 'json', limit: '5' }).toString()
    const answer = answers(text)
    try {
      answer.places ??= ask(text)
      return await answer.places
    } catch {
      answer.places = undefined
      return []
    }
  }

  async function ask(query: string): Promise<Place[]> {
    const wait = Math.max(0, free - Date.now())
    if (wait > longestWait) throw new Error('Too many people search.')
    free = Date.now() + wait + pause
    await new Promise((resolve) => setTimeout(resolve, wait))
    const headers = { 'user-agent': 'Brixholm', 'accept-language': 'en' }
    const reply = await fetch(`${placeSearchUrl}?${query}`, { headers, signal: AbortSignal.timeout(longestWait - wait) })
    if (!reply.ok) throw new Error(`The place search answers ${reply.status}.`)
    const places = (await reply.json()) as Place[]
    return places.filter(({ lat, lon }) => Number.isFinite(Number(lat)) && Number.isFinite(Number(lon)))
  }
}

/** A place as fields hold it: the box around it, which nobody has drawn. */
export function areaOf({ boundingbox = [], lat, lon }: Place) {
  const [south, north, west, east] = boundingbox.map(Number)
  const isBox = [south, north, west, east].every(Number.isFinite)
  return isBox ? boxArea([west, south], [east, north], true) : areaAround([Number(lon), Number(lat)], true)
}

const halfWidth = 0.05

/** A square, 50 metres to each side of the point. */
export function areaAround([longitude, latitude]: Point, auto = false) {
  const corner = (kms: number) => addKmsToLng(addKmsToLat([longitude, latitude], kms), kms)
  return boxArea(corner(-halfWidth), corner(halfWidth), auto)
}

function boxArea([west, south]: Point, [east, north]: Point, auto: boolean) {
  const corners = [[west, south], [east, south], [east, north], [west, north], [west, south]] // biome-ignore format: one ring
  const geometry = { type: 'Polygon', coordinates: [corners] }
  return { type: 'FeatureCollection', features: [{ type: 'Feature', properties: { auto }, geometry }] }
}
