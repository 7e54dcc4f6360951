import { resolve } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { addressOf, checkCode, sendCode } from 'server/accounts/codes'
import { replaceForgottenPassword } from 'server/accounts/forgotten-password'
import { textsIn } from 'server/body'
import { beginSignUp, finishSignUp } from 'server/provisioning/sign-up'
import type { System } from 'server/system'
import { isOnThisMachine } from './own-address'
import { perMinute } from './rate'
import { answerSession, handOver, sessionId } from './session-header'
import { credentialsIn } from './sign-in'

/** The steps of a sign-up and of a forgotten password. Open to everybody; an anonymous session binds them together. */
export function signUpRoutes(server: FastifyInstance, system: System) {
  server.post('/acceptBusinessProfile', perMinute(30), async ({ body }, reply) => {
    const { session, signUp } = await beginSignUp(system, textsIn(body, 'bname', 'bxhandle', 'adminName', 'password'))
    handOver(reply, session)
    const { businessId, employeeId, handle, adminName } = signUp
    return { businessRow: { id: businessId, bxhandle: handle }, adminRow: { id: employeeId, name: adminName } }
  })

  server.post('/acceptMedium', perMinute(30), async (request, reply) => {
    const { medium, mediumInfo, countryId } = textsIn(request.body, 'medium', 'mediumInfo', 'countryId')
    const address = addressOf(medium, mediumInfo, countryId)
    handOver(reply, await sendCode(system, sessionId(request), address))
    const isKept = !system.outbox.reaches(address.medium)
    return isKept && isOnThisMachine(request) ? { outbox: resolve(system.config.outboxDir) } : {}
  })

  server.post('/verifyMobile', perMinute(60), async (request) => {
    const { verificationCode, medium } = textsIn(request.body, 'verificationCode', 'medium')
    await checkCode(system, sessionId(request), medium, verificationCode)
    return {}
  })

  server.post('/acceptAdminContact', perMinute(30), async (request, reply) => {
    const contact = textsIn(request.body, 'mobile', 'emailId', 'countryId')
    return answerSession(system, reply, await finishSignUp(system, sessionId(request), contact))
  })

  server.post('/setPassword', perMinute(30), async (request, reply) => {
    return answerSession(system, reply, await replaceForgottenPassword(system, sessionId(request), credentialsIn(request)))
  })
}
