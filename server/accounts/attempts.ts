import type { Db } from 'server/db'
import { hashOf } from './session-ids'

interface TryLimit {
  tries: number
  seconds: number
  /** The time runs from the last try that was allowed, not from the first one. */
  fromLast?: boolean
}

/**
 * An end that lies further away than the limit allows was written by a clock that ran ahead, and does not count. A minute more
 * is no such clock: tries at the same moment see each other's ends, and each has a "now" of its own.
 */
const isOpen = (attempt: string, seconds: string) =>
  `${attempt}.expires_at between now() and now() + make_interval(secs => ${seconds} + 60)`

/** Counts a try under a name, whichever server it reaches. False when too many were made. */
export async function countTry(db: Db, name: string, { tries, seconds, fromLast = false }: TryLimit): Promise<boolean> {
  const [{ allowed }] = await db.rows<{ allowed: boolean }>(
    `insert into directory.attempts as known (name_hash, tries, expires_at) values ($1, 1, now() + make_interval(secs => $3))
     on conflict (name_hash) do update set
       tries = case when ${isOpen('known', '$3')} then least(known.tries, $2) + 1 else 1 end,
       expires_at = case when ${isOpen('known', '$3')} and not ($4 and known.tries < $2) then known.expires_at else excluded.expires_at end
     returning tries <= $2 as allowed`,
    [hashOf(name), tries, seconds, fromLast],
  )
  return allowed
}

/** The longest of these limits that allows no further try. */
export async function spentLimit<Limit extends TryLimit & { name: string }>(db: Db, limits: Limit[]): Promise<Limit | undefined> {
  const [spent] = await db.rows<{ place: number }>(
    `select place from jsonb_to_recordset($1::jsonb) as allowed (place integer, hash text, tries integer, seconds integer)
     join directory.attempts made on made.name_hash = allowed.hash
     where made.tries >= allowed.tries and ${isOpen('made', 'allowed.seconds')} order by seconds desc limit 1`,
    [JSON.stringify(limits.map(({ name, tries, seconds }, place) => ({ place, hash: hashOf(name), tries, seconds })))],
  )
  return spent && limits[spent.place]
}

export async function forgetTries(db: Db, name: string) {
  await db.rows('delete from directory.attempts where name_hash = $1', [hashOf(name)])
}
