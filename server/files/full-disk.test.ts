import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { openTestServer, type TestServer } from 'server/http/testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'

const free = vi.hoisted(() => ({ megabytes: 1000 }))
vi.mock('node:fs', async (original) => ({
  ...(await original<object>()),
  statfsSync: () => ({ bavail: free.megabytes--, bsize: 1024 * 1024 }),
}))

let test: TestServer
let boss: Awaited<ReturnType<TestServer['signUp']>>
let address: string
beforeAll(async () => {
  test = await openTestServer()
  address = await test.server.listen({ port: 0, host: '127.0.0.1' })
  boss = await test.signUp('full')
})
afterAll(() => test.close())

async function upload(megabytes: number) {
  const body = new FormData()
  body.append('file', new Blob([new Uint8Array(megabytes * 1024 * 1024)]), 'photo.jpg')
  const answer = await fetch(`${address}/media/upload`, { method: 'POST', body, headers: { 'x-odbsessid': boss.session ?? '' } })
  return { status: answer.status, body: await answer.json() }
}

const files = () =>
  readdirSync(join(test.system.config.dataDir, 'files'), { recursive: true, withFileTypes: true }).filter((each) => each.isFile())

it.each([
  ['an upload', () => upload(1), 255],
  ['an upload that would fill the disk', () => upload(20), 262],
  ['a template', () => boss.post('/downloadTemplate/getFolderTemplate', { params: { doctypeId: 'products' } }), 255],
])('%s is refused and leaves nothing on the disk, while records are still stored', async (_case, request, megabytes) => {
  free.megabytes = megabytes
  const message = 'The disk of the server is almost full. It takes no files until there is room again.'
  expect(await request()).toMatchObject({ status: 507, body: { message } })
  expect(files()).toEqual([])
  expect(await test.system.db.rows('select id from applications.files')).toEqual([])
  expect(await boss.apply('products', 'create', null, { name: 'Boots' })).toMatchObject([{ name: 'Boots' }])
})
