/** The positions that phones send: what counts of them, and where they are kept. */
import { timeOf } from 'core/utils/vyx-utility/date-values'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { changeFormatGPSData, type LocationFix } from 'core/utils/vyx-utility/positions'
import { businessOf, type Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { dailyHours, isWithin } from './tracked-hours'

export interface Fix {
  time: number
  latitude: number
  longitude: number
  /** Metres. */
  accuracy: number | null
  speed: number | null
}

interface ReceivedFix extends Fix {
  /** The phone had a network. */
  online: boolean
}

/** By the phone's clock, or by that of the satellites. */
interface SentFix extends Fix {
  online?: boolean
  /** What the phone's clock said when the position came. Older apps do not tell. */
  writtenAt?: number
}

const mostFixes = 50_000
const minute = 60_000

/** Above it a position says little. In metres. */
const roughAccuracy = 100
const usualAccuracy = 20
export const accuracyOf = ({ accuracy }: Pick<Fix, 'accuracy'>) => accuracy ?? usualAccuracy
export const isRough = (fix: Pick<Fix, 'accuracy'>) => accuracyOf(fix) > roughAccuracy
/** On the map a rough position takes the place of a better one only when that is as old as this. */
const patience = 10 * minute

/**
 * Keeps what a person's phone has recorded. Of who is not tracked, or outside of his hours, nothing is kept. `phoneTime` is what the
 * phone's clock says now, not a number where it does not tell.
 */
export async function keepFixes({ db }: System, session: Session, body: unknown, phoneTime: number): Promise<void> {
  const { userId, timezone } = session
  const posted = Array.isArray(body) ? body : [body]
  if (posted.length > mostFixes) throw new Refusal(413, 'This is too much to send at once.')
  const now = Date.now()
  const phoneNow = Math.abs(phoneTime - now) > minute ? Math.trunc(phoneTime) : now
  const received = onServerClock(
    posted.flatMap((each) => readFix(recordIn(each), phoneNow)),
    phoneNow,
    now,
  )
  if (!session.tracking) return
  const hours = dailyHours(session.tracking.hours, timezone)
  const fixes = received.filter(({ time }) => isWithin(hours, time, timezone))
  const latest = latestOf(fixes)
  if (!latest) return
  // One statement, because hundreds of phones send every half minute.
  await db.rows(
    `with kept as (
       insert into applications.fixes (employee_id, owner_business_id, time, latitude, longitude, accuracy, speed)
       select $1, $2, time, latitude, longitude, accuracy, speed
       from jsonb_to_recordset($3::jsonb) as fix (time bigint, latitude float8, longitude float8, accuracy real, speed real)
       on conflict do nothing
     )
     insert into applications.last_fixes as last (employee_id, owner_business_id, time, latitude, longitude, accuracy, online)
     values ($1, $2, $4, $5, $6, $7, $8)
     on conflict (owner_business_id, employee_id) do update
     set (time, latitude, longitude, accuracy, online) =
       (excluded.time, excluded.latitude, excluded.longitude, excluded.accuracy, excluded.online)
     where excluded.time > last.time
       and (coalesce(excluded.accuracy, 0) <= ${roughAccuracy} or last.accuracy > ${roughAccuracy} or excluded.time > last.time + ${patience})`,
    [userId, businessOf(session), JSON.stringify(fixes), latest.time, latest.latitude, latest.longitude, latest.accuracy, latest.online],
  )
}

/** Clocks of phones are wrong by minutes or hours. All positions move together, or those of half an hour would fall into one moment. */
function onServerClock(fixes: SentFix[], phoneNow: number, now: number): ReceivedFix[] {
  const newest = fixes.reduce((last, fix) => (fix.time > last.time ? fix : last), fixes[0])
  if (!newest) return []
  // By the phone's clock. Where an app does not tell, it counts as written just now.
  const { writtenAt = phoneNow } = newest
  const trueMoment = writtenAt - phoneNow + now
  // Android takes the time from the satellites, which is right whatever the phone's clock says.
  const clock = Math.abs(newest.time - trueMoment) < Math.abs(newest.time - writtenAt) ? now : phoneNow
  // The clock may have been put right since they were recorded, and then the newest still lies in the future.
  const present = Math.max(newest.time, clock)
  return fixes.flatMap(({ online, writtenAt: _writtenAt, ...fix }) => {
    const time = fix.time - present + now
    return time > 0 ? [{ ...fix, time, online: online ?? now - time < 2 * minute }] : []
  })
}

/** Nothing where there is no position in it. */
function readFix(posted: Record<string, unknown>, phoneNow: number): SentFix[] {
  const fix = isPlainObject(posted.coords) ? changeFormatGPSData(posted as unknown as LocationFix) : posted
  const [latitude, longitude] = [numberIn(fix.latitude), numberIn(fix.longitude)]
  if (latitude === null || longitude === null || Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return []
  const sent = Math.trunc(timeOf(fix.time as number))
  const { networkAvailability } = posted
  const online = typeof networkAvailability === 'boolean' ? networkAvailability : undefined
  const [accuracy, speed] = [positiveIn(fix.accuracy), positiveIn(fix.speed)]
  return [
    { time: sent > 0 ? sent : phoneNow, latitude, longitude, accuracy, speed, online, writtenAt: numberIn(posted.writtenAt) ?? undefined },
  ]
}

function latestOf(fixes: ReceivedFix[]): ReceivedFix | undefined {
  const newest = (some: ReceivedFix[]) => some.reduce((last, fix) => (last && last.time >= fix.time ? last : fix), some[0])
  const last = newest(fixes)
  const good = newest(fixes.filter((fix) => !isRough(fix)))
  return good && last.time - good.time <= patience ? good : last
}

function numberIn(value: unknown): number | null {
  const number = typeof value === 'string' && value ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

/** Phones say -1, or nothing, where they do not know. */
function positiveIn(value: unknown): number | null {
  const number = numberIn(value)
  return number !== null && number >= 0 && number < 1e9 ? number : null
}
