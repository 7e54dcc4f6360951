/** The two services that bring messages to the locked screens of phones. Each phone is a request of its own. */
import { createPrivateKey, sign } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { type ClientHttp2Session, connect } from 'node:http2'
import { basename } from 'node:path'
import { text as textOf } from 'node:stream/consumers'

export interface PushMessage {
  medium: 'push'
  /** The push id of a phone. */
  to: string
  /** "gcm" reaches Android phones, "apn" iPhones. */
  service: 'gcm' | 'apn'
  title: string
  text: string
  /** What the app opens when somebody taps the message. */
  deepLink: string
}

/** The app is no longer on this phone, or got another push id. */
export class UnknownPhone extends Error {}

type PushWay = (message: PushMessage) => Promise<void>

const patience = 15_000
/** Both services refuse tokens that are older than an hour, and Apple's those that change all the time. */
const tokenAge = 50 * 60_000

/** The key file is that of a service account, as the Firebase console gives it. */
export function throughGoogle(keyFile: string, address = 'https://fcm.googleapis.com'): PushWay {
  const account = readKey('GOOGLE_PUSH_KEY', () => {
    const { project_id, client_email, private_key, token_uri } = JSON.parse(readFileSync(keyFile, 'utf8'))
    return { project: String(project_id), email: client_email, key: createPrivateKey(private_key), tokenAddress: new URL(token_uri).href }
  })

  const accessToken = keptFor(tokenAge, async () => {
    const now = Math.floor(Date.now() / 1000)
    const scope = 'https://www.googleapis.com/auth/firebase.messaging'
    const claims = { iss: account.email, scope, aud: account.tokenAddress, iat: now, exp: now + 3600 }
    const assertion = signedToken(account.key, { alg: 'RS256', typ: 'JWT' }, claims)
    const response = await fetch(account.tokenAddress, {
      method: 'POST',
      body: new URLSearchParams({ grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer', assertion }),
      signal: AbortSignal.timeout(patience),
    })
    if (!response.ok) throw new Error(`the key of the Android service was refused with ${response.status}`)
    return ((await response.json()) as { access_token: string }).access_token
  })

  return async ({ to, title, text, deepLink }) => {
    const message = { token: to, notification: { title, body: text }, data: { deepLink }, android: { priority: 'HIGH' } }
    const response = await fetch(`${address}/v1/projects/${encodeURIComponent(account.project)}/messages:send`, {
      method: 'POST',
      headers: { authorization: `Bearer ${await accessToken()}`, 'content-type': 'application/json' },
      body: JSON.stringify({ message }),
      signal: AbortSignal.timeout(patience),
    })
    if (!response.ok) throw failureOf(response.status, await response.text(), '"UNREGISTERED"')
  }
}

/** The key file keeps the name under which Apple gives it, "AuthKey_A1B2C3D4E5.p8": it holds the id of the key. */
export function throughApple(keyFile: string, appId: string, address = 'https://api.push.apple.com'): PushWay {
  const { key, keyId } = readKey('APPLE_PUSH_KEY', () => {
    const [, keyId] = /^AuthKey_(\w+)\.p8$/.exec(basename(keyFile)) ?? []
    if (!keyId) throw new Error('its name is not of the form AuthKey_A1B2C3D4E5.p8')
    return { keyId, key: createPrivateKey(readFileSync(keyFile)) }
  })
  const [team, ...bundle] = appId.split('.')
  const token = keptFor(tokenAge, async () =>
    signedToken(key, { alg: 'ES256', kid: keyId }, { iss: team, iat: Math.floor(Date.now() / 1000) }),
  )
  let connection: ClientHttp2Session | undefined

  return async ({ to, title, text, deepLink }) => {
    const authorization = `bearer ${await token()}`
    if (!connection || connection.closed || connection.destroyed) connection = connectTo(address)
    const used = connection
    const headers = { 'apns-topic': bundle.join('.'), 'apns-push-type': 'alert', authorization }
    const request = used.request(
      { ':method': 'POST', ':path': `/3/device/${encodeURIComponent(to)}`, ...headers },
      { signal: AbortSignal.timeout(patience) },
    )
    try {
      request.end(JSON.stringify({ aps: { alert: { title, body: text }, sound: 'default' }, deepLink }))
      const [{ ':status': status }] = await once(request, 'response')
      const answer = await textOf(request)
      if (status !== 200) throw failureOf(status, answer, '"Unregistered"')
    } catch (failure) {
      // A line that has gone silent is not used again.
      if (request.rstCode) used.close()
      throw failure
    }
  }
}

/** Stays open for the next messages, but not so long that something on the way forgets it. */
function connectTo(address: string): ClientHttp2Session {
  const connection = connect(address)
  // Each request tells of the failure itself.
  connection.on('error', () => {})
  connection.setTimeout(4 * 60_000, () => connection.close())
  connection.unref()
  return connection
}

const failureOf = (status: number, answer: string, unknownPhone: string) =>
  answer.includes(unknownPhone) ? new UnknownPhone() : new Error(`the service answered ${status} ${answer.slice(0, 300)}`)

function signedToken(key: ReturnType<typeof createPrivateKey>, header: object, claims: object): string {
  const content = [header, claims].map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.')
  return `${content}.${sign('sha256', Buffer.from(content), { key, dsaEncoding: 'ieee-p1363' }).toString('base64url')}`
}

/** Whoever asks while the next one is made waits for it. A failure is not kept. */
function keptFor<Value>(time: number, make: () => Promise<Value>): () => Promise<Value> {
  let made = Number.NEGATIVE_INFINITY
  let value: Promise<Value>
  return () => {
    if (Date.now() - made > time) {
      made = Date.now()
      value = make()
      value.catch(() => (made = Number.NEGATIVE_INFINITY))
    }
    return value
  }
}

/** Who starts the server hears at once that a key is of no use, not with the first message. */
function readKey<Key>(setting: string, read: () => Key): Key {
  try {
    return read()
  } catch (failure) {
    throw new Error(`${setting} names no key file that can be used: ${(failure as Error).message}`)
  }
}
