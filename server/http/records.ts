import { personName } from 'core/utils/vyx-utility/record-values'
import type { FastifyInstance, FastifyReply } from 'fastify'
import type { Session } from 'server/accounts/sessions'
import { idIn, recordIn, textsIn } from 'server/body'
import { openFolder } from 'server/records/folder'
import { type ListPage, type ListRequest, listRecords, mostRows } from 'server/records/list'
import { cancelQueries, queryName } from 'server/records/running-queries'
import { readTable } from 'server/reports'
import type { System } from 'server/system'

/** The lists of all folders. */
export function recordRoutes(server: FastifyInstance, system: System) {
  const listRoutes = { '/txn/list': undefined, '/tracking/list': undefined, '/media/list': undefined, '/devices/list': 'devices' }

  for (const [path, usualFolder] of Object.entries(listRoutes)) {
    server.post(path, async ({ session, body }, reply) => {
      const { filters, controlParams, clientQueryId } = listRequestIn(body)
      const request: ListRequest = { filters, page: controlParams, queryName: queryName(session, clientQueryId) }
      stopWithClient(system, reply, request.queryName)
      const { doctypeId = usualFolder, targetBusinessId } = filters
      if (filters.template === 'grid') {
        const folder = await openFolder(system, session, doctypeId, targetBusinessId)
        const page = { offset: controlParams?.offset ?? 0, limit: controlParams?.limit ?? mostRows }
        return { result: [await readTable(system, session, folder, filters, page, queryName(session, clientQueryId))] }
      }
      if (doctypeId) return listRecords(system, session, await openFolder(system, session, doctypeId, targetBusinessId), request)
      return colleagues(system, session, request)
    })
  }

  server.post('/control/dbq', async ({ session, body }) => {
    const { command } = textsIn(body, 'command')
    const { clientQueryId } = textsIn(recordIn(recordIn(body).params ?? {}), 'clientQueryId')
    if (command === 'cancel' && clientQueryId) await cancelQueries(system.db, queryName(session, clientQueryId))
    return {}
  })
}

/** Pickers that name no folder choose among the people of the own business. */
async function colleagues(system: System, session: Session, request: ListRequest): Promise<ListPage> {
  const { result, rowCount } = await listRecords(system, session, await openFolder(system, session, 'employees'), request)
  const people = result.map((person) => ({ id: person.id, name: personName(person), rowCount }))
  return { result: people, rowCount }
}

export function listRequestIn(body: unknown) {
  const request = recordIn(body ?? {})
  const filters = recordIn(request.filters ?? {})
  const given = request.controlParams === undefined || request.controlParams === null ? undefined : recordIn(request.controlParams)
  const { clientQueryId } = textsIn(given ?? {}, 'clientQueryId')
  const controlParams = given && {
    offset: idIn(given.offset) ?? 0,
    limit: Math.min(idIn(given.limit) ?? 500, mostRows),
    rowCount: idIn(given.rowCount),
  }
  return { filters, controlParams, clientQueryId: clientQueryId || crypto.randomUUID() }
}

/** Nobody waits for the answer of a closed connection. */
export function stopWithClient({ db }: System, reply: FastifyReply, name = '') {
  reply.raw.once('close', () => {
    if (!reply.raw.writableFinished)
      cancelQueries(db, name).catch((error: Error) => console.error('A list was not stopped:', error.message))
  })
}
