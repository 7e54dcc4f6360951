/** How far people drove, whom they visited and for how long. */
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { pointDistance } from 'core/utils/vyx-utility/positions'
import { personName } from 'core/utils/vyx-utility/record-values'
import { peopleNamed } from 'server/location'
import { type Firm, rule } from 'server/txns/firm'
import { checkWaiting } from './asker'
import { type Period, periodAt } from './periods'
import type { Series } from './series'

/** The ways of people as `server/location` tells them. */
export interface Tracks {
  tracksOf(firm: Firm, window: TrackWindow): Promise<Track[]>
  /** Of each business day. */
  sumsByDay(firm: Firm, window: TrackWindow): AsyncIterable<{ day: number; sums: DaySums[] }>
}

type TrackWindow = Period & { employeeIds?: number[] }

interface DaySums {
  employeeId: number
  kms: number
  /** Visits at sites, whose `uid` begins with the id of the customer. */
  stays: { uid: string; from: number; to: number; goesOn?: boolean }[]
}

interface Track extends DaySums {
  places: { time: number; latitude: number; longitude: number }[]
}

export const travelMeasures = ['distanceInKms', 'distanceInMiles', 'timeSpent', 'visits'] as const

interface TravelQuestion {
  measure: (typeof travelMeasures)[number]
  /** Named in any case, also when nobody tracks them. */
  employeeIds: number[]
  /** Visits to these alone. */
  customerIds: number[]
  asker: AbortSignal
}

interface Travel {
  time: number
  kms: number
  stays: DaySums['stays']
}

const kmsInMile = 1.609344
const hour = 3_600_000

/** One series for everybody who is tracked or was in that time, also for who went nowhere. */
export async function travelSeries(tracks: Tracks, firm: Firm, periods: Period[], question: TravelQuestion): Promise<Series[]> {
  const tracked = (await peopleNamed(firm)).map(({ id }) => id)
  const people = new Map<number, number[]>([...tracked, ...question.employeeIds].map((id) => [id, periods.map(() => 0)]))
  for await (const [employeeId, travel] of travelsIn(tracks, firm, periods)) {
    checkWaiting(question.asker)
    const values = people.get(employeeId) ?? periods.map(() => 0)
    people.set(employeeId, values)
    addTravel(values, travel, periods, question)
  }
  const employees = await firm.find('employees', rule`id containedIn ${[...people.keys()]}`)
  return employees.map((employee) => ({
    id: employee.id,
    name: personName(employee),
    values: people.get(employee.id)!,
  }))
}

/** Hours are counted from each way, longer times from the sums of their days. */
async function* travelsIn({ tracksOf, sumsByDay }: Tracks, firm: Firm, periods: Period[]): AsyncIterable<[number, Travel]> {
  const [from, to] = [periods[0].from, periods.at(-1)!.to]
  if (to - from > oneDayInMS) {
    for await (const { day, sums } of sumsByDay(firm, { from, to })) {
      for (const { employeeId, kms, stays } of sums) yield [employeeId, { time: Math.max(day, from), kms, stays }]
    }
    return
  }
  for (const { employeeId, places, stays } of await tracksOf(firm, { from, to })) {
    yield [employeeId, { time: from, kms: 0, stays }]
    for (const [index, place] of places.slice(1).entries()) {
      const [before, after] = [places[index], place].map(({ longitude, latitude }): [number, number] => [longitude, latitude])
      yield [employeeId, { time: place.time, kms: pointDistance(before, after), stays: [] }]
    }
  }
}

function addTravel(values: number[], { time, kms, stays }: Travel, periods: Period[], { measure, customerIds }: TravelQuestion) {
  const add = (at: number, value: number) => {
    const part = periodAt(periods, at)
    if (part >= 0) values[part] += value
  }
  const wanted = stays.filter(({ uid }) => !customerIds.length || customerIds.includes(Number.parseInt(uid, 10)))
  if (measure === 'distanceInKms') add(time, kms)
  else if (measure === 'distanceInMiles') add(time, kms / kmsInMile)
  else if (measure === 'visits') for (const stay of wanted) add(stay.from, stay.goesOn ? 0 : 1)
  else {
    for (const stay of wanted) {
      for (const [part, { from, to }] of periods.entries()) {
        values[part] += Math.max(0, Math.min(to, stay.to) - Math.max(from, stay.from)) / hour
      }
    }
  }
}
