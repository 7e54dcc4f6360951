import type { FastifyInstance } from 'fastify'
import { endSession } from 'server/accounts/sessions'
import { signIn } from 'server/accounts/sign-in'
import { textsIn } from 'server/body'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { perMinute } from './rate'
import { answerSession, forgetCookie, sessionId } from './session-header'

/** Signing in and out. Open to everybody. */
export function signInRoutes(server: FastifyInstance, system: System) {
  server.post('/dologin', perMinute(120), async ({ body }, reply) => {
    return answerSession(system, reply, await signIn(system, textsIn(body, 'bxhandle', 'employeeName', 'password')))
  })

  server.post('/internal-dologin', perMinute(120), async ({ body }, reply) => {
    const { homeBusinessId } = system.config
    if (homeBusinessId === undefined) throw new Refusal(403, 'Internal sign-in is not open on this server.')
    return answerSession(system, reply, await signIn(system, textsIn(body, 'bxhandle', 'employeeName', 'password'), homeBusinessId))
  })

  server.post('/logout', async (request, reply) => {
    await endSession(system.db, sessionId(request))
    forgetCookie(reply)
    return {}
  })

  server.post('/auth/verifySession', async (request, reply) => (await answerSession(system, reply, sessionId(request))) ?? {})
}
