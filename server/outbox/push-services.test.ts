import { generateKeyPairSync, type KeyObject, verify } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { createServer as createHttp2Server } from 'node:http2'
import type { AddressInfo, Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { readConfig } from 'server/config'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { createOutbox } from './index'
import { type PushMessage, throughApple, throughGoogle, UnknownPhone } from './push-services'

const message: PushMessage = {
  medium: 'push',
  to: 'phone:1/x',
  service: 'gcm',
  title: 'Acme',
  text: 'Acme has shared "Sites" folder with your business.',
  deepLink: '{"id":7}',
}
const pem = { type: 'pkcs8', format: 'pem' } as const

const folder = mkdtempSync(join(tmpdir(), 'push-'))
afterAll(() => rmSync(folder, { recursive: true }))
const closing: (() => void)[] = []
afterEach(() => {
  for (const close of closing.splice(0)) close()
})

async function addressOf(server: Server): Promise<string> {
  closing.push(() => server.close())
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/** The claims of a token that was signed with the key. */
function claimsOf(token: string, key: KeyObject) {
  const [header, claims, signature] = token.split('.')
  const isSigned = verify(
    'sha256',
    Buffer.from(`${header}.${claims}`),
    { key, dsaEncoding: 'ieee-p1363' },
    Buffer.from(signature, 'base64url'),
  )
  expect(isSigned).toBe(true)
  return [header, claims].map((part) => JSON.parse(Buffer.from(part, 'base64url').toString()))
}

it('reaches Android phones with one token for many messages, and notices a phone that is gone', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const assertions: string[] = []
  const seen: unknown[] = []
  const answers: [number, string][] = [
    [200, '{}'],
    [200, '{}'],
    [404, '{"error":{"status":"NOT_FOUND","details":[{"errorCode":"UNREGISTERED"}]}}'],
    [404, '{"error":{"status":"NOT_FOUND"}}'],
  ]
  const address = await addressOf(
    createServer(async (request, response) => {
      const body = await text(request)
      if (request.url === '/token') {
        assertions.push(new URLSearchParams(body).get('assertion')!)
        return response.end('{"access_token":"good","expires_in":3599}')
      }
      seen.push([request.url, request.headers.authorization, JSON.parse(body)])
      const [status, answer] = answers.shift()!
      response.writeHead(status).end(answer)
    }),
  )
  const keyFile = join(folder, 'google.json')
  const account = { project_id: 'guards', client_email: 'push@guards.example', token_uri: `${address}/token` }
  writeFileSync(keyFile, JSON.stringify({ ...account, private_key: privateKey.export(pem) }))

  const send = throughGoogle(keyFile, address)
  await Promise.all([send(message), send(message)])
  expect(seen[0]).toEqual([
    '/v1/projects/guards/messages:send',
    'Bearer good',
    {
      message: {
        token: message.to,
        notification: { title: message.title, body: message.text },
        data: { deepLink: message.deepLink },
        android: { priority: 'HIGH' },
      },
    },
  ])
  expect(assertions).toHaveLength(1)
  expect(claimsOf(assertions[0], publicKey)[1]).toMatchObject({ iss: account.client_email, aud: account.token_uri })
  await expect(send(message)).rejects.toThrow(UnknownPhone)
  await expect(send(message)).rejects.toThrow('404')
})

it('reaches iPhones over one connection, and over a new one when it was lost', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const keyFile = join(folder, 'AuthKey_ABCDE12345.p8')
  writeFileSync(keyFile, privateKey.export(pem))
  const seen: Record<string, unknown>[] = []
  const answers: [number, string][] = [
    [200, ''],
    [410, '{"reason":"Unregistered"}'],
    [400, '{"reason":"BadDeviceToken"}'],
    [200, ''],
  ]
  let connections = 0
  let loseLine = () => {}
  const server = createHttp2Server(async (request, response) => {
    seen.push({ ...request.headers, body: JSON.parse(await text(request)) })
    const [status, answer] = answers.shift()!
    response.writeHead(status).end(answer)
  })
  server.on('session', (session) => {
    connections++
    loseLine = () => session.destroy()
  })
  closing.push(() => loseLine())

  const send = throughApple(keyFile, 'TEAM123456.example.firm.app', await addressOf(server))
  await send(message)
  expect(seen[0]).toMatchObject({
    ':path': '/3/device/phone%3A1%2Fx',
    'apns-topic': 'example.firm.app',
    'apns-push-type': 'alert',
    body: { aps: { alert: { title: message.title, body: message.text }, sound: 'default' }, deepLink: message.deepLink },
  })
  const [scheme, token] = String(seen[0].authorization).split(' ')
  expect([scheme, ...claimsOf(token, publicKey)]).toMatchObject(['bearer', { alg: 'ES256', kid: 'ABCDE12345' }, { iss: 'TEAM123456' }])
  await expect(send(message)).rejects.toThrow(UnknownPhone)
  await expect(send(message)).rejects.toThrow('BadDeviceToken')
  expect(connections).toBe(1)

  loseLine()
  await vi.waitFor(() => send(message))
  expect(connections).toBe(2)
})

it.each([
  [{ GOOGLE_PUSH_KEY: join(folder, 'missing.json') }, 'GOOGLE_PUSH_KEY names no key file'],
  [{ APPLE_PUSH_KEY: join(folder, 'key.p8'), IOS_APP_ID: 'TEAM123456.app' }, 'AuthKey_'],
])('%o is refused when the server starts', (env, reason) => {
  expect(() => createOutbox(readConfig(env))).toThrow(reason)
})
