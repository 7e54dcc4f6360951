/*
 * Runs the app's real services against a stubbed `fetch` and checks which servers exchange the
 * session id, what each failure rejects with, when a request is given up, and when a 401 ends the
 * session. Tests call `serving` first, because it puts the stub in place and builds the services.
 * They then fill `localStore` if needed, send requests, and look at the sent headers, the
 * rejection or the keys that remain.
 */
import { createServices } from 'app/services'
import { afterEach, expect, test, vi } from 'vitest'
import { readTimeout } from './http'

const own = 'https://app.example'

/** Answers every request with the given reply, and keeps what was sent. */
function serving(reply: (init: RequestInit) => Response | Promise<Response>) {
  // `reply` runs once per request, so each gets a new `Response`, whose body can be read only
  // once.
  const fetch = vi.fn(async (_address: string, init: RequestInit) => reply(init))
  vi.stubGlobal('fetch', fetch)
  const services = createServices()
  // Changes the config object in place: `createHttp` already holds it and reads the addresses at
  // each request.
  Object.assign(services.config, { webServerBaseUrl: own, gpsServerBaseUrl: 'https://gps.example' })
  const sent = () => fetch.mock.calls.map(([address, { headers }]) => [address, (headers as Record<string, string>)['X-ODBSESSID']])
  return { ...services, sent, http: services.http, localStore: services.localStore, events: services.events }
}
const json = (body: unknown, init?: ResponseInit) => new Response(JSON.stringify(body), init)

afterEach(() => void vi.unstubAllGlobals())

test('the session goes to and comes from the own servers only', async () => {
  let session = 'first'
  // Reads `session` when it answers, so each assignment below changes what the next reply offers.
  const { http, localStore, sent } = serving(() => json({}, { headers: { 'X-ODBSESSID': session } }))
  await http.post('txn/list')
  session = 'stolen'
  await http.post('https://elsewhere.example/txn/list')
  // Begins with the own address as text; `isOwnServer` tells it apart only because it compares
  // with a slash after the base.
  await http.post('https://app.example.evil.example/txn/list')
  await http.getFile('https://elsewhere.example/photo.jpg')
  session = 'second'
  await http.post('https://gps.example/location/saveLocations')
  // The first request has no session to send yet. The last still sends 'first', so the three
  // replies in between replaced nothing.
  expect(sent()).toEqual([
    [`${own}/txn/list`, undefined],
    ['https://elsewhere.example/txn/list', undefined],
    ['https://app.example.evil.example/txn/list', undefined],
    ['https://elsewhere.example/photo.jpg', undefined],
    ['https://gps.example/location/saveLocations', 'first'],
  ])
  expect(localStore.get('ODBSESSID')).toBe('second')
})

test.each([
  ['a refusal', () => json({ message: 'Not now.' }, { status: 422 }), { message: 'Not now.', status: 422, data: { message: 'Not now.' } }],
  [
    'a page of a proxy',
    () => new Response('<html>', { status: 502 }),
    { message: 'The server does not answer. Please try again in a moment.', status: 502 },
  ],
  ['a page in place of data', () => new Response('<html>'), { message: 'The server gave no answer that can be read.', status: 200 }],
  [
    'no answer',
    () => Promise.reject(new TypeError('Failed to fetch')),
    { message: 'No network connection', status: undefined, aborted: false },
  ],
])('%s rejects with a sentence', async (_name, reply, failure) => {
  const { http } = serving(reply)
  await expect(http.post('/txn/list')).rejects.toMatchObject(failure)
})

// `aborted` comes from the caller's signal, not from the kind of error that `fetch` throws.
test('a request that its caller gives up is marked', async () => {
  const { http } = serving(() => Promise.reject(new DOMException('gone', 'AbortError')))
  await expect(http.post('/txn/list', {}, { signal: AbortSignal.abort() })).rejects.toMatchObject({ aborted: true })
})

test('only what has a limit is given up without its caller', async () => {
  vi.useFakeTimers()
  // Stays pending until the signal aborts, so only a time limit can end these requests.
  const { http } = serving(({ signal }) => new Promise((_, reject) => signal!.addEventListener('abort', reject)))
  const ends: string[] = []
  http.post('/txn/list', {}, { timeout: readTimeout }).catch(({ message, aborted }) => ends.push(`list: ${message} ${aborted}`))
  http.get('/config.json').catch(() => ends.push('config'))
  http.post('/txn/apply').catch(() => ends.push('save'))
  await vi.advanceTimersByTimeAsync(readTimeout - 1)
  expect(ends).toEqual([])
  // The clock now stands at 59,999 ms: past the 30,000 of the list and the config, while the save,
  // which has no limit, still waits.
  await vi.advanceTimersByTimeAsync(readTimeout)
  expect(ends).toEqual(['list: No network connection false', 'config'])
  vi.useRealTimers()
})

test.each([
  ['somebody who was signed in', '5', 1],
  ['nobody', undefined, 0],
])('a lost session ends the session of %s', async (_who, employeeId, ends) => {
  const { http, localStore, events } = serving(() => json({ message: 'Please sign in.' }, { status: 401 }))
  const ended = vi.fn()
  events.on('sessionEnded', ended)
  localStore.set('ODBSESSID', 'old')
  localStore.set('viewStateStack', '[]')
  if (employeeId) localStore.set('employeeId', employeeId)
  await expect(http.post('/txn/list')).rejects.toMatchObject({ status: 401 })
  // Only the session and the user's own keys go; the view state stays.
  expect([localStore.get('ODBSESSID'), localStore.get('employeeId'), localStore.get('viewStateStack')]).toEqual([
    undefined,
    undefined,
    '[]',
  ])
  expect(ended).toHaveBeenCalledTimes(ends)
})

test('a refusal that comes after signing in again speaks of the session before', async () => {
  let refuse = () => {}
  const { http, localStore, events } = serving(
    () => new Promise<Response>((resolve) => (refuse = () => resolve(json({ message: 'Please sign in.' }, { status: 401 })))),
  )
  const ended = vi.fn()
  events.on('sessionEnded', ended)
  localStore.set('ODBSESSID', 'old')
  localStore.set('employeeId', '5')
  // `fetch` is called before `post` returns, so the 'old' header is fixed and `refuse` is set by
  // now.
  const asked = http.post('/txn/list')
  localStore.set('ODBSESSID', 'new')
  refuse()
  await expect(asked).rejects.toMatchObject({ status: 401 })
  // The 401 answers a request sent with 'old', which no longer matches the stored id, so nothing
  // is removed.
  expect(localStore.get('ODBSESSID')).toBe('new')
  expect(ended).not.toHaveBeenCalled()
})

test('another server that wants a login ends no session', async () => {
  const { http, localStore } = serving(() => json({}, { status: 401 }))
  localStore.set('ODBSESSID', 'own')
  await expect(http.post('https://roads.example/match')).rejects.toMatchObject({ status: 401 })
  expect(localStore.get('ODBSESSID')).toBe('own')
})
