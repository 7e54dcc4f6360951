import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { FastifyInstance } from 'fastify'
import { unreadable } from 'server/refusal'

/** Reads the bodies of all requests. An empty one is called JSON by some requests that have nothing to say. */
export function readJsonBodies(server: FastifyInstance) {
  const parse = server.getDefaultJsonParser('error', 'error')
  server.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    const text = String(body)
    if (text === '') return done(null, {})
    if (ownConversion.test(text)) return done(unreadable())
    parse(request, text, (failure, value) => done(failure, unstorableEscape.test(text) ? storable(value) : value))
  })
}

/** By these every value turns into a text or a number. A record that brings its own cannot. */
const ownConversion = /"(toString|valueOf)"\s*:/

/** PostgreSQL keeps neither a zero character nor half a pair. Both reach a body only as escapes. */
const unstorable = /\0|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g
const unstorableEscape = /\\u(0000|d[89a-f])/i

function storable(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(unstorable, '')
  if (Array.isArray(value)) return value.map(storable)
  return isPlainObject(value)
    ? Object.fromEntries(Object.entries(value).map(([key, member]) => [key.replace(unstorable, ''), storable(member)]))
    : value
}
