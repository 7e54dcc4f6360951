import { resolve } from 'node:path'
import { dbOver } from './db-over'
import { openEmbedded } from './embedded'
import type { Engine } from './engine'
import { migrate } from './migrate'
import { openPostgres } from './postgres'

/** The database as the server sees it. The same SQL runs on the embedded engine and on PostgreSQL. */
export interface Db {
  rows<Row>(sql: string, values?: unknown[]): Promise<Row[]>
  /** All or nothing. Inside another transaction: a savepoint of it. `timezone` such as "+05:30" sets the clock of its statements. */
  transaction<Result>(work: (db: Db) => Promise<Result>, options?: { timezone?: string }): Promise<Result>
  close(): Promise<void>
}

/** Where the records are kept: a PostgreSQL server, a data folder of this machine, or nowhere after the process ends. */
type DbPlace = { url: string } | { folder: string } | 'memory'

/** Opens the database and brings its tables up to date. */
export async function openDb(place: DbPlace): Promise<Db> {
  const engine = await openEngine(place)
  try {
    await migrate(engine)
  } catch (failure) {
    await engine.close()
    throw failure
  }
  return dbOver(engine)
}

function openEngine(place: DbPlace): Promise<Engine> {
  if (place === 'memory') return openEmbedded({})
  return 'url' in place ? openPostgres(place.url) : openEmbedded({ folder: resolve(place.folder) })
}
