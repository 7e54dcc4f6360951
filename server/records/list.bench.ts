/** The list of a folder with 100,000 records. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { findSession } from 'server/accounts/sessions'
import { openTestServer } from 'server/http/testing'
import { bench, describe } from 'vitest'
import { openFolder } from './folder'
import { listRecords } from './list'
import { configure, joinAs } from './testing'

const test = await openTestServer()
const { businessId, session } = await test.signUp('manyrecords')
const { db } = test.system
const customer: FieldDef = { type: 'docpicker', label: 'Customer', datasource: 'customers' }
const customField: Record<string, FieldDef> = { rate: { type: 'number', label: 'Rate' }, remarks: { type: 'text', label: 'Remarks' } }
const ownOnly = 'env.employee.groups contains "admin" or createdBy[0].id == env.employee.id'

await configure(test, businessId, {
  datasource: { customers: { doctypeId: 'customers' } },
  folders: {
    customers: { customField },
    visits: { customField, txn: { view: { id: 'view', system: true, permissions: ownOnly } } },
    longVisits: { customField },
    visitsOfCustomers: { customField: { ...customField, customerId: customer } },
  },
})
const ravi = await joinAs(test, businessId, 'Ravi', ['team'])

async function fill(type: string, count: number, customFields: string) {
  await db.rows(
    `insert into applications.docs (id, owner_business_id, type, name, txn_date, created_by, attributes)
     select nextval('applications.ids'), $1, $2, 'Record ' || n, now(), $3::bigint,
       jsonb_build_object('customFields', jsonb_build_object('rate', n % 100, 'remarks', 'Nothing to report') || ${customFields})
     from generate_series(1, $4::int) as n`,
    [businessId, type, ravi.employeeId, count],
  )
}
await fill('customers', 100, `'{}'`)
const [{ first }] = await db.rows<{ first: number }>("select min(id) as first from applications.docs where type = 'customers'")
await fill('visits', 100_000, `'{}'`)
await fill('visitsOfCustomers', 1000, `jsonb_build_object('customerId', jsonb_build_array(${first} + n % 100))`)
// A long record is stored packed.
await fill(
  'longVisits',
  20_000,
  `(select jsonb_object_agg('line' || k, jsonb_build_object('from', n * k, 'to', md5((n * k)::text))) from generate_series(1, 60) as k)`,
)
await db.rows('vacuum analyze applications.docs')

const pageOf = async (id: string, offset: number, caller = session, filters = {}) => {
  const found = await findSession(test.system, caller)
  const folder = await openFolder(test.system, found!, id)
  return () => listRecords(test.system, found!, folder, { filters, page: { offset, limit: 500, rowCount: 100_000 } })
}
const select = (offset: number) =>
  db.rows(
    `select id, type, name, txn_date, created_by, attributes from applications.docs
     where owner_business_id = $1 and type = 'visits' and deleted_at is null order by id desc limit 500 offset $2`,
    [businessId, offset],
  )

const page = await pageOf('visits', 500)
const pageWithReferences = await pageOf('visitsOfCustomers', 500)
const ownPage = await pageOf('visits', 500, ravi.session)
const lastPage = await pageOf('visits', 99_500)
const search = (...words: string[]) => ({ brixel: words.map((word) => `remarks contains "${word}"`).join(' or ') })
const fourWords = await pageOf('longVisits', 0, session, search('gate', 'door', 'lamp', 'key'))
const oneWord = await pageOf('longVisits', 0, session, search('gate'))
const pageByName = await pageOf('visits', 500, session, { orderBy: 'name' })

describe('an early page of 100,000 records', () => {
  bench('the list', async () => void (await page()))
  bench('the bare select', async () => void (await select(500)))
})

describe('a page at the far end of 100,000 records', () => {
  bench('the list', async () => void (await lastPage()))
  bench('the bare select', async () => void (await select(99_500)))
})

describe('a page', () => {
  bench('with references', async () => void (await pageWithReferences()))
  bench('without', async () => void (await page()))
})

describe('a page of a list', () => {
  bench('narrowed by the rule of "view"', async () => void (await ownPage()))
  bench('of all records', async () => void (await page()))
})

describe('a search through 20,000 long records', () => {
  bench('for four words', async () => void (await fourWords()))
  bench('for one', async () => void (await oneWord()))
})

describe('a further page of 100,000 records', () => {
  bench('by name', async () => void (await pageByName()))
  bench('of the newest', async () => void (await page()))
})
