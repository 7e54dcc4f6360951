import type { FastifyInstance } from 'fastify'
import type { System } from 'server/system'
import { Refusal } from './refusal'

/** Tells whether the database answers. */
export function healthRoutes(server: FastifyInstance, { db }: System) {
  server.get('/health', async () => {
    await db.rows('select 1').catch(() => {
      throw new Refusal(503, 'The database does not answer.')
    })
    return { ready: true }
  })
}
