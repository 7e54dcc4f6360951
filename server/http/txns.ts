import type { FastifyInstance } from 'fastify'
import type { System } from 'server/system'
import { applyBatch, applyTxn } from 'server/txns/apply'

const bodyLimit = 16 * 1024 * 1024

/** Everything that changes records. A list of requests is a batch. */
export function txnRoutes(server: FastifyInstance, system: System) {
  const routes = { '/txn/apply': undefined, '/devices/applyTransaction': 'devices' }
  for (const [path, usualFolder] of Object.entries(routes)) {
    server.post(path, { bodyLimit }, ({ session, body }) =>
      Array.isArray(body) ? applyBatch(system, session, body, usualFolder) : applyTxn(system, session, body, usualFolder),
    )
  }
}
