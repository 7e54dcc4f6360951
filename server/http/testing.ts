import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { readConfig } from 'server/config'
import { openTestDb, type testEngines } from 'server/db/testing'
import type { Letter, Message } from 'server/outbox'
import { createSystem, type System } from 'server/system'
import { createServer } from './server'

type Json = Record<string, unknown>

export interface Answer<Body = any> {
  status: number
  body: Body
  headers: Json
}

/** A client as the app is one: it remembers the session id that the server sends. */
export interface TestClient {
  post<Body = any>(path: string, body?: unknown): Promise<Answer<Body>>
  /**
   * Runs a transaction: `apply('leaves', 'edit', id, { leaveType: 'CL' })`. The values stand by the ids of their fields, wherever
   * these lie in the record. Answers the changed records, or the refusal as "403 You may not ...".
   */
  apply(doctypeId: string, txnId: string, id?: unknown, values?: object, more?: object): Promise<any>
  /** The records of a folder, or the refusal. */
  list(doctypeId: string, filters?: object): Promise<any>
  session?: string
}

export interface TestServer {
  system: System
  server: FastifyInstance
  client(): TestClient
  /** A new firm through the sign-up, and its administrator "boss" with the password "secret-1". */
  signUp(handle: string, contact?: { mobile?: string; emailId?: string }): Promise<TestClient & { businessId: number; employeeId: number }>
  /** What the server has sent so far, oldest first: mails and text messages, or those of another medium. */
  messages<Medium extends Message['medium'] = Letter['medium']>(medium?: Medium): Extract<Message, { medium: Medium }>[]
  close(): Promise<void>
}

/** A whole server on a database of its own. `env` are its environment variables. */
export async function openTestServer(env: Record<string, string> = {}, engine?: (typeof testEngines)[number]): Promise<TestServer> {
  const folder = mkdtempSync(join(tmpdir(), 'server-'))
  const outbox = join(folder, 'outbox')
  mkdirSync(outbox)
  const db = await openTestDb(engine)
  const system = createSystem(readConfig({ DATA_DIR: folder, OUTBOX_DIR: outbox, ...env }), db)
  const server = await createServer(system)
  const client = () => clientOf(server)

  return {
    system,
    server,
    client,
    async signUp(handle, { mobile = '', emailId = '' } = {}) {
      const boss = client()
      const profile = { bname: `${handle} Ltd`, bxhandle: handle, adminName: 'boss', password: 'secret-1' }
      const { body: drawn } = await boss.post('/acceptBusinessProfile', profile)
      const { status, body } = await boss.post('/acceptAdminContact', { mobile, emailId, countryId: 116 })
      if (status !== 200) throw new Error(`${handle} did not sign up: ${drawn.message ?? body.message}`)
      return Object.assign(boss, { businessId: body.businessId as number, employeeId: body.employeeId as number })
    },
    messages: (medium) =>
      readdirSync(outbox)
        .filter((file) => file.endsWith('.json'))
        .sort()
        .map((file) => JSON.parse(readFileSync(join(outbox, file), 'utf8')))
        .filter((message) => (medium ? message.medium === medium : message.medium !== 'push')),
    async close() {
      await server.close()
      await db.close()
      rmSync(folder, { recursive: true })
    },
  }
}

/** A client of this server, which may bring the session of another one. */
export function clientOf(server: FastifyInstance, session?: string): TestClient {
  const client: TestClient = {
    session,
    async post(url, payload) {
      const headers = client.session ? { 'x-odbsessid': client.session } : {}
      const response = await server.inject({ method: 'POST', url, headers, payload: payload as Json })
      const given = response.headers['x-odbsessid']
      if (response.statusCode === 200 && given) client.session = String(given)
      return { status: response.statusCode, body: response.json(), headers: response.headers }
    },
    async apply(doctypeId, txnId, id = null, values = {}, more = {}) {
      const userInput = Array.isArray(values) ? values : { attributes: { customFields: values }, ...values }
      return answered(await client.post('/txn/apply', { doctypeId, txnId, id, userInput, ...more }))
    },
    async list(doctypeId, filters = {}) {
      const answer = await client.post('/txn/list', { filters: { doctypeId, ...filters } })
      return answered({ ...answer, body: answer.body.result ?? answer.body })
    },
  }
  return client
}

const answered = ({ status, body }: Answer) => (status === 200 ? body : `${status} ${body.message}`)
