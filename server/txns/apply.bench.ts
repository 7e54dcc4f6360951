/** Batches of 500 changes, and numbers. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { findSession } from 'server/accounts/sessions'
import { openTestServer } from 'server/http/testing'
import { configure, store } from 'server/records/testing'
import { benchOthers } from 'server/testing/bench-others'
import { bench, describe } from 'vitest'
import { applyBatch } from './apply'

const test = await openTestServer()
const { businessId, session: id } = await test.signUp('batches')
const { db } = test.system

const customField: Record<string, FieldDef> = {
  contractId: { type: 'docpicker', label: 'Contract', datasource: 'contracts' },
  day: { type: 'date', label: 'Day' },
  hours: { type: 'number', label: 'Hours' },
  shift: { type: 'select', label: 'Shift', source: { data: [{ id: 'day' }, { id: 'night' }] } },
  no: { type: 'number', label: 'No' },
}
const numbered = {
  id: 'create',
  system: true,
  permissions: 'true',
  actions: 'no = seq.nextval("noSeq", "no = nextval; cons.unique(\\"no\\")")',
}
await configure(test, businessId, {
  datasource: { contracts: { doctypeId: 'contracts' } },
  sequence: { noSeq: { value: 0 } },
  folders: {
    contracts: {},
    days: { customField },
    numberedDays: { customField, constraints: 'cons.unique("no")', txn: { create: numbered } },
  },
})
const contracts = await store(
  test,
  businessId,
  'contracts',
  Array.from({ length: 20 }, (_, index) => ({ name: `Contract ${index}` })),
)
const session = (await findSession(test.system, id))!
const numbers = Array.from({ length: 500 }, (_, index) => index)
const days = await store(
  test,
  businessId,
  'days',
  numbers.map(() => ({ customFields: { hours: 8 } })),
)

const values = (index: number) => ({ contractId: [contracts[index % 20]], day: '2024-01-31', hours: index % 12, shift: 'night' })
const creates = (doctypeId: string) =>
  numbers.map((index) => ({ doctypeId, txnId: 'create', id: `new_${index}`, userInput: { attributes: { customFields: values(index) } } }))
const edits = numbers.map((index) => ({
  doctypeId: 'days',
  txnId: 'edit',
  id: days[index],
  userInput: { attributes: { customFields: values(Math.floor(Math.random() * 500)) } },
}))
const run = (requests: object[]) => async () => {
  const status = (await applyBatch(test.system, session, requests)).at(-1) as { status: string; message: object[] }
  if (status.status !== 'ok') throw new Error(JSON.stringify(status.message[0]))
}
const statements = (sql: string, valuesOf: (index: number) => unknown[]) => () =>
  db.transaction(async (transaction) => {
    for (const index of numbers) await transaction.rows(sql, valuesOf(index))
  })
const json = (index: number) => JSON.stringify({ customFields: values(index) })

describe('500 new records', () => {
  bench('in a batch', run(creates('days')), { iterations: 3, time: 500 })
  const sql = `insert into applications.docs (id, owner_business_id, type, attributes) values (nextval('applications.ids'), $1, 'bare', $2)`
  bench(
    'by bare statements',
    statements(sql, (index) => [businessId, json(index)]),
    { iterations: 3, time: 500 },
  )
})

describe('500 new records of one batch', () => {
  let last = 0
  const repeatable = () => creates('days').map((request) => ({ ...request, reqId: ++last }))
  bench('that may arrive twice', () => run(repeatable())(), { iterations: 3, time: 500 })
  bench('that arrive once', run(creates('days')), { iterations: 3, time: 500 })
})

describe('500 changed records', () => {
  bench('in a batch', run(edits), { iterations: 3, time: 500 })
  const sql = 'update applications.docs set attributes = $2 where id = $1'
  bench(
    'by bare statements',
    statements(sql, (index) => [days[index], json(index)]),
    { iterations: 3, time: 500 },
  )
})

describe('500 new records with a sequence', () => {
  bench('with unique numbers', run(creates('numberedDays')), { iterations: 2, time: 500 })
  bench('without', run(creates('days')), { iterations: 3, time: 500 })
})

describe('while a firm stores 10,000 changes, on a machine that is ten times as quick', () => {
  const changes = Array.from({ length: 20 }, () => edits)
    .flat()
    .map((request, reqId) => ({ ...request, reqId: reqId + 1_000_000 }))
  const { now } = performance
  benchOthers(test, async () => {
    performance.now = () => now.call(performance) / 10
    await run(changes)().finally(() => {
      performance.now = now
    })
  })
})
