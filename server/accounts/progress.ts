import { AsyncResource } from 'node:async_hooks'
import type { Db } from 'server/db'
import { hashOf } from './session-ids'
import type { Session } from './sessions'

/** How far a long request has come, for the client that waits for it. */
export interface Progress {
  /** May be called anywhere, also while a transaction runs; nobody waits for it. */
  report(session: Session, requestId: string, percent: number): void
  end(session: Session, requestId: string): void
  /** The percentage reached; nothing when this session reported none. */
  read(session: Session, requestId: string): Promise<number | undefined>
}

export function createProgress(db: Db): Progress {
  // What is reported must show at once, so it is written outside of the transaction that the caller may be in.
  const outside = new AsyncResource('progress')
  let last = Promise.resolve()
  const write = (sql: string, values: unknown[]) => {
    last = outside.runInAsyncScope(async () => {
      await last
      await db.rows(sql, values).catch((error: Error) => console.error('Progress was not stored:', error.message))
    })
  }

  return {
    report(session, requestId, percent) {
      write(
        `insert into directory.progress (session_hash, request_hash, percent) values ($1, $2, $3)
         on conflict (session_hash, request_hash) do update set percent = excluded.percent, reported_at = now()`,
        [session.key, hashOf(requestId), Math.round(percent)],
      )
    },
    end(session, requestId) {
      const key = [session.key, hashOf(requestId)]
      write(`delete from directory.progress where session_hash = $1 and request_hash = $2 or reported_at < now() - interval '1 day'`, key)
    },
    async read(session, requestId) {
      const [row] = await db.rows<{ percent: number }>(
        'select percent from directory.progress where session_hash = $1 and request_hash = $2',
        [session.key, hashOf(requestId)],
      )
      return row?.percent
    },
  }
}
