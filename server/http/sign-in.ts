import type { FastifyInstance, FastifyRequest } from 'fastify'
import { endSession } from 'server/accounts/sessions'
import { type Credentials, signIn } from 'server/accounts/sign-in'
import { textsIn } from 'server/body'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { networkOf } from './rate'
import { answerSession, forgetCookie, sessionId } from './session-header'

/** Signing in and out. Open to everybody. */
export function signInRoutes(server: FastifyInstance, system: System) {
  server.post('/dologin', async (request, reply) => answerSession(system, reply, await signIn(system, credentialsIn(request))))

  server.post('/internal-dologin', async (request, reply) => {
    const { homeBusinessId } = system.config
    if (homeBusinessId === undefined) throw new Refusal(403, 'Internal sign-in is not open on this server.')
    return answerSession(system, reply, await signIn(system, credentialsIn(request), homeBusinessId))
  })

  server.post('/logout', async (request, reply) => {
    // A form on any other page can post here too, but without the header.
    const id = sessionId(request)
    if (id) {
      await endSession(system.db, id)
      forgetCookie(reply)
    }
    return {}
  })

  server.post('/auth/verifySession', async (request, reply) => (await answerSession(system, reply, sessionId(request))) ?? {})
}

export const credentialsIn = ({ body, ip }: FastifyRequest): Credentials => ({
  ...textsIn(body, 'bxhandle', 'employeeName', 'password'),
  address: networkOf(ip),
})
