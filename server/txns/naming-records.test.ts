import { openTestServer, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'

let test: TestServer
beforeAll(async () => {
  test = await openTestServer()
})
afterAll(() => test?.close())

it('counts the records that name one, in pickers and in the lines of lists, for who may delete it', async () => {
  const boss = await test.signUp('naming')
  const [guard, other] = await store(test, boss.businessId, 'products', [{ name: 'Guard' }, { name: 'Supervisor' }])
  const [contract, unused] = await store(test, boss.businessId, 'contracts', [
    { customFields: { contractItems: [{ designation: [other] }, { designation: [guard] }] } },
    { name: 'Unused' },
  ])
  const [, gone] = await store(test, boss.businessId, 'allocation', [
    { customFields: { contractId: [contract], designation: [guard] } },
    { customFields: { contractId: [contract] } },
    { customFields: { contractId: [contract] } },
  ])
  await boss.apply('allocation', 'delete', gone)
  const count = async (doctypeId: string, id: unknown) => (await boss.post('/txn/named-by', { doctypeId, id })).body

  expect(await count('contracts', contract)).toEqual({ count: 2 })
  expect(await count('contracts', unused)).toEqual({ count: 0 })
  expect(await count('products', guard)).toEqual({ count: 2 })
  expect(await count('products', [guard, other])).toEqual({ count: 2 })

  const guest = await joinAs(test, boss.businessId, 'Guest', ['team'])
  expect((await guest.post('/txn/named-by', { doctypeId: 'contracts', id: contract })).status).toBe(403)
  const stranger = await test.signUp('stranger')
  expect((await stranger.post('/txn/named-by', { doctypeId: 'contracts', id: contract })).status).toBe(422)
})
