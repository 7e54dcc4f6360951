import type { FastifyInstance } from 'fastify'
import { Refusal } from 'server/refusal'

/** Addresses that clients know and that no capability answers yet. Who builds one takes its line out. */
const later = ['/reports/gps', '/reports/docs', '/reports/addressbook']

export function laterRoutes(server: FastifyInstance) {
  const refuse = async () => {
    throw new Refusal(404, 'This is not available yet.')
  }
  for (const path of later) server.post(path, refuse)
}
