import type { FastifyInstance } from 'fastify'
import { idIn, recordIn, textsIn } from 'server/body'
import { openFolder } from 'server/records/folder'
import { mayOnAll, permittedTxns } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import { fillMonth, planBasis } from 'server/rosters'
import type { System } from 'server/system'
import { perMinute } from './rate'

export function schedulingRoutes(server: FastifyInstance, system: System) {
  server.post('/scheduling/basis', async ({ session, body }) => {
    const { doctypeId, targetBusinessId } = recordIn(body)
    return planBasis(system, session, await openFolder(system, session, doctypeId, targetBusinessId))
  })

  /** Fills the open places of a month. The request names the contracts, and may name them in the folder of another business. */
  server.post('/scheduling/schedule', perMinute(20), async ({ session, body }) => {
    const { id, month, year, targetBusinessId } = recordIn(body)
    const { doctypeId, reqId } = textsIn(body, 'doctypeId', 'reqId')
    const folder = await openFolder(system, session, doctypeId.replace(/^contracts\b/, 'allocation'), targetBusinessId)
    const mayCreate = permittedTxns(system.doctypes, folder.args, folder.id).has('create')
    const mayFill = folder.id === 'allocation' && mayCreate && mayOnAll(system.doctypes, folder.args, folder.id, 'edit')
    if (!mayFill) throw new Refusal(403, 'You may not fill the roster.')
    const contractIds = [...new Set([id].flat().flatMap((each) => idIn(each) ?? []))]
    return fillMonth({ system, session, folder, reqId }, { contractIds, month, year })
  })
}
