import { expect, it, vi } from 'vitest'
import { closeFolder, refuseWhenFull } from './data-folder'

const free = vi.hoisted(() => ({ megabytes: 0 }))
vi.mock('node:fs', async (original) => ({
  ...(await original<object>()),
  statfsSync: () => ({ bavail: free.megabytes, bsize: 1024 * 1024 }),
}))

it.each<[megabytes: number, sql: string, isRefused: boolean]>([
  [65, 'insert into applications.docs values (1)', false],
  [63, 'insert into applications.docs values (1)', true],
  [63, 'with made as (select 1) update applications.docs set name = null', true],
  [63, 'select id from applications.docs for update', false],
  [63, 'with seen as (select 1) select * from applications.docs', false],
  [63, 'insert into directory.sessions values (1)', false],
  [31, 'insert into directory.sessions values (1)', true],
  [0, 'select 1', false],
])('with %i MB left, "%s" is refused: %s', (megabytes, sql, isRefused) => {
  free.megabytes = megabytes
  const run = () => refuseWhenFull('.', sql)
  if (isRefused) expect(run).toThrow('The disk of the server is full.')
  else expect(run).not.toThrow()
})

it('asks for another folder where a change of the owner does not help', () => {
  expect(() => closeFolder(`${import.meta.filename}/data`)).toThrow(/ENOTDIR.* Set DATA_DIR to another one\.$/)
})
