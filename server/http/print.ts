import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { FastifyInstance } from 'fastify'
import { idIn, recordIn, textsIn } from 'server/body'
import { choicesIn, printPdf, sendDocument } from 'server/print'
import { openFolder } from 'server/records/folder'
import type { System } from 'server/system'
import { ownAddress } from './own-address'
import { perMinute } from './rate'

/** PDFs of records, for a download or for the link in a mail. */
export function printRoutes(server: FastifyInstance, system: System) {
  server.post('/tracking/getDownloadUrl', perMinute(60), async (request) => {
    const { session, body } = request
    const { id } = recordIn(body)
    const { doctypeId } = textsIn(body, 'doctypeId')
    const { perPage, previewRowQueryUserInput, isEmail } = optionsIn(body)
    const folder = await openFolder(system, session, doctypeId)
    const ids = [...new Set([id].flat().map((each) => idIn(each) ?? 0))]
    const timestamp = vyxUtility.formatDate(vyxUtility.translateDateToBusinessTimezone(new Date(), session.timezone), 'yyyyMMddHHmmss')
    const name = `${folder.id}_${ids.length === 1 ? ids[0] : ids.length}_${timestamp}.pdf`
    const file = await printPdf(system, session, {
      folder,
      ids,
      name,
      perPage: perPage === 2 ? 2 : 1,
      ...choicesIn(previewRowQueryUserInput),
    })
    const path = await system.files.link(file, isEmail === true ? { days: 7 } : { minutes: 30 })
    return { url: ownAddress(request, path), timestamp }
  })

  server.post('/tracking/sendEmail', async ({ session, body }) => ({
    result: { status: await sendDocument(system, session, recordIn(body).userInputValues) },
  }))
}

/** The preview's mail button sends them together, the download button beside the record. */
function optionsIn(body: unknown): Record<string, unknown> {
  const given = recordIn(body)
  return isPlainObject(given.options) ? given.options : given
}
