/** Uploads, small pictures, the payslips of a month on paper, and the photos of a change of shifts. */
import { randomBytes } from 'node:crypto'
import { mkdtempSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { followEmployees } from 'server/accounts/employee-accounts'
import { openSession } from 'server/accounts/sessions'
import { store } from 'server/records/testing'
import sharp from 'sharp'
import { bench, describe } from 'vitest'
import { clientOf, openTestServer } from './testing'

const test = await openTestServer()
const boss = await test.signUp('payslips')
const address = await test.server.listen({ port: 0, host: '127.0.0.1' })
const { db, files } = test.system

const hundred = Array.from({ length: 100 }, (_, at) => at)
const [customer] = await store(test, boss.businessId, 'partners', [{ name: 'Mill' }])
const contractItems = hundred.slice(0, 40).map((at) => ({ locationCode: `gate ${at}`, qty: 3, monthlyRate: 13_000, amount: 39_000 }))
const [contract] = await store(test, boss.businessId, 'contracts', [
  { name: 'Mill', customFields: { customerId: [customer], contractItems } },
])
const line = { contractId: [contract], customerId: [customer], locationCode: 'gate 1', basicSalary: 9000, netSalary: 8000 }
const payslips = await store(
  test,
  boss.businessId,
  'payslips',
  Array.from({ length: 500 }, (_, at) => ({
    name: `Payslip ${at}`,
    customFields: {
      month: '08',
      year: '2026',
      employeeId: [boss.employeeId],
      basicSalary: 9000,
      netSalary: 8000,
      contractSalaryItems: [line],
    },
  })),
)

const download = (ids: number[]) => boss.post('/tracking/getDownloadUrl', { doctypeId: 'payslips', id: ids })
const fifty = payslips.slice(0, 50)

describe('a PDF', () => {
  bench('of 500 payslips', async () => void (await download(payslips)), { iterations: 3, warmupIterations: 1 })
  bench('of 50', async () => void (await download(fifty)), { iterations: 3, warmupIterations: 1 })
})

describe('50 payslips', () => {
  const print = { doctypeId: 'payslips', txnId: 'print', id: fifty, userInput: { id: fifty } }
  bench('for a print', async () => void (await boss.post('/txn/apply', print)))
  bench('as a list', async () => void (await boss.post('/txn/list', { filters: { doctypeId: 'payslips', id: fifty } })))
})

const headers = { 'x-odbsessid': boss.session ?? '' }
const photo = randomBytes(100 * 1024)
const folder = mkdtempSync(join(tmpdir(), 'bench-'))

async function upload(content: Uint8Array): Promise<number> {
  const form = new FormData()
  form.append('file', new Blob([Buffer.from(content)]), 'photo.jpg')
  const answer = await fetch(`${address}/media/upload`, { method: 'POST', body: form, headers })
  return ((await answer.json()) as Record<string, number>)['photo.jpg']
}

describe('100 files of 100 KB', () => {
  bench('uploaded', async () => void (await Promise.all(hundred.map(() => upload(photo)))))
  bench('written', async () => void (await Promise.all(hundred.map((at) => writeFile(join(folder, String(at)), photo, { flush: true })))))
})

const picture = await sharp({ create: { width: 1024, height: 768, channels: 3, background: 'red' } })
  .jpeg()
  .toBuffer()
const pictures = await Promise.all(hundred.map(() => upload(picture)))
const stored = await db.rows<{ id: string }>('select id from applications.files where media_id = any($1::bigint[])', [pictures])
const thumbnail = async (id: number) => (await fetch(`${address}/media/thumbnail/${id}`, { headers })).arrayBuffer()
await Promise.all(pictures.map(thumbnail))

describe('100 pictures', () => {
  bench('as thumbnails that were made before', async () => void (await Promise.all(pictures.map(thumbnail))))
  bench('read from the disk', async () => void (await Promise.all(stored.map(async ({ id }) => buffer((await files.read(id))!.content)))))
})

const people = hundred.map((at) => ({ name: `guard ${at}`, customFields: { employeeName: `guard ${at}`, groups: ['guards'] } }))
const guards = await store(test, boss.businessId, 'employees', people)
await db.transaction((transaction) => followEmployees(transaction, boss.businessId, guards))
const clients = await Promise.all(guards.map(async (id) => clientOf(test.server, await openSession(db, id))))
await db.rows(
  'update applications.files set uploaded_by = guard from unnest($1::bigint[], $2::bigint[]) as own (photo, guard) where media_id = photo',
  [pictures, guards],
)
const location = { latitude: 28, longitude: 77, time: 1, accuracy: 10 }

const create = (doctypeId: string, customFields: object, client = boss as (typeof clients)[number]) =>
  client.post('/txn/apply', { doctypeId, txnId: 'create', userInput: { attributes: { customFields } } })

describe('100 records', () => {
  const forgetPause = () => db.rows(`update applications.docs set txn_date = '2000-01-01' where type = 'AV'`)
  bench('by guards who verify their attendance', async () => {
    await forgetPause()
    await Promise.all(clients.map((client, at) => create('AV', { photo: [pictures[at]], location }, client)))
  })
  bench('created plainly', async () => void (await Promise.all(hundred.map(() => create('holidays', { remarks: 'x' })))))
})
