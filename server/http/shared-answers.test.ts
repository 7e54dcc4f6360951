import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { unpackRecords } from 'core/utils/vyx-utility/shared-records'
import { configure, store } from 'server/records/testing'
import { afterAll, expect, test } from 'vitest'
import { openTestServer } from './testing'

const server = await openTestServer()
afterAll(() => server.close())
const boss = await server.signUp('sharing')
const { businessId } = boss

await configure(server, businessId, {
  datasource: { contracts: { doctypeId: 'contracts' }, customers: { doctypeId: 'customers' } },
  folders: {
    customers: { customField: { city: { type: 'text', label: 'City' } } },
    contracts: {
      customField: {
        customerId: { type: 'docpicker', label: 'Customer', datasource: 'customers' },
        lines: { type: 'recordset', label: 'Lines', recordDef: [{ id: 'site', type: 'text', label: 'Site' }] },
      },
    },
    duties: { customField: { contractId: { type: 'docpicker', label: 'Contract', datasource: 'contracts' } } },
  },
})
const [customer] = await store(server, businessId, 'customers', [{ name: 'Mall', customFields: { city: 'Pune' } }])
const lines = Array.from({ length: 60 }, (_, index) => ({ site: `Gate ${index} of the mall in the old town` }))
const [contract] = await store(server, businessId, 'contracts', [{ name: 'Gates', customFields: { customerId: [customer], lines } }])

test('records that repeat in a list come once, and stand in all their places again', async () => {
  const duties = Array.from({ length: 300 }, () => ({ customFields: { contractId: [contract] } }))
  await store(server, businessId, 'duties', duties)
  const request = { filters: { doctypeId: 'duties' }, controlParams: { offset: 0, limit: 500 } }
  const plain = await boss.post('/txn/list', request)
  const shared = await boss.post('/txn/list?shared=1', request)
  expect(plain.body.result).toHaveLength(300)
  expect(JSON.stringify(shared.body).length).toBeLessThan(JSON.stringify(plain.body).length / 10)
  expect(unpackRecords(shared.body)).toEqual(plain.body)
})

test('a batch answers the same with and without, and a refusal keeps its form', async () => {
  const create = {
    txnId: 'create',
    doctypeId: 'duties',
    id: 'new_1',
    userInput: { attributes: { customFields: { contractId: [contract] } } },
  }
  const batch = [create, { ...create, txnId: 'none' }, create]
  const withoutIds = (rows: any[]) => rows.map((row) => row && { status: row.status, picked: valuesOf(row) })
  const plain = await boss.post('/txn/apply', batch)
  const shared = await boss.post('/txn/apply?shared=1', batch)
  expect(plain.body).toMatchObject([{ id: expect.any(Number) }, null, {}, { status: 'error' }])
  expect(withoutIds(unpackRecords(shared.body))).toEqual(withoutIds(plain.body))
  expect((await boss.post('/txn/list?shared=1', { filters: [] })).body).toEqual({ message: expect.any(String) })
})
