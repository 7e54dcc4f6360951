/**
 * Where everybody is, as data: people, sites and counts. There is one for the whole app. It asks the server while somebody
 * looks at a map, and keeps what it knows for the next one.
 */
import { RequestError, readTimeout } from 'app/data/http'
import { perApp } from 'app/per-app'
import type { Services } from 'app/services'
import { getUniqueID } from 'core/utils/vyx-utility/objects'
import type { EmployeePoint } from 'core/utils/vyx-utility/team-answers'
import { shallowReactive } from 'vue'
import { createBoundaryTest } from './boundary'
import { type ClientLocation, namedSite, type Site } from './client-locations'
import { getColor } from './colours'

export interface LiveTeam {
  readonly state: Readonly<TeamState>
  /** Asks for positions until the returned function is called. */
  watch(): () => void
  closeAlert(alert: BoundaryAlert): void
}

interface TeamState {
  /** By their numbers. Who has not changed is the same object as before. */
  people: ReadonlyMap<number, Person>
  sites: ReadonlyMap<string, Site>
  counts: { total: number; active: number }
  /** People who have left their posts a moment ago. */
  alerts: BoundaryAlert[]
  /** Whether the server has answered once. */
  isLoaded: boolean
  /** Why the last request failed. */
  failure?: string
}

export interface Person {
  id: number
  name: string
  colour: string
  position?: { lat: number; lng: number }
  time?: number
  /** Seen within the last ten minutes. */
  isActive: boolean
  isOnDuty: boolean
  /** Of another firm, which shows him while his shift lasts. */
  isGuest: boolean
  site?: Site
  /** He is on duty and has left his site. */
  isAway: boolean
  /** What the server says of his position, which knows how exact it is. */
  inLocation?: boolean
  hasDevicePermission: boolean
  hasUserPermission: boolean
  hasNetwork: boolean
  /** When he is tracked. */
  hours: string[]
  /** The record of the server, as text. */
  source: string
}

export interface BoundaryAlert {
  person: Person
  site: Site
}

interface Answer {
  result: { clientLocations?: ClientLocation[]; employeesGpsPoints: EmployeePoint[] }
  /** The server's time: the clock of this device may be wrong. */
  now?: number
}

const pause = 5000
/** Sites and new people come less often. */
const sitesPause = 30_000
export const activeTime = 600_000
const alertTime = 10_000

export const useLiveTeam = perApp(createLiveTeam)

export function createLiveTeam(services: Services): LiveTeam {
  const { http, vyxShell } = services
  const state = shallowReactive<TeamState>({
    people: new Map(),
    sites: new Map(),
    counts: { total: 0, active: 0 },
    alerts: [],
    isLoaded: false,
  })
  const testBoundary = createBoundaryTest(services)
  /** Who has been reported, until he is back. */
  const alerted = new Set<number>()
  let watchers = 0
  let sitesAskedAt = Number.NEGATIVE_INFINITY
  let isAsking = false
  let timer: ReturnType<typeof setTimeout>

  return {
    state,
    watch() {
      if (++watchers === 1) {
        globalThis.document?.addEventListener('visibilitychange', ask)
        ask()
      }
      return () => {
        if (--watchers > 0) return
        clearTimeout(timer)
        globalThis.document?.removeEventListener('visibilitychange', ask)
      }
    },
    closeAlert,
  }

  /** One request at a time. The next one follows its answer, whatever that is. */
  async function ask() {
    if (isAsking || watchers === 0 || globalThis.document?.hidden) return
    clearTimeout(timer)
    isAsking = true
    const withSites = !state.isLoaded || Date.now() - sitesAskedAt >= sitesPause
    if (withSites) sitesAskedAt = Date.now()
    const ids = [...state.people.keys()].map(String)
    const body = withSites ? { fetchClientLocations: true } : ids.length ? { employeeIds: ids } : {}
    try {
      take(await http.post<Answer>('/location/getLatestGPSPoints', body, { timeout: readTimeout }))
      state.failure = undefined
      state.isLoaded = true
    } catch (failure) {
      if (!(failure instanceof RequestError)) console.error(failure)
      state.failure = failureText(failure as Error)
      sitesAskedAt = Number.NEGATIVE_INFINITY
    }
    isAsking = false
    if (watchers > 0) timer = setTimeout(ask, pause)
  }

  function take({ result: { clientLocations, employeesGpsPoints }, now = Date.now() }: Answer) {
    // With the sites come all people, and whoever is missing is no longer there.
    const isAll = clientLocations !== undefined
    if (isAll) state.sites = new Map(clientLocations.map((site) => [site.uid, keptSite(namedSite(services, site))]))
    const people = new Map(state.people)
    const named = new Set(employeesGpsPoints.map(({ id }) => id))
    for (const { id, isGuest } of people.values()) if ((isAll || isGuest) && !named.has(id)) people.delete(id)
    const changed: Person[] = []
    for (const point of employeesGpsPoints) {
      const source = JSON.stringify(point)
      if (people.get(point.id)?.source === source) continue
      const person = personOf(point, source, now)
      people.set(point.id, person)
      changed.push(person)
    }
    judgePosts(changed, people)
    for (const person of people.values()) {
      if (person.isActive !== isActiveAt(person.time, now)) people.set(person.id, { ...person, isActive: !person.isActive, isAway: false })
    }
    const shown = [...people.values()]
    if (shown.length !== state.people.size || shown.some((person) => state.people.get(person.id) !== person)) state.people = people
    state.counts = { total: people.size, active: shown.filter(({ isActive }) => isActive).length }
  }

  /** A site that has not changed stays the same object, so that nobody draws it anew. */
  function keptSite(site: Site): Site {
    const known = state.sites.get(site.uid)
    return known && JSON.stringify(known) === JSON.stringify(site) ? known : site
  }

  function personOf(
    { id, name, location, clientLocationUid, withinShiftPeriod, inLocation, gpsStatus }: EmployeePoint,
    source: string,
    now: number,
  ): Person {
    const [policy, nextReminder, isOn, hours] = gpsStatus
    const isActive = isActiveAt(location?.time, now)
    return {
      ...{ id, name, source, isActive, isAway: false, inLocation, isOnDuty: withinShiftPeriod, isGuest: policy === null },
      colour: getColor(`${name}${id}`),
      position: location ? { lat: location.latitude, lng: location.longitude } : undefined,
      time: location?.time,
      site: state.sites.get(clientLocationUid),
      hasDevicePermission: nextReminder === null,
      hasUserPermission: isOn !== false,
      // Who is active has sent something.
      hasNetwork: location?.networkAvailability || isActive,
      hours: (hours ?? []).map(rangeText),
    }
  }

  /** Somebody who is seen for the first time stands where he stands: only who leaves while one looks is reported. */
  function judgePosts(changed: Person[], people: Map<number, Person>) {
    if (vyxShell.getProfileData().notifyOnOutOfBoundary !== true) return
    const onDuty = changed.filter((person) => person.isOnDuty && person.site)
    const tests = onDuty.map((person) => ({
      uid: keyOf(person),
      point: pointOf(person),
      site: person.site!,
      inLocation: person.inLocation,
    }))
    const reported = testBoundary(tests)
    for (const person of onDuty) {
      if (!person.isActive) continue
      const isInside = reported.get(keyOf(person))
      if (isInside) alerted.delete(person.id)
      if (isInside || !person.site!.location || !state.people.get(person.id)?.position) continue
      const away = { ...person, isAway: true }
      people.set(person.id, away)
      if (!alerted.has(person.id)) alert({ person: away, site: person.site! })
    }
  }

  function alert(news: BoundaryAlert) {
    alerted.add(news.person.id)
    state.alerts = [...state.alerts, news]
    setTimeout(closeAlert, alertTime, news)
  }

  function closeAlert(news: BoundaryAlert) {
    state.alerts = state.alerts.filter((alert) => alert !== news)
  }
}

const keyOf = ({ id, name }: Person) => getUniqueID({ id, name })!
const pointOf = ({ position }: Person): [number, number] | undefined => position && [position.lng, position.lat]
/** Exactly ten minutes old is still active. */
const isActiveAt = (time: number | undefined, now: number) => time !== undefined && now - time <= activeTime

/** The words under which maps say that the server is away. */
export const failureText = ({ message }: Error) => (message.split(' ').includes('connection') ? 'No Network Connection!' : message)

const day = 86_400_000

/** "Everyday 22:00 to 06:00 Next day". */
function rangeText([start, end]: [number, number]): string {
  const isNextDay = end - start > day - start
  return `Everyday ${clockText(start)} to ${clockText(isNextDay ? end - day : end)}${isNextDay ? ' Next day' : ''}`
}

function clockText(time: number): string {
  const minutes = Math.floor(time / 60_000)
  return [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
