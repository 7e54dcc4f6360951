import { Readable } from 'node:stream'
import multipart, { type MultipartFile } from '@fastify/multipart'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Session } from 'server/accounts/sessions'
import { type StoredFile, shownTypes } from 'server/files'
import { keepUpload, logoOf, nameToSave, noteLocation, openMedia, thumbnailOf } from 'server/media'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { sendFile, withoutRights } from './send-file'
import { sessionHeader } from './session-header'
import { uploadedName } from './uploaded-name'

interface ReadUpload {
  name?: string
  id?: number
  params?: unknown
}

const largestFile = 50 * 1024 * 1024

/** Uploaded files, and the small pictures of them. */
export async function mediaRoutes(server: FastifyInstance, system: System) {
  await server.register(multipart, { limits: { fileSize: largestFile, files: 1, fields: 10 }, throwFileSizeLimit: false })

  server.post('/media/upload', async (request) => {
    const { name, id, params } = request.isMultipart() ? await readUpload(request).catch((failure) => passOver(request, failure)) : {}
    if (name === undefined || id === undefined) throw new Refusal(422, 'Choose a file.')
    await noteLocation(system, id, params)
    return Object.fromEntries([[name, id]])
  })

  server.get<{ Params: { id: string } }>('/media/:id', async ({ session, params: { id } }, reply) => {
    const thumbnail = /^thumb_(\d+)\.png$/.exec(id)?.[1]
    const mediaId = numberIn(thumbnail ?? id)
    const file = await openMedia(system, session, mediaId)
    return thumbnail ? sendThumbnail(reply, session, file) : sendWhole(reply, mediaId, file)
  })

  server.get<{ Params: { id: string } }>('/media/thumbnail/:id', async ({ session, params: { id } }, reply) =>
    sendThumbnail(reply, session, await openMedia(system, session, numberIn(id))),
  )

  server.get<{ Params: { business: string } }>('/media/logo/:business', async ({ session, params: { business } }, reply) => {
    const logo = await logoOf(system, session, numberIn(business))
    return sendThumbnail(reply, session, logo === undefined ? undefined : await openMedia(system, session, logo))
  })

  async function readUpload(request: FastifyRequest): Promise<ReadUpload> {
    const upload: ReadUpload = {}
    for await (const part of request.parts()) {
      if (part.type === 'field') {
        if (part.fieldname === 'params') upload.params = part.value
      } else {
        upload.name = uploadedName(part)
        upload.id = await keepUpload(system, request.session, { name: upload.name, type: part.mimetype, content: whole(part) })
      }
    }
    return upload
  }

  async function sendWhole(reply: FastifyReply, id: number, file: StoredFile | undefined) {
    if (!file) throw missing()
    const name = await nameToSave(system, id, file)
    const found = await system.files.read(file.id)
    if (!found) throw missing()
    const named = { ...found, file: { ...found.file, name } }
    return sendFile(keptForAnHour(reply), named, { isShown: shownTypes.includes(found.file.type) })
  }

  async function sendThumbnail(reply: FastifyReply, session: Session, file: StoredFile | undefined) {
    if (!file) throw missing()
    const { type, content } = await thumbnailOf(system, session, file)
    return keptForAnHour(reply).header('content-security-policy', withoutRights).type(type).send(content)
  }
}

/** What is left of a refused upload is read: behind it the next request of this connection would wait for ever. */
function passOver({ raw }: FastifyRequest, failure: Error): never {
  raw.unpipe().resume()
  throw failure
}

/** A file that reached its limit was cut off there. */
function whole(part: MultipartFile): Readable {
  const { file } = part
  return Readable.from(
    (async function* () {
      yield* file
      if (file.truncated) throw new Refusal(413, `"${uploadedName(part)}" is too large. A file may have up to 50 MB.`)
    })(),
  )
}

/** For this person alone, who may be followed by another one on the same phone. */
const keptForAnHour = (reply: FastifyReply) =>
  reply.header('cache-control', 'private, max-age=3600').header('vary', `Cookie, Origin, ${sessionHeader}`)

const numberIn = (id: string): number => {
  if (!/^\d{1,15}$/.test(id)) throw missing()
  return Number(id)
}

const missing = () => new Refusal(404, 'This file does not exist.')
