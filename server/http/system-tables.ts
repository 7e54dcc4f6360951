import type { FastifyInstance } from 'fastify'
import { listNotifications } from 'server/notifications/list'
import type { System } from 'server/system'
import { applySystemTxn, systemTables } from 'server/txns/system-txn'
import { listRequestIn } from './records'

/** Accounts, businesses and notifications. */
export function systemTableRoutes(server: FastifyInstance, system: System) {
  for (const table of systemTables) {
    server.post(`/${table}/applyTransaction`, async ({ session, body }) => applySystemTxn(system, session, table, body))
  }

  server.post('/notifications/list', async ({ session, body }) => {
    const { filters, controlParams } = listRequestIn(body)
    return listNotifications(system.db, session, filters, controlParams)
  })
}
