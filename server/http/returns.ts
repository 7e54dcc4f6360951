import type { FastifyInstance } from 'fastify'
import { recordIn } from 'server/body'
import { readGstr1 } from 'server/reports/gstr1'
import { readSiteVisits } from 'server/reports/site-visits'
import { exportStockRegister, readStockRegister } from 'server/reports/stock-register'
import type { System } from 'server/system'
import { ownAddress } from './own-address'
import { perMinute } from './rate'
import { exportListedTable } from './reports'

const megabyte = 1024 * 1024

/** What a firm reports to authorities and to itself in a form of its own: the tax return, the stock register, site visits. */
export function returnRoutes(server: FastifyInstance, system: System) {
  server.post('/reports/getGstr1Report', ({ session, body }) => readGstr1(system, session, recordIn(body)))
  server.post('/reports/getInventoryStockRegister', ({ session, body }) => readStockRegister(system, session, recordIn(body)))
  server.post('/reports/svr-visit', ({ session, body }) => readSiteVisits(system, session, recordIn(body)))

  // The register sends its rows back.
  server.post('/tracking/getExportUrl', { bodyLimit: 32 * megabyte, ...perMinute(60) }, async (request, reply) => {
    const body = recordIn(request.body)
    const isTable = recordIn(body.filters ?? {}).template === 'grid'
    const file = await (isTable ? exportListedTable(system, request, reply) : exportStockRegister(system, request.session, body))
    return { url: ownAddress(request, await system.files.link(file, { minutes: 30 })), file: file.name }
  })
}
