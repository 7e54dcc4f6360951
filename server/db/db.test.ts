import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type Db, openDb } from './index'
import { createDatabase, openTestDb, testEngines } from './testing'

describe.each(testEngines)('the database on %s', (engine) => {
  let db: Db
  beforeAll(async () => {
    db = await openTestDb(engine)
  })
  afterAll(() => db?.close())
  beforeEach(() => db.rows('delete from applications.docs'))

  const insert = (on: Db, id: number) =>
    on.rows("insert into applications.docs (id, owner_business_id, type) values ($1, 1, 'orders')", [id])
  const ids = async () => (await db.rows<{ id: number }>('select id from applications.docs order by id')).map(({ id }) => id)
  const fail = async () => {
    throw new Error('no')
  }

  it('reads numbers as numbers and instants as dates', async () => {
    const sql = `select 9007199254740991::bigint as big, 1.25::numeric as part, $1::timestamptz as at, $2::jsonb as doc, current_setting('TimeZone') as zone`
    const at = new Date('2024-02-29T18:30:00Z')
    expect(await db.rows(sql, [at, JSON.stringify(['a', 1])])).toEqual([
      { big: 9007199254740991, part: 1.25, at, doc: ['a', 1], zone: 'UTC' },
    ])
  })

  it('refuses a second statement in one text', async () => {
    await expect(db.rows('select 1; delete from applications.docs')).rejects.toThrow('multiple commands')
  })

  it('keeps a transaction whole and an inner one apart', async () => {
    await expect(db.transaction((t) => insert(t, 1).then(fail))).rejects.toThrow('no')
    expect(await ids()).toEqual([])

    await db.transaction(async (t) => {
      await insert(t, 2)
      await t.transaction((inner) => insert(inner, 3).then(() => insert(inner, 2))).catch(() => {})
      await t.transaction((inner) => insert(inner, 4))
    })
    expect(await ids()).toEqual([2, 4])
  })

  it('does not report a commit that the database turned into a rollback', async () => {
    const work = db.transaction(async (t) => {
      await insert(t, 1)
      await insert(t, 1).catch(() => {})
    })
    await expect(work).rejects.toThrow('duplicate key')
    expect(await ids()).toEqual([])
  })

  it('serves the next one after a document with too many levels', async () => {
    const read = (on: Db) => on.rows('select $1::jsonb', ['['.repeat(20_000) + ']'.repeat(20_000)]).catch(() => {})
    await db.transaction(read).catch(() => {})
    await db.transaction((t) => insert(t, 1))
    await read(db)
    await db.transaction((t) => insert(t, 2))
    expect(await ids()).toEqual([1, 2])
  })

  it('takes work that runs side by side or is not awaited into the transaction', async () => {
    await db.transaction(async (t) => {
      const inner = t.transaction((i) => insert(i, 1).then(fail)).catch(() => {})
      await Promise.all([inner, insert(t, 2)])
      void insert(t, 3)
    })
    expect(await ids()).toEqual([2, 3])
  })

  it('throws when a statement goes past the transaction', async () => {
    const message = 'Inside a transaction use only the db that it hands you'
    let ended: Db | undefined
    let later: Promise<unknown> | undefined
    await db.transaction(async (t) => {
      ended = t
      await expect(db.rows('select 1')).rejects.toThrow(message)
      await expect(db.transaction(async () => {})).rejects.toThrow(message)
      await t.transaction(() => expect(t.rows('select 1')).rejects.toThrow(message))
      later = new Promise((done) => setTimeout(done, 50)).then(() => db.rows('select 1'))
    })
    await expect(ended?.rows('select 1')).rejects.toThrow('already ended')
    await later
  })

  it('runs a transaction on the clock of the business', async () => {
    const hour = async (on: Db) =>
      (await on.rows<{ hour: string }>("select to_char(timestamptz '2024-01-01 00:00Z', 'HH24:MI') as hour"))[0].hour
    await db.transaction(
      async (t) => {
        expect(await hour(t)).toBe('05:30')
        await t.transaction(async (inner) => expect(await hour(inner)).toBe('20:15'), { timezone: '-03:45' })
        expect(await hour(t)).toBe('05:30')
      },
      { timezone: '+05:30' },
    )
    expect(await hour(db)).toBe('00:00')
  })
})

describe('a data folder', () => {
  let folder: string
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'data-'))
  })
  afterEach(() => rmSync(folder, { recursive: true }))

  it('belongs to one server, and keeps every acknowledged row when that one is killed', async () => {
    const writer = spawn(process.execPath, ['--input-type=module', '-e', writeForEver, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
    const ended = once(writer, 'exit')
    let acknowledged = 0
    for await (const line of createInterface(writer.stdout)) {
      acknowledged = Number(line)
      if (acknowledged === 1) await expect(openDb({ folder })).rejects.toThrow(`in use by another server (process ${writer.pid})`)
      if (acknowledged === 50) writer.kill('SIGKILL')
    }
    await ended
    const db = await openDb({ folder })
    const [row] = await db.rows<{ rows: number; fsync: string }>(
      "select count(*) as rows, current_setting('fsync') as fsync from applications.docs",
    )
    await db.close()
    expect(row.fsync).toBe('on')
    expect(acknowledged).toBeGreaterThanOrEqual(50)
    expect(row.rows).toBeGreaterThanOrEqual(acknowledged)
  })
})

const writeForEver = `
  import { runnerImport } from 'vite'
  const { module } = await runnerImport(${JSON.stringify(resolve('server/db/index.ts'))}, { configFile: false, resolve: { tsconfigPaths: true } })
  process.stdout.on('error', () => process.exit()) // it ends with its reader
  const db = await module.openDb({ folder: process.argv[1] })
  for (let id = 1; ; id++) {
    await db.rows("insert into applications.docs (id, owner_business_id, type) values ($1, 1, 'orders')", [id])
    console.log(id)
  }`

describe.skipIf(!process.env.TEST_DATABASE_URL)('a new PostgreSQL database', () => {
  it('gets its tables once when several servers start together', async () => {
    const { url, drop } = await createDatabase(process.env.TEST_DATABASE_URL ?? '')
    const servers = await Promise.all([1, 2, 3].map(() => openDb({ url })))
    const names = await servers[0].rows<{ name: string }>('select name from migrations where name = $1', ['0001-docs'])
    await Promise.all(servers.map((db) => db.close()))
    await drop()
    expect(names).toHaveLength(1)
  })
})
