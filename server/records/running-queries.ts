/** Running list queries have names, by which any server can stop them. */
import { hashOf } from 'server/accounts/session-ids'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'

/** The name of a client's query. Only the session that began it can make the same name again. */
export function queryName({ key }: Session, clientQueryId: string): string {
  return `list ${hashOf(`${key}/${clientQueryId}`)}`.slice(0, 60)
}

/** From now on the queries of this transaction bear the name, if there is one, and none of them runs on for ever. */
export async function nameQueries(db: Db, name: string | undefined) {
  await db.rows(
    // The embedded database has no clock for the first. With the second it also remembers a large folder that was searched.
    `select set_config('statement_timeout', '10s', true), set_config('hash_mem_multiplier', '16', true),
       set_config('application_name', coalesce($1, current_setting('application_name')), true)`,
    [name ?? null],
  )
}

export async function cancelQueries(db: Db, name: string) {
  await db.rows('select pg_cancel_backend(pid) from pg_stat_activity where application_name = $1 and pid <> pg_backend_pid()', [name])
}
