/** A chart as a map: where people went, the sites that they visited, and the records that were made on the way. */
import type { ChartAnswer } from 'core/utils/vyx-reports-core'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { personName } from 'core/utils/vyx-utility/record-values'
import type { EmployeesReport, RouteEntry } from 'core/utils/vyx-utility/team-answers'
import { businessOf, type Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import { routesOf, sitesOf, sumsByDay, type TrackWindow } from 'server/location'
import { toInstant } from 'server/records/dates'
import { Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'
import { type Firm, rule } from 'server/txns/firm'
import { checkWaiting } from './asker'
import { type LocatedRecords, locatedRecords } from './located-records'
import type { Period } from './periods'

export type MapAnswer = ChartAnswer<EmployeesReport>

interface TravelQuestion {
  /** Nobody chosen means everybody. */
  employeeIds: number[]
  customerIds: number[]
  asker: AbortSignal
}

const longest = 366 * oneDayInMS
const hour = 3_600_000

/** For whoever may see where people were. */
export async function travelMap(system: System, session: Session, body: unknown, question: TravelQuestion): Promise<MapAnswer> {
  const { asker } = question
  const window = { ...windowIn(body, session), employeeIds: question.employeeIds.length ? question.employeeIds : undefined }
  const travels = await system.inFirm(businessOf(session), (firm) => readTravels(firm, window, question), { createdBy: session.userId })
  return answerOf({ ...travels, ...(await locatedRecords(system, session, window, { asker })) })
}

/** Of one folder the records alone. */
export async function folderMap(
  system: System,
  session: Session,
  body: unknown,
  only: { folderIds: string[]; asker: AbortSignal },
): Promise<MapAnswer> {
  const records = await locatedRecords(system, session, windowIn(body, session), only)
  return answerOf({ headers: [], reports: {}, geojson: [], routes: [], ...records })
}

const answerOf = (map: EmployeesReport): MapAnswer => ({ result: [{ vyx_get_employees_report: map }], series: [], of: 0 })

function windowIn(body: unknown, { timezone }: Session): Period {
  const { _start, _end } = recordIn(recordIn(body).map)
  const [from, to] = [_start, _end].map((time) => Date.parse(toInstant(time, timezone) ?? ''))
  if (!(from < to)) throw unreadable()
  if (to - from > longest) throw new Refusal(422, 'Choose a shorter time.')
  return { from, to }
}

async function readTravels(
  firm: Firm,
  window: TrackWindow,
  { customerIds, asker }: TravelQuestion,
): Promise<Omit<EmployeesReport, keyof LocatedRecords>> {
  const routes = await routesOf(firm, window)
  const stays = await staysIn(firm, window, asker)
  const bySite = grouped(stays, ({ uid }) => uid)
  const visited = [...new Set(stays.map(({ uid }) => Number.parseInt(uid, 10)))]
  const wanted = customerIds.length ? visited.filter((id) => customerIds.includes(id)) : visited
  const sites = wanted.length ? (await sitesOf(firm, wanted)).filter(({ uid }) => bySite.has(uid)) : []
  const names = await namesOf(firm, [...new Set(stays.map(({ employeeId }) => employeeId))])

  const reports: EmployeesReport['reports'] = {}
  for (const { uid, partnerId, locationCode } of sites) {
    const visitors = [...grouped(bySite.get(uid)!, ({ employeeId }) => employeeId)]
      .map(([id, visits]) => ({
        name: { name: names.get(id) ?? '' },
        site: locationCode,
        visits: visits.filter(({ goesOn }) => !goesOn).length,
        hours: hoursOf(visits),
      }))
      .sort((one, other) => one.name.name.localeCompare(other.name.name, 'en'))
    reports[partnerId] = [...(reports[partnerId] ?? []), ...visitors]
  }
  const geojson = sites.flatMap(({ partnerId: id, partnerName: name, location }) => (location ? [{ id, name, location }] : []))
  return { headers, reports, geojson, routes: routes.map(memberRoute) }
}

const headers: EmployeesReport['headers'] = [
  { key: 'name', label: 'Name', aggBy: '' },
  { key: 'site', label: 'Site', aggBy: '' },
  { key: 'visits', label: 'Visits', aggBy: 'Count' },
  { key: 'hours', label: 'Hours', aggBy: 'Sum' },
]

async function namesOf(firm: Firm, ids: number[]): Promise<Map<number, string>> {
  const people = ids.length ? await firm.find('employees', rule`id containedIn ${ids}`) : []
  return new Map(people.map((person) => [person.id, personName(person)]))
}

/** With two decimals. */
const hoursOf = (visits: Visit[]) => Math.round((visits.reduce((sum, { from, to }) => sum + to - from, 0) / hour) * 100) / 100

const memberRoute = ({ id, name, routeData, locationData }: RouteEntry): EmployeesReport['routes'][number] => ({
  ...{ id, name: { name }, routes: routeData },
  locationData: locationData?.map(({ time, speed }) => ({ time, speed })),
})

interface Visit extends Period {
  employeeId: number
  /** The site. */
  uid: string
  /** Part of the visit before. */
  goesOn?: boolean
}

/** Visits as far as they lie in the window. They come from the sums of the days: the positions of everybody would be millions. */
async function staysIn(firm: Firm, { from, to, employeeIds }: TrackWindow, asker: AbortSignal): Promise<Visit[]> {
  const stays: Visit[] = []
  for await (const { sums } of sumsByDay(firm, { from, to, employeeIds })) {
    checkWaiting(asker)
    for (const { employeeId, stays: ofDay } of sums) {
      const inside = ofDay.map(({ uid, goesOn, ...stay }) => ({
        ...{ employeeId, uid, from: Math.max(from, stay.from), to: Math.min(to, stay.to) },
        goesOn: goesOn && stay.from > from,
      }))
      stays.push(...inside.filter((stay) => stay.from < stay.to))
    }
  }
  return stays
}
