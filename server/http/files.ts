import type { FastifyInstance } from 'fastify'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { sendFile } from './send-file'

/** Links to files, as they stand in mails and answers. Whoever has one may open it until it ends. */
export function fileRoutes(server: FastifyInstance, { files }: System) {
  server.get<{ Params: { key: string } }>('/files/:key/*', async ({ params }, reply) => {
    const file = await files.linked(params.key)
    const found = file && (await files.read(file.id))
    if (!found) throw new Refusal(404, 'This link has ended.')
    return sendFile(reply.header('cache-control', 'private, no-store'), found)
  })
}
