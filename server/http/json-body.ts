import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { oneOfEach } from 'server/at-most'
import { Busy, Refusal, unreadable } from 'server/refusal'

/** In letters. What is made of a text of JSON can take twenty times its room. */
const largeText = 256 * 1024

/** A large text that has arrived and waits for its turn. */
class WaitingText {
  constructor(public text: string) {}
}

/**
 * Reads the bodies of all requests. Each person sends one large one at a time, and the others wait outside. Each firm works on one at a
 * time, from when all of it has arrived: a slow line keeps no colleague waiting.
 */
export function readJsonBodies(server: FastifyInstance) {
  const parse = server.getDefaultJsonParser('error', 'error')
  const [inTurnOfPerson, inTurnOfFirm] = [oneOfEach<number>(), oneOfEach<number | undefined>()]

  server.addHook('preParsing', async ({ session, headers }, reply) => {
    const isLarge = Number(headers['content-length']) > largeText && headers['content-type']?.startsWith('application/json')
    if (!session || !isLarge) return
    await new Promise<void>((begin) => {
      inTurnOfPerson(session.userId, () => {
        begin()
        return closed(reply)
      })
    })
  })
  server.addContentTypeParser('application/json', { parseAs: 'string' }, async (request: FastifyRequest, body: string) =>
    request.session && body.length > largeText ? new WaitingText(body) : read(request, body),
  )
  server.addHook('onRoute', (route) => {
    const { handler } = route
    route.handler = function (request, reply) {
      const { session, body } = request
      if (!(body instanceof WaitingText)) return handler.call(this, request, reply)
      closed(reply).then(() => {
        body.text = ''
      })
      return inTurnOfFirm(session.businessId, async () => {
        // Who has hung up sends it again.
        if (!body.text) throw new Busy()
        request.body = await read(request, body.text)
        body.text = ''
        try {
          return await handler.call(this, request, reply)
        } finally {
          // Whoever takes his time to receive the answer holds none of it.
          request.body = undefined
        }
      })
    }
  })

  /** An empty one is called JSON by some requests that have nothing to say. */
  async function read(request: FastifyRequest, text: string): Promise<unknown> {
    if (text === '') return {}
    if (ownConversion.test(text)) throw unreadable()
    if (text.length > mostValues && countValues(text) > mostValues) throw new Refusal(413, 'This is too much to send at once.')
    const value = await new Promise((resolve, reject) => {
      parse(request, text, (failure, parsed) => (failure ? reject(failure) : resolve(parsed)))
    })
    return unstorableEscape.test(text) ? storable(value) : value
  }
}

const closed = ({ raw }: FastifyReply) => new Promise<void>((end) => (raw.destroyed ? end() : raw.once('close', end)))

/** Each takes room for itself, however short it is. No save of the app has so many. */
const mostValues = 2_000_000

/** Commas part them, and each list or object is one. */
function countValues(text: string): number {
  let count = 0
  for (let at = 0; at < text.length; at++) {
    const letter = text[at]
    if (letter === ',' || letter === '[' || letter === '{') count++
  }
  return count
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
