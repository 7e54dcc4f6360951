import type { FastifyInstance } from 'fastify'
import { recordIn } from 'server/body'
import { workbookOf, workbookType } from 'server/documents'
import { payrollQuestion, wageRegister } from 'server/payroll'
import { openFolder } from 'server/records/folder'
import { permittedTxns } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { ownAddress } from './own-address'
import { perMinute } from './rate'

/** Spreadsheets that the server makes of many records. The answer is a link that opens for half an hour. */
export function exportRoutes(server: FastifyInstance, system: System) {
  server.post('/exports/getExcelRegister', perMinute(20), async (request) => {
    const { session, body } = request
    const { userInputValues } = recordIn(recordIn(body).params)
    const folder = await openFolder(system, session, 'payslips')
    if (!permittedTxns(system.doctypes, folder.args, folder.id).has('payslipRegister')) {
      throw new Refusal(403, 'You may not open the register of wages.')
    }
    const asked = payrollQuestion(recordIn(userInputValues ?? {}))
    const businessId = folder.ownerBusinessId
    const sheet = await system.inFirm(businessId, (firm) => wageRegister(firm, asked), { createdBy: session.userId })
    const content = await workbookOf([sheet], { timezone: session.timezone })
    const file = await system.files.keep(content, { businessId, name: `Register of wages ${sheet.name}.xlsx`, type: workbookType })
    return { oneUrl: ownAddress(request, await system.files.link(file, { minutes: 30 })) }
  })
}
