/** Sites, and people whose phones tell where they are. */
import { create, picture } from './folders'
import type { Ask, Firm } from './people'
import type { RunningSystem } from './system'

export type Place = [longitude: number, latitude: number]

const minute = 60_000

/** When the last so many minutes began. If midnight in India lay in them, those before it. */
export function startOfLast(minutes: number) {
  const now = Date.now()
  const midnight = now - ((now + 5.5 * 60 * minute) % (24 * 60 * minute))
  return (now - minutes * minute < midnight ? midnight - minute : now) - minutes * minute
}

/** Whether the phones of a group are followed. */
export const track = (ask: Ask, group: string, tracking: 'enforced' | 'optional') =>
  ask('/txn/apply', { txnId: 'edit', id: group, doctypeId: 'groups', userInput: { attributes: { customFields: { tracking } } } })

/** A line of a partner's locations, with its area. */
export function siteAt([x, y]: Place, locationCode: string) {
  const half = 0.0008
  const corners = [[x - half, y - half], [x + half, y - half], [x + half, y + half], [x - half, y + half], [x - half, y - half]] // biome-ignore format: one ring
  const area = { type: 'Feature', properties: { name: locationCode, auto: false }, geometry: { type: 'Polygon', coordinates: [corners] } }
  return { locationCode, location: { type: 'FeatureCollection', features: [area] } }
}

/** A guard with a phone. */
export async function hire(system: RunningSystem, firm: Firm & { ask: Ask }, name: string) {
  await create(firm.ask, 'employees', name, { employeeName: name, password: firm.password, groups: ['guards'] })
  const post = (route: string, body: object, session = '') =>
    fetch(system.url + route, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-odbsessid': session },
      body: JSON.stringify(body),
    })
  const login = await post('/dologin', { bxhandle: firm.handle, employeeName: name, password: firm.password })
  const session = login.headers.get('x-odbsessid') ?? ''
  return {
    /** His phone tells that he is, or was, at this place. */
    async isAt([longitude, latitude]: Place, ...times: number[]) {
      const fixes = (times.length > 0 ? times : [Date.now()]).map((time) => ({ longitude, latitude, time, accuracy: 10, speed: 5 }))
      await post('/location/saveLocations', fixes, session)
    },
    /** Proves with a photo where he is. */
    async verify([longitude, latitude]: Place) {
      const { name: file, mimeType: type, buffer } = picture('gate.png')
      const body = new FormData()
      body.append('file', new Blob([buffer], { type }), file)
      const upload = await fetch(`${system.url}/media/upload`, { method: 'POST', headers: { 'x-odbsessid': session }, body })
      const customFields = { photo: Object.values(await upload.json()), location: { longitude, latitude, time: Date.now(), accuracy: 10 } }
      await post('/txn/apply', { txnId: 'create', id: null, doctypeId: 'AV', userInput: { attributes: { customFields } } }, session)
    },
  }
}
