import type { Engine, Session } from './engine'

/** The migrations as text. The build puts them into the server's bundle. */
const files = import.meta.glob<string>('./migrations/*.sql', { query: '?raw', import: 'default', eager: true })

/** Any number that only this system's migrations lock. */
const migrationLock = 7_141_593

interface Migration {
  name: string
  sql: string
}

/** Brings the tables up to date. Each file runs once, in its own transaction, however many servers start together. */
export async function migrate(engine: Engine) {
  const done = await engine.transaction(async (session) => {
    await waitForOthers(session)
    return (await doneMigrations(session)) ?? (await beginMigrations(session))
  })
  const newer = unknownMigration(done)
  if (newer) throw new Error(`This database belongs to a newer version (${newer}). Start that one.`)
  for (const migration of migrations()) {
    if (!done.includes(migration.name)) await engine.transaction((session) => runOnce(session, migration))
  }
}

/** All migrations in their order. */
export function migrations(): Migration[] {
  return Object.keys(files)
    .sort()
    .map((path) => ({ name: path.replace(/^.*\/|\.sql$/g, ''), sql: files[path] }))
}

/** The names of those that a database has seen, in their order. Nothing for one without tables. */
export async function doneMigrations(session: Pick<Session, 'query'>): Promise<string[] | undefined> {
  const [{ exists }] = await session.query<{ exists: boolean }>(`select to_regclass('migrations') is not null as exists`)
  if (!exists) return undefined
  return (await session.query<{ name: string }>('select name from migrations order by name')).map(({ name }) => name)
}

export async function beginMigrations(session: Session): Promise<string[]> {
  await session.query('create table migrations (name text primary key, applied_at timestamptz not null default now())')
  return []
}

/** The last of these migrations that this version does not have. */
export const unknownMigration = (names: string[]) => names.filter((name) => !migrations().some((known) => known.name === name)).at(-1)

export async function runMigration(session: Session, { name, sql }: Migration) {
  await session.script(sql)
  await session.query('insert into migrations (name) values ($1)', [name])
}

async function runOnce(session: Session, migration: Migration) {
  await waitForOthers(session)
  const done = await doneMigrations(session)
  if (!done?.includes(migration.name)) await runMigration(session, migration)
}

async function waitForOthers(session: Session) {
  await session.query('select pg_advisory_xact_lock($1)', [migrationLock])
}
