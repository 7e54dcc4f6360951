import { connect, createServer, type Server, type Socket } from 'node:net'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { Engine } from './engine'
import { patiently } from './patience'
import { openPostgres } from './postgres'

const away = { status: 503, message: 'The database does not answer. Please try again in a moment.' }
const postgres = process.env.TEST_DATABASE_URL

let line: Server | undefined
let engine: Engine | undefined
const sockets: Socket[] = []
afterEach(async () => {
  vi.useRealTimers()
  for (const socket of sockets.splice(0)) socket.destroy()
  await engine?.close()
  line?.close()
})

/** Opens an engine whose connections are handled here. */
async function openOver(take: (socket: Socket) => void, url = 'postgres://nobody@somewhere/none'): Promise<Engine> {
  line = createServer((socket) => {
    sockets.push(socket.on('error', () => {}))
    take(socket)
  })
  await new Promise<void>((ready) => line!.listen(0, '127.0.0.1', ready))
  const address = new URL(url)
  address.hostname = '127.0.0.1'
  address.port = String((line.address() as { port: number }).port)
  engine = await openPostgres(address.href)
  return engine
}

/** Until `work` is over, the clock goes on by a second whenever the network has had its turn. */
async function seconds(work: Promise<unknown>): Promise<number> {
  let isOver = false
  let passed = 0
  const end = () => {
    isOver = true
  }
  work.then(end, end)
  for (; !isOver; passed++) {
    await new Promise((done) => setImmediate(done))
    await vi.advanceTimersByTimeAsync(1000)
  }
  return passed
}

describe('a PostgreSQL that is away', () => {
  it('is told from a fault, where nobody listens and where the line breaks', async () => {
    const { query, transaction } = await openOver((socket) => socket.destroy())
    await expect(query('select 1', [])).rejects.toMatchObject(away)
    await new Promise((closed) => line!.close(closed))
    await expect(transaction(async () => {})).rejects.toMatchObject(away)
  })

  it('lets nobody wait for ever who connects', async () => {
    const { query } = await openOver(() => {})
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const asked = query('select 1', [])
    expect(await seconds(asked)).toBeLessThan(20)
    await expect(asked).rejects.toMatchObject(away)
  })
})

describe.skipIf(!postgres)('a PostgreSQL that goes away', () => {
  const openThrough = async () => {
    let hangs = false
    const { query, transaction } = await openOver((socket) => {
      const there = connect(Number(new URL(postgres!).port || 5432), new URL(postgres!).hostname)
      sockets.push(there.on('error', () => {}))
      socket.on('data', (data) => hangs || there.write(data)).on('close', () => there.destroy())
      there.on('data', (data) => socket.write(data)).on('close', () => socket.destroy())
    }, postgres)
    return {
      query,
      transaction,
      hang(now: boolean) {
        hangs = now
      },
    }
  }

  it('by a restart is there again for the next one', async () => {
    const { query, transaction } = await openThrough()
    const end = 'select pg_terminate_backend(pg_backend_pid())'
    await expect(query(end, [])).rejects.toMatchObject(away)
    await expect(transaction((session) => session.query(end))).rejects.toMatchObject(away)
    expect(await query('select 1 as one', [])).toEqual([{ one: 1 }])
  })

  it('for want of room, or that refuses its address, says so', async () => {
    const { transaction } = await openThrough()
    const fill = `do $$ begin raise 'could not extend file' using errcode = '53100'; end $$`
    await expect(transaction((session) => session.script(fill))).rejects.toMatchObject({ status: 507 })
    await engine!.close()
    engine = await openPostgres(new URL('/no_such_database', postgres).href)
    await expect(engine.query('select 1', [])).rejects.toThrow(/^PostgreSQL refuses DATABASE_URL: .*no_such_database/)
  })

  it('by hanging ends a save after a while, and long work goes on', async () => {
    const { query, transaction, hang } = await openThrough()
    await query('select 1', [])
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    let save: Promise<void> | undefined
    // On a busy machine the database may need some time to begin.
    await new Promise<void>((hanging) => {
      save = transaction(async (session) => {
        hang(true)
        hanging()
        await session.query('select 2')
      })
    })
    expect(await seconds(save!)).toBeLessThan(20)
    await expect(save).rejects.toMatchObject(away)
    hang(false)
    const run = () =>
      transaction(async (session) => {
        const answer = session.query('select 3 as three from pg_sleep(0.2)')
        await vi.advanceTimersByTimeAsync(60_000)
        return answer
      })
    expect(await patiently(run)).toEqual([{ three: 3 }])
  })
})
