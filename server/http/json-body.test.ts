import { once } from 'node:events'
import { type AddressInfo, connect, type Socket } from 'node:net'
import Fastify, { type FastifyInstance } from 'fastify'
import type { Session } from 'server/accounts/sessions'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { readJsonBodies } from './json-body'

const large = JSON.stringify({ text: 'x'.repeat(300_000) })

describe('large bodies', () => {
  let server: FastifyInstance
  let port: number
  let working: string[]
  let ends: Record<string, () => void>

  /** Everybody's work lasts until his `ends` is called. */
  beforeEach(async () => {
    ;[working, ends] = [[], {}]
    server = Fastify({ forceCloseConnections: true, bodyLimit: 4_000_000 })
    server.addHook('onRequest', async (request) => {
      const [businessId, userId] = String(request.headers.who).split('/').map(Number)
      request.session = { businessId, userId } as Session
    })
    readJsonBodies(server)
    server.post('/:name', async ({ params, body }) => {
      const { name } = params as { name: string }
      working.push(name)
      await new Promise<void>((end) => (ends[name] = end))
      return { name, length: (body as { text: string }).text.length }
    })
    await server.listen({ port: 0, host: '127.0.0.1' })
    port = (server.server.address() as AddressInfo).port
  })
  afterEach(() => server.close())

  const send = async (who: string, name: string, body = large) => {
    const headers = { who, 'content-type': 'application/json' }
    return (await fetch(`http://127.0.0.1:${port}/${name}`, { method: 'POST', headers, body })).json()
  }
  /** Sends so much of the body, and then nothing more. Answers how to hang up. */
  const begin = async (who: string, name: string, sent: number) => {
    const accepted = once(server.server, 'connection') as Promise<[Socket]>
    const socket = connect(port, '127.0.0.1')
    const head = ['host: x', `who: ${who}`, 'content-type: application/json', `content-length: ${large.length}`]
    socket.write(`POST /${name} HTTP/1.1\r\n${head.join('\r\n')}\r\n\r\n${large.slice(0, sent)}`)
    const [other] = await accepted
    const closed = new Promise((end) => other.once('close', end))
    return async () => {
      socket.destroy()
      await closed
    }
  }

  it('are worked on one at a time for each firm, and small ones beside them', async () => {
    const first = send('1/11', 'first')
    await expect.poll(() => working).toEqual(['first'])
    const others = [send('1/12', 'colleague'), send('1/11', 'small', '{"text":""}'), send('2/21', 'stranger')]
    await expect.poll(() => [...working].sort()).toEqual(['first', 'small', 'stranger'])
    ends.first()
    expect(await first).toEqual({ name: 'first', length: 300_000 })
    await expect.poll(() => working).toContain('colleague')
    for (const name of ['colleague', 'small', 'stranger']) ends[name]()
    await Promise.all(others)
  })

  it('are refused when they have millions of values, however short these are', async () => {
    const body = `[${'[],'.repeat(1_000_000)}[]]`
    expect(await send('1/11', 'many', body)).toMatchObject({ message: 'This is too much to send at once.' })
  })

  it('keep no colleague waiting while they arrive, nor after their sender has hung up', async () => {
    const endSlow = await begin('1/11', 'slow', 200_000)
    const first = send('1/12', 'first')
    await expect.poll(() => working).toEqual(['first'])
    const hangUp = await begin('1/13', 'gone', large.length)
    const last = send('1/13', 'last')
    await Promise.all([endSlow(), hangUp()])
    ends.first()
    await first
    await expect.poll(() => working).toEqual(['first', 'last'])
    ends.last()
    await last
  })
})
