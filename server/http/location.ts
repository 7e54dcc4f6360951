import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { idOf } from 'core/utils/vyx-utility/record-values'
import type { FastifyInstance } from 'fastify'
import { businessOf, type Session, seesTeam } from 'server/accounts/sessions'
import { idIn, recordIn, textsIn } from 'server/body'
import { areaAround, areaOf, createLiveTeam, createPlaceSearch, distancesOf, keepFixes, routesOf } from 'server/location'
import { startOfDay, toInstant } from 'server/records/dates'
import { openFolder } from 'server/records/folder'
import { mayOnAll } from 'server/records/rights'
import { Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'
import type { Firm } from 'server/txns/firm'
import { perMinute } from './rate'
import { clockHeader } from './session-header'

/** What phones tell about their positions, and what maps ask for. These go by the server's clock, so it comes along as `now`. */
export function locationRoutes(server: FastifyInstance, system: System) {
  const team = createLiveTeam(system)
  const searchPlaces = createPlaceSearch(system.config)

  server.post('/location/saveLocations', { bodyLimit: 16 * 1024 * 1024 }, async ({ session, body, headers }) => {
    await keepFixes(system, session, body, Number(headers[clockHeader]))
    return {}
  })

  server.post('/location/getLatestGPSPoints', async ({ session, body }) => {
    const { fetchClientLocations, employeeIds } = recordIn(body)
    const ids = fetchClientLocations || employeeIds === undefined ? undefined : idsIn(employeeIds)
    const employeesGpsPoints = await team.latest(session, ids)
    const clientLocations = fetchClientLocations ? { clientLocations: await team.sites(session) } : {}
    return { result: { ...clientLocations, employeesGpsPoints }, now: Date.now() }
  })

  server.post('/location/getLatestGPSPointsByLocation', async ({ session, body }) => {
    const uids = listIn(recordIn(body).locations).map((site) => String(recordIn(site).uid ?? ''))
    return { result: await team.latestAt(session, uids), now: Date.now() }
  })

  server.post('/location/getClientLocations', async ({ session }) => team.sites(session, await maySeePartners(session)))

  server.post('/addressbook/getLocations', async ({ session }) => {
    if (!seesTeam(session)) throw new Refusal(403, 'You may not see where people are.')
    const sites = await team.sites(session)
    return sites
      .filter(({ location }) => location)
      .map(({ partnerName, locationCode, location }) => ({
        name: locationCode === 'HQ' ? partnerName : locationCode,
        location,
      }))
  })

  server.post('/location/reports', async ({ session, body }) => {
    const { start, end, addressbookIds = [], employeeIds = [] } = recordIn(body)
    const [from, to] = [start, end].map((time) => momentIn(time, session))
    return inOffice(session, (firm) => routesOf(firm, { from, to, employeeIds: someIn(addressbookIds, employeeIds) }))
  })

  server.post('/location/distance-visit-report', async ({ session, body }) => {
    const { date, teamIds } = recordIn(body)
    const from = Date.parse(startOfDay(date ?? new Date(), session.timezone) ?? '')
    if (Number.isNaN(from)) throw unreadable()
    return inOffice(session, (firm) => distancesOf(firm, { from, to: from + oneDayInMS, employeeIds: someIn(teamIds) }))
  })

  server.post('/location/getGeoBoundingBox', async ({ body }) => {
    const { longitude, latitude } = recordIn(recordIn(body).point)
    if (!Number.isFinite(longitude) || !Number.isFinite(latitude)) throw unreadable()
    return areaAround([Number(longitude), Number(latitude)])
  })

  server.post('/nominatim/search', perMinute(60), async ({ body }) => {
    const { q, city, state, country } = textsIn(body, 'q', 'city', 'state', 'country')
    if (q) return (await searchPlaces({ q })).map(({ display_name, lat, lon }) => ({ display_name, lat, lon }))
    return city ? (await searchPlaces({ city, state, country })).map(areaOf) : []
  })

  /** What was there in the past is for the office alone. */
  function inOffice<Answer>(session: Session, work: (firm: Firm) => Promise<Answer>): Promise<Answer> {
    if (!seesTeam(session)) throw new Refusal(403, 'You may not see where people are.')
    return system.inFirm(businessOf(session), work, { createdBy: session.userId })
  }

  async function maySeePartners(session: Session) {
    const { args, id } = await openFolder(system, session, 'partners')
    return mayOnAll(system.doctypes, args, id, 'view')
  }
}

function listIn(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw unreadable()
  return value
}

function momentIn(value: unknown, { timezone }: Session): number {
  const moment = Date.parse(toInstant(value, timezone) ?? '')
  if (Number.isNaN(moment)) throw unreadable()
  return moment
}

/** Nobody chosen means everybody. */
function someIn(...lists: unknown[]): number[] | undefined {
  const ids = lists.flatMap((list) => idsIn(list ?? []))
  return ids.length ? ids : undefined
}

/** Ids, also as texts or as the records that were picked. */
const idsIn = (value: unknown): number[] => listIn(value).flatMap((each) => idIn(idOf(each)) ?? [])
