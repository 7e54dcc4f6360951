import type { FastifyInstance } from 'fastify'
import { DatabaseAway } from 'server/db/away'
import type { System } from 'server/system'

/** Tells whether the database answers. */
export function healthRoutes(server: FastifyInstance, { db }: System) {
  server.get('/health', async () => {
    await db.rows('select 1').catch((failure) => {
      throw failure instanceof DatabaseAway ? failure : new DatabaseAway(failure)
    })
    return { ready: true }
  })
}
