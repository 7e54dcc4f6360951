import { createHash, randomBytes } from 'node:crypto'

/** Only the client knows its session id; the database holds the hash. */
export const newSessionId = () => randomBytes(32).toString('base64url')

export const hashOf = (text: string) => createHash('sha256').update(text).digest('base64url')
