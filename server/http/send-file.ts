import type { FastifyReply } from 'fastify'
import type { OpenFile } from 'server/files'

/** Types that open in their own program. All others go out as plain bytes, so that no page can run them. */
const openedTypes =
  /^(image\/(jpeg|png|webp|gif|heic)|application\/(pdf|vnd\.openxmlformats-officedocument\.spreadsheetml\.sheet)|text\/csv)$/

/** Answers a stored file as a download, or as a picture that is shown. Nothing in it can run. */
export function sendFile(reply: FastifyReply, { file, content }: OpenFile, { isShown = false } = {}) {
  return reply
    .header('content-type', openedTypes.test(file.type) ? file.type : 'application/octet-stream')
    .header('content-length', file.size)
    .header('content-disposition', `${isShown ? 'inline' : 'attachment'}; filename*=UTF-8''${encodedName(file.name)}`)
    .header('content-security-policy', withoutRights)
    .send(content)
}

export const withoutRights = "default-src 'none'; style-src 'unsafe-inline'; sandbox"

const encodedName = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
