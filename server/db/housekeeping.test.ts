import { PGlite } from '@electric-sql/pglite'
import { expect, it, vi } from 'vitest'
import { keepHouse } from './housekeeping'

it('tells the embedded engine how large its tables are, again after each change', async () => {
  const pglite = await PGlite.create()
  const known = async () => (await pglite.query("select reltuples as rows from pg_class where relname = 'orders'")).rows
  await pglite.exec('create table orders as select n from generate_series(1, 300) as n')
  const end = keepHouse(pglite, () => {}, 10)
  await expect.poll(known).toEqual([{ rows: 300 }])
  await pglite.exec('delete from orders where n > 100')
  await expect.poll(known).toEqual([{ rows: 100 }])
  await end()
  await pglite.close()
})

it('leaves the tables alone while nothing may be written', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const pglite = await PGlite.create()
  const known = async () => (await pglite.query("select reltuples as rows from pg_class where relname = 'orders'")).rows
  await pglite.exec('create table orders as select n from generate_series(1, 300) as n')
  let isFull = true
  const mayWrite = () => {
    if (isFull) throw new Error('The disk is full.')
  }
  const end = keepHouse(pglite, mayWrite, 10)
  await expect.poll(() => log.mock.calls.length).toBeGreaterThan(1)
  expect(await known()).toEqual([{ rows: -1 }])
  isFull = false
  await expect.poll(known).toEqual([{ rows: 300 }])
  await end()
  await pglite.close()
  log.mockRestore()
})
