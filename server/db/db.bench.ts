import { PGlite } from '@electric-sql/pglite'
import { bench, describe } from 'vitest'
import { openTestDb } from './testing'

const db = await openTestDb('embedded')
const driver = await PGlite.create()
const query = 'select n, n * 2 as twice from generate_series(1, $1::int) as n'

describe('a query of 100 rows', () => {
  bench('db.rows', async () => void (await db.rows(query, [100])))
  bench("the driver's own query", async () => void (await driver.query(query, [100])))
})
