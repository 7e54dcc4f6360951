/** Positions as they arrive, the live map of a large team, the way of an earlier day, and charts over many of them. */
import { openTestServer } from 'server/http/testing'
import { store } from 'server/records/testing'
import { bench, describe } from 'vitest'
import { packTracks } from './tracks'

const test = await openTestServer()
const boss = await test.signUp('large')
const { db } = test.system
await boss.apply('groups', 'edit', 'guards', { tracking: 'enforced' })
await boss.apply('groups', 'edit', 'admin', { tracking: 'enforced' })

const people = await store(
  test,
  boss.businessId,
  'employees',
  Array.from({ length: 2000 }, (_, at) => ({ name: `guard${at}`, customFields: { employeeName: `Guard ${at}`, groups: ['guards'] } })),
)
await db.rows('insert into directory.users (id, business_id) select id, $2 from unnest($1::bigint[]) as id', [people, boss.businessId])
await db.rows(`insert into applications.last_fixes select $2, id, $3, 18.5, 73.8, 10, true from unnest($1::bigint[]) as id`, [
  people,
  boss.businessId,
  Date.now(),
])

const few = { iterations: 5, warmupIterations: 1 }
let time = Date.now() - 3_600_000
const place = { latitude: 18.5, longitude: 73.8, accuracy: 10 }

describe('500 positions', () => {
  const each = (send: () => Promise<unknown>) => Promise.all(Array.from({ length: 500 }, send))
  bench('that phones send', async () => void (await each(() => boss.post('/location/saveLocations', { ...place, time: time++ }))), few)
  const insert = 'insert into applications.fixes (employee_id, time, owner_business_id, latitude, longitude) values (1, $1, 1, 18.5, 73.8)'
  bench('that are only stored', async () => void (await each(() => db.rows(insert, [time++]))), few)
})

describe('the positions of 2,000 people', () => {
  bench('for the live map', async () => void (await boss.post('/location/getLatestGPSPoints', {})))
  bench(
    'as they are stored',
    async () => void (await db.rows('select * from applications.last_fixes where owner_business_id = $1', [boss.businessId])),
  )
})

const day = 24 * 3_600_000
const twentyDaysAgo = Date.now() - 20 * day
/** A position each half minute, for 50 people. */
const fill = (start: number) =>
  db.rows(
    `insert into applications.fixes (employee_id, time, owner_business_id, latitude, longitude, accuracy)
     select id, $3::bigint + at * 30000, $2, 18.5 + at / 10000.0, 73.8, 10 from unnest($1::bigint[]) as id, generate_series(0, 1439) as at`,
    [people.slice(0, 50), boss.businessId, start],
  )
await fill(twentyDaysAgo)
await packTracks(test.system)
await fill(twentyDaysAgo + 5 * day)

describe('the ways of 50 people', () => {
  const routes = (start: number) =>
    boss.post('/location/reports', { start: new Date(start), end: new Date(start + day), addressbookIds: [] })
  bench('of a packed day', async () => void (await routes(twentyDaysAgo)), few)
  bench('of a day in rows', async () => void (await routes(twentyDaysAgo + 5 * day)), few)
})

const today = Math.floor(Date.now() / day)
await db.rows(
  `insert into applications.tracks (employee_id, day, owner_business_id, fixes, count, kms, driving_time, stays)
   select id, day, $2, '', 0, 20, 3600000, jsonb_build_array(jsonb_build_object('uid', '1:Gate', 'from', day * $3::bigint, 'to', day * $3::bigint + 3600000))
   from unnest($1::bigint[]) as id, generate_series($4::int - 400, $4::int - 30) as day`,
  [people.slice(0, 500), boss.businessId, day, today],
)

describe('a chart of 500 people', () => {
  const report = { form: 'graph', numerics: { route: true }, aggBy: { route: 'visits' }, enum1: 'employees.id' }
  const chart = (range: string, days: number) => {
    const [_start, _end] = [today - 30 - days, today - 30].map((each) => new Date((each - 5.5 / 24) * day))
    return boss.post('/reports/gps', { report, chart: { range, _start, _end }, control: {} })
  }
  bench('over a year', async () => void (await chart('1Ym', 365)), few)
  bench('over a week', async () => void (await chart('1W', 7)), few)
})
