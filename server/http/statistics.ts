import type { FastifyInstance, FastifyReply } from 'fastify'
import { sumsByDay, tracksOf } from 'server/location'
import { queryName } from 'server/records/running-queries'
import { folderChart, travelChart } from 'server/reports/statistics'
import type { System } from 'server/system'
import { stopWithClient } from './records'

/** The numbers of charts. */
export function statisticsRoutes(server: FastifyInstance, system: System) {
  server.post('/reports/docs', ({ session, body }, reply) => {
    const name = queryName(session, crypto.randomUUID())
    stopWithClient(system, reply, name)
    return folderChart(system, session, body, { asker: askerOf(reply), queryName: name })
  })
  for (const path of ['/reports/gps', '/reports/addressbook']) {
    server.post(path, ({ session, body }, reply) =>
      travelChart(system, session, body, { tracks: { tracksOf, sumsByDay }, asker: askerOf(reply) }),
    )
  }
}

/** Aborted as soon as nobody waits for the answer. */
function askerOf({ raw }: FastifyReply): AbortSignal {
  const leaving = new AbortController()
  raw.once('close', () => leaving.abort())
  return leaving.signal
}
