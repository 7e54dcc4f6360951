import type { Engine, Session } from './engine'

/** The migrations as text. The build puts them into the server's bundle. */
const files = import.meta.glob<string>('./migrations/*.sql', { query: '?raw', import: 'default', eager: true })

/** Any number that only this system's migrations lock. */
const migrationLock = 7_141_593

/** Brings the tables up to date. Each file runs once, in its own transaction, however many servers start together. */
export async function migrate(engine: Engine) {
  const done = await engine.transaction(async (session) => {
    await waitForOthers(session)
    await session.query('create table if not exists migrations (name text primary key, applied_at timestamptz not null default now())')
    return session.query<{ name: string }>('select name from migrations')
  })
  const known = new Set(done.map(({ name }) => name))
  for (const { name, sql } of migrations()) {
    if (!known.has(name)) await engine.transaction((session) => runOnce(session, name, sql))
  }
}

/** All migrations in their order. */
export function migrations(): { name: string; sql: string }[] {
  return Object.keys(files)
    .sort()
    .map((path) => ({ name: path.replace(/^.*\/|\.sql$/g, ''), sql: files[path] }))
}

async function runOnce(session: Session, name: string, sql: string) {
  await waitForOthers(session)
  const [done] = await session.query('select name from migrations where name = $1', [name])
  if (done) return
  await session.script(sql)
  await session.query('insert into migrations (name) values ($1)', [name])
}

async function waitForOthers(session: Session) {
  await session.query('select pg_advisory_xact_lock($1)', [migrationLock])
}
