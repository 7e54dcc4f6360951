import type { PGlite } from '@electric-sql/pglite'

const minute = 60_000

/**
 * A PostgreSQL server counts and tidies its tables by itself, the embedded engine does not. Without figures it takes every table
 * for a small one, and a search through a picker over ten thousand records lasts for seconds. `mayWrite` throws while it must wait,
 * as on a full disk. Answers how to end it.
 */
export function keepHouse(pglite: PGlite, mayWrite: () => void, pause = minute): () => Promise<void> {
  let tidied: string | undefined
  let work = Promise.resolve()
  const tidy = async () => {
    if ((await lastChange(pglite)) === tidied) return
    mayWrite()
    // Everybody waits meanwhile, and a small sample tells enough.
    await pglite.exec('set default_statistics_target = 10')
    await pglite.exec('vacuum (analyze)')
    tidied = await lastChange(pglite)
  }
  const timer = setInterval(() => {
    work = work.then(tidy).catch((failure: Error) => console.error('The tables were not tidied:', failure.message))
  }, pause)
  timer.unref()
  return () => {
    clearInterval(timer)
    return work
  }
}

/** The number that the next transaction gets when it writes. */
async function lastChange(pglite: PGlite): Promise<string> {
  const { rows } = await pglite.query<{ next: string }>('select pg_snapshot_xmax(pg_current_snapshot())::text as next')
  return rows[0].next
}
