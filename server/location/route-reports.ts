/** Who drove where, whom he visited, and how far it was. */

import { encodeLine } from 'core/utils/vyx-utility/polyline'
import type { DistanceRow, RouteEntry } from 'core/utils/vyx-utility/team-answers'
import { Refusal } from 'server/refusal'
import type { Firm } from 'server/txns/firm'
import { countFixes, daySumsOf, type PersonTrack, type TrackWindow, tracksOf } from './tracks'

interface Named {
  id: number
  name: string
  mobile: string
}

const mostRoutes = 50
const mostFixes = 200_000

/** The ways of people, by their names. */
export async function routesOf(firm: Firm, window: TrackWindow): Promise<RouteEntry[]> {
  const people = await peopleNamed(firm, window.employeeIds)
  const counts = await countFixes(firm, { ...window, employeeIds: people.map(({ id }) => id) })
  const shown = people.filter(({ id }) => counts.has(id))
  const employeeIds = shown.slice(0, mostRoutes).map(({ id }) => id)
  const count = employeeIds.reduce((sum, id) => sum + counts.get(id)!, 0)
  if (count > mostFixes) throw new Refusal(422, 'Choose fewer people or a shorter time.')
  const tracks = new Map((await tracksOf(firm, { ...window, employeeIds })).map((track) => [track.employeeId, track]))
  return shown.flatMap(({ id, name, mobile }, index): RouteEntry[] => {
    if (index >= mostRoutes) return [{ id, name, mobile, leftOut: true }]
    const track = tracks.get(id)
    return track ? [{ id, name, mobile, ...routeOf(track) }] : []
  })
}

function routeOf({ fixes, places, stays, kms, drivingTime }: PersonTrack): Pick<RouteEntry, 'routeData' | 'locationData'> {
  const ends = new Set(stays.flatMap(({ from, to }) => [from, to]))
  const kept = new Set(places.map(({ time }) => time))
  const recLocations = fixes.filter(({ time }) => kept.has(time) || ends.has(time))
  const shape = encodeLine(recLocations.map(({ latitude, longitude }) => [latitude, longitude]))
  const summary = { length: kms, time: Math.round(drivingTime / 1000) }
  return { routeData: { trip: { legs: [{ shape }], summary }, recLocations }, locationData: fixes }
}

/** Kilometres and visits of one business day. */
export async function distancesOf(firm: Firm, window: TrackWindow): Promise<DistanceRow[]> {
  const people = await peopleNamed(firm, window.employeeIds)
  const sums = new Map((await daySumsOf(firm, window)).map((sum) => [sum.employeeId, sum]))
  return people.map(({ id, name, mobile }) => {
    const { kms = 0, stays = [] } = sums.get(id) ?? {}
    return { name, mobile, distance: kms.toFixed(2), visits: stays.length }
  })
}

/** Those who are tracked; of the people asked for also others. Contacts count for the people whom they stand for. */
export function peopleNamed({ db, businessRow }: Firm, ids?: number[]): Promise<Named[]> {
  return db.rows<Named>(
    `select id, coalesce(attributes #>> '{customFields,employeeName}', name, '') as name, coalesce(attributes #>> '{customFields,mobile}', '') as mobile
     from applications.docs
     where owner_business_id = $1 and type = 'employees' and deleted_at is null and case when $2::bigint[] is null
       then exists (select from applications.tracked_people where employee_id = docs.id)
       else id = any($2) or id::text in (
         select attributes ->> 'userId' from applications.addressbook where owner_business_id = $1 and type = 'team' and id = any($2)) end
     order by 2, id`,
    [businessRow.id, ids ?? null],
  )
}
