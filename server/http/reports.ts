import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { idIn, recordIn } from 'server/body'
import type { StoredFile } from 'server/files'
import { openFolder } from 'server/records/folder'
import { queryName } from 'server/records/running-queries'
import { exportReport, exportTable, lastPeriod, viewReport } from 'server/reports'
import type { System } from 'server/system'
import { ownAddress } from './own-address'
import { perMinute } from './rate'
import { listRequestIn, stopWithClient } from './records'

const mostRows = 500

/** Saved reports, on screen and as files. */
export function reportRoutes(server: FastifyInstance, system: System) {
  server.post('/reports/view', async ({ session, body }, reply) => {
    const { config, ctrlParams } = recordIn(body)
    const { offset, limit } = recordIn(ctrlParams ?? {})
    const page = { offset: idIn(offset) ?? 0, limit: Math.min(idIn(limit) ?? 100, mostRows) }
    const name = queryName(session, crypto.randomUUID())
    stopWithClient(system, reply, name)
    return viewReport(system, session, config, page, name)
  })

  server.post('/reports/lastPeriod', async ({ session, body }, reply) => {
    const name = queryName(session, crypto.randomUUID())
    stopWithClient(system, reply, name)
    return { period: await lastPeriod(system, session, recordIn(body).config, name) }
  })

  server.post('/reports/export', perMinute(60), async (request, reply) => {
    const { session, body } = request
    const { config, exportParams } = recordIn(body)
    const name = queryName(session, crypto.randomUUID())
    stopWithClient(system, reply, name)
    const file = await exportReport(system, session, config, exportParams, name)
    return { url: ownAddress(request, await system.files.link(file, { minutes: 30 })), file: file.name }
  })
}

/** The file of a folder's table, for the address that all registers share. */
export async function exportListedTable(system: System, { session, body }: FastifyRequest, reply: FastifyReply): Promise<StoredFile> {
  const { filters, controlParams } = listRequestIn(body)
  const folder = await openFolder(system, session, filters.doctypeId, filters.targetBusinessId)
  const name = queryName(session, crypto.randomUUID())
  stopWithClient(system, reply, name)
  const page = { offset: controlParams?.offset ?? 0, limit: controlParams?.limit || 500 }
  return exportTable(system, session, folder, { filters, page, exportType: recordIn(body).exportType }, name)
}
