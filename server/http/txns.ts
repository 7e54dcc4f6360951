import type { FastifyInstance } from 'fastify'
import type { System } from 'server/system'
import { applyBatch, applyTxn, isStreamed } from 'server/txns/apply'
import { countNaming } from 'server/txns/naming-records'
import { asksForShared } from './shared-answers'
import { sendStreamed } from './streamed'

const bodyLimit = 16 * 1024 * 1024

/** Everything that changes records. A list of requests is a batch. */
export function txnRoutes(server: FastifyInstance, system: System) {
  const routes = { '/txn/apply': undefined, '/devices/applyTransaction': 'devices' }
  for (const [path, usualFolder] of Object.entries(routes)) {
    server.post(path, { bodyLimit }, async (request, reply) => {
      const { session, body } = request
      if (Array.isArray(body)) {
        const answers = await applyBatch(system, session, body, usualFolder)
        return asksForShared(request) ? answers : sendStreamed(request, reply, answers)
      }
      const answer = await applyTxn(system, session, body, usualFolder)
      return isStreamed(answer) ? sendStreamed(request, reply, answer) : answer
    })
  }

  server.post('/txn/named-by', async ({ session, body }) => ({ count: await countNaming(system, session, body) }))
}
