import type { FastifyInstance } from 'fastify'
import { recordIn, textsIn } from 'server/body'
import { folderTemplate, startUpload, uploadResult } from 'server/imports'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { ownAddress } from './own-address'
import { uploadedName } from './uploaded-name'

const largestWorkbook = 10 * 1024 * 1024

/** Spreadsheets that fill a folder, and their templates. `mediaRoutes` reads forms with files for the whole server. */
export function uploadRoutes(server: FastifyInstance, system: System) {
  server.post('/downloadTemplate/getFolderTemplate', async (request) => {
    const { doctypeId } = recordIn(recordIn(request.body).params)
    return { oneUrl: ownAddress(request, await folderTemplate(system, request.session, doctypeId)) }
  })

  server.post<{ Params: { folder: string } }>('/upload/uploadData/:folder', async (request) => {
    const part = request.isMultipart() ? await request.file({ limits: { fileSize: largestWorkbook } }) : undefined
    if (!part) throw new Refusal(422, 'Choose a file.')
    const content = await part.toBuffer()
    const name = uploadedName(part)
    if (part.file.truncated) throw new Refusal(413, `"${name}" is too large. A spreadsheet may have up to 10 MB.`)
    await startUpload(system, request.session, request.params.folder, { name, content })
    return {}
  })

  server.post('/upload/getUploadResult', async ({ session, body }) => uploadResult(system, session, textsIn(body, 'reqId').reqId))
}
