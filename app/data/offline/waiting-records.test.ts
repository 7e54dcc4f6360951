import { startPhone } from 'app/testing/phone'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { afterEach, expect, test, vi } from 'vitest'
import { folderRef } from '../folder-ref'
import { RequestError } from '../http'
import { pendingFile } from '../media-files'
import { newReqId } from '../request-number'
import type { PendingTxnRow } from './waiting-records'

type Values = Record<string, unknown>
type Request = { doctypeId: string; targetBusinessId?: number; reqId: number; userInput: Values }
/** What becomes of a request: it never arrives, or its answer gets lost, or it is refused. */
type Fate = 'cut' | 'lost' | 'refused' | undefined

/** A server that makes one record of each number. */
function startServer() {
  const stored: Request[] = []
  const uploads: string[] = []
  const server = {
    stored,
    uploads,
    fate: (_request: Values): Fate => undefined,
    names: () => stored.map(({ userInput }) => userInput.name),
  }
  const serve = (about: Values, work: () => unknown) => {
    const fate = server.fate(about)
    if (fate === 'refused') throw new RequestError('A site is needed.', 422)
    if (fate === 'cut') throw new RequestError('No network connection')
    const answer = work()
    if (fate === 'lost') throw new RequestError('No network connection')
    return answer
  }
  const answers = {
    '/txn/apply': (body: Request) =>
      serve(body.userInput, () => {
        if (!stored.some(({ reqId }) => reqId === body.reqId)) stored.push(body)
        return [{ id: stored.findIndex(({ reqId }) => reqId === body.reqId) + 1 }]
      }),
    '/media/upload': (form: FormData) => {
      const { name } = form.get('file') as File
      return serve({ photo: name }, () => ({ [name]: 100 + uploads.push(name) }))
    },
  }
  return { server, answers }
}

const record = (name: string, customFields: Values = {}, folder = folderRef('SVR')) => ({
  folder,
  folderLabel: 'Site Visit Reports',
  reqId: newReqId(),
  userInput: { name, txnDate: '2027-01-01T05:00:00.000Z', attributes: { customFields } },
})
const photo = (name: string) => pendingFile(new File([name], name, { type: 'image/jpeg' }))

afterEach(() => void vi.restoreAllMocks())

test('whatever is lost on the way, each record that was kept arrives once, and nothing is left on the phone', async () => {
  const { server, answers } = startServer()
  let seed = 7
  const chance = (share: number) => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647 < share
  }
  const files = new Map<string, Blob>()
  const kept: string[] = []
  server.fate = () => (chance(0.2) ? 'cut' : chance(0.2) ? 'lost' : undefined)

  for (let start = 0; start < 12; start++) {
    const { phone, services } = await startPhone({ files, answers })
    const { vyxPendingtxnsService: waiting } = services
    const death = new Promise<void>((resolve) => Object.assign(phone, { battery: 1 + start * 3, onDeath: resolve }))
    const keeping = Array.from({ length: 10 }, async (_, at) => {
      const name = `${start}.${at}`
      await waiting.keep(record(name, { photos: [photo(name)] }))
      kept.push(name)
    })
    await Promise.race([Promise.all(keeping), death])
    phone.battery = 0
  }
  server.fate = () => undefined
  const { services } = await startPhone({ files, answers })
  await services.vyxPendingtxnsService.syncTxns()

  const arrived = server.names()
  expect(kept.length).toBeGreaterThan(20)
  expect(new Set(arrived).size).toBe(arrived.length)
  expect(kept.filter((name) => !arrived.includes(name))).toEqual([])
  expect([...files.keys()]).toEqual([])
})

test('a refused record holds back the later ones until it is corrected, and is told of once', async () => {
  const { server, answers } = startServer()
  server.fate = ({ name, attributes }) => (name === 'second' && !(attributes as any).customFields.site ? 'refused' : undefined)
  const { files, phone, services } = await startPhone({ answers })
  phone.isOnline = false
  for (const name of ['first', 'second', 'third']) await services.vyxPendingtxnsService.keep(record(name, { photos: [photo(name)] }))
  phone.isOnline = true
  const notice = vi.spyOn(services.dialogs, 'showNotice')
  for (const _try of [1, 2]) await expect(services.vyxPendingtxnsService.syncTxns()).rejects.toThrow('A site is needed.')
  expect(server.names()).toEqual(['first'])
  expect(notice).toHaveBeenCalledOnce()

  // Somebody may have changed the rule meanwhile, so each start tries again.
  const next = await startPhone({ files, answers })
  const noticeAgain = vi.spyOn(next.services.dialogs, 'showNotice')
  const waiting = await next.services.vyxPendingtxnsService.records()
  await expect(waiting.syncTxns()).rejects.toThrow('A site is needed.')
  const tries = next.asked.filter(({ route }) => route === '/txn/apply')
  await expect(waiting.syncTxns()).rejects.toThrow('A site is needed.')
  expect(next.asked.filter(({ route }) => route === '/txn/apply')).toEqual(tries)
  expect(noticeAgain).not.toHaveBeenCalled()

  const rows = await waiting.list()
  expect(rows.map(({ refused }) => refused)).toEqual(['A site is needed.', undefined])
  const opened = (await waiting.open(rows[0]!)) as any
  const { photos } = valuesOf<any>(opened)
  expect(await photos[0].obj.text()).toBe('second')
  await waiting.correct(rows[0]!, { ...opened, attributes: { customFields: { site: 1, photos: [photos[0], photo('another')] } } })
  await waiting.syncTxns()
  expect(server.names()).toEqual(['first', 'second', 'third'])
  expect((server.stored[1]!.userInput.attributes as any).customFields.photos).toHaveLength(2)
  expect(server.uploads.filter((name) => name === 'second')).toHaveLength(1)
  expect([...files.keys()]).toEqual([])
})

test('of five photos those that have arrived are not sent again, unless the server has tidied them away', async () => {
  const { server, answers } = startServer()
  const { files, phone, services } = await startPhone({ answers })
  const { vyxPendingtxnsService: waiting } = services
  phone.isOnline = false
  await waiting.keep(record('gate', { photos: ['1', '2', '3', '4', '5'].map(photo) }))
  phone.isOnline = true
  server.fate = ({ photo }) => (photo === '3' ? 'cut' : undefined)
  await expect(waiting.syncTxns()).rejects.toThrow('No network connection')
  server.fate = ({ photo }) => (photo ? undefined : 'cut')
  await expect(waiting.syncTxns()).rejects.toThrow('No network connection')
  expect(server.uploads).toEqual(['1', '2', '3', '4', '5'])

  const { now } = Date
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 6.5 * 24 * 3600_000)
  server.fate = () => undefined
  expect(await waiting.syncTxns()).toBe(1)
  expect((server.stored[0]!.userInput.attributes as any).customFields.photos).toEqual([106, 107, 108, 109, 110])
  expect(files.size).toBe(0)
})

test('everybody sends his own records, and a damaged one holds back nothing', async () => {
  const { server, answers } = startServer()
  const ravi = await startPhone({ answers })
  ravi.phone.isOnline = false
  for (const name of ['damaged', 'of Ravi']) await ravi.services.vyxPendingtxnsService.keep(record(name, { photos: [photo(name)] }))
  const { files } = ravi
  const [damaged] = [...files.keys()].filter((name) => name.startsWith('PendingTxn.'))
  files.set(damaged!, files.get(damaged!)!.slice(0, 60))

  const asha = await startPhone({ files, answers, employeeId: 6 })
  const waiting = await asha.services.vyxPendingtxnsService.records()
  asha.phone.isOnline = false
  await waiting.keep(record('of Asha', {}, folderRef('SVR', 77)))
  asha.phone.isOnline = true
  expect(await waiting.countOwn()).toBe(1)
  expect((await waiting.list()).map(({ row }) => row?.userInput.name)).toEqual([undefined, 'of Asha'])
  expect(await waiting.syncTxns()).toBe(1)
  expect(server.stored).toMatchObject([{ doctypeId: 'SVR', targetBusinessId: 77, userInput: { name: 'of Asha' } }])
  expect(server.stored[0]!.userInput).not.toHaveProperty('savedBy')
  await waiting.deleteTxns([{ id: damaged! } as PendingTxnRow])

  const again = await startPhone({ files, answers })
  expect(await again.services.vyxPendingtxnsService.syncTxns()).toBe(1)
  expect(server.names()).toEqual(['of Asha', 'of Ravi'])
  expect(files.size).toBe(0)
})

test('a full phone says so and keeps no half record', async () => {
  const { files, phone, services } = await startPhone()
  await services.vyxPendingtxnsService.countOwn()
  phone.isFull = true
  await expect(services.vyxPendingtxnsService.keep(record('large', { photos: [photo('large')] }))).rejects.toThrow('no room left')
  expect(files.size).toBe(0)
})

test('on a phone that has filled up since, everything that waits is sent, each photo once', async () => {
  const { server, answers } = startServer()
  const { files, phone, services } = await startPhone({ answers })
  const { vyxPendingtxnsService: waiting } = services
  phone.isOnline = false
  for (const name of ['gate', 'lock']) await waiting.keep(record(name, { photos: [photo(`${name} 1`), photo(`${name} 2`)] }))
  phone.isOnline = true
  phone.isFull = true
  server.fate = ({ photo }) => (photo === 'gate 2' ? 'cut' : undefined)
  await expect(waiting.syncTxns()).rejects.toThrow('No network connection')
  server.fate = ({ name }) => (name === 'gate' ? 'refused' : undefined)
  await expect(waiting.syncTxns()).rejects.toThrow('A site is needed.')
  expect((await (await waiting.records()).list()).map(({ refused }) => refused)).toEqual(['A site is needed.', undefined])
  server.fate = () => undefined
  ;(await waiting.records()).tryRefused()
  expect(await waiting.syncTxns()).toBe(2)
  expect(server.names()).toEqual(['gate', 'lock'])
  expect(server.uploads).toEqual(['gate 1', 'gate 2', 'lock 1', 'lock 2'])
  expect(files.size).toBe(0)
})

test('two records never share a file, even when the clock was set back', async () => {
  vi.spyOn(Date, 'now').mockReturnValue(1_798_700_000_000)
  const files = new Map<string, Blob>()
  for (const start of [1, 2]) {
    vi.resetModules()
    const { startPhone } = await import('app/testing/phone')
    const { phone, services } = await startPhone({ files })
    phone.isOnline = false
    await services.vyxPendingtxnsService.keep(record(`${start}`))
  }
  expect(files.size).toBe(2)
})
