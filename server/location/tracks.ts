/** The ways of the past: today's position by position, those of earlier days packed into a row for each person and day. */
import { timezoneToOffset } from 'core/utils/vyx-utility/business-time'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import type { Db } from 'server/db'
import { inTurns } from 'server/records/rule-budget'
import type { System } from 'server/system'
import type { Firm } from 'server/txns/firm'
import type { Fix } from './fixes'
import { packFixes, unpackFixes } from './packed-fixes'
import { type ClientLocation, sitesOf } from './sites'
import { createSiteFinder, longestAway, type SiteFinder, type Stay, type Track, trackOf } from './track'

export interface TrackWindow {
  /** Milliseconds since the epoch; the end does not belong to it. */
  from: number
  to: number
  /** Without them: everybody. */
  employeeIds?: number[]
}

export interface PersonTrack extends Track {
  employeeId: number
  /** Every position, in order. */
  fixes: Fix[]
}

/** Kilometres, driving time and visits, without the positions. */
type TrackSums = Pick<PersonTrack, 'employeeId' | 'kms' | 'drivingTime' | 'stays'>

/** Where people were in that time. Who sent no position is not there. */
export async function tracksOf(firm: Firm, window: TrackWindow): Promise<PersonTrack[]> {
  const siteAt = createSiteFinder(await sitesOf(firm))
  const tracks: PersonTrack[] = []
  for await (const [, [employeeId, fixes]] of inTurns([...(await fixesOf(firm, window))])) {
    tracks.push({ employeeId, fixes, ...trackOf(fixes, siteAt) })
  }
  return tracks
}

/** How many positions `tracksOf` would read, by person. */
export async function countFixes(firm: Firm, window: TrackWindow): Promise<Map<number, number>> {
  const rows = await Promise.all([
    firm.db.rows<Counted>(
      `select ${person}, count(*) as count from applications.fixes where ${looseOnes} group by 1`,
      looseValues(firm, window),
    ),
    firm.db.rows<Counted>(
      `select ${person}, sum(count) as count from applications.tracks where ${packedOnes} group by 1`,
      packedValues(firm, window),
    ),
  ])
  const counts = new Map<number, number>()
  for (const { employeeId, count } of rows.flat()) counts.set(employeeId, (counts.get(employeeId) ?? 0) + count)
  return counts
}

interface Counted {
  employeeId: number
  count: number
}

/** The sums of one business day. What was packed needs no unpacking. */
export async function daySumsOf(firm: Firm, day: TrackWindow): Promise<TrackSums[]> {
  const loose = await firm.db.rows<Counted>(`select distinct ${person} from applications.fixes where ${looseOnes}`, looseValues(firm, day))
  const employeeIds = loose.map(({ employeeId }) => employeeId)
  // One text for a day is read three times as fast as a row for each person.
  const [{ packed }] = await firm.db.rows<{ packed: TrackSums[] }>(
    `select coalesce(json_agg(json_build_object(
       'employeeId', employee_id, 'kms', kms, 'drivingTime', driving_time, 'stays', stays)), '[]') as packed
     from applications.tracks where ${packedOnes}`,
    packedValues(firm, day),
  )
  const computed = employeeIds.length ? await tracksOf(firm, { ...day, employeeIds }) : []
  return [...computed, ...packed.filter(({ employeeId }) => !employeeIds.includes(employeeId))]
}

/** Of each business day from the one in which the window begins. A visit over midnight lies in two of them and is still one. */
export async function* sumsByDay(firm: Firm, { from, to, employeeIds }: TrackWindow): AsyncIterable<{ day: number; sums: TrackSums[] }> {
  let lastSeen = new Map<string, number>()
  for (let day = startOf(dayOf(from, firm.timezone), firm.timezone); day < to; day += oneDayInMS) {
    const seenBefore = lastSeen
    lastSeen = new Map()
    const joined = (employeeId: number, stay: Stay): Stay => {
      const visitor = `${employeeId} ${stay.uid}`
      const before = seenBefore.get(visitor)
      seenBefore.delete(visitor)
      lastSeen.set(visitor, stay.to)
      return before && stay.from - before <= longestAway ? { ...stay, from: before, goesOn: true } : stay
    }
    const sums = await daySumsOf(firm, { from: day, to: day + oneDayInMS, employeeIds })
    yield { day, sums: sums.map((sum) => ({ ...sum, stays: sum.stays.map((stay) => joined(sum.employeeId, stay)) })) }
  }
}

const person = 'employee_id as "employeeId"'
const ofPeople = 'owner_business_id = $1 and ($2::bigint[] is null or employee_id = any($2))'
const looseOnes = `${ofPeople} and time >= $3 and time < $4`
const packedOnes = `${ofPeople} and day between $3 and $4`

const looseValues = ({ businessRow }: Firm, { from, to, employeeIds }: TrackWindow) => [businessRow.id, employeeIds ?? null, from, to]

function packedValues({ businessRow, timezone }: Firm, { from, to, employeeIds }: TrackWindow) {
  return [businessRow.id, employeeIds ?? null, dayOf(from, timezone), dayOf(to - 1, timezone)]
}

async function fixesOf(firm: Firm, window: TrackWindow): Promise<Map<number, Fix[]>> {
  const loose = await firm.db.rows<{ employeeId: number; fixes: string }>(
    `select ${person}, string_agg(${fixText}, ';' order by time) as fixes from applications.fixes where ${looseOnes} group by 1`,
    looseValues(firm, window),
  )
  const packed = await firm.db.rows<{ employeeId: number; fixes: string }>(
    `select ${person}, encode(fixes, 'base64') as fixes from applications.tracks where ${packedOnes} order by employee_id, day`,
    packedValues(firm, window),
  )
  const found = new Map<number, Fix[]>()
  for (const { employeeId, fixes } of packed) {
    const inside = unpackFixes(Buffer.from(fixes, 'base64')).filter(({ time }) => time >= window.from && time < window.to)
    if (inside.length) found.set(employeeId, [...(found.get(employeeId) ?? []), ...inside])
  }
  for (const { employeeId, fixes } of loose) {
    found.set(employeeId, inOrder([...(found.get(employeeId) ?? []), ...fixes.split(';').map(readFix)]))
  }
  return found
}

const fixColumns = 'time, latitude, longitude, accuracy, speed'
/** One text for each person is read six times as fast as a row for each position. */
const fixText = `concat_ws(',', time, latitude, longitude, coalesce(accuracy::text, ''), coalesce(speed::text, ''))`

function readFix(text: string): Fix {
  const [time, latitude, longitude, accuracy, speed] = text.split(',').map((part) => (part ? Number(part) : null))
  return { time: time!, latitude: latitude!, longitude: longitude!, accuracy, speed }
}

/** By their times, each once. */
function inOrder(fixes: Fix[]): Fix[] {
  const sorted = fixes.sort((one, other) => one.time - other.time)
  return sorted.filter(({ time }, index) => time !== sorted[index - 1]?.time)
}

/** Packs what lies before today, business by business. Runs every hour. */
export async function packTracks(system: System) {
  const businesses = await system.db.rows<{ id: number; timezone: string }>(
    'select id, timezone from directory.businesses where id in (select distinct owner_business_id from applications.fixes)',
  )
  for (const { id, timezone } of businesses) {
    const days = await system.db.rows<{ employeeId: number; day: number }>(
      `select distinct employee_id as "employeeId", floor((time - $2) / ${oneDayInMS}.0)::integer as day
       from applications.fixes where owner_business_id = $1 and time < $3`,
      [id, startOf(0, timezone), startOf(dayOf(Date.now(), timezone), timezone)],
    )
    if (!days.length) continue
    const sites: ClientLocation[] = await system.inFirm(id, (firm) => sitesOf(firm), { createdBy: 0 })
    const siteAt = createSiteFinder(sites)
    for (const { employeeId, day } of days) {
      await system.db.transaction((db) => packDay(db, { businessId: id, employeeId, day, start: startOf(day, timezone) }, siteAt))
    }
  }
}

async function packDay(db: Db, of: { businessId: number; employeeId: number; day: number; start: number }, siteAt: SiteFinder) {
  const { businessId, employeeId, day, start } = of
  const [known] = await db.rows<{ fixes: string }>(
    `select encode(fixes, 'base64') as fixes from applications.tracks where employee_id = $1 and day = $2 for update`,
    [employeeId, day],
  )
  const loose = await db.rows<Fix>(
    `delete from applications.fixes where employee_id = $1 and time >= $2 and time < $3 returning ${fixColumns}`,
    [employeeId, start, start + oneDayInMS],
  )
  const fixes = inOrder([...(known ? unpackFixes(Buffer.from(known.fixes, 'base64')) : []), ...loose])
  if (!fixes.length) return
  const { kms, drivingTime, stays } = trackOf(fixes, siteAt)
  await db.rows(
    `insert into applications.tracks (employee_id, day, owner_business_id, fixes, count, kms, driving_time, stays)
     values ($1, $2, $3, decode($4, 'base64'), $5, $6, $7, $8)
     on conflict (employee_id, day) do update set (fixes, count, kms, driving_time, stays) =
       (excluded.fixes, excluded.count, excluded.kms, excluded.driving_time, excluded.stays)`,
    [employeeId, day, businessId, packFixes(fixes).toString('base64'), fixes.length, kms, drivingTime, JSON.stringify(stays)],
  )
}

/** Business days since 1970. */
const dayOf = (time: number, timezone: string) => Math.floor((time - startOf(0, timezone)) / oneDayInMS)
const startOf = (day: number, timezone: string) => day * oneDayInMS + timezoneToOffset(timezone, 0) * 60_000
