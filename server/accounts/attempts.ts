import type { Db } from 'server/db'
import { hashOf } from './session-ids'

interface TryLimit {
  tries: number
  seconds: number
  /** The time runs from the last try that was allowed, not from the first one. */
  fromLast?: boolean
}

/** Counts a try under a name, whichever server it reaches. False when too many were made. */
export async function countTry(db: Db, name: string, { tries, seconds, fromLast = false }: TryLimit): Promise<boolean> {
  const [{ allowed }] = await db.rows<{ allowed: boolean }>(
    `insert into directory.attempts as known (name_hash, tries, expires_at) values ($1, 1, now() + make_interval(secs => $3))
     on conflict (name_hash) do update set
       tries = case when known.expires_at < now() then 1 else least(known.tries, $2) + 1 end,
       expires_at = case when known.expires_at < now() or ($4 and known.tries < $2) then excluded.expires_at else known.expires_at end
     returning tries <= $2 as allowed`,
    [hashOf(name), tries, seconds, fromLast],
  )
  return allowed
}

export async function forgetTries(db: Db, name: string) {
  await db.rows('delete from directory.attempts where name_hash = $1', [hashOf(name)])
}
