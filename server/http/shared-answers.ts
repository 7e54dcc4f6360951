import { packRecords } from 'core/utils/vyx-utility/shared-records'
import type { FastifyInstance, FastifyRequest } from 'fastify'

/** Whoever adds "?shared=1" gets the records that repeat in the answer once. */
export function shareRecords(server: FastifyInstance) {
  server.addHook('preSerialization', async (request, reply, answer) =>
    asksForShared(request) && reply.statusCode < 400 ? packRecords(answer) : answer,
  )
}

export const asksForShared = ({ query }: FastifyRequest) => (query as { shared?: string }).shared === '1'
