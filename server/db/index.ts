import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { dbOver } from './db-over'
import { openEmbedded } from './embedded'
import type { Engine } from './engine'
import { migrate } from './migrate'
import { patiently } from './patience'
import { openPostgres } from './postgres'
import { checkSaved, copyFiles, fillFrom, refuseFilled, saveTo } from './transfer'

/** The database as the server sees it. The same SQL runs on the embedded engine and on PostgreSQL. */
export interface Db {
  rows<Row>(sql: string, values?: unknown[]): Promise<Row[]>
  /** All or nothing. Inside another transaction: a savepoint of it. `timezone` such as "+05:30" sets the clock of its statements. */
  transaction<Result>(work: (db: Db) => Promise<Result>, options?: { timezone?: string }): Promise<Result>
  close(): Promise<void>
}

/** Where the records are kept: a PostgreSQL server, a data folder of this machine, or nowhere after the process ends. */
export type DbPlace = { url: string } | { folder: string } | 'memory'

/** Opens the database and brings its tables up to date. */
export async function openDb(place: DbPlace): Promise<Db> {
  const engine = await openEngine(place)
  try {
    await patiently(() => migrate(engine))
  } catch (failure) {
    await engine.close()
    throw failure
  }
  return dbOver(engine)
}

/** Saves all records to `file`, and the folder with files beside it. Answers the number of records. */
export async function backUp(place: DbPlace, file: string, filesFolder: string): Promise<number> {
  if (typeof place === 'object' && 'folder' in place && !existsSync(join(place.folder, 'database'))) {
    throw new Error(`There is no database in ${place.folder}.`)
  }
  const engine = await openEngine(place)
  const count = await patiently(() => saveTo(file, engine)).finally(() => engine.close())
  await copyFiles(filesFolder, `${file}.files`)
  return count
}

/** Fills an empty database from what `backUp` wrote. A damaged file is refused before anything is stored. */
export async function restore(place: DbPlace, file: string, filesFolder: string): Promise<number> {
  const migrations = await checkSaved(file)
  const engine = await openEngine(place)
  try {
    await engine.transaction(refuseFilled)
    // Before the records, so that none ever names a file that is missing.
    await copyFiles(`${file}.files`, filesFolder)
    return await patiently(() => fillFrom(file, migrations, engine))
  } finally {
    await engine.close()
  }
}

function openEngine(place: DbPlace): Promise<Engine> {
  if (place === 'memory') return openEmbedded({})
  return 'url' in place ? openPostgres(place.url) : openEmbedded({ folder: resolve(place.folder) })
}
