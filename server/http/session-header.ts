import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { sessionRow } from 'server/accounts/environment'
import { findSession, type Session } from 'server/accounts/sessions'
import { askingFor } from 'server/db/turns'
import { loggedFor } from 'server/log'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'

declare module 'fastify' {
  interface FastifyRequest {
    /** The caller. Set on all routes but the open ones. */
    session: Session
  }
}

export const sessionHeader = 'x-odbsessid'
/** What time it is for the phone that sends something, in milliseconds since 1970. */
export const clockHeader = 'x-device-time'
/** Of the caller's business, so that an open tab learns of a change by whatever it asks. */
const settingsHeader = 'x-settings-version'
const sessionCookie = 'ODBSESSID'
const month = 30 * 24 * 3600

/** The id that came along. The cookie opens what a page embeds; a POST needs the header, which no other site can set. */
export function sessionId({ method, headers, cookies }: FastifyRequest): string | undefined {
  const header = headers[sessionHeader]
  if (typeof header === 'string' && header) return header
  return method === 'GET' ? cookies[sessionCookie] : undefined
}

/** Gives the client the session id that it uses from now on. */
export function handOver(reply: FastifyReply, id: string) {
  const secure = reply.request.protocol === 'https'
  reply.header(sessionHeader, id).setCookie(sessionCookie, id, { httpOnly: true, sameSite: 'lax', secure, path: '/', maxAge: month })
}

export const forgetCookie = (reply: FastifyReply) => reply.clearCookie(sessionCookie, { path: '/' })

/** Answers with the session row of a session that was just opened or found. Nothing when it is over. */
export async function answerSession(system: System, reply: FastifyReply, id: string | undefined) {
  const session = await findSession(system, id)
  if (!session || !id) return undefined
  handOver(reply, id)
  return sessionRow(session.env)
}

/** All routes that are added to `server` afterwards are for people who are signed in. */
export function requireSession(server: FastifyInstance, system: System) {
  server.addHook('onRequest', async (request, reply) => {
    const session = await findSession(system, sessionId(request))
    if (!session) throw new Refusal(401, 'Your session has ended. Please sign in again.')
    request.session = session
    reply.header(settingsHeader, session.settingsVersion)
  })
  server.addHook('preHandler', ({ session }, _reply, done) => askingFor(session, () => loggedFor(session.businessId, done)))
}
