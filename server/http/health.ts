import type { FastifyInstance } from 'fastify'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'

/** Tells whether the database answers. */
export function healthRoutes(server: FastifyInstance, { db }: System) {
  server.get('/health', async () => {
    await db.rows('select 1').catch(() => {
      throw new Refusal(503, 'The database does not answer.')
    })
    return { ready: true }
  })
}
