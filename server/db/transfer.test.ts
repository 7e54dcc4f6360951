import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { dbOver } from './db-over'
import { openEmbedded } from './embedded'
import type { Engine } from './engine'
import { migrate } from './migrate'
import { openPostgres } from './postgres'
import { createDatabase } from './testing'
import { checkSaved, fillFrom, saveTo } from './transfer'

const folder = mkdtempSync(join(tmpdir(), 'backup-'))
const file = join(folder, 'firm')
const postgres = process.env.TEST_DATABASE_URL
let engine: Engine

beforeAll(async () => {
  engine = await openEmbedded({})
  await migrate(engine)
  const db = dbOver(engine)
  const text = 'a "quoted"\nline\u2028 हिन्दी \\u0041'
  await db.rows(
    `insert into applications.docs (id, owner_business_id, type, name, creation_date, attributes)
     select nextval('applications.ids'), 1, 'orders', $1, '2024-02-29 18:30:00.123456Z', jsonb_build_object('n', n, 'text', $1::text, 'big', 9007199254740993)
     from generate_series(1, 1200) as n`,
    [text],
  )
  await db.rows(
    `insert into applications.settings values (1, 'folders', 'folder', 1, 'a', 0, $1), (1, 'folders', 'folder', 1, 'b', 0, 'null')`,
    ['{"z": 1,\n "a": {"10": 1, "9": 2}}'],
  )
  await saveTo(file, engine)
})

afterAll(async () => {
  await engine.close()
  rmSync(folder, { recursive: true })
})

async function openEmpty(kind: string): Promise<Engine> {
  if (kind === 'embedded') return openEmbedded({})
  const { url, drop } = await createDatabase(postgres ?? '')
  const opened = await openPostgres(url)
  return { ...opened, close: () => opened.close().then(drop) }
}

it.each(postgres ? ['embedded', 'postgres'] : ['embedded'])(
  'a saved database is the same on %s, where it goes on counting',
  async (kind) => {
    const other = await openEmpty(kind)
    await fillFrom(file, await checkSaved(file), other)
    await migrate(other)
    const again = join(folder, kind)
    await saveTo(again, other)
    expect(readFileSync(again, 'utf8')).toBe(readFileSync(file, 'utf8'))
    expect(await other.query(`select nextval('applications.ids') as id`, [])).toEqual([{ id: 1201 }])
    await expect(fillFrom(file, await checkSaved(file), other)).rejects.toThrow('not empty')
    await other.close()
  },
)

it('nobody else reads the file, and a damaged one is refused', async () => {
  expect(statSync(file).mode & 0o777).toBe(0o600)
  const text = readFileSync(file, 'utf8')
  const damaged = join(folder, 'damaged')
  for (const content of [text.slice(0, text.length / 2), text.replace('quoted', 'Quoted'), '', '{}\n']) {
    writeFileSync(damaged, content)
    await expect(checkSaved(damaged)).rejects.toThrow('Nothing was restored')
  }
})

it('an older version refuses a newer database, and changes nothing in it', async () => {
  const newer = await openEmbedded({})
  await newer.query('create table migrations (name text primary key)', [])
  await newer.query(`insert into migrations values ('0999-names')`, [])
  await expect(migrate(newer)).rejects.toThrow('belongs to a newer version (0999-names)')
  expect(await newer.query(`select nspname from pg_namespace where nspname = 'applications'`, [])).toEqual([])
  await newer.close()
})
