/**
 * All tables as one file of JSON lines, and back. The file goes into either engine, so a firm can move between them:
 *
 *     {"migrations": ["0001-docs", ...]}       what the database had seen
 *     {"table": "applications.docs"}           its rows follow, each on its line
 *     {"sequence": "applications.ids", "value": 812}
 *     {"sha256": "..."}                        of all lines before
 */
import { createHash } from 'node:crypto'
import { createReadStream, existsSync } from 'node:fs'
import { copyFile, mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import type { Engine, Session } from './engine'
import { beginMigrations, doneMigrations, migrations, runMigration, unknownMigration } from './migrate'

const rowsAtOnce = 500

/** Saves a database as it is at this moment, and a file whole or not at all. People may go on working. Answers the number of rows. */
export async function saveTo(file: string, engine: Engine): Promise<number> {
  const part = `${file}.part`
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  await rm(part, { force: true })
  const output = await open(part, 'wx', 0o600)
  const sum = createHash('sha256')
  const write = async (lines: string[]) => {
    const text = lines.map((line) => `${line}\n`).join('')
    sum.update(text)
    await output.write(text)
  }
  try {
    const count = await engine.transaction((session) => saveTables(session, write))
    await write([JSON.stringify({ sha256: sum.copy().digest('hex') })])
    await output.sync()
    await rename(part, file)
    return count
  } finally {
    await output.close()
    await rm(part, { force: true })
  }
}

async function saveTables(session: Session, write: (lines: string[]) => Promise<void>): Promise<number> {
  await session.query('set transaction isolation level repeatable read, read only')
  const done = await doneMigrations(session)
  if (!done?.length) throw new Error('There is nothing to save: this database is empty.')
  await write([JSON.stringify({ migrations: done })])
  let count = 0
  for (const table of await tablesOf(session)) {
    await write([JSON.stringify({ table })])
    await session.query(`declare saved no scroll cursor for select to_json(saved)::text as line from ${table} as saved`)
    for (;;) {
      const rows = await session.query<{ line: string }>(`fetch ${rowsAtOnce} from saved`)
      if (!rows.length) break
      // Between the values of a document a line may end.
      await write(rows.map(({ line }) => line.replaceAll('\n', ' ')))
      count += rows.length
    }
    await session.query('close saved')
  }
  // Last, because sequences know no transaction: none may stand behind a number that is in use.
  const sequences = await session.query<{ sequence: string; value: number }>(
    `select format('%I.%I', schemaname, sequencename) as sequence, last_value as value from pg_sequences where last_value is not null`,
  )
  await write(sequences.map((sequence) => JSON.stringify(sequence)))
  return count
}

/** A table is made after those that it refers to. */
async function tablesOf(session: Session): Promise<string[]> {
  const tables = await session.query<{ name: string }>(
    `select format('%I.%I', nspname, relname) as name from pg_class join pg_namespace on pg_namespace.oid = relnamespace
     where relkind = 'r' and nspname !~ '^(pg_|information_schema$)' and relname <> 'migrations' order by pg_class.oid`,
  )
  return tables.map(({ name }) => name)
}

export async function refuseFilled(session: Session) {
  if (await doneMigrations(session)) {
    throw new Error('This database is not empty. Set DATABASE_URL to a new one, or DATA_DIR to a new folder.')
  }
}

/** Fills an empty database, all or nothing, and brings it up to date. Answers the number of rows. */
export function fillFrom(file: string, done: string[], engine: Engine): Promise<number> {
  return engine.transaction(async (session) => {
    await refuseFilled(session)
    await beginMigrations(session)
    for (const migration of migrations()) if (done.includes(migration.name)) await runMigration(session, migration)
    const count = await fillTables(session, file)
    for (const migration of migrations()) if (!done.includes(migration.name)) await runMigration(session, migration)
    return count
  })
}

/** Reads the whole file once, and refuses a damaged one. Answers the migrations that it has seen. */
export async function checkSaved(file: string): Promise<string[]> {
  if (!existsSync(file)) throw new Error(`There is no file ${file}.`)
  const sum = createHash('sha256')
  let [first, last]: (string | undefined)[] = []
  for await (const line of linesOf(file)) {
    if (last !== undefined) sum.update(`${last}\n`)
    first ??= line
    last = line
  }
  if (!first || last !== JSON.stringify({ sha256: sum.digest('hex') })) {
    throw new Error(`${file} is damaged or no backup. Nothing was restored.`)
  }
  const { migrations: done } = JSON.parse(first) as { migrations: string[] }
  const newer = unknownMigration(done)
  if (newer) throw new Error(`${file} was saved by a newer version (${newer}). Restore it with that one.`)
  return done
}

async function fillTables(session: Session, file: string): Promise<number> {
  let [count, insert, rows]: [number, string, string[]] = [0, '', []]
  const flush = async () => {
    if (rows.length) await session.query(insert, [`[${rows.join()}]`])
    count += rows.length
    rows = []
  }
  for await (const line of linesOf(file)) {
    const { table, sequence, value } = headingIn(line) ?? {}
    if (sequence) await session.query('select setval($1::regclass, $2)', [sequence, value])
    if (table || rows.length >= rowsAtOnce) await flush()
    if (table) insert = await insertInto(session, table)
    else if (!headingIn(line)) rows.push(line)
  }
  await flush()
  return count
}

interface Heading {
  table?: string
  sequence?: string
  value?: number
}

/** Lines of the file itself. No table has a first column of these names. */
const headingIn = (line: string): Heading | undefined =>
  /^\{"(migrations|table|sequence|sha256)":/.test(line) ? JSON.parse(line) : undefined

async function insertInto(session: Session, table: string): Promise<string> {
  const columns = await session.query<{ name: string; value: string }>(
    // A document that is null would become no document at all.
    `select quote_ident(attname) as name,
       case when attnotnull and atttypid in ('json'::regtype, 'jsonb'::regtype) then format('coalesce(%I, ''null'')', attname)
         else quote_ident(attname) end as value
     from pg_attribute where attrelid = $1::regclass and attnum > 0 and not attisdropped and attgenerated = ''`,
    [table],
  )
  const listed = (key: 'name' | 'value') => columns.map((column) => column[key]).join(', ')
  return `insert into ${table} (${listed('name')}) overriding system value
    select ${listed('value')} from json_populate_recordset(null::${table}, $1::json)`
}

/** Not by the runtime's own reader, which also ends a line at characters that a text may hold. */
async function* linesOf(file: string): AsyncGenerator<string> {
  let rest = ''
  for await (const chunk of createReadStream(file, { encoding: 'utf8', highWaterMark: 1024 * 1024 })) {
    const lines = (rest + chunk).split('\n')
    rest = lines.pop()!
    yield* lines
  }
  if (rest) yield rest
}

/** The files beside the records. None ever changes, so only those that are missing are copied. */
export async function copyFiles(from: string, to: string) {
  if (!existsSync(from)) return
  for (const entry of await readdir(from, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue
    const source = join(entry.parentPath, entry.name)
    const target = join(to, relative(from, source))
    // Somebody may delete a file meanwhile.
    const size = await sizeOf(source)
    if (size === undefined || size === (await sizeOf(target))) continue
    await mkdir(dirname(target), { recursive: true, mode: 0o700 })
    await copyFile(source, target)
  }
}

const sizeOf = (file: string) =>
  stat(file).then(
    ({ size }) => size,
    () => undefined,
  )
