import type { AppEvents } from 'app/data/events'
import { RequestError } from 'app/data/http'
import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { expect, test, vi } from 'vitest'
import type { Row } from './types'

type Controls = { offset: number; limit: number; rowCount: number | null }

/** A folder on the server with the given ids, newest first, and a rowset of pages of `pageSize` over it. */
async function setUp(ids: number[], { pageSize = 10, filters = {} as Row, name = 'sitesList', whole = false } = {}) {
  const server = { ids: [...ids], names: {} as Record<number, string>, failure: undefined as string | undefined, line: Promise.resolve() }
  const http = answering({
    '/txn/list': async ({ controlParams: { offset, limit } }: { controlParams: Controls }) => {
      if (server.failure) throw new RequestError(server.failure)
      const result = server.ids.slice(offset, offset + limit).map((id) => ({ id, name: server.names[id] ?? `Site ${id}` }))
      const rowCount = server.ids.length
      await server.line
      return { result, rowCount }
    },
    '/control/dbq': {},
  })
  const services = createServices({ http })
  const store = services.vyxRowset
  const heard: string[] = []
  for (const event of [
    'vyxRowsetInitialized',
    'vyxRowsetRefreshed',
    'vyxRowsetRowsFetched',
    'vyxRowsetFailed',
    'vyxRowsetUpdated',
  ] as const) {
    services.events.on(event, (payload: AppEvents[typeof event]) =>
      heard.push(`${event.slice(9)} ${'action' in payload ? payload.action : payload.startIndex}`),
    )
  }
  const params = { name, url: '/txn/list', doctypeId: 'sites', uniqueKey: 'id', insertPos: 'start' as const }
  const open = (more: Row = {}) => store.load(params, { doctypeId: 'sites', ...filters, ...more }, { pageSize, ...(whole && { whole }) })
  await open()
  /** Shows a range as a list does, and waits for its rows. */
  const show = async (first: number, last: number) => {
    store.getRows(name, first, last)
    await vi.waitFor(() => expect(store.getRows(name, first, last)).toBe(true), { interval: 20 })
  }
  const held = (first = 0, last = store.getRowCount(name)! - 1) =>
    store
      .arr(name)!
      .slice(first, last + 1)
      .map((row) => row?.id ?? null)
  const requests = () => http.asked.filter(({ route }) => route === '/txn/list').map(({ body }) => body.controlParams as Controls)
  return { server, http, store, heard, open, show, held, requests, name }
}

const newestFirst = (count: number) => Array.from({ length: count }, (_, index) => count - index)

test('the first request brings two pages; later ones what is shown, of which four pages stay', async () => {
  const { store, show, requests, heard, held, name } = await setUp(newestFirst(100))
  expect(requests()[0]).toMatchObject({ offset: 0, limit: 20, rowCount: null })
  expect(store.getRowCount(name)).toBe(100)
  await show(15, 25)
  await show(42, 44)
  await show(95, 99)
  expect(requests().slice(1)).toMatchObject([
    { offset: 10, limit: 20, rowCount: 100 },
    { offset: 40, limit: 10 },
    { offset: 90, limit: 10 },
  ])
  expect(held(0, 9)).toEqual(Array(10).fill(null))
  expect(held(95)).toEqual([5, 4, 3, 2, 1])
  expect(heard).toEqual(['Initialized 0', 'RowsFetched 10', 'RowsFetched 40', 'RowsFetched 90'])
})

test('a fast scroll asks for the place where it stops', async () => {
  const { store, requests, show, name } = await setUp(newestFirst(100))
  store.getRows(name, 30, 35)
  store.getRows(name, 50, 55)
  await show(70, 75)
  expect(requests().slice(1)).toMatchObject([{ offset: 70, limit: 10 }])
})

test('records that are made and deleted move the others, and one pass meets each once', async () => {
  const { server, store, show, held, name } = await setUp(newestFirst(60))
  await show(50, 59)
  server.ids = [61, ...server.ids.filter((id) => id !== 55 && id !== 3)]
  await store.updateRowset(name, 'create', { id: 61 })
  await store.updateRowset(name, 'delete', '55,3')
  expect(store.getRowCount(name)).toBe(59)
  expect(held(0, 7)).toEqual([61, 60, 59, 58, 57, 56, 54, 53])
  const met: unknown[] = []
  for (let at = 0; at < 59; at += 10) {
    await show(at, Math.min(at + 9, 58))
    met.push(...held(at, Math.min(at + 9, 58)))
  }
  expect(met).toEqual(server.ids)
})

test('a page that was asked for before a record was deleted is asked for again', async () => {
  const { server, store, show, held, name } = await setUp(newestFirst(60))
  const ids = server.ids
  store.getRows(name, 30, 39)
  await new Promise((resolve) => setTimeout(resolve, 105))
  server.ids = ids.filter((id) => id !== 60)
  await store.updateRowset(name, 'delete', '60')
  await show(30, 39)
  expect(held(30, 39)).toEqual(server.ids.slice(30, 40))
})

test('a record that is saved while its page is on the way stays as it was saved', async () => {
  const { server, store, requests, held, name } = await setUp([2, 1], { filters: { status: 'open' } })
  let arrive = () => {}
  server.line = new Promise((resolve) => (arrive = resolve))
  server.ids = [3, 2, 1]
  await store.updateRowset(name, 'create', { id: 3 })
  store.getRows(name, 0, 1)
  await vi.waitFor(() => expect(requests()).toHaveLength(2))
  server.names[1] = 'Gate'
  await store.updateRowset(name, 'update', { id: 1, name: 'Gate' })
  arrive()
  await vi.waitFor(() => expect(held()).toEqual([3, 2, 1]))
  expect(store.arr(name)![2]).toMatchObject({ name: 'Gate' })
})

test('a filtered list and the copies of a list follow rows that they hold, and ask the server about new ones', async () => {
  const { server, store, show, held, requests, name } = await setUp([9, 5], { filters: { status: 'open' }, name: 'sitesList__open' })
  const row = store.arr(name)![1]!
  await store.updateRowset('sitesList', 'upsert', { id: 5, name: 'South gate' })
  expect(store.arr(name)![1]).toBe(row)
  expect(row).toMatchObject({ name: 'South gate', rowIndex: 1, rowCount: 2 })
  expect(requests()).toHaveLength(1)

  server.ids = [12, 9, 5]
  for (const id of [10, 11, 12]) await store.updateRowset('sitesList', 'create', { id })
  expect(held()).toEqual([9, 5])
  store.getRows(name, 0, 1)
  await vi.waitFor(() => expect(held()).toEqual([12, 9, 5]))
  expect(requests()).toHaveLength(2)
  await show(0, 2)
})

test('opening the same list again refreshes it, other filters replace it', async () => {
  const { heard, open, held, server } = await setUp([2, 1])
  server.ids = [3, 2, 1]
  await open()
  expect(held()).toEqual([3, 2, 1])
  await open({ status: 'open' })
  expect(heard).toEqual(['Initialized 0', 'Refreshed 0', 'Initialized 0'])
})

test('a failure is told and the next try works', async () => {
  const { server, store, open, heard, name } = await setUp([1])
  server.failure = 'No network connection'
  await expect(open()).rejects.toThrow('No network connection')
  expect(store.getFailure(name)).toBe('No network connection')
  server.failure = undefined
  await open()
  expect(store.getFailure(name)).toBeUndefined()
  expect(heard).toContain('Failed 0')
})

test('a row made with a temporary key takes its id, and a list without rows says so', async () => {
  const { store, held, name, server } = await setUp([])
  expect(store.getRowCount(name)).toBe(0)
  expect(store.getRows(name, 0, 10)).toBe(true)
  server.ids = [7]
  await store.updateRowset(name, 'create', { id: 'new_1', name: 'North' })
  store.replaceRow(name, 'new_1', { id: 7, name: 'North' })
  expect(held()).toEqual([7])
  expect(store.getRowset(name)!.getRowByLookup('new_1')).toBeUndefined()
})

test('a row in place keeps its inner records, takes lists whole, and nothing reaches what all records inherit', async () => {
  const { store, name } = await setUp([1])
  const row = store.arr(name)![0]!
  await store.updateRowset(name, 'upsert', { id: 1, attributes: { tags: ['a', 'b'], note: 'x' } })
  const attributes = row.attributes as Row
  await store.updateRowset(name, 'upsert', { id: 1, attributes: JSON.parse('{"tags": ["c"], "__proto__": {"isAdmin": true}}') })
  expect(row.attributes).toBe(attributes)
  expect(attributes).toEqual({ tags: ['c'] })
  expect(({} as Row).isAdmin).toBeUndefined()
})

test('new rows of a list that grows at its end stand behind the last one', async () => {
  const services = createServices({ http: answering({ '/log': { result: newestFirst(7).map((id) => ({ id })), rowCount: '7' } }) })
  const { vyxRowset } = services
  await vyxRowset.load({ name: 'log', url: '/log', uniqueKey: 'id', insertPos: 'end' })
  await vyxRowset.updateRowset('log', 'delete', [6])
  await vyxRowset.updateRowset('log', 'upsert', [{ id: 8 }, { id: 9 }])
  expect(vyxRowset.arr('log')!.map((row) => row!.id)).toEqual([7, 5, 4, 3, 2, 1, 8, 9])
  expect(vyxRowset.getRowCount('log')).toBe(8)
})

test('a whole list has every row once, also when records come and go meanwhile, and keeps their objects', async () => {
  const { server, store, held, name, requests } = await setUp(newestFirst(45), { whole: true, filters: { status: 'open' } })
  server.ids = [47, 46, ...server.ids.filter((id) => id !== 44)]
  const row = store.arr(name)![3]
  await vi.waitFor(() => expect(store.isWhole(name)).toBe(true))
  expect(held()).toEqual(server.ids)
  expect(store.arr(name)).toContain(row)

  const asked = requests().length
  server.ids = [48, ...server.ids.slice(0, -20)]
  await store.updateRowset(name, 'create', { id: 48 })
  expect(held()).toHaveLength(46)
  await vi.waitFor(() => expect(held()).toEqual(server.ids))
  expect(store.arr(name)).toContain(row)
  expect(requests()).toHaveLength(asked + 3)
})

test('a new row enters the filtered list in which it was made, and no other', async () => {
  const { store, held, name } = await setUp([2, 1], { filters: { status: 'open' }, name: 'sitesList__2' })
  await store.load({ name: 'sitesList', url: '/txn/list', uniqueKey: 'id', insertPos: 'start' }, { status: 'closed' })
  store.replaceRow('sitesList', 'new_1', { id: 3 }, name)
  expect(held()).toEqual([3, 2, 1])
  expect(store.arr('sitesList')!.map((row) => row?.id)).toEqual([2, 1])
})
