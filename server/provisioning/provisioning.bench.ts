import type { Db } from 'server/db'
import { openTestServer } from 'server/http/testing'
import { provisionBusiness } from 'server/provisioning'
import { bench, describe } from 'vitest'

const { system, signUp } = await openTestServer()
const { businessId } = await signUp('measured')

async function copyRows(db: Db) {
  await db.rows(
    `insert into applications.settings select nextval('applications.ids'), application, setting_type, business_id, entry_id, position, value
     from applications.settings where owner_business_id = $1`,
    [businessId],
  )
  await db.rows(
    `insert into applications.docs (id, owner_business_id, type, created_by, name, txn_date, attributes)
     select nextval('applications.ids'), -1, type, created_by, name, txn_date, attributes from applications.docs where owner_business_id = $1`,
    [businessId],
  )
}

describe('a new business', () => {
  const undone = new Error('undone')
  /** Every round leaves the tables as they were. */
  const measured = (work: (db: Db) => Promise<void>) => async () => {
    await system.db
      .transaction(async (db) => {
        await work(db)
        throw undone
      })
      .catch((failure) => {
        if (failure !== undone) throw failure
      })
  }
  const administrator = { id: 1_000_001, name: 'boss', passwordHash: 'x' }
  bench(
    'provisionBusiness',
    measured((db) => provisionBusiness(system, db, { id: 1_000_000, name: 'New', handle: 'new', administrator })),
  )
  bench('a bulk insert of the same rows', measured(copyRows))
})
