import { createHash, randomUUID } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, openAsBlob, readFileSync, unlinkSync, writeFileSync } from 'node:fs'
import { dbOver } from './db-over'
import { openEmbedded } from './embedded'
import { type Db, openDb } from './index'
import { migrate, migrations } from './migrate'
import { patiently } from './patience'
import { openPostgres } from './postgres'

const postgresUrl = process.env.TEST_DATABASE_URL

/** Where database tests run: `describe.each(testEngines)('orders on %s', (engine) => { ... })`. */
export const testEngines: ('embedded' | 'postgres')[] = postgresUrl ? ['embedded', 'postgres'] : ['embedded']

/** A database of its own with all tables and no records. `close` throws it away. */
export function openTestDb(engine = testEngines[0]): Promise<Db> {
  return engine === 'postgres' && postgresUrl ? openOwnDatabase(postgresUrl) : openCopy()
}

/** The address of a new PostgreSQL database without tables, and how to drop it. */
export async function createDatabase(serverUrl: string): Promise<{ url: string; drop(): Promise<void> }> {
  const name = `test_${randomUUID().replaceAll('-', '')}`
  const url = new URL(serverUrl)
  url.pathname = `/${name}`
  await onServer(serverUrl, `create database ${name}`)
  return { url: url.href, drop: () => onServer(serverUrl, `drop database ${name} with (force)`) }
}

async function openOwnDatabase(serverUrl: string): Promise<Db> {
  const { url, drop } = await createDatabase(serverUrl)
  const db = await openDb({ url })
  return {
    ...db,
    async close() {
      await db.close()
      await drop()
    },
  }
}

async function onServer(url: string, statement: string) {
  const engine = await openPostgres(url)
  await patiently(() => engine.query(statement, [])).finally(() => engine.close())
}

async function openCopy(): Promise<Db> {
  return dbOver(await openEmbedded({ copyOf: await openAsBlob(await preparedDatabase()) }))
}

/** Making a database takes seconds, copying one does not. The prepared one serves until a migration or a library changes. */
async function preparedDatabase(): Promise<string> {
  const madeOf = createHash('sha256').update(JSON.stringify(migrations())).update(readFileSync('package-lock.json'))
  const file = `node_modules/.cache/test-db-${madeOf.digest('hex').slice(0, 16)}.tar`
  if (existsSync(file)) return file
  mkdirSync('node_modules/.cache', { recursive: true })
  const engine = await openEmbedded({})
  await migrate(engine)
  const copy = await engine.copy()
  await engine.close()
  const own = `${file}.${randomUUID()}`
  writeFileSync(own, new Uint8Array(await copy.arrayBuffer()))
  keepFirst(own, file)
  return file
}

/** Test processes that start together all make one, and some read the first already: it is never replaced. */
function keepFirst(own: string, file: string) {
  try {
    linkSync(own, file)
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== 'EEXIST') throw failure
  } finally {
    unlinkSync(own)
  }
}
